// A message in one line, as lists and notices show it: with the words that its page has.

import { withoutCardMark } from "./card-answer.ts";
import { cutText } from "./cut-text.ts";
import { mayHoldMarks, wordsOf } from "./prose/words.ts";
import { remembered } from "./remembered.ts";

/** Lists are given so much of a message. */
export const PREVIEW_LENGTH = 300;
/** More than any line shows. */
const LONGEST_PREVIEW = 1000;

/** The message itself shows what follows them unturned. */
const turningSigns = /[\u202d\u202e]/g;

const knownLine = remembered((by: string, items: string, text: string) => {
  const isCut = text.length >= PREVIEW_LENGTH - 1;
  const hasItemMarks = items === "with item marks";
  return inOneLine(wordsOf(text, { isByPerson: by === "person", isCut, hasItemMarks }).text);
}, 2000);

/** What an agent wrote comes without its tags. */
export function stripPreviewMarkup(
  preview: string,
  by: "agent" | "person" = "agent",
  items: "with item marks" | "without item marks" = "with item marks",
): string {
  const text = withoutCardMark(cutText(preview, LONGEST_PREVIEW));
  return mayHoldMarks.test(text) ? knownLine(by, items, text) : inOneLine(text);
}

export const inOneLine = (text: string) =>
  text.replace(turningSigns, "").replace(/\s+/g, " ").trim();
