// Starts the built application without a display, and asks its page whether the
// core answers.

import { fork } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { findChromium } from "../scripts/chromium.mjs";

const main = new URL("../apps/desktop/dist/shell/main.js", import.meta.url);
/**
 * Serves as HOME and as the configuration folder, so that the run leaves a person's own data
 * alone.
 */
const folder = mkdtempSync(join(tmpdir(), "orvane-ci-"));
const application = fork(main, {
  env: {
    PATH: process.env.PATH,
    HOME: folder,
    XDG_CONFIG_HOME: folder,
    ORVANE_CHROMIUM: findChromium(),
  },
});
const expression = "window.orvane?.query('auth.getBootstrap', {}).then(({ ok }) => ok)";
const params = { expression, awaitPromise: true, returnByValue: true };
let asked = 0;
/**
 * Asks anew every 250 ms, about 120 times before giving up at 30 seconds. Until the page has
 * window.orvane the expression yields undefined, which doesn't count as an answer.
 */
const ask = setInterval(() => {
  asked += 1;
  application.send({ id: asked, window: 0, method: "Runtime.evaluate", params });
}, 250);
const giveUp = setTimeout(() => end(false), 30_000);

/** @param {boolean} answered */
function end(answered) {
  clearInterval(ask);
  clearTimeout(giveUp);
  console.log(answered ? "The application answers." : "The application did not answer.");
  // Listens before the kill, so that the exit isn't missed. The folder goes once the application
  // no longer writes there, and the exit code tells the caller the result.
  application.once("exit", () => {
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    process.exit(answered ? 0 : 1);
  });
  application.kill();
}

application.on("message", (/** @type {any} */ answer) => {
  if (answer.value?.result?.value === true) end(true);
});
