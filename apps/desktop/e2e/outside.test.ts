// What a message hands to the other programs of the system. Here they write down what
// they are given.

import {
  chmodSync,
  existsSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { Application } from "./application.ts";
import { say } from "./person.ts";
import { startSignedIn } from "./sign-in.ts";

/**
 * Holds the program that answers to xdg-open and the file it writes. It is made once, as the
 * module loads, and removed after a test, so a second test here would need a folder of its own.
 */
const programs = mkdtempSync(join(tmpdir(), "orvane-outside-"));
const given = join(programs, "given");
const isLinux = process.platform === "linux";
let app: Application;
afterEach(async () => {
  await app.discard();
  rmSync(programs, { recursive: true, force: true });
});

/** What the next program is started with. */
async function opened(step: () => Promise<unknown>): Promise<string> {
  // What an earlier step left behind would otherwise be taken for the result of this one.
  rmSync(given, { force: true });
  await step();
  await vi.waitFor(() => expect(existsSync(given)).toBe(true), { timeout: 30_000 });
  return readFileSync(given, "utf8");
}

test.runIf(isLinux)("letters carry no files, what runs isn't run, and nothing stays", async () => {
  // The argument goes to a .part file that is then renamed, so once the file exists under its
  // final name it is complete.
  const writeDown = `#!/bin/sh\nprintf %s "$1" > ${given}.part && mv ${given}.part ${given}\n`;
  writeFileSync(join(programs, "xdg-open"), writeDown, { mode: 0o755 });
  // The folder stands first in PATH, so its xdg-open is found before the system's.
  const env = { PATH: `${programs}:${process.env.PATH}` };
  app = await startSignedIn(env);

  await say(app, "[Write](mailto:b@c.example?subject=hi&attach=/etc/passwd&attachment=/etc/hosts)");
  const link = `document.querySelector("a[href^='mailto:']")`;
  await app.until(link);
  const letter = await opened(() => app.evaluate(`${link}.click()`));
  expect(letter).toBe("mailto:b@c.example?subject=hi");

  // Opens the file as a press on its name does.
  const open = (name: string) =>
    opened(() =>
      app.evaluate(`(async () => {
        const file = { name: "${name}", mimeType: "text/plain", data: "QQ==" };
        const { data } = await orvane.command("transfer.upload", file);
        await orvane.command("system.openAttachmentExternal", { url: data.file_url, name: "${name}" });
      })()`),
    );
  const copy = await open("notes.txt");
  // "QQ==" is base64 for the single letter A.
  expect(readFileSync(copy, "utf8")).toBe("A");
  // The mask keeps the bits of group and others: 0o600 gives 0, while 0o644 would give 0o044.
  expect(statSync(copy).mode & 0o077).toBe(0);
  // For these names the system is handed a folder instead of the file. The last ending decides, so
  // "a.pdf.py" counts as a script.
  for (const name of ["a.run", "a.docm", "a.desktop", "a.pdf.py"])
    expect(statSync(await open(name)).isDirectory()).toBe(true);

  // The folder looks like this after it was copied to another disk.
  const data = join(app.dataDir, "app.orvane.desktop.dev");
  await app.stop();
  for (const folder of [data, join(data, "v2")]) chmodSync(folder, 0o755);
  // The same data folder is used again, and the new application takes the variable so that
  // afterEach discards it.
  app = Application.start({ dataDir: app.dataDir });
  await app.until("document.querySelector('nav button')");
  expect(existsSync(copy)).toBe(false);
  for (const folder of [data, join(data, "v2")]) expect(statSync(folder).mode & 0o077).toBe(0);
});
