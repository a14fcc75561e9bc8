// Texts of servers, without what could hide or turn around a part of them.

import { cutText } from "@orvane/protocol/cut-text";

const unseen = /[\p{Cc}\p{Cf}\p{Zl}\p{Zp}\p{Co}\p{Cs}]/gu;

/** Line ends and tabs stay; emoji keep what joins them. */
export function harmlessText(text: string, mostCharacters: number): string {
  const cut = text.length > mostCharacters ? `${cutText(text, mostCharacters)} …` : text;
  return cut
    .replace(/\r\n?/g, "\n")
    .replace(unseen, (character) => (/[\n\t\u200d]/.test(character) ? character : ""));
}
