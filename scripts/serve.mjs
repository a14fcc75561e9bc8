// `npm run serve`: the core without windows, for applications on other computers.

import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { ensurePackages, root } from "./packages.mjs";
import { runProgram } from "./run-program.mjs";

ensurePackages();
process.env.NODE_ENV = "production";
// A process that has bundled keeps hundreds of megabytes until it ends, so it is one of its own.
const builder = join(root, "scripts", "build-service.mjs");
const { status } = spawnSync(process.execPath, [builder], { stdio: "inherit" });
if (status !== 0) process.exit(status ?? 1);
await runProgram(join(root, "packages", "service", "dist", "main.js"));
