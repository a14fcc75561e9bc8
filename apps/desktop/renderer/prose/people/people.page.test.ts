/*
 * Runs the application in a browser against a double of the core, and checks that messaging a
 * person out of a detached window opens a second window. The double gets its answers before the
 * test, which then only clicks and reads the recorded call.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import type { CoreDouble } from "../../dev/core-double.ts";
import { inboxOf, orchardCore } from "../../dev/orchard.ts";
import { showApplication } from "../../dev/show.tsx";

let core: CoreDouble;
beforeEach(async () => {
  await page.viewport(1320, 840);
  core = orchardCore();
  const bo = { user_id: "u2", name: "Bo", email: "bo@example.com", image: null, role: "member" };
  Object.assign(core.answers, {
    "inbox.open": inboxOf([]),
    "members.get": { members: [{ ...bo, created_at: 0 }] },
    "api.request": {},
    "conv.prepareDirect": { convStreamId: "direct:d1" },
    "window.openDetached": null,
    "conv.open": {
      conv_stream_id: "group:harvest",
      meta: {
        group: { id: "harvest", name: "Harvest", avatar: null, can: {} },
        members: [],
        seats: [],
      },
      messages: [
        {
          id: "m1",
          created_at: "2026-03-02T10:00:00Z",
          sender: { kind: "user", id: "u2", name: "Bo", avatar: null },
          content: "Ripe",
          entities: [],
          reactions: [],
        },
      ],
      outbox: [],
      has_older: false,
      loading: false,
      pending: [],
      writing: [],
    },
  });
});
// The test writes its query into the address of the page that it runs in, where it would otherwise
// stay for the next one.
afterEach(() => history.replaceState(null, "", location.pathname));

test("From a window of its own, a person is answered in another window", async () => {
  // Encoded a second time, %3A becomes %253A, so that reading the query once gives back the route
  // with its %3A.
  const route = encodeURIComponent("/conv/group%3Aharvest");
  history.replaceState(null, "", `?surface=detached&workspaceId=w1&route=${route}`);
  showApplication(core);
  await page.getByRole("button", { name: "Bo" }).first().click();
  await page.getByRole("button", { name: "Message", exact: true }).click();
  // The window opens only after the conversation is resolved, so the call has to be waited for.
  // Its direct:d1 comes from the answer to conv.prepareDirect, not from the user's id u2.
  await vi.waitFor(() =>
    expect(core.called("window.openDetached")).toMatchObject([
      { targetKey: "direct:d1", workspaceId: "w1", route: "/conv/direct%3Ad1", title: "Bo" },
    ]),
  );
});
