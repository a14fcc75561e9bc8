// Two kinds of test run side by side: `*.test.ts` in Node, `*.page.test.ts` in
// a page of the Chromium that is installed on the machine.

import { fileURLToPath } from "node:url";
import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { playwright } from "@vitest/browser-playwright";
import type { Plugin } from "vite";
import { defineConfig } from "vitest/config";
import { bundledWorkers } from "./scripts/bundled-workers.ts";
import { findChromium } from "./scripts/chromium.mjs";

// Benchmarks measure what users run: React without its development checks.
const isBench = process.argv.includes("bench");
/** Whoever watches wants the workers that they have just changed. */
const isOneRun = process.argv.includes("run");
const ignored = ["**/node_modules/**", "**/dist/**"];
/**
 * Most files of tests follow each other in one process: to begin a new one takes longer than what
 * they do. These replace modules, leave a language behind, or count steps that nobody may have taken
 * before.
 */
const alone = [
  "apps/desktop/{platform,shell}/**/!(*.page).test.ts",
  "apps/desktop/renderer/prose/highlighter.test.ts",
  "packages/connectors/src/connectors.test.ts",
  "packages/docx/src/document/layout-work.test.ts",
  "packages/local-core/src/teammates/scheduled-runs.test.ts",
  "packages/parsers/src/docx/merged/merged-part.test.ts",
  "packages/protocol/src/prose/work.test.ts",
];
/**
 * These change their page for good, or look at what is there at first. Each loads all modules anew, so
 * they come one by one, and leave the processors to the others.
 */
const inOwnPage = [
  "apps/desktop/{platform,shell}/**/*.page.test.ts",
  "apps/desktop/renderer/app/inbox/inbox.page.test.ts",
  "apps/desktop/renderer/conversation/artifact/native-view.page.test.tsx",
  "apps/desktop/renderer/conversation/composer/stray-keys.page.test.ts",
  "apps/desktop/renderer/conversation/drawing.page.test.ts",
  "apps/desktop/renderer/design/installed-fonts.page.test.ts",
  "packages/core/src/fonts/native-route-probe.page.test.ts",
  "packages/core/src/fonts/stand-in-fonts.page.test.ts",
  "packages/xlsx/src/workbook/cell-faces.page.test.ts",
];
/** Files of tests follow each other in a page, too. Documents have none of the application's styles. */
const kindsOfPage = [
  { name: "page", include: ["apps/**/*.page.test.{ts,tsx}"], exclude: inOwnPage },
  { name: "document", include: ["packages/**/*.page.test.ts"], exclude: inOwnPage },
  { name: "own page", include: inOwnPage, isolate: true, fileParallelism: false },
].map((kind) => ({ browser: "chromium" as const, ...kind }));
// The application writes numbers and dates as its computer does, and tests expect English.
process.env.LC_ALL = "C.UTF-8";
const testFonts = fileURLToPath(new URL("scripts/test-fonts.conf", import.meta.url));
/** By themselves, pages heed neither setting. */
const pageSettings: Plugin = {
  name: "page-settings",
  configureVitest: ({ vitest, project }) => {
    project.config.maxWorkers = vitest.config.maxWorkers;
    project.config.browser.isolate = project.config.isolate;
  },
};
/**
 * Pages wait for an element as long as their test may last. Whoever runs a single one wants to know
 * sooner that it isn't there.
 */
const pagePatience = process.env.ORVANE_WHOLE_RUN ? 120_000 : 20_000;
/** For what hangs. A busy machine is no fault. */
const patience = {
  testTimeout: 120_000,
  hookTimeout: 120_000,
  expect: { poll: { timeout: 30_000 } },
  setupFiles: ["scripts/patient-tests.ts"],
};
const inNode = {
  ...patience,
  execArgv: ["--import", new URL("./scripts/typescript.mjs", import.meta.url).href],
};

export default defineConfig({
  test: {
    silent: "passed-only",
    browser: { connectTimeout: 600_000 },
    // Pages come beside them.
    maxWorkers: "75%",
    projects: [
      {
        test: {
          ...inNode,
          name: "node",
          isolate: false,
          include: ["{apps,packages,scripts}/**/*.test.{ts,tsx}"],
          exclude: [...ignored, "**/*.page.test.*", "apps/desktop/e2e/**", ...alone],
          benchmark: {
            include: ["{apps,packages}/**/*.bench.ts"],
            exclude: [...ignored, "**/*.page.bench.ts"],
          },
        },
      },
      { test: { ...inNode, name: "alone", include: alone, benchmark: { include: [] } } },
      {
        plugins: [react(), tailwindcss(), isOneRun && bundledWorkers(), pageSettings],
        // Workers and what loads late import them. Found only then, they would reload pages whose
        // tests are running.
        optimizeDeps: {
          include: [
            "@orvane/desktop > katex/contrib/mhchem",
            "@noble/ciphers/aes.js",
            "@noble/ciphers/utils.js",
            "@noble/hashes/legacy.js",
            "@noble/hashes/sha2.js",
            "three/addons/controls/OrbitControls.js",
            "three/addons/environments/RoomEnvironment.js",
            "shiki/core",
            "shiki/engine/javascript",
            "shiki/langs",
            "shiki/themes/github-light.mjs",
            "shiki/themes/github-dark.mjs",
          ],
        },
        ...(isBench && {
          mode: "production",
          define: { "process.env.NODE_ENV": JSON.stringify("production") },
        }),
        test: {
          ...patience,
          testTimeout: pagePatience,
          setupFiles: [...patience.setupFiles, "scripts/fresh-pages.ts"],
          name: "pages",
          isolate: false,
          exclude: ignored,
          benchmark: { include: ["{apps,packages}/**/*.page.bench.{ts,tsx}"], exclude: ignored },
          browser: {
            enabled: true,
            headless: true,
            // What a window of the application has at first.
            viewport: { width: 1320, height: 840 },
            screenshotFailures: false,
            provider: playwright({
              launchOptions: {
                executablePath: findChromium(),
                env: { ...process.env, FONTCONFIG_FILE: testFonts },
                args: [
                  "--disable-background-networking",
                  "--disable-component-update",
                  "--disable-sync",
                  "--disable-quic",
                  "--no-first-run",
                  // A microphone that beeps, and that no page needs to ask for.
                  "--use-fake-device-for-media-stream",
                  "--use-fake-ui-for-media-stream",
                ],
              },
            }),
            instances: isBench ? [{ browser: "chromium" }] : kindsOfPage,
          },
        },
      },
      {
        test: {
          ...patience,
          globalSetup: "scripts/ordinary-user.mjs",
          setupFiles: ["scripts/become-ordinary.ts", ...patience.setupFiles],
          // The first by name begins first. These mostly wait, and others work meanwhile.
          name: "application",
          include: ["apps/desktop/e2e/**/*.test.ts"],
          benchmark: { include: [] },
          exclude: ignored,
        },
      },
    ],
  },
});
