// Browsers want to have a copy at once. One that takes longer is asked for again by the page.

/**
 * Whether it was copied. The browser puts this question to the text that it has marked itself,
 * which is none here, so the answer is given from above; whoever hears the event later finds it
 * answered. A reader who went on elsewhere may have copied something since, and keeps that.
 */
export function askForCopy(document: Document, answer: (event: ClipboardEvent) => void): boolean {
  if (!document.hasFocus()) return false;
  let isAsked = false;
  const onCopy = (event: ClipboardEvent) => {
    isAsked = true;
    answer(event);
  };
  document.addEventListener("copy", onCopy, { capture: true });
  const isDone = document.execCommand("copy");
  document.removeEventListener("copy", onCopy, { capture: true });
  return isDone && isAsked;
}
