// A message in one line, as lists and notices show it: with the words that its page has.

import { withoutCardMark } from "./card-answer.ts";
import { cutText } from "./cut-text.ts";
import { mayHoldMarks, wordsOf } from "./prose/words.ts";

/** Lists are given so much of a message. */
export const PREVIEW_LENGTH = 300;
/** More than any line shows. */
const LONGEST_PREVIEW = 1000;

/** The message itself shows what follows them unturned. */
const turningSigns = /[\u202d\u202e]/g;
/** The same lines are drawn again and again, and reading one takes a while. */
const known = new Map<string, string>();
const MOST_KNOWN = 2000;

/** What an agent wrote comes without its tags. */
export function stripPreviewMarkup(
  preview: string,
  by: "agent" | "person" = "agent",
  items: "with item marks" | "without item marks" = "with item marks",
): string {
  const text = withoutCardMark(cutText(preview, LONGEST_PREVIEW));
  if (!mayHoldMarks.test(text)) return inOneLine(text);
  const key = by + items + text;
  let line = known.get(key);
  if (line === undefined) {
    const isCut = text.length >= PREVIEW_LENGTH - 1;
    const hasItemMarks = items === "with item marks";
    const words = wordsOf(text, { isByPerson: by === "person", isCut, hasItemMarks });
    line = inOneLine(words.text);
    if (known.size >= MOST_KNOWN) known.clear();
    known.set(key, line);
  }
  return line;
}

const inOneLine = (text: string) => text.replace(turningSigns, "").replace(/\s+/g, " ").trim();
