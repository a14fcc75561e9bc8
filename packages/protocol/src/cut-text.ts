/** The text has at most `length` units, and never half a character. */
export function cutText(text: string, length: number): string {
  if (text.length <= length) return text;
  const isPair = /[\ud800-\udbff]/.test(text.charAt(length - 1));
  return text.slice(0, isPair ? length - 1 : length);
}

/** The beginning of a longer line says that it goes on. */
export const lineBeginning = (line: string, length = 80): string =>
  line.length > length ? `${cutText(line, length - 1).trimEnd()}…` : line;
