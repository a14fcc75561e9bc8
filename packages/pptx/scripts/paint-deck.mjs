// Paints the slides of a .pptx or .ppt in Chromium, as the viewer does:
//   node packages/pptx/scripts/paint-deck.mjs deck.pptx [folder] [--slide 3] [--width 960]
// Writes a PNG for each slide beside the deck, or into the folder, and tells how long
// the slide took to paint, for the first time and again. Slides count from 1.

import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join, parse } from "node:path";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { chromium } from "playwright";
import { createServer } from "vite";
import { ensureChromium } from "../../../scripts/chromium.mjs";

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { slide: { type: "string" }, width: { type: "string", default: "960" } },
});
const [deck, folder = dirname(deck ?? "")] = positionals;
if (deck === undefined) {
  console.error("usage: paint-deck.mjs DECK.pptx [FOLDER] [--slide NUMBER] [--width PIXELS]");
  process.exit(1);
}
mkdirSync(folder, { recursive: true });

const pageText = `<!doctype html><link rel="icon" href="data:,">
<body><script type="module" src="/packages/pptx/scripts/deck-painting.ts"></script></body>`;
const server = await createServer({
  configFile: false,
  logLevel: "error",
  root: fileURLToPath(new URL("../../..", import.meta.url)),
  optimizeDeps: { entries: ["packages/pptx/scripts/deck-painting.ts"] },
  server: { port: 0, host: "127.0.0.1", watch: null, hmr: false },
  plugins: [
    {
      name: "deck",
      configureServer({ middlewares }) {
        middlewares.use("/deck.pptx", (_request, response) => response.end(readFileSync(deck)));
        middlewares.use("/painting", (_request, response) => {
          response.setHeader("content-type", "text/html");
          response.end(pageText);
        });
      },
    },
  ],
});
await server.listen();
const browser = await chromium.launch({ executablePath: ensureChromium() });
const page = await browser.newPage();
page.on("console", (message) => console.log(message.text()));
page.on("pageerror", (error) => console.error(error));
await page.goto(`${server.resolvedUrls?.local[0]}painting`);

const slideCount = await page.evaluate("openDeck()");
const numbers = values.slide
  ? [Number(values.slide)]
  : Array.from({ length: slideCount }, (_, at) => at + 1);
for (const number of numbers) {
  const { png, first, again } = await page.evaluate(`paint(${number - 1}, ${values.width})`);
  const file = join(folder, `${parse(deck).name}-${number}.png`);
  writeFileSync(file, Buffer.from(png, "base64"));
  console.log(`${file}  ${first.toFixed(1)} ms, again ${again.toFixed(1)} ms`);
}
await browser.close();
await server.close();
