// What the starter of a packaged application runs: this version, or a newer release that
// waits to be tried.

import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { outliveTerminal } from "@orvane/local-core/outlive-terminal";
import { hideLinks } from "../start/hide-links.ts";
import { Installation } from "./installation.ts";
import { tryNextRelease } from "./try-release.ts";

outliveTerminal();
hideLinks();
const installation = new Installation(join(dirname(fileURLToPath(import.meta.url)), "..", ".."));
const code = await tryNextRelease(installation, process.argv.slice(2)).catch((error) => {
  console.warn("[updater] the newer release was not tried:", error);
  return undefined;
});
if (code !== undefined) process.exit(code);
const main = new URL("main.js", import.meta.url).href;
await import(/* @vite-ignore */ main);
