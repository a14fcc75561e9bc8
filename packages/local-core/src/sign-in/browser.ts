// The browser of this machine. Where the system has none, or none that opens, the one
// that shows our windows serves.

import { spawn } from "node:child_process";
import { findChromium } from "../../../../scripts/chromium.mjs";

/** A browser that ends later than this was closed by the person. */
const REFUSAL_MS = 5000;

export function openBrowser(url: string): void {
  openWith(openersFor(url), url);
}

function openWith([opener, ...others]: readonly (readonly string[])[], url: string): void {
  const [command, ...args] = opener ?? [];
  if (!command) {
    // For the terminal alone: what the console says is also logged.
    process.stderr.write(`[Core] no browser was found. Open this address yourself: ${url}\n`);
    return;
  }
  const startedAt = Date.now();
  const browser = spawn(command, args, { stdio: "ignore", detached: true });
  browser.once("error", () => openWith(others, url));
  browser.once("exit", (code) => {
    if (code && Date.now() - startedAt < REFUSAL_MS) openWith(others, url);
  });
  browser.unref();
}

function openersFor(url: string): string[][] {
  const { BROWSER } = process.env;
  const own = findChromium();
  // Root's Chromium opens only without its sandbox.
  const asRoot = process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : [];
  return [
    ...(BROWSER ? [[BROWSER, url]] : []),
    {
      darwin: ["open", url],
      win32: ["rundll32", "url.dll,FileProtocolHandler", url],
    }[process.platform as string] ?? ["xdg-open", url],
    ...(own ? [[own, ...asRoot, "--no-first-run", `--app=${url}`]] : []),
  ];
}
