// Builds what `npm start` runs: the pages, the shell with its two page scripts, and
// the local core. A build without changes since the last one takes no time.

import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { ensureWritable, root } from "./packages.mjs";

const desktop = join(root, "apps", "desktop");
const stamp = join(desktop, "dist", "built-from");
const sources = ["apps/desktop", "packages", "scripts", "package-lock.json"];

/** Names, sizes and times of all sources. @param {string} path @param {import("node:crypto").Hash} hash */
function addState(path, hash) {
  const found = statSync(path);
  if (!found.isDirectory()) {
    hash.update(`${path}\0${found.size}\0${found.mtimeMs}\n`);
    return;
  }
  for (const name of readdirSync(path).sort()) {
    if (!/^(?:node_modules|dist|e2e)$|\.(?:test|bench)\.tsx?$/.test(name))
      addState(join(path, name), hash);
  }
}

function stateOfSources() {
  const hash = createHash("sha256");
  hash.update(`${process.env.ORVANE_SERVICE_ORIGIN}\0`);
  for (const source of sources) addState(join(root, source), hash);
  return hash.digest("hex");
}

export async function build() {
  const state = stateOfSources();
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === state) return;
  ensureWritable(join(desktop, "dist"));
  console.log("Building …");
  await bundleAll({ dist: join(desktop, "dist") });
  writeFileSync(stamp, state);
}

/** Called by whoever changes what was built. */
export function forgetBuild() {
  rmSync(stamp, { force: true });
}

/** @param {import("./bundle.mjs").ProgramOptions} options */
export async function bundleAll(options) {
  // Whoever reads a configuration first decides for all: development's React is slow.
  process.env.NODE_ENV = "production";
  const { bundlePages, bundlePrograms } = await import("./bundle.mjs");
  await Promise.all([bundlePages(join(options.dist, "renderer")), bundlePrograms(options)]);
}

if (process.argv[1] === join(root, "scripts", "build.mjs")) await build();
