// Pages of tests get their workers bundled, as those of the application do. Otherwise each document
// that opens asks the test server for hundreds of modules, which takes longer than most tests.

import { basename, dirname, resolve } from "node:path";
import { rolldown } from "rolldown";
import type { Plugin } from "vite";

const NESTED = /(new Worker\(\s*new URL\()"(\.[^"]+)"/g;

/** What a worker starts is bundled by itself, and no longer stands beside it. */
const nestedWorkers = {
  name: "nested-workers",
  transform: {
    filter: { code: NESTED },
    handler: (code: string, id: string) =>
      code.replace(NESTED, (_, start, path) => `${start}"${resolve(dirname(id), path)}"`),
  },
};

async function bundle(worker: string) {
  const modules = await rolldown({
    input: worker,
    platform: "browser",
    plugins: [nestedWorkers],
    // Styles and the addresses of files stay with the test server.
    external: /\?/,
  });
  const { output } = await modules.generate({ entryFileNames: "[name]-[hash].js" });
  await modules.close();
  return output.filter((file) => file.type === "chunk");
}

export function bundledWorkers(): Plugin {
  /** The programs of all workers, by their names. */
  const programs = new Map<string, string>();
  return {
    name: "bundled-workers",
    enforce: "pre",
    resolveId(source) {
      const name = basename(source);
      return programs.has(name) ? `/bundled-workers/${name}` : null;
    },
    async load(id) {
      const program = programs.get(basename(id));
      if (program) return { code: program, map: { mappings: "" } };
      const [worker = "", query] = id.split("?");
      if (!query?.startsWith("worker_file")) return null;
      const bundled = await bundle(worker);
      for (const { fileName, code } of bundled) programs.set(fileName, code);
      return `import "./${bundled[0]?.fileName}";`;
    },
  };
}
