// Draws a sheet with one chart of each kind, to be looked at:
//   node packages/core/scripts/chart-sheets.mjs [FILE.png] [NAME…]
// With names only the charts whose titles hold one of them.

import { writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { chromium } from "playwright";
import { createServer } from "vite";
import { findChromium } from "../../../scripts/chromium.mjs";

const [file = join(tmpdir(), "charts.png"), ...names] = process.argv.slice(2);
const server = await createServer({
  root: fileURLToPath(new URL("..", import.meta.url)),
  configFile: false,
  logLevel: "error",
  server: { host: "127.0.0.1", port: 0 },
});
await server.listen();
const browser = await chromium.launch({ executablePath: findChromium() });
try {
  const page = await browser.newPage();
  page.on("pageerror", (error) => console.error(error));
  await page.goto(new URL("/scripts/chart-sheets/index.html", server.resolvedUrls?.local[0]).href);
  await page.waitForFunction(() => window.drawCharts);
  const png = await page.evaluate((wanted) => window.drawCharts(wanted), names);
  writeFileSync(file, png, "base64");
  console.log(file);
} finally {
  await browser.close();
  await server.close();
}
