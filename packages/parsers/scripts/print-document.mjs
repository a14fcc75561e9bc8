// Prints what the parser makes of a .docx:
//   node packages/parsers/scripts/print-document.mjs text.docx [--markdown]

import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { runnerImport } from "vite";

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { markdown: { type: "boolean" } },
});
const [file] = positionals;
if (file === undefined) {
  console.error("usage: print-document.mjs DOCUMENT.docx [--markdown]");
  process.exit(1);
}

/**
 * The parser's path is resolved from the script's own place, so the command works from any
 * directory.
 */
const source = fileURLToPath(new URL("../src/docx/document-archive.ts", import.meta.url));
const { module } = await runnerImport(source);
const archive = new module.DocumentArchive(readFileSync(file), 0n, 0n, 0n, 1);

if (values.markdown) console.log(archive.to_markdown());
else {
  // The cursor is opened before the first chunk is pulled. The number of pieces so far is the
  // index of the next one: 0, then 1, then 2. The end is asked for after a pull, so there is at
  // least one piece to take the frame from.
  archive.open_document_cursor(0, 0);
  const pieces = [];
  do {
    /** @type {Uint8Array} */
    const bytes = archive.pull_document_chunk(pieces.length, 0, 0, Number.MAX_SAFE_INTEGER);
    pieces.push(JSON.parse(new TextDecoder().decode(bytes)));
  } while (!archive.document_chunk_done());
  // The first piece gives every field but the body; from later ones only their bodies are kept,
  // joined in order.
  const [frame] = pieces;
  console.log(JSON.stringify({ ...frame, body: pieces.flatMap(({ body }) => body) }, null, 2));
}
