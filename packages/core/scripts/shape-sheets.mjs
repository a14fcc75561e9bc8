// Draws sheets of all preset shapes, lines and patterns, to be looked at:
//   node packages/core/scripts/shape-sheets.mjs [FOLDER]
// and with --compare also lets LibreOffice draw the same shapes and tells where the
// filled areas differ (Debian: libreoffice-impress-nogui and poppler-utils).

import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { servePage, withPage } from "./served-page.mjs";
import { drawElsewhere } from "./sheets/libreoffice.mjs";

/** So much of the filled area must agree. */
const WANTED = 0.98;
/**
 * The named exceptions must still agree this far, or they count as unexplained.
 */
const WANTED_OF_EXCEPTIONS = 0.9;

const tinyTabs = "its tabs are a dozen pixels wide, and half a pixel apart";
const exceptions = new Map([
  ["funnel", "LibreOffice leaves out a piece of the rim on the right"],
  ["cornerTabs", tinyTabs],
  ["plaqueTabs", tinyTabs],
  ["squareTabs", tinyTabs],
]);

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { compare: { type: "boolean" } },
});
/**
 * Without a folder argument, each run gets a new temporary one.
 */
const folder = positionals[0] ?? mkdtempSync(join(tmpdir(), "shape-sheets-"));
mkdirSync(folder, { recursive: true });

await withPage(await servePage("/scripts/sheets/index.html"), {}, async (page) => {
  // The functions below are called on window.sheets, so nothing can be drawn until the page has
  // set it.
  await page.waitForFunction(() => window.sheets);
  const count = await page.evaluate(() => window.sheets.count);
  for (let index = 0; index < count; index++) {
    // The callback runs in the page and cannot see index, which is why it is passed as an
    // argument.
    const png = await page.evaluate((sheet) => window.sheets.shapes(sheet), index);
    writeFileSync(join(folder, `shapes-${index + 1}.png`), png, "base64");
  }
  const lines = await page.evaluate(() => window.sheets.lines());
  writeFileSync(join(folder, "lines.png"), lines, "base64");
  const patterns = await page.evaluate(() => window.sheets.patterns());
  writeFileSync(join(folder, "patterns.png"), patterns, "base64");
  console.log(`The sheets are in ${folder}`);

  if (values.compare) {
    const { shapes, lines } = await drawElsewhere();
    writeFileSync(join(folder, "libreoffice-lines.png"), lines, "base64");
    const results = [];
    // The index selects the sheet to compare with, so the pictures have to keep the order of the
    // sheets.
    for (const [index, png] of shapes.entries()) {
      writeFileSync(join(folder, `libreoffice-${index + 1}.png`), png, "base64");
      results.push(
        ...(await page.evaluate(({ index, png }) => window.sheets.compareShapes(index, png), {
          index,
          png,
        })),
      );
    }
    // A shape without an overlap counts neither as differing nor as filled.
    const differing = results.filter(({ overlap }) => overlap !== undefined && overlap < WANTED);
    for (const { name, proportion, overlap = 0 } of differing) {
      const reason = exceptions.get(name);
      console.log(
        `${name} (${proportion}): ${(overlap * 100).toFixed(1)} %${reason ? `; ${reason}` : ""}`,
      );
    }
    const filled = results.filter(({ overlap }) => overlap !== undefined).length;
    console.log(`${filled - differing.length} of ${filled} filled shapes agree.`);
    // A funnel at 0.95 is printed with its reason but passes, while one at 0.85 does not; a shape
    // without an entry already fails at 0.97.
    const unexplained = differing.filter(
      ({ name, overlap = 0 }) => !exceptions.has(name) || overlap < WANTED_OF_EXCEPTIONS,
    );
    // Setting the code instead of exiting lets withPage still close the browser and the server.
    if (unexplained.length > 0) process.exitCode = 1;
  }
});
