// What a message says, what lists show of that, and what the index holds. All are worked out once,
// when it is stored: reading a text takes a while.

import { withoutCardMark } from "@orvane/protocol/card-answer";
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import { wordsOf } from "@orvane/protocol/prose/words";
import { foldForSearch } from "@orvane/protocol/search-text";
import type { MessageRow } from "../store/rows.ts";
import { latestWords } from "./listed.ts";

/** Letters and lines of a message; what stands behind them is left as it was written. */
const MOST_READ = 40_000;
const MOST_LINES = 1000;

type Texts = Pick<MessageRow, "words" | "search_text" | "line">;

/** Behind this stands where the links of a message lead: nobody sees it, but some look for it. */
export const ADDRESSES = "\f";

export function textsOf(plainText: string, author: MessageRow["author_kind"]): Texts {
  const by = author === "agent" ? "agent" : "person";
  const end = endOfRead(plainText);
  const { text, addresses } = wordsOf(withoutCardMark(plainText.slice(0, end)), {
    isByPerson: by === "person",
  });
  const all = end < plainText.length ? `${text}\n${plainText.slice(end)}` : text;
  const words = addresses.length > 0 ? `${all}${ADDRESSES}${addresses.join("\n")}` : all;
  // The index holds runs of three characters. With two blanks behind it, each letter begins one.
  return {
    words,
    search_text: `${foldForSearch(words)}  `,
    line: stripPreviewMarkup(latestWords(plainText).preview, by),
  };
}

/** Between two lines or words, wherever there are any. */
function endOfRead(text: string): number {
  const lineBreak = /\r\n?|\n/g;
  let end = 0;
  for (let line = 0; line < MOST_LINES; line += 1) {
    if (!lineBreak.test(text) || lineBreak.lastIndex > MOST_READ)
      return text.length > MOST_READ
        ? text.lastIndexOf(" ", MOST_READ) + 1 || MOST_READ
        : text.length;
    end = lineBreak.lastIndex;
  }
  return end;
}
