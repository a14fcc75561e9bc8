/** Hebrew, Arabic and their kin. A text that is split here keeps these letters as parts. */
export const rightToLeftLetters = /([\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]+)/;

/** Each name in a path keeps its place there, and its ending stands last, whichever way it is read. */
export const isolateNames = (path: string): string =>
  path.replace(/[^\\/\n]+/g, (name) =>
    rightToLeftLetters.test(name) ? `\u2066${name}\u2069` : name,
  );
