// `npm run serve`: the core without windows, for applications on other computers.

import { spawn } from "node:child_process";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { ensurePackages, root } from "./packages.mjs";

ensurePackages();
process.env.NODE_ENV = "production";
const { build } = await import("vite");
const desktop = join(root, "apps", "desktop");
const { version } = JSON.parse(readFileSync(join(desktop, "package.json"), "utf8"));
const outDir = join(root, "packages", "service", "dist");
await build({
  configFile: false,
  logLevel: "warn",
  root,
  define: { __APP_VERSION__: JSON.stringify(version) },
  build: {
    outDir,
    emptyOutDir: false,
    target: "node20",
    minify: false,
    ssr: join(root, "packages", "service", "src", "main.ts"),
    rollupOptions: { output: { entryFileNames: "main.js" } },
  },
  ssr: { noExternal: true, external: ["better-sqlite3"] },
});
const service = spawn(process.execPath, [join(outDir, "main.js"), ...process.argv.slice(2)], {
  stdio: "inherit",
});
for (const signal of /** @type {const} */ (["SIGINT", "SIGTERM"]))
  process.on(signal, () => service.kill(signal));
service.on("exit", (code) => process.exit(code ?? 1));
