/*
 * Takes the application from finding an agent program on this computer to stopping one of its
 * replies. installDoubles puts the program into a temporary folder, and the environment it returns
 * is passed to the application at its start. The folder must therefore be there before the
 * application and is removed only after it. The steps of the test build on each other.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { installDoubles } from "@orvane/agent-host/test-programs";
import { afterAll, beforeAll, test } from "vitest";
import type { Application } from "./application.ts";
import { agreeToShell, press, say, shows } from "./person.ts";
import { startSignedIn } from "./sign-in.ts";

let app: Application;
const folder = mkdtempSync(join(tmpdir(), "orvane-programs-"));
beforeAll(async () => {
  const { PATH, DOUBLE_MEMORY = "" } = installDoubles(join(folder, "bin"), "opencode");
  // The first match on a PATH wins, so the folders of the doubles come before those of the
  // machine.
  const paths = `${PATH}:${process.env.PATH}`;
  app = await startSignedIn({ PATH: paths, DOUBLE_MEMORY, SHELL: "/bin/sh" });
});
afterAll(async () => {
  await app.discard();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

test("A program of this computer is found, added, and writes a file after a yes", async () => {
  await press(app, "Explore agents");
  await press(app, "Local agents");
  await app.until(shows("Connect a computer to add the agents installed on it"));
  await press(app, "Manage computers");
  await press(app, "Connect this computer");
  await agreeToShell(app);
  await app.until(shows("Found OpenCode"));
  await app.press("Escape");
  await app.until("!document.querySelector('[role=dialog]')");

  await press(app, "Add OpenCode");
  await press(app, "Add and open");
  await press(app, "Message");
  await say(app, "write notes.txt Milk");
  await press(app, "Allow once");
  await app.until(shows("notes.txt is written."));
  // A reply this long is still being written when Stop is pressed.
  await say(app, "count 100000");
  await press(app, "Stop");
  await app.until(`!${shows("Writing a reply")}`);
});
