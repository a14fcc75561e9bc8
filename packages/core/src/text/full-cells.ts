// Browsers draw East Asian marks beside each other in half their cells. Documents say for
// themselves where that is wanted, so marks are kept from seeing each other.

import { withFewerMarks } from "./fewer-marks.ts";

const mark =
  "·‘’“”\\u3001-\\u3003\\u3008-\\u3011\\u3014-\\u301f\\u30fb\\uff01-\\uff0f\\uff1a-\\uff65";
const hasMark = new RegExp(`[${mark}]`);
const seams = new RegExp(`(?<=[${mark}\\u3000])(?=[${mark}])`, "g");
/** Takes no room, and ends no line. */
const wordJoiner = "\u2060";

/** The text as a canvas has to be given it, to measure and to draw. */
export function inFullCells(text: string): string {
  const shaped = withFewerMarks(text);
  return shaped.length > 1 && hasMark.test(shaped) ? shaped.replace(seams, wordJoiner) : shaped;
}
