// Draws a sheet with one chart of each kind, to be looked at:
//   node packages/core/scripts/chart-sheets.mjs [FILE.png] [NAME…]
// With names only the charts whose titles hold one of them.

import { writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { servePage, withPage } from "./served-page.mjs";

const [file = join(tmpdir(), "charts.png"), ...names] = process.argv.slice(2);
await withPage(await servePage("/scripts/chart-sheets/index.html"), {}, async (page) => {
  await page.waitForFunction(() => window.drawCharts);
  const png = await page.evaluate((wanted) => window.drawCharts(wanted), names);
  writeFileSync(file, png, "base64");
  console.log(file);
});
