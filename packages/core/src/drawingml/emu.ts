// Drawings give their lengths in these units, of which each common measure has a whole number.

export const EMU_PER_INCH = 914_400;
export const EMU_PER_POINT = 12_700;
/** Twentieths of a point. */
export const EMU_PER_TWIP = 635;
/** Pixels of a page, of which an inch has 96. */
export const EMU_PER_PIXEL = 9525;

/** Texts and tables have these. */
export const TWIPS_PER_POINT = 20;
export const TWIPS_PER_PIXEL = 15;
export const POINTS_PER_PIXEL = 0.75;
