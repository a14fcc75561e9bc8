import { cutText } from "@orvane/protocol/cut-text";

/** As much of a text as a teammate is told at once. It hears when there is more of it. */
export const beginningOf = (text: string, most: number, hasMore = false): string =>
  text.length > most || hasMore ? `${cutText(text, most)}\n… (the rest is left out)` : text;
