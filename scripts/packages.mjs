// Installs the packages of the lock file, unless this tree already has them. What it
// has stands in a lock file of npm's own inside node_modules.

import { spawnSync } from "node:child_process";
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

export const root = fileURLToPath(new URL("..", import.meta.url));

// An older Node fails in the middle of things, after minutes of installing.
const [major = 0, minor = 0] = process.versions.node.split(".").map(Number);
const needed = major > 20 ? "22.12" : "20.19";
if (major + minor / 100 < Number(needed)) {
  console.error(`Orvane needs Node ${needed} or newer; this is ${process.versions.node}.`);
  process.exit(1);
}

/** @typedef {Record<string, { version?: string, optional?: boolean, devOptional?: boolean }>} Packages */

/** @param {string} path @returns {Packages} */
function packagesIn(path) {
  return JSON.parse(readFileSync(path, "utf8")).packages;
}

function isInstalled() {
  const installedLock = join(root, "node_modules", ".package-lock.json");
  if (!existsSync(installedLock)) return false;
  const installed = packagesIn(installedLock);
  const wanted = Object.entries(packagesIn(join(root, "package-lock.json")));
  return wanted.every(([path, { version, optional, devOptional }]) => {
    const found = installed[path];
    // Optional ones are for other systems.
    return found ? found.version === version : optional || devOptional || path === "";
  });
}

/** @param {string} folder */
export function isWritable(folder) {
  try {
    accessSync(existsSync(folder) ? folder : dirname(folder), constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

/** Where a folder belongs to somebody else, all works that needs no change there. @param {string} folder */
export function ensureWritable(folder) {
  if (isWritable(folder)) return;
  console.error(
    `Something has to be installed or built in ${folder}, and you can't write there.\n` +
      "Start it once as the owner of that folder, or make a copy of the whole tree that is yours.",
  );
  process.exit(1);
}

export function ensurePackages() {
  // Compiled packages fit one generation of Node.
  const builtFor = join(root, "node_modules", ".node-modules-version");
  const { modules } = process.versions;
  const fitsNode = !existsSync(builtFor) || readFileSync(builtFor, "utf8") === modules;
  if (fitsNode && isInstalled()) {
    if (existsSync(builtFor)) return;
  } else {
    ensureWritable(join(root, "node_modules"));
    console.log("Installing packages …");
    const npm = process.platform === "win32" ? "npm.cmd" : "npm";
    // Where no compiled package can be fetched, this Node's own headers serve to make one.
    const nodedir = dirname(dirname(process.execPath));
    const hasHeaders = existsSync(join(nodedir, "include", "node", "node.h"));
    // What is there already stays: compiling takes minutes.
    const command = fitsNode && existsSync(builtFor) ? ["install", "--no-save"] : ["ci"];
    const result = spawnSync(npm, [...command, "--include=dev", "--no-audit", "--no-fund"], {
      cwd: root,
      env: { ...(hasHeaders && { npm_config_nodedir: nodedir }), ...process.env },
      stdio: "inherit",
      shell: process.platform === "win32",
    });
    if (result.status !== 0) {
      console.error(
        "\nThe packages could not be installed. Check the connection; if the lines above name gyp, " +
          "install python3, make and g++. Then start again.",
      );
      process.exit(result.status ?? 1);
    }
  }
  try {
    writeFileSync(builtFor, modules);
  } catch {
    // Somebody else has installed them by hand, and starts it from here, too.
  }
}
