// What was written is there at the next start, however the last one ended.

import { closeSync, openSync, renameSync, writeSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { afterEach, test } from "vitest";
import { Application } from "./application.ts";
import { startSignedIn } from "./sign-in.ts";

/**
 * Each test puts a running application in here, and a test that starts a second one replaces the
 * first. afterEach therefore discards the one started last.
 */
let app: Application;
afterEach(() => app.discard());

/** Until its conversation is there, another box takes what is typed. */
const composer =
  "document.querySelector('[data-composer-surface] textarea:not([data-composer=\"\"])')";
/**
 * The folder that holds core.db and the files; the tests below damage it from outside the
 * application.
 */
const dataOf = ({ dataDir }: Application) => join(dataDir, "app.orvane.desktop.dev", "v2");
const says = (words: string) => `document.body.innerText.includes(${JSON.stringify(words)})`;

// The browser gives a page that closes half a second, and a busy machine may need longer.
test.each([
  ["the application is told to end", () => void app.child.kill("SIGTERM")],
  ["its last window is closed", () => app.protocol("Page.close").catch(() => undefined)],
])("the last word typed is kept when %s", { retry: 3 }, async (_name, end) => {
  app = await startSignedIn();
  await app.until(composer);
  await app.evaluate(`${composer}.focus()`);
  await app.protocol("Input.insertText", { text: "a thought" });
  // The first words are waited for, the second are not: the end has to come right after them,
  // before anything shows that they were taken in.
  await app.until(`${composer}.value === "a thought"`);
  await app.protocol("Input.insertText", { text: ", finished" });
  void end();
  await app.ended();
  // The same data folder is handed on, so what the new start shows can only come from what the
  // last one wrote.
  app = Application.start({ dataDir: app.dataDir });
  await app.until(`${composer}?.value === "a thought, finished"`);
});

test("the last word typed is kept when the page is loaded anew", async () => {
  app = await startSignedIn();
  await app.until(composer);
  await app.evaluate(`${composer}.focus()`);
  // The mark is lost when the page loads. Without it, the wait below could be met by the old page,
  // where the words still stand.
  await app.evaluate("void (globalThis.isOld = true)");
  await app.protocol("Input.insertText", { text: "a thought" });
  await app.press("r", 2);
  await app.until(`!globalThis.isOld && ${composer}?.value === "a thought"`);
});

test("a damaged store is repaired while the application runs, and says what is missing", async () => {
  app = await startSignedIn();
  // The store is read and overwritten from here, so the application must have ended first.
  await app.stop();
  const path = join(dataOf(app), "core.db");
  const store = new Database(path, { readonly: true });
  const leaves = store.prepare(
    "SELECT pageno, ncell FROM dbstat WHERE name = ? AND pagetype = 'leaf' ORDER BY pageno",
  );
  // At most one leaf page for each name, the one with the lowest number. The first belongs to the
  // messages themselves, and its ncell is how many of them the damage takes.
  const [first, ...indexes] = ["messages", "messages_of_conversation"].flatMap((name) =>
    (leaves.all(name) as { pageno: number; ncell: number }[]).slice(0, 1),
  );
  store.close();
  const file = openSync(path, "r+");
  // SQLite counts pages from 1, so page 5 begins at byte 4 * 4096 = 16384. This holds for a store
  // with pages of 4096 bytes.
  for (const { pageno } of [first ?? { pageno: 0 }, ...indexes])
    writeSync(file, Buffer.alloc(4096, 7), 0, 4096, (pageno - 1) * 4096);
  closeSync(file);

  app = Application.start({ dataDir: app.dataDir });
  await app.until(says(`Missing messages: ${first?.ncell}`));
  await app.until(composer);
  await app.evaluate(`document.querySelector("[role=status] [aria-label=Close]").click()`);
  await app.until(`!${says("Missing messages")}`);
});

test("a file whose bytes are gone is called missing, not unknown", async () => {
  app = await startSignedIn();
  // Only the folder moves, while the application runs; the conversation still names the file.
  renameSync(join(dataOf(app), "files"), join(dataOf(app), "elsewhere"));
  const milo = `[...document.querySelectorAll("button")].find(({ innerText }) => innerText.startsWith("Milo"))`;
  await app.until(milo);
  await app.evaluate(`${milo}.click()`);
  const sheet = `document.querySelector("[title='launch-week.xlsx']")`;
  await app.until(sheet);
  await app.evaluate(`${sheet}.click()`);
  await app.until(says("This file is no longer on this computer."));
});
