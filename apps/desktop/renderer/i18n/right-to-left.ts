/** Hebrew, Arabic and their kin. A text that is split here keeps these letters as parts. */
export const rightToLeftLetters = /([\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]+)/;
