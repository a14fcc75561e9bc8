/*
 * Samples the application's processes for two seconds at a time until they wake fewer than 40
 * times a second, first with a conversation alone, then with a document open.
 */
import { readFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { openFile, sendFiles, watchIdle } from "./idle.ts";
import { startSignedIn } from "./sign-in.ts";

const letter = readFileSync(
  new URL("../../../packages/parsers/src/doc/fixtures/plan.doc", import.meta.url),
  "base64",
);

test("it rests while nobody does anything, with a document open, too", async () => {
  const app = await startSignedIn();
  const rests = () =>
    vi.waitFor(
      // Whatever repeats with each picture on the screen takes hundreds, and a caret that blinks fifty.
      async () => expect((await watchIdle(app.child.pid ?? 0, 2)).wakeUps).toBeLessThan(40),
      { timeout: 90_000 },
    );
  try {
    await sendFiles(app, { "plan.doc": letter });
    await rests();
    await openFile(app, "plan.doc");
    // The canvas has to be there first, or the measurement could pass before the document has
    // opened.
    await app.until("document.querySelector('canvas')", "view", 60_000);
    await rests();
  } finally {
    await app.discard();
  }
}, 300_000);
