// Texts of servers, without what could hide or turn around a part of them.

const unseen = /[\p{Cc}\p{Cf}\p{Zl}\p{Zp}\p{Co}\p{Cs}]/gu;

/** Line ends and tabs stay; emoji keep what joins them. */
export function plainText(text: string, mostCharacters: number): string {
  const cut = text.length > mostCharacters ? `${text.slice(0, mostCharacters)} …` : text;
  return cut
    .replace(/\r\n?/g, "\n")
    .replace(unseen, (character) => (/[\n\t\u200d]/.test(character) ? character : ""));
}
