// `npm start`: sets up what is missing, builds what has changed, opens the window.

import { join } from "node:path";
import { build } from "./build.mjs";
import { ensureChromium } from "./chromium.mjs";
import { ensurePackages, root } from "./packages.mjs";
import { runProgram } from "./run-program.mjs";

// What takes seconds to find out comes before what takes minutes.
const chromium = ensureChromium();
ensurePackages();
await build();
const main = join(root, "apps", "desktop", "dist", "shell", "main.js");
runProgram(main, { ...process.env, ORVANE_CHROMIUM: chromium });
