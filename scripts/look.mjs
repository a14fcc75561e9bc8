// `npm run look`: pictures of every screen of the running application, in both themes
// and at both sizes, in a folder outside the tree. `npm run look -- FOLDER ja th` takes
// them in these languages instead.

import { mkdirSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "./build.mjs";
import { ensureChromium } from "./chromium.mjs";
import { becomeOrdinary } from "./ordinary-user.mjs";
import { ensurePackages, root } from "./packages.mjs";

ensurePackages();
ensureChromium();
await build();
becomeOrdinary();
const { runnerImport } = await import("vite");
const walk = join(root, "apps", "desktop", "e2e", "look.ts");
/** @type {{ module: typeof import("../apps/desktop/e2e/look.ts") }} */
const { module } = await runnerImport(walk, { configFile: false, logLevel: "warn" });
const [folder = join(tmpdir(), "orvane-look"), ...languages] = process.argv.slice(2);
mkdirSync(folder, { recursive: true });
await module.look(folder, languages);
console.log(`Pictures in ${folder}`);
process.exit();
