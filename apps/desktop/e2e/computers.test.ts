// An agent on one person's computer, in a workspace that a service keeps: a colleague asks it
// from another computer, and its owner alone says yes.

import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { installDoubles } from "@orvane/agent-host/test-programs";
import { TestService } from "@orvane/service/test-service";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Application } from "./application.ts";
import { agreeToShell, control, press, say, shows } from "./person.ts";
import { openedPage, startSignedOut } from "./sign-in.ts";

/**
 * Holds the programs that stand in for real agents; it is removed after both applications and the
 * service have ended.
 */
const folder = mkdtempSync(join(tmpdir(), "orvane-programs-"));
let house: TestService;
let ann: Application;
let ben: Application;
// Ann alone gets the double of opencode. Its folder comes first in her PATH, so it is found before
// a real one on the machine. Ben's application is started without it, so an answer to him has to
// come by way of Ann's computer.
beforeAll(async () => {
  house = await TestService.open();
  const { PATH, DOUBLE_MEMORY = "" } = installDoubles(join(folder, "bin"), "opencode");
  const paths = `${PATH}:${process.env.PATH}`;
  ann = startSignedOut({ PATH: paths, DOUBLE_MEMORY, SHELL: "/bin/sh" });
  ben = startSignedOut();
});
// The applications end before the service they talk to, and the programs go last, when no
// application can be running them.
afterAll(async () => {
  for (const app of [ann, ben]) await app.discard();
  await house.discard();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

/**
 * Takes a signed-out application through an invite code to its first screen, and has to be done
 * before anything else is pressed there. The browser's part of signing in is played by a POST from
 * the test. The name also makes the mail address, in small letters.
 */
async function enter(app: Application, name: string, code: string): Promise<void> {
  await press(app, "Enter an invite code");
  const field = "document.querySelector('#invite-entry input')";
  await app.until(field);
  // Input.insertText writes to whatever has the focus, so the field must have it first.
  await app.evaluate(`${field}.focus()`);
  await app.protocol("Input.insertText", { text: `${house.origin}/app/join/${code}` });
  await app.until(shows("This invite code is valid"));
  await press(app, "Sign in with your browser");
  const body = new URLSearchParams({ name, email: `${name.toLowerCase()}@x.y` });
  expect((await fetch(await openedPage(app), { method: "POST", body })).status).toBe(200);
  // The navigation's buttons tell that the sign-in has reached the application, which the status
  // of the POST alone doesn't.
  await app.until("document.querySelector('nav button')");
}

/** The call goes through the page, as its buttons do. */
const call = <T>(app: Application, method: string, path: string, body: object) =>
  app.evaluate<T>(`(async () => {
    const shell = await window.orvane.query("workspace.getShell", {});
    const workspaceId = shell.data.active_workspace_id;
    const path = ${JSON.stringify(path)}.replace("{workspace}", workspaceId);
    const request = { method: "${method}", path, workspaceId, body: ${JSON.stringify(body)} };
    return (await window.orvane.command("api.request", request)).data;
  })()`);

test("a colleague asks it, its owner says yes, and it is offline with her", {
  timeout: 240_000,
}, async () => {
  // Ann's link is made by the service directly. Ben's code comes later from Ann's own application,
  // so that he joins the workspace she is in.
  await enter(ann, "Ann", house.service.entrance.makeLink(null));
  await press(ann, "Explore agents");
  await press(ann, "Local agents");
  await press(ann, "Manage computers");
  await press(ann, "Connect this computer");
  await agreeToShell(ann);
  await ann.until(shows("Found OpenCode"));
  await ann.press("Escape");
  // The dialog has to be gone before the page behind it is used again.
  await ann.until("!document.querySelector('[role=dialog]')");
  await press(ann, "Add OpenCode");
  await ann.until(shows("Only you can ask it"));
  await press(ann, "Add and open");
  await ann.until(control("Message"));

  const invites = "/api/app/workspaces/{workspace}/invites";
  // One use within an hour is enough, as Ben alone enters with it.
  const terms = { max_uses: 1, expires_in_hours: 1 };
  const { invite } = await call<{ invite: { code: string } }>(ann, "POST", invites, terms);
  await enter(ben, "Ben", invite.code);

  // All other agents are in a public group by themselves.
  await press(ann, "Launch week");
  // Ben can't ask the agent in a group it doesn't belong to, so Ann adds it to the one where he
  // will write.
  await press(ann, "Group settings");
  await press(ann, "Members");
  await press(ann, "Add members");
  await ann.until("document.querySelector('[role=dialog] [role=checkbox]')");
  await ann.evaluate("document.querySelector('[role=dialog] [role=checkbox]').click()");
  await press(ann, "Add");
  await ann.until(shows("A public group's members"));
  await ann.press("Escape");

  // The question is Ben's, but the button to allow it is awaited and pressed at Ann's. Ben sees
  // first that it waits for her, then the result.
  await say(ben, "@OpenCode write notes.txt Milk");
  await ben.until(shows("Waiting for Ann to decide"));
  await ann.until(control("Allow once"));
  await press(ann, "Allow once");
  await ben.until(shows("notes.txt is written."));

  // Stops the application but keeps its folder. The discard in afterAll still works, since ended
  // returns at once for a process that has already exited.
  await ann.stop();
  await say(ben, "@OpenCode say hi");
  await ben.until(shows("The agent's computer is offline"));
});
