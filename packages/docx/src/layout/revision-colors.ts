// Tracked changes show in the colour of whoever made them.

import { getOrMake } from "@orvane/core/get-or-make";

const palette = [
  "#C00000",
  "#0070C0",
  "#00B050",
  "#7030A0",
  "#E97132",
  "#196B24",
  "#9E480E",
  "#525252",
] as const;

/** Everybody who changed the text gets a colour, in the order of appearance. */
export function revisionColors(): (author: string | undefined) => string {
  const colors = new Map<string, string>();
  return (author) => {
    if (author === undefined) return palette[0];
    return getOrMake(colors, author, () => palette[colors.size % palette.length] ?? palette[0]);
  };
}
