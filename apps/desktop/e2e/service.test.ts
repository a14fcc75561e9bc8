// A guest of a workspace that a service keeps, from the pasted link to a lost connection.

import { randomUUID } from "node:crypto";
import { crc32, deflateSync } from "node:zlib";
import type { GroupSnapshot } from "@orvane/protocol/records/conversation";
import { TestService, type TestVisitor } from "@orvane/service/test-service";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { Application } from "./application.ts";
import { press, say, shows } from "./person.ts";
import { openedPage, startSignedOut } from "./sign-in.ts";

let house: TestService;
let app: Application;
/**
 * The first test sets the token and the place and the second one uses them, so they can't run
 * alone or in another order.
 */
let token: string;
let place: { readonly workspaceId: string; readonly convStreamId: string };
beforeAll(async () => {
  house = await TestService.open();
  app = startSignedOut();
});
afterAll(async () => {
  await app.discard();
  await house.discard();
});

test("a guest joins by the pasted link, and what is written without a connection arrives", async () => {
  token = await house.enter("Ann");
  let ann: TestVisitor = await house.connect(token);
  const workspaceId = await ann.workspace();
  const { group } = await ann.request<{ group: { id: string } }>(
    "POST",
    "/api/app/groups",
    workspaceId,
    { name: "Harvest", visibility: "private" },
  );
  // The invite names the private group, so whoever takes it joins that group and not just the
  // workspace.
  const { invite } = await ann.request<{ invite: { code: string } }>(
    "POST",
    `/api/app/workspaces/${workspaceId}/invites`,
    workspaceId,
    { max_uses: 1, expires_in_hours: 1, group_id: group.id },
  );
  place = { workspaceId, convStreamId: `group:${group.id}` };

  await press(app, "Enter an invite code");
  const field = "document.querySelector('#invite-entry input')";
  await app.until(field);
  // Inserted text goes to whatever has the focus.
  await app.evaluate(`${field}.focus()`);
  // The whole link goes into a field that asks for a code, so the page has to find the code in it.
  await app.protocol("Input.insertText", { text: `${house.origin}/app/join/${invite.code}` });
  await app.until(shows("This invite code is valid"));
  await press(app, "Sign in with your browser");
  // The test plays the browser here: it takes the page that the application wanted opened and
  // posts its form. A URLSearchParams body is sent as form data.
  const body = new URLSearchParams({ name: "Ben", email: "ben@x.y" });
  expect((await fetch(await openedPage(app), { method: "POST", body })).status).toBe(200);

  await app.until(shows("Ben joined the group"));
  await ann.send(workspaceId, place.convStreamId, "Welcome, Ben");
  await app.until(shows("Welcome, Ben"));

  await house.service.close();
  await app.until(shows("You're offline"));
  await say(app, "Written in a tunnel");
  // The message has to show in the conversation while there is no service to take it.
  await app.until(shows("Written in a tunnel"));
  await house.reopen();
  await app.until(`!${shows("You're offline")}`);
  // Ann's earlier connection ended with the closed service, so she connects anew with the same
  // token.
  ann = await house.connect(token);
  // The notice goes as soon as the connection is back, which may be before the waiting message has
  // arrived, so the service is asked repeatedly. Comparing the whole list also catches a message
  // that arrives twice or out of order.
  await vi.waitFor(async () => {
    const { messages } = await ann.ask<GroupSnapshot>("query", "conv.open", place);
    // Entries such as Ben's joining are system events and stand in the same list.
    const said = messages.filter(({ system_event }) => !system_event);
    expect(said.map(({ content }) => content)).toEqual(["Welcome, Ben", "Written in a tunnel"]);
  }, 30_000);
});

/** All of it is black. */
function largePng(width: number, height: number): Buffer<ArrayBuffer> {
  // A PNG chunk is its length, name, data and checksum. The length counts the data alone, while
  // the checksum covers the name as well.
  const chunk = (name: string, data: Uint8Array) => {
    const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)];
    const named = Buffer.concat([Buffer.from(name), data]);
    length.writeUInt32BE(data.length);
    check.writeUInt32BE(crc32(named));
    return Buffer.concat([length, named, check]);
  };
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 0, 0, 0, 0]);
  header.writeUInt32BE(width);
  header.writeUInt32BE(height, 4);
  // Each row of a PNG starts with a filter byte, hence width + 1. For 4000 by 3000 that makes
  // 12,003,000 zero bytes, which deflate to very little.
  const dots = deflateSync(Buffer.alloc((width + 1) * height));
  const signature = Buffer.from("89504e470d0a1a0a", "hex");
  const chunks = [chunk("IHDR", header), chunk("IDAT", dots), chunk("IEND", Buffer.alloc(0))];
  return Buffer.concat([signature, ...chunks]);
}

test("photos of every size show, also later without a connection", async () => {
  const ann = await house.connect(token);
  const point =
    "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";
  const show = async (bodies: readonly Buffer<ArrayBuffer>[]) => {
    // The handles are made up here beforehand, so the message can name its files before they are
    // uploaded.
    const photos = bodies.map((body) => ({ fileHandle: randomUUID(), body }));
    const files = photos.map(({ fileHandle }) => ({
      name: "hill.png",
      mimeType: "image/png",
      fileHandle,
    }));
    // The message is awaited only after the uploads, so neither has to wait for the other.
    const sent = ann.send(place.workspaceId, place.convStreamId, "Our hills", { files });
    for (const { fileHandle, body } of photos)
      await house.fetch(token, `/api/uploads/${fileHandle}`, { method: "PUT", body });
    await sent;
  };
  // What stands behind a picture's end makes it as long as wanted.
  const long = (size: number) => Buffer.concat([Buffer.from(point, "base64")], size);
  await show([60_000, 100_000, 220_000, 3_000_000].map(long));
  await show([largePng(4000, 3000)]);
  // The four lengthened pictures stay 1 pixel wide, and the one 4000 wide has to arrive scaled
  // down to 960. The joined list also fixes their order and number.
  const allShow = `[...document.querySelectorAll("img[alt='hill.png']")]
    .map(({ naturalWidth }) => naturalWidth).join() === "1,1,1,1,960"`;
  await app.until(allShow);

  await house.service.close();
  await app.until(shows("You're offline"));
  // A reload empties the page's memory, and the service is closed, so the pictures must come from
  // what was kept on this machine.
  await app.evaluate("location.reload()");
  await app.until(`${shows("You're offline")} && ${allShow}`);
  await house.reopen();
});
