// Arabic letters are as wide as the form that their neighbours give them. Here each form has a
// sign of its own, so that words are summed up like those of letters that stand by themselves.

import { withJoiners } from "@orvane/core/text/joined-letters";
import { joinsToNext, joinsToPrevious } from "@orvane/core/text/unicode/character-properties";

/** Letters and the stroke that lengthens them, without marks, between spaces and the like. */
const plainWord =
  /^([ !"'(),.:«»\u060c-]*)([\u0621-\u063a\u0640-\u064a\u067e\u0686\u0698\u06a9\u06af\u06cc]+)([ !"'(),.:«»\u060c-]*)$/;
const FIRST_LETTER = 0x600;
const LAM = 0x644;
/** A lam makes one sign with them, which takes the place of a letter that words don't have. */
const alefs = [0x622, 0x623, 0x625, 0x627];
/** Four for each letter. No text that is summed up has the characters in their places. */
const FIRST_FORM = 0x2800;
const JOINS_PREVIOUS = 1;
const JOINS_NEXT = 2;

/** From left to right; nothing for text that has to be measured as a whole. */
export function formsOf(text: string): string | undefined {
  const [, before, word, behind] = plainWord.exec(text) ?? [];
  if (word === undefined) return undefined;
  let forms = "";
  let joins = 0;
  for (let at = 0; at < word.length; at++) {
    const code = word.charCodeAt(at);
    const alef = code === LAM ? alefs.indexOf(word.charCodeAt(at + 1)) : -1;
    if (alef >= 0) at += 1;
    const goesOn =
      alef < 0 &&
      at + 1 < word.length &&
      joinsToNext(code) &&
      joinsToPrevious(word.charCodeAt(at + 1));
    if (goesOn) joins |= JOINS_NEXT;
    const letter = alef < 0 ? code - FIRST_LETTER : alef;
    forms = String.fromCharCode(FIRST_FORM + 4 * letter + joins) + forms;
    joins = goesOn ? JOINS_PREVIOUS : 0;
  }
  return before + forms + behind;
}

/** What a canvas has to be given for some of them. */
export function textOfForms(signs: string): string {
  const isForm = (at: number) => signs.charCodeAt(at) >= FIRST_FORM;
  let from = 0;
  while (from < signs.length && !isForm(from)) from++;
  let word = "";
  let end = from;
  let joins = 0;
  for (; end < signs.length && isForm(end); end++) {
    const form = signs.charCodeAt(end) - FIRST_FORM;
    const letter = form >> 2;
    const alef = alefs[letter];
    word = String.fromCharCode(...(alef ? [LAM, alef] : [FIRST_LETTER + letter])) + word;
    // The last letter stands at the left.
    joins = (end === from ? form & JOINS_NEXT : joins & JOINS_NEXT) | (form & JOINS_PREVIOUS);
  }
  const joinsPrevious = (joins & JOINS_PREVIOUS) > 0;
  const joinsNext = (joins & JOINS_NEXT) > 0;
  return signs.slice(0, from) + withJoiners(word, { joinsPrevious, joinsNext }) + signs.slice(end);
}
