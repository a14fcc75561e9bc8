// What models write for their tools is JSON, more or less. Line breaks inside of texts and a
// comma too many are taken as they were meant: a whole document may hang on one of them.

import { withExactNumbers } from "@orvane/protocol/exact-numbers";

export type Input = Readonly<Record<string, unknown>>;

/** The input, or in words why it is none. */
export function readInput(written: string): Input | string {
  const text = withExactNumbers(written.trim()) || "{}";
  try {
    return recordIn(text);
  } catch (error) {
    try {
      return recordIn(mended(text));
    } catch {
      return (error as Error).message;
    }
  }
}

function recordIn(text: string): Input {
  const read: unknown = JSON.parse(text);
  if (typeof read === "object" && read !== null && !Array.isArray(read)) return read as Input;
  throw new Error("it is something else");
}

function mended(json: string): string {
  const pieces: string[] = [];
  let isText = false;
  /** A comma that nothing has followed yet. */
  let comma = -1;
  for (let at = 0; at < json.length; at += 1) {
    const letter = json.charAt(at);
    if (isText && letter === "\\") {
      pieces.push(letter + json.charAt(at + 1));
      at += 1;
    } else if (isText && letter < " ") pieces.push(JSON.stringify(letter).slice(1, -1));
    else {
      if (letter === '"') isText = !isText;
      const isEnd = !isText && (letter === "}" || letter === "]");
      if (isEnd && comma >= 0) pieces[comma] = "";
      if (letter.trim() !== "") comma = !isText && letter === "," ? pieces.length : -1;
      pieces.push(letter);
    }
  }
  if (comma >= 0) pieces[comma] = "";
  return pieces.join("");
}
