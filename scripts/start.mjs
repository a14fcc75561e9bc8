// `npm start`: sets up what is missing, builds what has changed, opens the window.

import { spawn } from "node:child_process";
import { join } from "node:path";
import { build } from "./build.mjs";
import { ensureChromium } from "./chromium.mjs";
import { ensurePackages, root } from "./packages.mjs";

// What takes seconds to find out comes before what takes minutes.
const chromium = ensureChromium();
ensurePackages();
await build();
const main = join(root, "apps", "desktop", "dist", "shell", "main.js");
const application = spawn(process.execPath, [main, ...process.argv.slice(2)], {
  stdio: "inherit",
  env: { ...process.env, ORVANE_CHROMIUM: chromium },
});
for (const signal of /** @type {const} */ (["SIGINT", "SIGTERM"])) {
  process.on(signal, () => application.kill(signal));
}
application.on("exit", (code) => process.exit(code ?? 1));
