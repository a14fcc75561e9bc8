// A page of this folder's, served from its source and opened in Chromium.

import { fileURLToPath } from "node:url";
import { chromium } from "playwright";
import { createServer } from "vite";
import { findChromium } from "../../../scripts/chromium.mjs";

/**
 * The address of a page, by its path below this package, and how to end its server.
 * @param {string} path
 */
export async function servePage(path) {
  const server = await createServer({
    root: fileURLToPath(new URL("..", import.meta.url)),
    configFile: false,
    logLevel: "error",
    server: { host: "127.0.0.1", port: 0 },
  });
  await server.listen();
  return { address: new URL(path, server.resolvedUrls?.local[0]), close: () => server.close() };
}

/**
 * Ends browser and server when `use` is done with the page.
 * @param {{ address: URL, close: () => Promise<void> }} served
 * @param {import("playwright").BrowserContextOptions} options
 * @param {(page: import("playwright").Page) => Promise<void>} use
 */
export async function withPage({ address, close }, options, use) {
  const browser = await chromium.launch({ executablePath: findChromium() });
  try {
    const page = await browser.newPage(options);
    page.on("pageerror", (error) => console.error(error));
    await page.goto(address.href);
    await use(page);
  } finally {
    await browser.close();
    await close();
  }
}
