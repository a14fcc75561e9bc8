// `npm run look`: pictures of every screen of the running application, in both themes
// and at both sizes, in a folder outside the tree. `npm run look -- FOLDER ja th` takes
// them in these languages instead.

import { spawnSync } from "node:child_process";
import { chownSync, cpSync, mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { build } from "./build.mjs";
import { ensureChromium } from "./chromium.mjs";
import { findOrdinaryUser } from "./ordinary-user.mjs";
import { ensurePackages, root } from "./packages.mjs";

ensurePackages();
ensureChromium();
await build();
const [folder = join(tmpdir(), "orvane-look"), ...languages] = process.argv.slice(2);
mkdirSync(folder, { recursive: true });
const user = findOrdinaryUser();
if (user) lookAs(user);
else await look();
console.log(`Pictures in ${folder}`);
process.exit();

async function look() {
  const { runnerImport } = await import("vite");
  const walk = join(root, "apps", "desktop", "e2e", "look.ts");
  /** @type {{ module: typeof import("../apps/desktop/e2e/look.ts") }} */
  const { module } = await runnerImport(walk, { configFile: false, logLevel: "warn" });
  await module.look(folder, languages);
}

/**
 * The same once more, as somebody who may have no way to the folder that was asked for.
 * @param {{ uid: number, gid: number }} user
 */
function lookAs(user) {
  const own = mkdtempSync(join(tmpdir(), "orvane-look-"));
  chownSync(own, user.uid, user.gid);
  const args = [fileURLToPath(import.meta.url), own, ...languages];
  const env = { ...process.env, HOME: own };
  const { status } = spawnSync(process.execPath, args, {
    ...user,
    env,
    stdio: ["ignore", "ignore", "inherit"],
  });
  cpSync(own, folder, { recursive: true });
  rmSync(own, { recursive: true, force: true });
  if (status !== 0) process.exit(1);
}
