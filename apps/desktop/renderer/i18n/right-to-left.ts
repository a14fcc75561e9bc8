/** Hebrew, Arabic and their kin. A text that is split here keeps these letters as parts. */
export const rightToLeftLetters = /([\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]+)/;

/** Each name in a path keeps its place there, and its ending stands last, whichever way it is read. */
export const isolateNames = (path: string): string =>
  path.replace(/[^\\/\n]+/g, (name) =>
    rightToLeftLetters.test(name) ? `\u2066${name}\u2069` : name,
  );

/** A path that is copied with our signs in it leads nowhere. */
export const withoutIsolation = (text: string): string => text.replace(/[\u2066\u2069]/g, "");
