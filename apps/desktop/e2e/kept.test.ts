// What was written is there at the next start, however the last one ended.

import { afterEach, expect, test } from "vitest";
import { Application } from "./application.ts";
import { startSignedIn } from "./sign-in.ts";

let app: Application;
afterEach(() => app.discard());

const composer = "document.querySelector('[data-composer-surface] textarea')";

test.each([
  ["the application is told to end", () => void app.child.kill("SIGTERM")],
  ["its last window is closed", () => app.protocol("Page.close").catch(() => undefined)],
])("the last word typed is kept when %s", async (_name, end) => {
  app = await startSignedIn();
  await app.until(composer);
  await app.evaluate(`${composer}.focus()`);
  await app.protocol("Input.insertText", { text: "a thought" });
  await app.until(`${composer}.value === "a thought"`);
  await app.protocol("Input.insertText", { text: ", finished" });
  void end();
  await app.ended();
  app = Application.start({ dataDir: app.dataDir });
  await app.until(composer);
  await app.until(`${composer}.value !== ""`).catch(() => undefined);
  expect(await app.evaluate(`${composer}.value`)).toBe("a thought, finished");
});
