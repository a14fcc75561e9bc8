// Draws a sheet of text in every direction, and tells which families are installed:
//   node packages/core/scripts/text-sheet.mjs FILE.png ["Family, Family"]
// Without a file the page stays open at the address that is printed, with a field to
// type families into.

import { fileURLToPath } from "node:url";
import { chromium } from "playwright";
import { createServer } from "vite";
import { findChromium } from "../../../scripts/chromium.mjs";

const [file, families] = process.argv.slice(2);
const server = await createServer({
  root: fileURLToPath(new URL("..", import.meta.url)),
  configFile: false,
  logLevel: "error",
  server: { host: "127.0.0.1", port: 0 },
});
await server.listen();
const address = new URL("/scripts/text-sheet/index.html", server.resolvedUrls?.local[0]);
if (families) address.searchParams.set("families", families);

if (file) {
  const browser = await chromium.launch({ executablePath: findChromium() });
  try {
    const page = await browser.newPage({
      viewport: { width: 1000, height: 900 },
      deviceScaleFactor: 2,
    });
    await page.goto(address.href);
    await page.waitForSelector("[data-ready]");
    await page.screenshot({ path: file, fullPage: true });
    console.log(await page.innerText("#families"));
  } finally {
    await browser.close();
    await server.close();
  }
} else {
  console.log(address.href);
}
