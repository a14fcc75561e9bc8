// All that must hold: checks, then every test. Sets up a fresh machine first.

import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { check } from "./check.mjs";
import { ensureChromium } from "./chromium.mjs";
import { ensurePackages, root } from "./packages.mjs";

ensurePackages();
ensureChromium();
if (!(await check())) process.exit(1);
const { build } = await import("./build.mjs");
await build();
const vitest = join(root, "node_modules", "vitest", "vitest.mjs");
const result = spawnSync(process.execPath, [vitest, "run", ...process.argv.slice(2)], {
  cwd: root,
  stdio: "inherit",
});
process.exit(result.status ?? 1);
