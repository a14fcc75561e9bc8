/** Hebrew, Arabic and their kin. */
export const rightToLeftLetters = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]+/;

const isolated = (text: string) => `\u2066${text}\u2069`;

/** Each name in a path keeps its place there, and its ending stands last, whichever way it is read. */
export const isolateNames = (path: string): string =>
  path.replace(/[^\\/\n]+/g, (name) => (rightToLeftLetters.test(name) ? isolated(name) : name));

const words = new RegExp(rightToLeftLetters, "g");

/** Such words take the signs around them along: `rm א 1` isn't `rm 1 א`. */
export const isolateWords = (command: string): string => command.replace(words, isolated);

/** A path that is copied with our signs in it leads nowhere. */
export const withoutIsolation = (text: string): string => text.replace(/[\u2066\u2069]/g, "");
