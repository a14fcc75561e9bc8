// Prints a value as a number format shows it:
//   node packages/core/scripts/format-value.mjs 45000.75 "yyyy-mm-dd hh:mm" [--locale de-DE] [--1904]

import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { runnerImport } from "vite";

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { locale: { type: "string" }, 1904: { type: "boolean" } },
});
const [value, code] = positionals;
if (value === undefined) {
  console.error('usage: format-value.mjs VALUE ["CODE"] [--locale TAG] [--1904]');
  process.exit(1);
}
const engine = fileURLToPath(
  new URL("../src/excel-number-format/format-number.ts", import.meta.url),
);
const { module } = await runnerImport(engine);
console.log(module.formatTextValue(value, code, values["1904"], true, values.locale));
