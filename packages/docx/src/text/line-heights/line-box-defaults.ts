// What a line is as high as where no font says it. Shares of the font size.

export const DEFAULT_ASCENT_RATIO = 0.8;
export const DEFAULT_DESCENT_RATIO = 0.2;
/** How much further apart lines of East Asian text stand. */
export const EAST_ASIAN_SINGLE_LINE_FACTOR = 1.3;
