import { readFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import type { Plugin, Rolldown, UserConfig } from "vite";
import { avatarFiles } from "./renderer/design/avatar/picture.ts";

/** The built-in faces become files, each at the address that names it. */
function avatarPictures(): Plugin {
  return {
    name: "avatar-pictures",
    generateBundle() {
      for (const [fileName, source] of avatarFiles())
        this.emitFile({ type: "asset", fileName, source });
    },
    configureServer({ middlewares }) {
      const pictures = new Map(avatarFiles());
      middlewares.use((request, response, next) => {
        const picture = pictures.get(request.url?.slice(1) ?? "");
        if (!picture) return next();
        response.setHeader("content-type", "image/svg+xml");
        response.end(picture);
      });
    },
  };
}

/** Nothing is painted before the page's program has run and set the theme. */
function paintAfterStart(): Plugin {
  return {
    name: "paint-after-start",
    transformIndexHtml: {
      order: "post",
      handler: (html) =>
        html.replaceAll('<script type="module"', '<script type="module" blocking="render"'),
    },
  };
}

/** No program of a page runs before its styles are there: they are asked for first. */
function stylesFirst(): Plugin {
  return {
    name: "styles-first",
    transformIndexHtml: {
      order: "post",
      handler(html) {
        const [styles = ""] = /<link rel="stylesheet".*?>/.exec(html) ?? [];
        return html.replace(styles, "").replace("<head>", `<head>\n    ${styles}`);
      },
    },
  };
}

/** The page's own program would only ask for the workbench once it runs. */
function workbenchAtOnce(): Plugin {
  return {
    name: "workbench-at-once",
    transformIndexHtml: {
      order: "post",
      handler(html, { path, bundle = {} }) {
        const workbench = Object.values(bundle).find(({ name }) => name === "workbench-surfaces");
        if (path !== "/index.html" || workbench?.type !== "chunk") return [];
        const link = (rel: string) => (file: string) => ({
          tag: "link",
          attrs: { rel, crossorigin: true, href: `/${file}` },
          injectTo: "head" as const,
        });
        const programs = [workbench.fileName, ...workbench.imports];
        const styles = [...(workbench.viteMetadata?.importedCss ?? [])];
        return [
          ...programs.filter((file) => !html.includes(file)).map(link("modulepreload")),
          ...styles.map(link("stylesheet")),
        ];
      },
    },
  };
}

/**
 * How many kilobytes come before the first page of a document shows, at most. Whoever opens one
 * waits for all of it to be read: what only some files need is imported once a file asks for it.
 */
const heaviest: ReadonlyMap<string, number> = new Map([
  ["office", 310],
  ["word-document.worker", 865],
  ["presentation.worker", 275],
  ["painting.worker", 500],
  ["sheet-viewer", 580],
  ["sheet", 500],
  ["workbook.worker", 235],
]);

/** Tells the weight of each viewer, and ends a build with one that has grown too heavy. */
function viewerWeights(): Plugin {
  return {
    name: "viewer-weights",
    apply: "build",
    generateBundle(_options, bundle) {
      const weigh = (file: string, counted: Set<string>): number => {
        const chunk = bundle[file];
        if (chunk?.type !== "chunk" || counted.has(file)) return 0;
        counted.add(file);
        const others = chunk.imports.map((each) => weigh(each, counted));
        return others.reduce((sum, each) => sum + each, Buffer.byteLength(chunk.code));
      };
      for (const [file, { name = "" }] of Object.entries(bundle)) {
        const most = heaviest.get(name);
        if (most === undefined) continue;
        const weight = Math.round(weigh(file, new Set()) / 1000);
        if (weight > most) this.error(`${name} weighs ${weight} kB, and may weigh ${most}`);
        console.log(`${name}: ${weight} kB`);
      }
    },
  };
}

/**
 * A single sign beyond ASCII makes the browser decode a whole program letter by letter, and keep
 * two bytes for each. Texts of languages that are written with such signs stay as they are.
 */
function plainLetters(): Plugin {
  const escaped = (signs: string) =>
    signs.replace(/\P{ASCII}/gu, (sign) =>
      Array.from({ length: sign.length }, (_, at) => sign.charCodeAt(at).toString(16))
        .map((code) => `\\u${code.padStart(4, "0")}`)
        .join(""),
    );
  return {
    name: "plain-letters",
    apply: "build",
    generateBundle(_options, bundle) {
      for (const chunk of Object.values(bundle)) {
        if (chunk.type !== "chunk") continue;
        const { code } = chunk;
        // A sign that has a backslash already must not get a second one.
        if (Buffer.byteLength(code) < 1.02 * code.length)
          chunk.code = code.replace(/\\?\P{ASCII}|\\\p{ASCII}/gu, (signs) =>
            /\P{ASCII}/u.test(signs) ? escaped(signs.replace("\\", "")) : signs,
          );
      }
    },
  };
}

const LATE = "?late";

/**
 * The table by which lines of Thai or Chinese break is packed, and was unpacked wherever a page or
 * a worker began. It waits for the first text that asks for it.
 */
function lateTables(): Plugin {
  return {
    name: "late-tables",
    enforce: "pre",
    async resolveId(source, importer) {
      if (source !== "unicode-trie") return null;
      const table = await this.resolve(source, importer, { skipSelf: true });
      return table && table.id + LATE;
    },
    load(id) {
      if (!id.endsWith(LATE)) return null;
      return `
        import { UnicodeTrie as Table } from ${JSON.stringify(id.slice(0, -LATE.length))};
        export class UnicodeTrie {
          #packed;
          #table;
          constructor(packed) {
            this.#packed = packed;
          }
          get(codePoint) {
            this.#table ??= new Table(this.#packed);
            return this.#table.get(codePoint);
          }
        }`;
    },
  };
}

/** The same for a table of any two classes of letters, which the rules for lines are made into. */
function latePairs(): Plugin {
  const edits = new Map([
    [
      "pair-table.js",
      ["export const pairTable =", "let pairs; export const pairTable = () => pairs ??="],
    ],
    ["linebreaker.js", ["pairTable[", "pairTable()["]],
  ] as const);
  return {
    name: "late-pairs",
    transform(code, id) {
      for (const [file, [eager, late]] of edits) {
        if (!id.endsWith(`/linebreak/src/${file}`)) continue;
        if (!code.includes(eager)) this.error(`${file} has no "${eager}"`);
        return { code: code.replace(eager, late), map: null };
      }
      return null;
    },
  };
}

const renderer = fileURLToPath(new URL("renderer", import.meta.url));
const pages = (...files: string[]) => files.map((file) => join(renderer, file));

const [anyPage = "", sheetPage = ""] = pages("sandbox/office.html", "sandbox/sheet.html");

/** The page of a sheet differs from that of other documents only by its program. */
function sheetHtml(): Plugin {
  return {
    name: "sheet-html",
    enforce: "pre",
    resolveId: (id) => (id === sheetPage ? id : null),
    load(id) {
      if (id !== sheetPage) return null;
      return readFileSync(anyPage, "utf8").replace("any-document.ts", "sheet.ts");
    },
    configureServer({ middlewares }) {
      middlewares.use((request, _response, next) => {
        request.url = request.url?.replace(/^\/sandbox\/sheet\.html/, "/sandbox/office.html");
        next();
      });
    },
  };
}

const config = {
  root: renderer,
  plugins: [
    react(),
    tailwindcss(),
    avatarPictures(),
    sheetHtml(),
    paintAfterStart(),
    stylesFirst(),
    workbenchAtOnce(),
    lateTables(),
    latePairs(),
    plainLetters(),
    viewerWeights(),
  ],
  build: {
    outDir: "../dist/renderer",
    emptyOutDir: true,
    target: "chrome130",
    modulePreload: { polyfill: false },
    assetsInlineLimit: 0,
    rolldownOptions: {
      input: pages("index.html", "quick-ask.html", "sandbox/model3d.html", "sandbox/drawing.html"),
      // It comes in one file, with all that it needs, and is run first.
      output: { codeSplitting: { groups: [{ name: "ask-ahead", test: /\/ask-ahead\.ts$/ }] } },
    },
  },
  optimizeDeps: {
    // What only workers import would be found late, and every page would load again.
    entries: ["**/*.html", "**/*.worker.ts", "../../../packages/*/src/**/*.worker.ts"],
  },
  worker: {
    format: "es",
    plugins: () => [lateTables(), latePairs(), plainLetters(), viewerWeights()],
    rolldownOptions: {
      output: {
        entryFileNames: ({ facadeModuleId }) =>
          facadeModuleId?.includes("/worklets/") ? "worklets/[name].js" : "assets/[name]-[hash].js",
      },
    },
  },
} satisfies UserConfig;

export default config;

/** Who loads a module of the page of documents: at once, or also later. */
function usersOf(id: string, modules: Rolldown.ChunkingContext, isLater = false) {
  const users = new Set<"page" | "sheet">();
  const reached = new Set([id]);
  for (const each of reached) {
    const module = modules.getModuleInfo(each);
    if (each.endsWith("/sheet-viewer.ts")) users.add("sheet");
    else if (module?.isEntry) users.add("page");
    else if (module)
      for (const user of module.importers.concat(isLater ? module.dynamicImporters : []))
        reached.add(user);
  }
  return users;
}

/**
 * Each file of a view passes the shell by itself, which takes longer than what a small one brings.
 * What sheets need at once, and other documents only later, would come in a dozen.
 */
const documentFiles: Rolldown.CodeSplittingGroup[] = [
  {
    debugName: "page",
    priority: 1,
    name: (id, modules) => (usersOf(id, modules).has("page") ? "office" : null),
  },
  {
    debugName: "sheet-parts",
    name: (id, modules) =>
      usersOf(id, modules).has("sheet") && usersOf(id, modules, true).size > 1
        ? "sheet-parts"
        : null,
  },
];

/** What a sheet needs at once comes in one file. */
const sheetFiles: Rolldown.CodeSplittingGroup[] = [
  { name: (id, modules) => (usersOf(id, modules).size > 0 ? "sheet" : null) },
];

/**
 * A page of documents is built by itself: what it had in common with the others would come in
 * files of its own.
 */
function documentPage(page: string, groups: Rolldown.CodeSplittingGroup[]) {
  return {
    ...config,
    plugins: [
      tailwindcss(),
      sheetHtml(),
      paintAfterStart(),
      lateTables(),
      latePairs(),
      plainLetters(),
      viewerWeights(),
    ],
    build: {
      ...config.build,
      rolldownOptions: { input: page, output: { codeSplitting: { groups } } },
    },
  } satisfies UserConfig;
}

export const documentPages = [
  documentPage(anyPage, documentFiles),
  documentPage(sheetPage, sheetFiles),
];
