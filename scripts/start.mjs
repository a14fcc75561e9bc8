// `npm start`: sets up what is missing, builds what has changed, opens the window.

import { join } from "node:path";
import { build } from "./build.mjs";
import { ensureChromium } from "./chromium.mjs";
import { ensurePackages, root } from "./packages.mjs";
import { runProgram } from "./run-program.mjs";

// What takes seconds to find out comes before what takes minutes.
process.env.ORVANE_CHROMIUM = ensureChromium();
ensurePackages();
await build();
await runProgram(join(root, "apps", "desktop", "dist", "shell", "main.js"));
