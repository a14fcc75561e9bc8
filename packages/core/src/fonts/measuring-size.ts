/**
 * The size in pixels at which texts are measured. A canvas rounds heights to whole pixels, so it is
 * large; and it is one for all, since machines take a while for each size of a font at first.
 */
export const MEASURING_SIZE_PX = 1024;
