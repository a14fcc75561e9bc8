import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";

/** Where the shell's own code lies when it is built. */
export const shellDir = dirname(fileURLToPath(import.meta.url));
export const rendererDistDir = join(shellDir, "..", "renderer");
export const coreThread = join(shellDir, "..", "core", "core-thread.js");
