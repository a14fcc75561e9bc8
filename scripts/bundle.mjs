// How the application's parts are bundled: the pages, and the programs behind them.

import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { build, runnerImport } from "vite";
import { root } from "./packages.mjs";

const desktop = join(root, "apps", "desktop");
const coreSources = join(root, "packages", "local-core", "src");
const quiet = /** @type {const} */ ({ configFile: false, logLevel: "warn", root: desktop });
/** A busy machine is no fault of ours. */
const checks = { pluginTimings: false };
const service = {
  __SERVICE_ORIGIN__: JSON.stringify(process.env.ORVANE_SERVICE_ORIGIN ?? ""),
};
const spellCheckerForms = ["hunspell-asm", "emscripten-wasm-loader"].map((name) => ({
  find: new RegExp(`^${name}$`),
  replacement: join(root, "node_modules", name, "dist", "cjs", "index.js"),
}));

/** @returns {Promise<import("vite").InlineConfig>} */
export async function pagesConfig() {
  // It reaches packages of this tree, which are TypeScript.
  const { module } = await runnerImport(join(desktop, "vite.config.ts"), quiet);
  const { default: config } = /** @type {{ default: import("vite").UserConfig }} */ (module);
  return { ...config, configFile: false, define: { ...config.define, ...service } };
}

/** @param {string} folder */
export async function bundlePages(folder) {
  const config = await pagesConfig();
  await build({
    ...config,
    logLevel: "warn",
    // Languages of code and diagrams are large, and only load where they show.
    build: {
      ...config.build,
      outDir: folder,
      chunkSizeWarningLimit: 5000,
      rolldownOptions: { ...config.build?.rolldownOptions, checks },
    },
  });
}

/**
 * @typedef {object} ProgramOptions
 * @property {string} folder
 * @property {string} resources Gets the core.
 * @property {boolean} [packaged]
 * @property {string} [version] That of the application, unless a test says otherwise.
 * @property {{ url: string, publicKey: string } | null} [releaseFeed]
 * @property {string | null} [crashEndpoint]
 * @property {boolean} [watch] Bundles again whatever changes.
 */

/**
 * The shell with its threads and page scripts, and the core. Gives what each bundle gave:
 * its watcher, if they are watched.
 * @param {ProgramOptions} options
 */
export function bundlePrograms({
  folder,
  resources,
  packaged = false,
  version,
  releaseFeed = null,
  crashEndpoint = null,
  watch = false,
}) {
  const manifest = JSON.parse(readFileSync(join(desktop, "package.json"), "utf8"));
  const define = {
    ...service,
    __APP_VERSION__: JSON.stringify(version ?? manifest.version),
    __PACKAGED__: String(packaged),
    __BUILD_SETTINGS__: JSON.stringify({ releaseFeed, crashEndpoint }),
  };
  const output = { outDir: folder, emptyOutDir: false, watch: watch ? {} : null };

  /** @param {string} entry @param {string} fileName */
  const pageScript = (entry, fileName) =>
    build({
      ...quiet,
      build: {
        ...output,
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
    build({
      ...quiet,
      define,
      // The module forms of the spell checker's packages call what they can't.
      resolve: { alias: spellCheckerForms },
      build: {
        ...output,
        target: "node20",
        minify: false,
        ssr: join(desktop, entry),
        rolldownOptions: {
          checks,
          output: { entryFileNames: fileName, chunkFileNames: "[name].js" },
        },
      },
      ssr: { noExternal: true },
    });

  // The shell looks for the core where a compiled module would lie, under its name.
  const system = process.platform === "darwin" ? "darwin" : `${process.platform}-${process.arch}`;
  const coreDir = join(resources, `desktop-napi.${system}.node`);
  mkdirSync(coreDir, { recursive: true });
  writeFileSync(join(coreDir, "package.json"), JSON.stringify({ main: "index.js" }));

  return Promise.all([
    build({
      ...quiet,
      define: service,
      build: {
        ...output,
        outDir: coreDir,
        target: "node20",
        minify: false,
        ssr: true,
        rolldownOptions: {
          checks,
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
    program("shell/main.ts", "main.js"),
    program("shell/core/core-thread.ts", "core-thread.js"),
    program("platform/chromium/spelling-thread.ts", "spelling-thread.js"),
    program("shell/updates/install-release.ts", "install-release.mjs"),
    pageScript("shell/bridge/main.ts", "bridge.js"),
    pageScript("platform/page/relay.ts", "relay.js"),
  ]);
}
