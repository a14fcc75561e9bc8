// Writes the tables of what the symbol fonts draw at each of their codes:
//   node packages/core/scripts/build-symbol-tables.mjs
// See src/fonts/symbol-encoding.ts for their form.

import { writeFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { codePoint } from "dingbat-to-unicode";

const fonts = {
  symbolDeltas: "Symbol",
  wingdingsDeltas: "Wingdings",
  wingdings2Deltas: "Wingdings 2",
  wingdings3Deltas: "Wingdings 3",
  webdingsDeltas: "Webdings",
};

const lines = Object.entries(fonts).map(([name, font]) => {
  let last = 0;
  const items = Array.from({ length: 0xe0 }, (_, index) => {
    const value = codePoint(font, 0x20 + index)?.codePoint;
    // One code of Symbol stands for a maker's sign that Unicode does not have.
    if (value === undefined || (value >= 0xe000 && value <= 0xf8ff)) return "";
    const delta = (value - last).toString(36);
    last = value;
    return delta;
  });
  return `export const ${name} =\n  "${items.join(",").replace(/,+$/, "")}";\n`;
});

const target = new URL("../src/fonts/symbol-encoding-data.ts", import.meta.url);
writeFileSync(
  fileURLToPath(target),
  `// Written by scripts/build-symbol-tables.mjs; do not edit.\n\n${lines.join("\n")}`,
);
