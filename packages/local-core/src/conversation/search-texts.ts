// What a message says, what lists show of that, and what the index holds. All are worked out once,
// when it is stored: reading a text takes a while.

import { withoutCardMark } from "@orvane/protocol/card-answer";
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import { wordsOf } from "@orvane/protocol/prose/words";
import { foldForSearch } from "@orvane/protocol/search-text";
import type { MessageRow } from "../store/rows.ts";
import { latestWords } from "./listed.ts";

/** Letters of a message; what stands behind them is left as it was written. */
const MOST_READ = 40_000;

type Texts = Pick<MessageRow, "words" | "search_text" | "line">;

/** Behind this stands where the links of a message lead: nobody sees it, but some look for it. */
export const ADDRESSES = "\f";

export function textsOf(plainText: string, author: MessageRow["author_kind"]): Texts {
  const by = author === "agent" ? "agent" : "person";
  const { text, addresses } = wordsOf(withoutCardMark(plainText.slice(0, MOST_READ)), {
    isByPerson: by === "person",
  });
  const all = text + plainText.slice(MOST_READ);
  const words = addresses.length > 0 ? `${all}${ADDRESSES}${addresses.join("\n")}` : all;
  // The index holds runs of three characters. With two blanks behind it, each letter begins one.
  return {
    words,
    search_text: `${foldForSearch(words)}  `,
    line: stripPreviewMarkup(latestWords(plainText).preview, by),
  };
}
