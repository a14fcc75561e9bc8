// Habits that no linter's rule can hold: private members are `#name`, a module's fixed
// number is written in capitals, so that a reader knows it at sight, and the members of a
// record stand in it plainly, however many lines they take.

import { readFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./packages.mjs";
import { sourceFiles } from "./source-files.mjs";

/** Units and limits that embedders of the engine know by these names. */
const givenNames = [
  "emuPerPoint",
  "fontDeadlineMs",
  "decorationThicknessRatio",
  "strikeoutPositionRatio",
];
const rules = [
  {
    // A constructor has no name to mark.
    pattern: /^ +(?:(?:static|async|readonly|override|get|set) )*private (?!constructor\b).*/gm,
    advice: "write private members as #name",
  },
  { pattern: /^ *\.\.\.\{.*/gm, advice: "write the members themselves, without ...{ }" },
  {
    pattern: new RegExp(
      `^(?:export )?const (?!(?:${givenNames.join("|")})\\b)(?=\\w*[a-z])\\w+(?:: number)? = -?[\\d.][\\w.]*(?: [-+*/]+ -?[\\d.][\\w.]*)*;`,
      "gm",
    ),
    advice: "write a module's fixed number in capitals, as MOST_TRIES",
    // Tests name their own examples.
    passes: /\.(?:test|fixture|bench)\.|\/e2e\//,
  },
];

/** Prints what breaks them; tells whether nothing does. */
export function checkNames() {
  let isFine = true;
  for (const file of sourceFiles(["apps", "packages", "scripts"], /\.(?:tsx?|mjs)$/)) {
    const text = readFileSync(join(root, file), "utf8");
    for (const { pattern, advice, passes } of rules) {
      if (passes?.test(file)) continue;
      for (const found of text.matchAll(pattern)) {
        const line = text.slice(0, found.index).split("\n").length;
        console.error(`${file}:${line}: ${advice}: ${found[0].trim()}`);
        isFine = false;
      }
    }
  }
  return isFine;
}
