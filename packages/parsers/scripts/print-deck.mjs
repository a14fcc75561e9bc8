// Prints what the parser makes of a .pptx:
//   node packages/parsers/scripts/print-deck.mjs deck.pptx [--slide 3] [--markdown]
// Without a slide it prints the deck's facts and all slides. Slides count from 1.

import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { runnerImport } from "vite";

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { slide: { type: "string" }, markdown: { type: "boolean" } },
});
const [file] = positionals;
if (file === undefined) {
  console.error("usage: print-deck.mjs DECK.pptx [--slide NUMBER] [--markdown]");
  process.exit(1);
}
const source = fileURLToPath(new URL("../src/pptx/presentation-archive.ts", import.meta.url));
const { module } = await runnerImport(source);
const archive = new module.PresentationArchive(readFileSync(file), 0n, 0n, 0n, 1);
/** @param {Uint8Array} bytes */
const read = (bytes) => JSON.parse(new TextDecoder().decode(bytes));
/** @param {unknown} record */
const print = (record) => console.log(JSON.stringify(record, null, 2));
/** @param {number} index */
const slide = (index) => read(archive.pull_slide(index, 0, 0, Number.MAX_SAFE_INTEGER));

if (values.markdown) console.log(archive.to_markdown());
else if (values.slide !== undefined) print(slide(Number(values.slide) - 1));
else {
  const deck = read(archive.presentation_bootstrap());
  print(deck);
  for (let index = 0; index < deck.slideCount; index++) print(slide(index));
}
