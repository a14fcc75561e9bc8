// `npm run serve`: the core without windows, for applications on other computers.

import { ensurePackages } from "./packages.mjs";
import { runProgram } from "./run-program.mjs";

ensurePackages();
process.env.NODE_ENV = "production";
const { buildService } = await import("./build-service.mjs");
runProgram(await buildService());
