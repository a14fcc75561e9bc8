import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { build } from "vite";
import { ensureWritable, isWritable, root } from "./packages.mjs";

const service = join(root, "packages", "service");

/**
 * Gives the program's path. It finds its database only from inside the service's package.
 * @param {string} folder
 */
export async function buildService(folder = join(service, "dist")) {
  const program = join(folder, "main.js");
  // Its owner has built it: others can run that, and no more.
  if (existsSync(program) && !isWritable(folder)) return program;
  ensureWritable(folder);
  const desktop = join(root, "apps", "desktop", "package.json");
  const { version } = JSON.parse(readFileSync(desktop, "utf8"));
  await build({
    configFile: false,
    logLevel: "warn",
    root,
    define: { __APP_VERSION__: JSON.stringify(version) },
    build: {
      outDir: folder,
      emptyOutDir: false,
      target: "node20",
      minify: false,
      ssr: true,
      rollupOptions: {
        // The core starts the program for documents, which lies beside it.
        input: {
          main: join(service, "src", "main.ts"),
          "office-program": join(root, "packages/local-core/src/office/office-program.ts"),
        },
        output: { entryFileNames: "[name].js" },
      },
    },
    ssr: { noExternal: true, external: ["better-sqlite3"] },
  });
  return program;
}

if (process.argv[1] === join(root, "scripts", "build-service.mjs")) await buildService();
