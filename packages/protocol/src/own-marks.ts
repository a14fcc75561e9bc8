// Signs that markdown gives a meaning, where they stand for themselves.

/** Behind a backslash, whoever writes means one of these as it stands. "C:\new" holds none. */
export const ownMark = "[*_~`[\\]<>#$|]";

/** With its last bracket escaped as well, "[HR]" would be a formula. */
const marks = /[*_~`[<>#$|]/g;

/** A text of which no letter is to be taken for a mark. */
export const withMarksEscaped = (text: string): string => text.replace(marks, "\\$&");

/** Names of many files, as "*.*" and all with a folder "**", and the faces "*_*" and "(*^_^*)". */
export const starredName =
  /(?<![\p{L}\p{N}*.!?)])(?:\*[._]\*(?![\p{L}\p{N}*])|(?<=\()\*(?:[^\s\p{L}\p{N}()*]|ω){1,8}\*(?=\))|\*\*\/(?:[\w.{},-]+\/)*\*[\w./{},*-]*)/u;
