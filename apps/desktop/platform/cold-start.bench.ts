// This measures the way from nothing to a page that has its first answer, and on to a list of
// conversations that can be read. Chromium's own bare start is the floor below which no application
// on it can come.

import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, bench, describe } from "vitest";
import { build } from "../../../scripts/build.mjs";
import { findChromium } from "../../../scripts/chromium.mjs";
import { Application } from "../e2e/application.ts";
import { startSignedIn } from "../e2e/sign-in.ts";
import { startBrowser } from "./chromium/browser-process.ts";

await build();

/** Nobody waits for what ends: this clock stands still meanwhile. */
let ending = 0;
const now = () => performance.now() - ending;

async function leaveOut(end: Promise<unknown>): Promise<void> {
  const since = performance.now();
  await end;
  ending += performance.now() - since;
}

async function startBare(): Promise<void> {
  const profileDir = mkdtempSync(join(tmpdir(), "orvane-bare-"));
  const { connection, ended } = await startBrowser({
    executable: findChromium() ?? "chromium",
    profileDir,
    headless: true,
    language: undefined,
    downloads: profileDir,
    bodyOrigins: "http://*.body.localhost:9",
    pageServer: undefined,
  });
  const { browser } = connection;
  const { targetId } = await browser.call("Target.createTarget", { url: "data:text/html,x" });
  const { sessionId } = await browser.call("Target.attachToTarget", { targetId, flatten: true });
  await connection.session(sessionId).call("Runtime.evaluate", { expression: "1" });
  browser.tell("Browser.close");
  const forget = { recursive: true, force: true, maxRetries: 20, retryDelay: 100 };
  await leaveOut(ended.then(() => rmSync(profileDir, forget)));
}

async function startApplication(): Promise<void> {
  const application = Application.start();
  await application.until("window.orvane && orvane.query('auth.getBootstrap', {})");
  await leaveOut(application.discard());
}

const person = await startSignedIn();
await person.stop();
afterAll(() => person.discard());

/** The page's own clock tells when its rows are painted: a busy shell brings the news later. */
const rowsPainted = `(async () => {
  while (!document.querySelector("[data-row-key]")?.checkVisibility())
    await new Promise(requestAnimationFrame);
  window.paintedAt = performance.timeOrigin + performance.now();
  return true;
})()`;

async function startToRead(): Promise<void> {
  const application = Application.start({ dataDir: person.dataDir });
  await application.until(rowsPainted);
  const paintedAt = (await application.evaluate("paintedAt")) as number;
  ending += performance.timeOrigin + performance.now() - paintedAt;
  await leaveOut(application.stop());
}

describe("cold start", () => {
  const few = { iterations: 5, warmupIterations: 1, time: 0, warmupTime: 0, now };
  bench("Chromium alone", startBare, few);
  bench("the application's window asks its core", startApplication, few);
  bench("the list of conversations can be read", startToRead, few);
});
