/*
 * Runs the whole application in a browser page against a core double and checks what a close
 * request takes, layer by layer. The setup catches the handler that the application registers and
 * keeps it in askToClose, so a test can make a request by hand: true means that something else
 * took it, false that the window may go. Tests move around by emitting navigate_to events from the
 * core. They wait for content or focus before they ask, because the answer depends on what is
 * mounted and focused at that moment.
 */
import { beforeEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { emptyGroup } from "../../conversation/rows/group-list.tsx";
import type { CoreDouble } from "../../dev/core-double.ts";
import { orchardCore } from "../../dev/orchard.ts";
import { showApplication } from "../../dev/show.tsx";
import { message, snapshot } from "../../dev/workspace-answers.ts";
import { registerCloseKeyInterceptor } from "./close-chain.ts";

let core: CoreDouble;
/**
 * Assigned when the application registers its handler on mounting, so a test has to wait for
 * rendered content before calling it.
 */
let askToClose: () => boolean;
beforeEach(async () => {
  await page.viewport(1320, 840);
  core = orchardCore();
  core.answers["conv.open"] = snapshot([
    message("m1", "agent", "See [the notes](/api/app/files/n/notes.txt)"),
  ]);
  core.answers["system.readTextPreview"] = { text: "Pears", truncated: false };
  // Has to be replaced before showApplication, since the handler is registered in an effect once
  // the tree is mounted.
  Object.assign(core.bridge.windowControls, {
    onCloseRequest: (handler: () => boolean) => {
      askToClose = handler;
      return () => undefined;
    },
  });
  showApplication(core);
});

test("A close request takes the file while it is worked in, else the window", async () => {
  await page.getByRole("link", { name: "the notes" }).click();
  const panel = page.getByText("notes.txt").first();
  await expect.element(panel).toBeVisible();
  // The pattern matches whatever placeholder is not empty, so this clicks the first such field and
  // moves the focus out of the file panel. The panel stays open, yet the request goes to the
  // window.
  await page.getByPlaceholder(/./).first().click();
  expect(askToClose()).toBe(false);

  // With the focus back in the panel the same request closes the file. The one after it finds
  // nothing left to take and answers false.
  await panel.click();
  expect(askToClose()).toBe(true);
  await expect.element(panel).not.toBeInTheDocument();
  expect(askToClose()).toBe(false);
});

test("A close request takes the thread that a notice led to, and before it the dialog over it", async () => {
  await expect.element(page.getByText("See")).toBeVisible();
  const sender = { kind: "agent", id: "agent-fern", name: "Fern", avatar: null } as const;
  const root = {
    id: "m1",
    created_at: "2026-03-02T10:00:00Z",
    sender,
    content: "The pears are ripe",
  };
  // One function answers for both places: "thread:harvest:m1" gets the root as meta and no
  // replies, while another id gets the root as an ordinary message.
  core.answers["conv.open"] = ({ convStreamId }: { readonly convStreamId: string }) => ({
    ...emptyGroup,
    conv_stream_id: convStreamId,
    loading: false,
    meta: convStreamId.startsWith("thread:") ? root : null,
    messages: convStreamId.startsWith("thread:") ? [] : [root],
  });
  const convStreamId = "thread:harvest:m1";
  core.emit("navigation", "navigate_to", { workspaceId: "", convStreamId });
  const reply = page.getByPlaceholder("Reply in thread");
  await expect.element(reply).toHaveFocus();
  core.emit("navigation", "navigate_to", { workspaceId: "", panel: "shortcuts" });
  // The handler decides synchronously, so the dialog must already be in front when it is asked.
  await expect.element(page.getByRole("dialog", { name: "Keyboard Shortcuts" })).toHaveFocus();
  // The front dialog is dismissed before the right panel is considered. Focus then returns to the
  // reply field, which lets the second request close the thread.
  expect(askToClose()).toBe(true);
  await expect.element(reply).toHaveFocus();
  expect(askToClose()).toBe(true);
  await expect.element(reply).not.toBeInTheDocument();
});

test("A close request takes a dialog, and what is written there only when asked", async () => {
  await expect.element(page.getByText("See")).toBeVisible();
  core.emit("navigation", "navigate_to", { workspaceId: "", settingsTab: "profile" });
  const name = page.getByRole("textbox", { name: "Name" });
  await name.fill("Ada Moreno");
  // True although the dialog is still there: the request was taken by the question about unsaved
  // text, and the field goes only after Discard.
  expect(askToClose()).toBe(true);
  await page.getByRole("button", { name: "Discard" }).click();
  await expect.element(name).not.toBeInTheDocument();
  expect(askToClose()).toBe(false);
});

test("A place that is chosen is seen: dialogs over it close, unless they hold something unsaved", async () => {
  await expect.element(page.getByText("See")).toBeVisible();
  const choose = (place: object) =>
    core.emit("navigation", "navigate_to", { workspaceId: "", ...place });
  const name = page.getByRole("textbox", { name: "Name" });
  choose({ settingsTab: "profile" });
  await expect.element(name).toBeVisible();
  choose({ convStreamId: "session:fern" });
  await expect.element(name).not.toBeInTheDocument();

  choose({ settingsTab: "profile" });
  await name.fill("Ada Moreno");
  // Unlike the untouched dialog above, this one holds edited text, so choosing another place
  // raises a question, and Keep leaves the text as it was.
  choose({ convStreamId: "session:moss" });
  await page.getByRole("button", { name: "Keep" }).click();
  await expect.element(name).toHaveValue("Ada Moreno");
});

test("Whoever records keys takes the close key", async () => {
  await expect.element(page.getByText("See")).toBeVisible();
  let taken = 0;
  const release = registerCloseKeyInterceptor(() => {
    taken += 1;
  });
  // Interceptors come before every other layer, so the window stays although nothing is open.
  // After release the set is empty and the request falls through to the window, which is why taken
  // stops at 1.
  expect(askToClose()).toBe(true);
  release();
  expect(askToClose()).toBe(false);
  expect(taken).toBe(1);
});
