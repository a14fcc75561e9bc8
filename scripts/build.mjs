// Builds what `npm start` runs: the pages, the shell with its two page scripts, and
// the local core. A build without changes since the last one takes no time.

import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./packages.mjs";

const desktop = join(root, "apps", "desktop");
const stamp = join(desktop, "dist", "built-from");
const sources = ["apps/desktop", "packages", "scripts/build.mjs", "package-lock.json"];

/** Names, sizes and times of all sources. @param {string} path @param {import("node:crypto").Hash} hash */
function addState(path, hash) {
  const found = statSync(path);
  if (!found.isDirectory()) {
    hash.update(`${path}\0${found.size}\0${found.mtimeMs}\n`);
    return;
  }
  for (const name of readdirSync(path).sort()) {
    if (!/^(?:node_modules|dist|e2e|.*\.node)$|\.(?:test|bench)\.tsx?$/.test(name))
      addState(join(path, name), hash);
  }
}

function stateOfSources() {
  const hash = createHash("sha256");
  for (const source of sources) addState(join(root, source), hash);
  return hash.digest("hex");
}

export async function build({ packaged = false } = {}) {
  const state = `${stateOfSources()} ${packaged}`;
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === state) return;
  console.log("Building …");
  const { build: bundle } = await import("vite");
  const { version } = JSON.parse(readFileSync(join(desktop, "package.json"), "utf8"));
  const shellDir = join(desktop, "dist", "shell");
  const define = { __APP_VERSION__: JSON.stringify(version), __PACKAGED__: String(packaged) };

  // The shell looks for the core where a compiled module would lie, under its name.
  const system = process.platform === "darwin" ? "darwin" : `${process.platform}-${process.arch}`;
  const coreDir = join(desktop, "resources", `desktop-napi.${system}.node`);

  /** @param {string} entry @param {string} fileName */
  const pageScript = (entry, fileName) =>
    bundle({
      configFile: false,
      logLevel: "warn",
      root: desktop,
      build: {
        outDir: shellDir,
        emptyOutDir: false,
        lib: {
          entry: join(desktop, entry),
          formats: ["iife"],
          name: "script",
          fileName: () => fileName,
        },
      },
    });

  await Promise.all([
    bundle({ configFile: join(desktop, "vite.config.ts"), logLevel: "warn" }),
    bundle({
      configFile: false,
      logLevel: "warn",
      root: desktop,
      define,
      build: {
        outDir: shellDir,
        emptyOutDir: false,
        target: "node20",
        minify: false,
        ssr: join(desktop, "shell", "main.ts"),
        rollupOptions: { output: { entryFileNames: "main.js", chunkFileNames: "[name].js" } },
      },
      ssr: { noExternal: true },
    }),
    bundle({
      configFile: false,
      logLevel: "warn",
      root: desktop,
      build: {
        outDir: coreDir,
        emptyOutDir: true,
        target: "node20",
        minify: false,
        ssr: join(root, "packages", "local-core", "src", "index.ts"),
        rollupOptions: { output: { format: "cjs", entryFileNames: "index.cjs" } },
      },
      ssr: { noExternal: true, external: ["better-sqlite3"] },
    }),
    pageScript("shell/bridge/main.ts", "bridge.js"),
    pageScript("platform/page/relay.ts", "relay.js"),
  ]);
  writeFileSync(join(coreDir, "package.json"), JSON.stringify({ main: "index.cjs" }));
  mkdirSync(join(desktop, "dist"), { recursive: true });
  writeFileSync(stamp, state);
}
