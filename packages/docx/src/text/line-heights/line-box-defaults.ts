// What a line is as high as where no font says it. Shares of the font size.

export const defaultAscentRatio = 0.8;
export const defaultDescentRatio = 0.2;
/** How much further apart lines of East Asian text stand. */
export const eastAsianSingleLineFactor = 1.3;
