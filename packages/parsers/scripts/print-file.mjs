// Prints what the parsers make of a .docx, .pptx or .xlsx:
//   node packages/parsers/scripts/print-file.mjs deck.pptx [--from 3]
// First comes what a viewer needs at once, then the rest piece by piece: slides from the one
// that is named, or the rows of that sheet. Both count from 1. With --markdown, it prints the
// words of a document or of slides, as teammates read them.

import { readFileSync } from "node:fs";
import { extname } from "node:path";
import { parseArgs } from "node:util";
import "../../../scripts/typescript.mjs";

// Whoever reads along has enough, as `head` does.
process.stdout.on("error", () => process.exit());

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { from: { type: "string", default: "1" }, markdown: { type: "boolean" } },
});
const [file = ""] = positionals;
const format = extname(file).slice(1).toLowerCase();
if (!["docx", "pptx", ...(values.markdown ? [] : ["xlsx"])].includes(format)) {
  console.error("usage: print-file.mjs FILE.docx|pptx|xlsx [--from NUMBER]");
  console.error("       print-file.mjs FILE.docx|pptx --markdown");
  process.exit(1);
}

/** @param {string} path */
const load = (path) => import(`../src/${path}.ts`);
const { OfficePackage } = await load("package/office-package");
const [Source] = Object.values(await load(`${format}/${format}-source`));
const limits = {
  maxArchiveEntryBytes: 0,
  maxTotalInflatedBytes: 0,
  maxArchiveEntries: 0,
  internalLimitScale: 1,
};
const { prepareCharts } = await load("chart/late-charts");
const { prepareReaders } = await load("docx/late-readers");
await Promise.all([prepareCharts({}), prepareReaders(() => load("docx/drawings/drawing-runs"))]);
const parts = new OfficePackage(readFileSync(file), limits);
const source = new Source(parts, limits);

if (values.markdown) {
  const { writeMarkdown } = await load(`${format}/markdown`);
  for (const piece of writeMarkdown(format === "docx" ? parts : source)) console.log(`${piece}\n`);
} else {
  /** @param {unknown} record */
  const print = (record) => console.log(JSON.stringify(record, null, 2));
  print(source.readFrame());
  const from = Number(values.from) - 1;
  await source.prepareReading?.(from);
  for (const piece of source.readPieces(from)) print(piece);
}
