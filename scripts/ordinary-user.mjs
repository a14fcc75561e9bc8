// Started as root, the browser has no sandbox, files have no owner that matters, and much
// else is as nobody ever sees it. So the application can run as an ordinary user there:
// `npm run look` lets it, and the end-to-end tests do where ORVANE_TEST_USER names one by
// its number.

import { spawnSync } from "node:child_process";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { findChromium } from "./chromium.mjs";
import { root } from "./packages.mjs";

/** Every Linux has this user, and no file is theirs. */
const NOBODY = 65534;

/**
 * Undefined where the application runs as whoever starts it.
 * @returns {{ uid: number, gid: number } | undefined}
 */
export function ordinaryUser() {
  const id = Number(process.env.ORVANE_TEST_USER ?? 0);
  return id > 0 && process.getuid?.() === 0 ? { uid: id, gid: id } : undefined;
}

/** From here on the application runs as somebody else than root, if anybody can run it. */
export function becomeOrdinary() {
  if (process.platform !== "linux" || process.getuid?.() !== 0) return;
  if (process.env.ORVANE_TEST_USER) return;
  if (canRun(NOBODY)) process.env.ORVANE_TEST_USER = String(NOBODY);
  else console.log("No ordinary user can run the application here, so it runs as root.");
}

/** Tries what they need: this tree, a folder of their own, and what browsers build their sandbox of. */
function canRun(/** @type {number} */ id) {
  const script = `
    const { accessSync, constants, mkdtempSync, rmdirSync } = require("node:fs");
    const [browser, temporary, ...files] = process.argv.slice(1);
    accessSync(browser, constants.X_OK);
    for (const file of files) accessSync(file, constants.R_OK);
    rmdirSync(mkdtempSync(temporary));`;
  const needed = [
    findChromium() ?? "",
    join(tmpdir(), "orvane-user-"),
    join(root, "apps", "desktop", "dist", "shell", "main.js"),
    join(root, "node_modules", "better-sqlite3", "package.json"),
  ];
  const namespaces = ["--user", "--map-root-user", "--pid", "--net", "--fork"];
  const args = [...namespaces, process.execPath, "-e", script, ...needed];
  const { status } = spawnSync("unshare", args, { uid: id, gid: id, cwd: "/", stdio: "ignore" });
  return status === 0;
}
