// The browser of this machine. Where there is none of the system's own, the one
// that shows our windows serves.

import { spawn } from "node:child_process";
import { accessSync, constants } from "node:fs";
import { delimiter, join } from "node:path";

export function openBrowser(url: string): void {
  const [command, ...args] = openerFor(url);
  if (!command) {
    console.warn(`[Core] no browser was found. Open this address yourself: ${url}`);
    return;
  }
  const opener = spawn(command, args, { stdio: "ignore", detached: true });
  opener.on("error", (error) => console.warn("[Core] the browser could not be opened:", error));
  opener.unref();
}

function openerFor(url: string): string[] {
  const { BROWSER, ORVANE_CHROMIUM } = process.env;
  if (BROWSER) return [BROWSER, url];
  if (process.platform === "darwin") return ["open", url];
  if (process.platform === "win32") return ["rundll32", "url.dll,FileProtocolHandler", url];
  if (onPath("xdg-open") && hasDesktopBrowser()) return ["xdg-open", url];
  const chromium = ORVANE_CHROMIUM ?? ["chromium", "google-chrome"].find(onPath);
  const root = process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : [];
  return chromium ? [chromium, ...root, "--no-first-run", `--app=${url}`] : [];
}

function hasDesktopBrowser(): boolean {
  return [
    "firefox",
    "firefox-esr",
    "google-chrome",
    "chromium",
    "brave-browser",
    "microsoft-edge",
  ].some(onPath);
}

function onPath(name: string): boolean {
  return (process.env.PATH ?? "").split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, name), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}
