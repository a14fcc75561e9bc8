// Some characters have no face, and turn the order of all that follows: a command, an address
// or the name of a file would read as another one. Each of them gets an element of its own,
// beyond which it turns nothing. Whoever copies the text still copies it.

import type { ElementContent, Text } from "hast";
import type { CodeLine } from "./colour-requests.ts";

/** Writers of Hebrew and Arabic have a use for the others. */
const inWords = /([\u202d\u202e])/;
const inCode = /([\u202a-\u202e\u2066-\u2069])/;

export function keepOrder(text: Text, isCode: boolean): ElementContent[] {
  const signs = isCode ? inCode : inWords;
  if (!signs.test(text.value)) return [text];
  return text.value.split(signs).map((value, index): ElementContent => {
    const part: Text = { type: "text", value };
    const isSign = index % 2 === 1;
    return isSign ? { type: "element", tagName: "bdi", properties: {}, children: [part] } : part;
  });
}

/** The same for the pieces of a line of code, which have a look each. */
export function keepCodeOrder(lines: readonly CodeLine[]): CodeLine[] {
  return lines.map((line) =>
    line.flatMap((piece) =>
      inCode.test(piece.content)
        ? piece.content.split(inCode).map((content, index) => ({
            ...piece,
            content,
            ...(index % 2 === 1 && { htmlStyle: { unicodeBidi: "isolate" } }),
          }))
        : [piece],
    ),
  );
}
