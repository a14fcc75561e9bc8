// Installs the packages of the lock file, unless this tree already has them. What it
// has stands in a lock file of npm's own inside node_modules.

import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

export const root = fileURLToPath(new URL("..", import.meta.url));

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

export function ensurePackages() {
  // Compiled packages fit one generation of Node.
  const builtFor = join(root, "node_modules", ".node-modules-version");
  const { modules } = process.versions;
  const fitsNode = !existsSync(builtFor) || readFileSync(builtFor, "utf8") === modules;
  if (!fitsNode || !isInstalled()) {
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
    if (result.status !== 0) process.exit(result.status ?? 1);
  }
  writeFileSync(builtFor, modules);
}
