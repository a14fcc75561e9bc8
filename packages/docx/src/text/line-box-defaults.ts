// What a line is as high as where no font says it. Shares of the font size.

export const defaultAscentRatio = 0.8;
export const defaultDescentRatio = 0.2;
/** The single line of a font without measures of its own. */
export const defaultLineHeightRatio = 1.3;
/** And of East Asian text, which stands further apart. */
export const eastAsianSingleLineFactor = 1.3;
