// A guest of a workspace that a service keeps, from the pasted link to a lost connection.

import type { GroupSnapshot } from "@orvane/protocol/records/conversation";
import { TestService, type TestVisitor } from "@orvane/service/test-service";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { Application } from "./application.ts";
import { press, say, shows } from "./person.ts";
import { openedPage, startSignedOut } from "./sign-in.ts";

let house: TestService;
let app: Application;
beforeAll(async () => {
  house = await TestService.open();
  app = startSignedOut();
});
afterAll(async () => {
  await app.discard();
  await house.discard();
});

test("a guest joins by the pasted link, and what is written without a connection arrives", async () => {
  const token = await house.enter("Ann");
  let ann: TestVisitor = await house.connect(token);
  const workspaceId = await ann.workspace();
  const { group } = await ann.request<{ group: { id: string } }>(
    "POST",
    "/api/app/groups",
    workspaceId,
    { name: "Harvest", visibility: "private" },
  );
  const { invite } = await ann.request<{ invite: { code: string } }>(
    "POST",
    `/api/app/workspaces/${workspaceId}/invites`,
    workspaceId,
    { max_uses: 1, expires_in_hours: 1, group_id: group.id },
  );
  const place = { workspaceId, convStreamId: `group:${group.id}` };

  await press(app, "Enter an invite code");
  const field = "document.querySelector('#invite-entry input')";
  await app.until(field);
  await app.evaluate(`${field}.focus()`);
  await app.protocol("Input.insertText", { text: `${house.origin}/app/join/${invite.code}` });
  await app.until(shows("This invite code is valid"));
  await press(app, "Sign in with your browser");
  const body = new URLSearchParams({ name: "Ben", email: "ben@x.y" });
  expect((await fetch(await openedPage(app), { method: "POST", body })).status).toBe(200);

  await app.until(shows("Private group created"));
  await ann.send(workspaceId, place.convStreamId, "Welcome, Ben");
  await app.until(shows("Welcome, Ben"));

  await house.service.close();
  await app.until(shows("You're offline"));
  await say(app, "Written in a tunnel");
  await app.until(shows("Written in a tunnel"));
  await house.reopen();
  await app.until(`!${shows("You're offline")}`);
  ann = await house.connect(token);
  await vi.waitFor(async () => {
    const { messages } = await ann.ask<GroupSnapshot>("query", "conv.open", place);
    expect(messages.map(({ content }) => content)).toEqual(["Welcome, Ben", "Written in a tunnel"]);
  }, 30_000);
});
