// `npm run dev`: the application while somebody works on it. Its pages come from a server
// that hands them each change. The programs behind them are bundled again when one of
// their files changes, and the application starts anew.

import { spawn } from "node:child_process";
import { join } from "node:path";
import { forgetBuild } from "./build.mjs";
import { ensureChromium } from "./chromium.mjs";
import { ensurePackages, root } from "./packages.mjs";
import { endWithNpm } from "./run-program.mjs";

/** One change reaches several bundles, and not all at the same moment. */
const SETTLING_MS = 100;

// What takes seconds to find out comes before what takes minutes.
const chromium = ensureChromium();
ensurePackages();
process.env.NODE_ENV = "development";
const { createServer } = await import("vite");
const { bundlePrograms, pagesConfig } = await import("./bundle.mjs");

const desktop = join(root, "apps", "desktop");
console.log("Building …");
const server = await createServer({ ...(await pagesConfig()), logLevel: "warn" });
await server.listen();
const pageServer = new URL(server.resolvedUrls?.local[0] ?? "").origin;

/** @type {import("node:child_process").ChildProcess | undefined} */
let application;
let startsAgain = false;

function start() {
  application = spawn(
    process.execPath,
    [join(desktop, "dist", "shell", "main.js"), ...process.argv.slice(2)],
    {
      stdio: "inherit",
      env: {
        ORVANE_STAGE: "dev",
        ...process.env,
        ORVANE_CHROMIUM: chromium,
        ORVANE_PAGE_SERVER: pageServer,
      },
    },
  );
  application.once("exit", (code) => {
    application = undefined;
    if (startsAgain) {
      startsAgain = false;
      start();
    } else if (code === 0) process.exit();
    else console.error("The application has ended. It starts again with the next change.");
  });
}

function restart() {
  if (!application) {
    start();
    return;
  }
  console.log("The application starts again.");
  startsAgain = true;
  application.kill();
}

endWithNpm();
for (const signal of /** @type {const} */ (["SIGINT", "SIGTERM"]))
  process.on(signal, () => {
    startsAgain = false;
    if (application) application.kill(signal);
    else process.exit();
  });

forgetBuild();
const watchers = /** @type {import("vite").Rolldown.RolldownWatcher[]} */ (
  await bundlePrograms({ dist: join(desktop, "dist"), watch: true })
);
const atWork = new Set();
/** What is wrong with them. Several trip over the same mistake. */
const broken = new Map();
/** @type {NodeJS.Timeout | undefined} */
let settled;
for (const watcher of watchers) {
  watcher.on("event", async (event) => {
    if (event.code === "START") {
      atWork.add(watcher);
      broken.delete(watcher);
      clearTimeout(settled);
    } else if (event.code === "ERROR") {
      const { message } = event.error;
      if (![...broken.values()].includes(message)) console.error(message);
      broken.set(watcher, message);
    } else if (event.code === "END") {
      atWork.delete(watcher);
      if (atWork.size + broken.size === 0) settled = setTimeout(restart, SETTLING_MS);
    }
    if ("result" in event) await event.result.close();
  });
}
