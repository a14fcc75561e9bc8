// `npm run serve`: the core without windows, for applications on other computers.

import { spawn } from "node:child_process";
import { ensurePackages } from "./packages.mjs";

ensurePackages();
process.env.NODE_ENV = "production";
const { buildService } = await import("./build-service.mjs");
const program = await buildService();
const service = spawn(process.execPath, [program, ...process.argv.slice(2)], {
  stdio: "inherit",
});
for (const signal of /** @type {const} */ (["SIGINT", "SIGTERM"]))
  process.on(signal, () => service.kill(signal));
service.on("exit", (code) => process.exit(code ?? 1));
