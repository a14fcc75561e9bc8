// Signs that markdown gives a meaning, where they stand for themselves.

/** Behind a backslash, whoever writes means one of these as it stands. "C:\new" holds none. */
export const ownMark = "[*_~`[\\]<>#$|]";

/** In "D:\\a\\_work" each of them counts, and so does the left arm of a shrug. */
export const markingBackslash = String.raw`(?<!¯|(?<![^\s"'(])(?:[a-zA-Z]:|\\\\[\w.-])\S{0,200})\\`;

/** With its last bracket escaped as well, "[HR]" would be a formula. */
const marks = /[*_~`[<>#$|]/g;

/** A text of which no letter is to be taken for a mark. */
export const withMarksEscaped = (text: string): string => text.replace(marks, "\\$&");

/** Names of many files, as "*.*" and all with a folder "**", and the faces "*_*" and "(*^_^*)". */
export const starredName =
  /(?<![\p{L}\p{N}*])(?:\*[._]\*(?![\p{L}\p{N}*])|(?<=\()\*(?:[^\s\p{L}\p{N}()*]|ω){1,8}\*(?=\))|\*\*\/(?:[\w.{},-]+\/)*\*[\w./{},*-]*)/u;

/** Where signs wait that are no marks, until all marks are gone: as characters that no text has. */
const KEPT = 0x10_ff00;

export const keepSigns = (text: string): string =>
  text.replace(/[!-/:-@[-`{-~]/g, (sign) => String.fromCodePoint(KEPT + sign.charCodeAt(0)));

export const putBackSigns = (text: string): string =>
  text.replace(/[\u{10ff21}-\u{10ff7e}]/gu, (kept) =>
    String.fromCharCode((kept.codePointAt(0) ?? 0) - KEPT),
  );
