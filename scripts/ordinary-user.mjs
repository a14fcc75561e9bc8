// Started as root, the browser has no sandbox, files have no owner that matters, and much
// else is as nobody ever sees it. There `npm run look` and the end-to-end tests run as an
// ordinary user, if any can: ORVANE_TEST_USER names another one by number, and 0 keeps root.

import { spawnSync } from "node:child_process";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { findChromium } from "./chromium.mjs";
import { root } from "./packages.mjs";

/** Every Linux has this user, and no file is theirs. */
const NOBODY = 65534;

/** Vitest calls it once, before the end-to-end tests. */
export function setup() {
  process.env.ORVANE_TEST_USER = String(findOrdinaryUser()?.uid ?? 0);
}

/**
 * Undefined where everything runs as whoever starts it.
 * @returns {{ uid: number, gid: number } | undefined}
 */
export function findOrdinaryUser() {
  if (process.platform !== "linux" || process.getuid?.() !== 0) return;
  const id = Number(process.env.ORVANE_TEST_USER ?? NOBODY);
  if (id === 0) return;
  const reason = whatKeepsOut(id);
  if (!reason) return { uid: id, gid: id };
  console.log(`No ordinary user can run the application here, so it runs as root: ${reason}`);
  return undefined;
}

/**
 * Tries what they need: this tree, a folder of their own, and what browsers build their
 * sandbox of.
 * @param {number} id
 */
function whatKeepsOut(id) {
  const script = `
    const { accessSync, constants, mkdtempSync, rmdirSync } = require("node:fs");
    const [browser, temporary, ...files] = process.argv.slice(1);
    try {
      accessSync(browser, constants.X_OK);
      for (const file of files) accessSync(file, constants.R_OK);
      rmdirSync(mkdtempSync(temporary));
    } catch ({ message }) {
      console.error(message);
      process.exit(1);
    }`;
  const needed = [
    findChromium() ?? "",
    join(tmpdir(), "orvane-user-"),
    join(root, "apps", "desktop", "dist", "shell", "main.js"),
    join(root, "node_modules", "better-sqlite3", "package.json"),
  ];
  const namespaces = ["--user", "--map-root-user", "--pid", "--net", "--fork"];
  const args = [...namespaces, process.execPath, "-e", script, ...needed];
  const { status, stderr, error } = spawnSync("unshare", args, {
    uid: id,
    gid: id,
    cwd: "/",
    encoding: "utf8",
  });
  return status === 0 ? undefined : (stderr || String(error)).trim();
}
