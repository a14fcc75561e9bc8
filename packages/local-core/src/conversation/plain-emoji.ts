/** Asks for the picture of a character that may also have a plain face. */
export const PICTURE_SIGN = "\ufe0f";

/** Lists and keyboards write one emoji with or without that sign: here it is always the same. */
export function plainEmoji(emoji: string): string {
  return emoji.replaceAll(PICTURE_SIGN, "");
}
