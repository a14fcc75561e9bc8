// A message without the blanks around it, as it is sent and as it is copied.

/** Cells and code that were pasted may begin and end with tabs, and mean something by them. */
export function trimmedText(text: string): string {
  const words = text.trim();
  if (!words.includes("\n")) return words;
  const start = text.indexOf(words);
  const [before = ""] = text.slice(0, start).split(/[^\t]/).slice(-1);
  const [after = ""] = /^\t*/.exec(text.slice(start + words.length)) ?? [];
  return before + words + after;
}
