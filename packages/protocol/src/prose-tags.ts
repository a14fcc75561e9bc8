// What agents write, for whoever reads it elsewhere than on its page: lists would show its tags,
// and marks that nothing ends.

import { placesIn } from "./prose/places.ts";
import { withRemarkTitles } from "./remark-titles.ts";
import { remembered } from "./remembered.ts";

const withinWords = new Set(
  "a b code del em font i ins kbd mark q s samp small span strike strong sub sup u var".split(" "),
);

/** Those that agents write where the characters themselves would do. */
const named: Readonly<Record<string, string>> = {
  "&nbsp;": " ",
  "&amp;": "&",
  "&lt;": "<",
  "&gt;": ">",
  "&quot;": '"',
  "&apos;": "'",
  "&#39;": "'",
};
const withCharacters = (text: string) =>
  text.replace(/&[a-z\d#]+;/g, (name) => named[name] ?? name);

const tagOrName = /<[a-z/!]|&[a-z#]/i;

/** What an agent wrote as pages show it: pictures are what they are called, and tags are gone. */
export const withoutTags = (text: string): string => (tagOrName.test(text) ? asRead(text) : text);

const asRead = remembered((text: string) => {
  const parts: string[] = [];
  let done = 0;
  for (const { kind, start, end } of placesIn(text, tagOrName, false)) {
    if (kind === "address") continue;
    const written = text.slice(start, end);
    const [, name = ""] = /^<\/?([a-z\d]+)/i.exec(written) ?? [];
    const [, , called = ""] = /\salt\s*=\s*(["'])(.*?)\1/is.exec(written) ?? [];
    const tag = withinWords.has(name.toLowerCase()) ? "" : ` ${called} `;
    parts.push(withCharacters(text.slice(done, start)), kind === "tag" ? tag : written);
    done = end;
  }
  return parts.join("") + withCharacters(text.slice(done));
}, 300);

export function answerAsRead(written: string, isCutOff = false): string {
  const text = withRemarkTitles(withoutTags(written));
  if (!isCutOff) return text;
  const start = text.lastIndexOf("\n\n") + 1;
  let last = text.slice(start);
  for (const mark of [/(?<!`)`(?!`)/g, /\*\*/g]) {
    const found = [...last.matchAll(mark)];
    const begun = found.length % 2 === 1 ? found.at(-1) : undefined;
    if (begun) last = last.slice(0, begun.index) + last.slice(begun.index + begun[0].length);
  }
  return text.slice(0, start) + last;
}
