// Builds what `npm start` runs: the pages, the shell with its two page scripts, and
// the local core. A build without changes since the last one takes no time.

import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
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

/**
 * A process that has bundled keeps hundreds of megabytes until it ends, so it is one of its own.
 * @param {import("./bundle.mjs").ProgramOptions} options
 */
export async function bundleAll(options) {
  const args = [join(root, "scripts", "bundle.mjs"), JSON.stringify(options)];
  // Development's React is slow.
  const env = { ...process.env, NODE_ENV: "production" };
  const [status] = await once(spawn(process.execPath, args, { stdio: "inherit", env }), "exit");
  if (status !== 0) throw new Error("The application could not be bundled");
}

if (process.argv[1] === join(root, "scripts", "build.mjs")) await build();
