// What becomes of a name that somebody typed. The core keeps it so, and pages offer to save
// nothing else.

import { cutText } from "./cut-text.ts";

/** These would turn around, or break, the sentences in which a name stands. */
const unnameable = /[\p{Cc}\u2028-\u202e\u2066-\u2069]+/gu;
const unseen = /^[\s\p{Cf}\u115f\u1160\u2800\u3164\uffa0]*$/u;

export const isUnseen = (text: string) => unseen.test(text);

/** Names stand in lists, buttons and questions: in one line, and to be seen. */
export function nameFrom(written: string, length = Number.POSITIVE_INFINITY): string {
  const name = written.replace(unnameable, " ").trim();
  return isUnseen(name) ? "" : cutText(name, length);
}

/** The name that a file gets beside others of its name: "Plan (1).docx". */
export function numberedName(name: string, number: number): string {
  if (number === 0) return name;
  const dot = name.lastIndexOf(".");
  const end = dot > 0 ? dot : name.length;
  return `${name.slice(0, end)} (${number})${name.slice(end)}`;
}

/** A name as people read it: nobody can tell two agents apart by what is not to be seen. */
export const readName = (name: string) =>
  name
    .normalize("NFKC")
    .replace(/\p{Default_Ignorable_Code_Point}+/gu, "")
    .replace(/\s+/g, " ")
    .trim()
    .toLowerCase();
