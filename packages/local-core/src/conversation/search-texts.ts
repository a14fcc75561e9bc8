// What the index holds of a message.

import { foldForSearch } from "@orvane/protocol/search-text";
import { readableText } from "./readable-text.ts";

/** The index holds runs of three characters. With two blanks behind it, each letter begins one. */
export function searchTextOf(plainText: string): string {
  const { text, addresses } = readableText(plainText);
  return `${foldForSearch([text, ...addresses].join("\n"))}  `;
}
