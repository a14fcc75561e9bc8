// Builds what `npm start` runs: the pages, the shell with its two page scripts, and
// the local core. A build without changes since the last one takes no time.

import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./packages.mjs";

const desktop = join(root, "apps", "desktop");
const stamp = join(desktop, "dist", "built-from");
const sources = [
  "apps/desktop",
  "packages",
  "scripts/build.mjs",
  "scripts/chromium.mjs",
  "package-lock.json",
];

const coreSources = join(root, "packages", "local-core", "src");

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
  hash.update(`${process.env.ORVANE_SERVICE_ORIGIN}\0`);
  for (const source of sources) addState(join(root, source), hash);
  return hash.digest("hex");
}

export async function build() {
  const state = stateOfSources();
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === state) return;
  console.log("Building …");
  await bundleAll({ dist: join(desktop, "dist"), resources: join(desktop, "resources") });
  writeFileSync(stamp, state);
}

const spellCheckerForms = ["hunspell-asm", "emscripten-wasm-loader"].map((name) => ({
  find: new RegExp(`^${name}$`),
  replacement: join(root, "node_modules", name, "dist", "cjs", "index.js"),
}));

/**
 * @typedef {object} BundleOptions
 * @property {string} dist Gets the folders "shell" and "renderer".
 * @property {string} resources Gets the core.
 * @property {boolean} [packaged]
 * @property {string} [version] That of the application, unless a test says otherwise.
 * @property {{ url: string, publicKey: string } | null} [releaseFeed]
 * @property {string | null} [crashEndpoint]
 */

/** @param {BundleOptions} options */
export async function bundleAll({
  dist,
  resources,
  packaged = false,
  version,
  releaseFeed = null,
  crashEndpoint = null,
}) {
  // Whoever reads a configuration first decides for all: development's React is slow.
  process.env.NODE_ENV = "production";
  const { build: bundle, runnerImport } = await import("vite");
  // The configuration reaches packages of this tree, which are TypeScript.
  const { module: pages } = await runnerImport(join(desktop, "vite.config.ts"), {
    configFile: false,
    logLevel: "warn",
  });
  const manifest = JSON.parse(readFileSync(join(desktop, "package.json"), "utf8"));
  const shellDir = join(dist, "shell");
  const service = {
    __SERVICE_ORIGIN__: JSON.stringify(process.env.ORVANE_SERVICE_ORIGIN ?? ""),
  };
  const define = {
    ...service,
    __APP_VERSION__: JSON.stringify(version ?? manifest.version),
    __PACKAGED__: String(packaged),
    __BUILD_SETTINGS__: JSON.stringify({ releaseFeed, crashEndpoint }),
  };

  // The shell looks for the core where a compiled module would lie, under its name.
  const system = process.platform === "darwin" ? "darwin" : `${process.platform}-${process.arch}`;
  const coreDir = join(resources, `desktop-napi.${system}.node`);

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

  /** @param {string} entry @param {string} fileName */
  const program = (entry, fileName) =>
    bundle({
      configFile: false,
      logLevel: "warn",
      root: desktop,
      define,
      // The module forms of the spell checker's packages call what they can't.
      resolve: { alias: spellCheckerForms },
      build: {
        outDir: shellDir,
        emptyOutDir: false,
        target: "node20",
        minify: false,
        ssr: join(desktop, entry),
        rollupOptions: { output: { entryFileNames: fileName, chunkFileNames: "[name].js" } },
      },
      ssr: { noExternal: true },
    });

  await Promise.all([
    bundle({
      ...pages.default,
      configFile: false,
      logLevel: "warn",
      define: { ...pages.default.define, ...service },
      // Languages of code and diagrams are large, and only load where they show.
      build: {
        ...pages.default.build,
        outDir: join(dist, "renderer"),
        chunkSizeWarningLimit: 5000,
      },
    }),
    program("shell/main.ts", "main.js"),
    program("shell/core/core-thread.ts", "core-thread.js"),
    program("platform/chromium/spelling-thread.ts", "spelling-thread.js"),
    program("shell/updates/install-release.ts", "install-release.mjs"),
    bundle({
      configFile: false,
      logLevel: "warn",
      root: desktop,
      define: service,
      build: {
        outDir: coreDir,
        emptyOutDir: true,
        target: "node20",
        minify: false,
        ssr: true,
        rollupOptions: {
          // It starts the thread for documents, which lies beside it.
          input: {
            index: join(coreSources, "index.ts"),
            "office-thread": join(coreSources, "office", "office-thread.ts"),
          },
          output: { format: "cjs", entryFileNames: "[name].js" },
        },
      },
      ssr: { noExternal: true, external: ["better-sqlite3"] },
    }),
    pageScript("shell/bridge/main.ts", "bridge.js"),
    pageScript("platform/page/relay.ts", "relay.js"),
  ]);
  mkdirSync(coreDir, { recursive: true });
  writeFileSync(join(coreDir, "package.json"), JSON.stringify({ main: "index.js" }));
}

if (process.argv[1] === join(root, "scripts", "build.mjs")) await build();
