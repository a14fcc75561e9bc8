// Format, lint, import arrows and types of the whole tree, at the same time.

import { spawn } from "node:child_process";
import { join } from "node:path";
import { checkNames } from "./check-names.mjs";
import { checkLayers } from "./layers.mjs";
import { ensurePackages, root } from "./packages.mjs";
import { checkShapes } from "./shapes.mjs";

/** @param {string} name @param {string[]} args */
function run(name, args) {
  return new Promise((resolve) => {
    const child = spawn(join(root, "node_modules", ".bin", name), args, {
      cwd: root,
      stdio: "inherit",
      shell: process.platform === "win32",
    });
    child.on("exit", (code) => resolve(code === 0));
  });
}

/**
 * What held the last time needn't be checked again.
 * @param {string} project
 */
const remembered = (project) => [
  "--incremental",
  "--tsBuildInfoFile",
  join(root, "node_modules", ".cache", "types", project),
];

export async function check() {
  ensurePackages();
  const projects = [
    "tsconfig.json",
    "tsconfig.pure.json",
    "tsconfig.node.json",
    "tsconfig.page.json",
  ];
  const results = await Promise.all([
    run("biome", ["check", "--error-on-warnings", "."]),
    ...projects.map((project) => run("tsc", ["-p", project, ...remembered(project)])),
    // Exports, files and packages that nobody needs.
    run("knip", ["--cache"]),
    checkLayers(),
    checkNames(),
    checkShapes(),
  ]);
  return results.every(Boolean);
}

if (process.argv[1] === join(root, "scripts", "check.mjs")) {
  process.exit((await check()) ? 0 : 1);
}
