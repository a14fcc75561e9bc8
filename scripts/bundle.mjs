// How the application's parts are bundled: the pages, and the programs behind them.

import { readFileSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { build, runnerImport } from "vite";
import { root } from "./packages.mjs";

const desktop = join(root, "apps", "desktop");
const quiet = /** @type {const} */ ({ configFile: false, logLevel: "warn", root: desktop });
/** A busy machine is no fault of ours. */
const checks = { bundlerTimings: false };
const service = {
  __SERVICE_ORIGIN__: JSON.stringify(process.env.ORVANE_SERVICE_ORIGIN ?? ""),
};
const spellCheckerForms = ["hunspell-asm", "emscripten-wasm-loader"].map((name) => ({
  find: new RegExp(`^${name}$`),
  replacement: join(root, "node_modules", name, "dist", "cjs", "index.js"),
}));

/** @returns {Promise<{ default: import("vite").UserConfig, documentPages: import("vite").UserConfig[] }>} */
async function readPagesConfig() {
  // It reaches packages of this tree, which are TypeScript.
  return (await runnerImport(join(desktop, "vite.config.ts"), quiet)).module;
}

/** @param {import("vite").UserConfig} config @returns {import("vite").InlineConfig} */
function withService(config) {
  return { ...config, configFile: false, define: { ...config.define, ...service } };
}

/** What a server of all pages needs. */
export async function pagesConfig() {
  return withService((await readPagesConfig()).default);
}

/** @param {string} folder */
async function bundlePages(folder) {
  const configs = await readPagesConfig();
  // A running application has its pages until all of the next ones are there.
  const outDir = `${folder}-next`;
  rmSync(outDir, { recursive: true, force: true });
  const bundle = (/** @type {import("vite").UserConfig} */ config) =>
    build({
      ...withService(config),
      logLevel: "warn",
      // Languages of code and diagrams are large, and only load where they show.
      build: {
        ...config.build,
        outDir,
        emptyOutDir: false,
        chunkSizeWarningLimit: 5000,
        rolldownOptions: { ...config.build?.rolldownOptions, checks },
      },
      worker: {
        ...config.worker,
        rolldownOptions: { ...config.worker?.rolldownOptions, checks },
      },
    });
  await Promise.all([configs.default, ...configs.documentPages].map(bundle));
  rmSync(folder, { recursive: true, force: true });
  renameSync(outDir, folder);
}

/**
 * @typedef {object} ProgramOptions
 * @property {string} dist Gets the folders "shell" and "core".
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
  dist,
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
  const output = (/** @type {string} */ folder) => ({
    outDir: join(dist, folder),
    emptyOutDir: false,
    watch: watch ? {} : null,
  });

  /** @param {string} entry @param {string} fileName */
  const pageScript = (entry, fileName) =>
    build({
      ...quiet,
      build: {
        ...output("shell"),
        lib: {
          entry: join(desktop, entry),
          formats: ["iife"],
          name: "script",
          fileName: () => fileName,
        },
      },
    });

  /** @param {string} folder @param {Record<string, string>} files The source of each. */
  const programs = (folder, files) =>
    build({
      ...quiet,
      define,
      // The module forms of the spell checker's packages call what they can't.
      resolve: { alias: spellCheckerForms },
      build: {
        ...output(folder),
        target: "node20",
        minify: false,
        ssr: true,
        rolldownOptions: {
          checks,
          input: Object.fromEntries(
            Object.entries(files).map(([name, source]) => [name, join(desktop, source)]),
          ),
          output: { entryFileNames: "[name]", chunkFileNames: "[name].js" },
        },
      },
      ssr: { noExternal: true, external: ["better-sqlite3"] },
    });

  return Promise.all([
    programs("shell", { "main.js": "shell/main.ts" }),
    programs("core", {
      "core-thread.js": "shell/core/core-thread.ts",
      // The core starts it, and looks for it beside itself.
      "office-program.js": "../../packages/local-core/src/office/office-program.ts",
    }),
    programs("shell", { "spelling-thread.js": "platform/chromium/spelling-thread.ts" }),
    programs("shell", { "start.js": "shell/updates/start-newest.ts" }),
    pageScript("shell/bridge/main.ts", "bridge.js"),
    pageScript("platform/page/relay.ts", "relay.js"),
  ]);
}

if (process.argv[1] === join(root, "scripts", "bundle.mjs")) {
  /** @type {ProgramOptions} */
  const options = JSON.parse(process.argv[2] ?? "");
  await Promise.all([bundlePages(join(options.dist, "renderer")), bundlePrograms(options)]);
}
