/*
 * Runs the application in a browser against a double of the core, and checks both what the window
 * shows and which calls reached the core. A test usually changes core.answers first and then
 * clicks or emits an event, because the window asks again in response and must find the new
 * answer. Where the order of answers matters, core.hold keeps one kind of call waiting until its
 * release function is called. What the first draw needs has to be set before open, which mounts
 * the application and waits for its words.
 */
import { coreFailure } from "@orvane/protocol/core-protocol";
import type { InboxSnapshot } from "@orvane/protocol/records/inbox";
import { LEFT_WORDS } from "@orvane/protocol/records/left-words";
import { beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { CoreDouble } from "../../dev/core-double.ts";
import { agentRow, inboxOf, orchardCore, orchardShell } from "../../dev/orchard.ts";
import { jumpedTo, showApplication } from "../../dev/show.tsx";
import { bootstrap } from "../../dev/workspace-answers.ts";

let core: CoreDouble;
/**
 * Replaced by each open. Calling it takes the window away while core and localStorage stay, so the
 * next open behaves like a second start for the same user.
 */
let remove = () => undefined as unknown;
// Stored widths and flags would otherwise reach the next test, and so would the small viewports
// that some tests set.
beforeEach(async () => {
  localStorage.clear();
  await page.viewport(1320, 840);
  core = orchardCore();
});

/**
 * Waiting for visible words keeps a test from clicking into a window that is still loading. Tests
 * that begin without Fern's conversation pass other words to wait for.
 */
const open = async (text = "Fern was here") => {
  remove = showApplication(core);
  await expect.element(page.getByText(text)).toBeVisible();
};
/**
 * The accessible name of a row goes on after the agent's name, hence the pattern with a space at
 * its end. The name goes into the pattern as it is, so it must hold no special characters.
 */
const row = (name: string) => page.getByRole("button", { name: new RegExp(`^${name} `) });
/**
 * The exact match needs a space without unread messages: the rail adds a note to the label of one
 * that has some. It also finds other buttons by their full name, such as "New space".
 */
const space = (name: string) => page.getByRole("button", { name, exact: true });
const shown = (text: string) => expect.element(page.getByText(text)).toBeVisible();

test("Quick clicks end on the last, and what was left is closed once", async () => {
  await open();
  // With the answers held, all four clicks land before any conversation has arrived, so a late
  // answer for Moss could still take the place of Reed.
  const release = core.hold("conv.open");
  for (const name of ["Moss", "Reed", "Moss", "Reed"]) await row(name).click();
  release();
  await shown("Reed was here");
  // The filter keeps every close of Fern's conversation, so a second one would fail the comparison
  // as surely as a missing one.
  await vi.waitFor(() =>
    expect(core.called("conv.close").filter((one) => one.convStreamId === "session:fern")).toEqual([
      { convStreamId: "session:fern" },
    ]),
  );
  // Reed is clicked twice, and may be closed in between. What counts is that the last call about
  // it is an open, or the conversation on screen would be one the core was told to close. If it
  // was never closed, the index is -1 and the check holds too.
  const aboutReed = core.calls.filter(({ params }) => params.convStreamId === "session:reed");
  expect(aboutReed.findLastIndex(({ name }) => name === "conv.close")).toBeLessThan(
    aboutReed.findLastIndex(({ name }) => name === "conv.open"),
  );
});

test("Another workspace shows its list and conversation together, at the latest after 300 ms", async () => {
  await open();
  const release = core.hold("conv.open");
  const start = performance.now();
  // The click comes at once, so that the 300 ms can't pass before the look.
  (space("Mill").element() as HTMLElement).click();
  // Right after the click nothing of Mill may show, because its conversation is still held and the
  // time limit hasn't passed.
  expect(row("Wren").query()).toBeNull();
  // The conversation is still held here, so it is the time limit that brings the list of the new
  // workspace.
  await expect.element(row("Wren")).toHaveAttribute("aria-current", "page");
  // The bound lies a little under 300 ms to leave room for timers that aren't exact.
  expect(performance.now() - start).toBeGreaterThan(280);
  expect(row("Fern").query()).toBeNull();
  release();
  await shown("Wren was here");
  // Comparing the whole list proves that one click activates the workspace once.
  expect(core.called("workspace.activate")).toEqual([{ workspaceId: "w2" }]);
});

test("Whoever comes back from another workspace has nothing open but what they see", async () => {
  await open();
  // The next window asks at once for what was open last.
  remove();
  await open();
  // Goes to Mill and back to Orchard. After each step the shell and bootstrap answers name the
  // workspace that is now active, so that a window asking again hears the same as the event tells
  // it.
  for (const [name, id, words] of [
    ["Mill", "w2", "Wren was here"],
    ["Orchard", "w1", "Fern was here"],
  ] as const) {
    await space(name).click();
    await shown(words);
    const shell = { ...orchardShell, active_workspace_id: id };
    core.answers["workspace.getShell"] = shell;
    core.answers["auth.getBootstrap"] = { ...bootstrap, shell };
    core.emit("shell", "shell_updated", shell);
  }
  await row("Moss").click();
  await shown("Moss was here");
  const lastOf = (called: string) =>
    core.calls.findLastIndex(
      ({ name, params }) => name === called && params.convStreamId === "session:fern",
    );
  // Fern's conversation has been opened several times by now. Its last close must come after its
  // last open; without any close the index would be -1 and the wait would fail.
  await vi.waitFor(() => expect(lastOf("conv.close")).toBeGreaterThan(lastOf("conv.open")));
});

test("A conversation that is clicked while another workspace comes opens in its own", async () => {
  await open();
  // Holding the inbox keeps Mill from being ready, so the list of Orchard is still there for the
  // second click.
  const release = core.hold("inbox.open");
  // Both clicks come at once, so that the 300 ms can't pass between them.
  (space("Mill").element() as HTMLElement).click();
  (row("Moss").element() as HTMLElement).click();
  release();
  await shown("Moss was here");
  // Only the last call counts, since opening the window has already asked for Fern. It must carry
  // w1: the row belongs to Orchard although Mill was already chosen.
  expect(core.called("conv.open").at(-1)).toEqual({
    workspaceId: "w1",
    convStreamId: "session:moss",
  });
  await expect.element(space("Orchard")).toHaveAttribute("aria-current", "true");
});

test("Whoever has no conversation yet is led to the members", async () => {
  // Set before open, because the first draw decides from the inbox whether there is a conversation
  // to show.
  core.answers["inbox.open"] = inboxOf([]);
  await open("Pick an agent or start a group chat to begin working together.");
  await page.getByRole("main").getByRole("button", { name: "Members" }).click();
  await shown("Pick a member to see their profile");
});

test("Selecting all takes what was written, and nothing of the lists beside it", async () => {
  await open();
  await shown("Fern was here");
  // In a focused text field the shortcut would select that field's text instead of the page's.
  (document.activeElement as HTMLElement | null)?.blur();
  await userEvent.keyboard("{Control>}a{/Control}");
  const selected = getSelection()?.toString();
  expect(selected).toContain("Fern was here");
  // These words stand in the lists and the account area beside the conversation. One of them in
  // the selection means that a part of the window can still be selected.
  expect(selected).not.toMatch(/Moss|Untitled|Explore agents|ada@example.com/);
});

test("After a deletion the agent's next topic opens, and nothing else is read", async () => {
  // The usual answer is kept and wrapped, so that snapshots stay complete and gain nothing but the
  // right to delete.
  const conversation = core.answers["conv.open"] as (params: object) => object;
  core.answers["conv.open"] = (params: { readonly convStreamId: string }) => {
    const snapshot = conversation(params) as { readonly meta: object };
    return { ...snapshot, meta: { ...snapshot.meta, can: { delete: true } } };
  };
  // The deleted topic is still listed first, as in an answer from before the deletion. The window
  // has to pass over it and take "old".
  core.answers["conv.topics"] = {
    sessions: ["moss", "old"].map((id) => ({ id, title: id, has_unread: false })),
    next_cursor: null,
  };
  core.answers["conv.prepareSession"] = { convStreamId: "session:old" };
  await open();
  await row("Moss").click();
  await shown("Moss was here");
  // The calls so far are counted, so that the slice below holds only what the deletion caused.
  const before = core.called("conv.open").length;
  await page.getByRole("button", { name: "More", exact: true }).click();
  await page.getByRole("menuitem", { name: "Delete" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Delete" }).click();
  await shown("Old was here");
  const opened = core.called("conv.open").slice(before);
  // One entry means that neither the deleted topic nor another conversation was read on the way.
  expect(opened.map(({ convStreamId }) => convStreamId)).toEqual(["session:old"]);
});

test("A topic that newer ones push off the first page stays in the list, a deleted one goes", async () => {
  // The answer below reads this variable at each call, so a new value changes the first page
  // without replacing the answer.
  let first = ["a", "b", "c"];
  const pageOf = (ids: readonly string[], cursor: string | null) => ({
    sessions: ids.map((id) => ({ id, title: `Topic ${id}`, has_unread: false })),
    next_cursor: cursor,
  });
  core.answers["conv.topics"] = ({ cursor }: { readonly cursor?: string }) =>
    cursor ? pageOf(["d"], null) : pageOf(first, "after c");
  await open();
  await page.getByRole("button", { name: "Untitled" }).click();
  await page.getByRole("menuitem", { name: "Load older" }).click();
  await shown("Topic d");
  // In the new first page "b" is still there, but "a", which stood before it, is missing: it was
  // deleted. "c" stood after "b", the last entry now, so it was merely pushed off and must stay,
  // as must "d" from the older page.
  first = ["new", "newer", "b"];
  core.emit("topics:w1", "topics_changed");
  await shown("Topic newer");
  const listed = page.getByRole("menuitem", { name: /^Topic/ }).elements();
  expect(listed.map((item) => item.textContent)).toEqual(
    ["new", "newer", "b", "c", "d"].map((id) => `Topic ${id}`),
  );
});

test("A direct conversation that gets its own id stays in the window", async () => {
  const bo = { user_id: "u-bo", name: "Bo", image: null };
  const conversation = core.answers["conv.open"] as (params: object) => object;
  // Until the conversation has an id of its own it is addressed by its peer, and the answer has to
  // say who that is. Other conversations keep their usual answer.
  core.answers["conv.open"] = (params: { readonly convStreamId: string }) =>
    params.convStreamId.startsWith("direct:")
      ? { ...conversation(params), meta: { peer: { ...bo, member: true } } }
      : conversation(params);
  await open();
  core.emit("navigation", "navigate_to", { workspaceId: "w1", convStreamId: "direct:u-bo" });
  await shown("U-bo was here");
  const before = core.called("conv.open").length;
  // The peer is the same Bo, but the inbox now lists the conversation as d7. The window can
  // connect the two by the peer alone.
  const direct = { kind: "direct", direct_id: "d7", peer: bo, preview: "Hi", notify_seq: 1 };
  const { rows } = (core.answers["inbox.open"] as (params: object) => InboxSnapshot)({});
  core.answers["inbox.open"] = inboxOf([...rows, direct as never]);
  core.emit("inbox:w1", "inbox_changed");
  await shown("D7 was here");
  const opened = core.called("conv.open").slice(before);
  // Bo's conversation is opened once under its new id. An open of Fern's here would mean that the
  // window had lost its place and fallen back to the first row.
  expect(opened.map(({ convStreamId }) => convStreamId)).toEqual(["direct:d7"]);
});

test("A window that opens anew for a notice begins where that leads", async () => {
  await open();
  // Nothing is awaited between the event and the check, so useNavigation has to keep the place
  // before its first await.
  core.emit("navigation", "navigate_to", { workspaceId: "w1", convStreamId: "direct:u-bo" });
  // The page may be gone before it is drawn.
  expect(core.called("typed.keep").at(-1)).toMatchObject({
    place: "last place/w1",
    texts: '{"convStreamId":"direct:u-bo"}',
  });
});

test("Back and forward lead through conversations and views", async () => {
  await open();
  await row("Moss").click();
  await shown("Moss was here");
  await page.getByRole("navigation").getByText("Members").click();
  // Without a workspace the event names no place to go to, just a command for the window.
  const go = (panel: string) => core.emit("navigation", "navigate_to", { workspaceId: "", panel });
  go("back");
  await shown("Moss was here");
  go("back");
  await shown("Fern was here");
  go("forward");
  await shown("Moss was here");
  go("forward");
  // The last step forward is the members view, which has no words of Moss's conversation. Its
  // absence shows that views are part of the history, too.
  await expect.element(page.getByText("Moss was here")).not.toBeInTheDocument();
});

test("A message of another workspace opens there, unless the workspace can't", async () => {
  await open();
  const link = { workspaceId: "w2", convStreamId: "session:wren", messageId: "m-wren" };
  // The first try is refused. The window must stay where it is, and the same link must still work
  // later.
  core.answers["workspace.activate"] = { ok: false, error: { code: "gone" } };
  core.emit("navigation", "navigate_to", link);
  // The refusal has to be under way before the answer is changed, or the first link would get the
  // good one.
  await vi.waitFor(() => expect(core.called("workspace.activate")).toHaveLength(1));
  core.answers["workspace.activate"] = null;
  expect(row("Wren").query()).toBeNull();
  core.emit("navigation", "navigate_to", link);
  await jumpedTo("Wren was here");
});

test("The list keeps the width it was given, and makes room where there is little", async () => {
  await open();
  const edge = page.getByRole("separator", { name: "Resize conversation list" });
  await expect.element(edge).toHaveAttribute("aria-valuenow", "276");
  (edge.element() as HTMLElement).focus();
  // Two presses lead from 276 to 308, so one moves the edge by 16 pixels. After the remount the
  // same width has to come out of storage.
  await userEvent.keyboard("{ArrowRight}{ArrowRight}");
  remove();
  await open();
  await expect.element(edge).toHaveAttribute("aria-valuenow", "308");

  // Let go in the very moment of the last move.
  const element = edge.element() as HTMLElement;
  // The events below are made by script and belong to no active pointer, for which the browser's
  // own method would throw.
  element.setPointerCapture = () => undefined;
  // The pointer goes from 300 to 350, which adds 50 to 308 and gives 358. The release comes at the
  // place of the last move, so that move must not get lost.
  for (const [type, clientX] of [
    ["pointerdown", 300],
    ["pointermove", 310],
    ["pointermove", 350],
    ["pointerup", 350],
  ] as const) {
    element.dispatchEvent(new PointerEvent(type, { clientX, button: 0, bubbles: true }));
    // Lets pending promise callbacks run, but doesn't wait for a frame. A width that is applied a
    // frame later has to survive the release.
    await undefined;
  }
  await expect.element(edge).toHaveAttribute("aria-valuenow", "358");
  await userEvent.dblClick(edge);
  await expect.element(edge).toHaveAttribute("aria-valuenow", "276");

  await page.viewport(700, 600);
  await expect.element(edge).toHaveAttribute("aria-valuemax", "268");
  // Making room is no choice of the user's, so nothing about a collapsed list may be stored.
  expect(localStorage.getItem("orvane.chat.list-collapsed")).toBeNull();
});

test("The list of a small window shows its menus, and gives way to what is chosen", async () => {
  await open();
  // Too narrow for list and conversation side by side, so the list hides and the rail offers the
  // button that brings it back.
  await page.viewport(480, 320);
  const list = page.getByRole("button", { name: "Toggle Conversation List" });
  await list.click();
  await page.getByRole("button", { name: "Members", exact: true }).click();
  // Choosing Members counts as an arrival, which makes useListColumn hide the list again and
  // uncover the main area.
  await expect.element(page.getByRole("main")).toBeVisible();
  core.emit("navigation", "navigate_to", { workspaceId: "", panel: "toggle_sidebar" });
  // The list that has just come back should also hold the focus, so that it can be used from the
  // keyboard at once.
  await vi.waitFor(() => expect(document.activeElement?.closest("aside")).not.toBeNull());
  await page.getByRole("button", { name: "New", exact: true }).click();
  await page.getByRole("menuitem", { name: "New group chat" }).click();
  await expect.element(page.getByRole("dialog")).toBeVisible();
});

test("Being offline is told after two seconds, an expired sign-in at once and alone", async () => {
  await open();
  // Each call starts from the full shell, so fields of an earlier call don't carry over: the last
  // one below has no expired sign-in any more.
  const tell = (fields: object) =>
    core.emit("shell", "shell_updated", { ...orchardShell, ...fields });
  const offline = page.getByText(/You're offline/);
  const start = performance.now();
  tell({ online: false });
  await expect.element(offline).toBeVisible();
  // The bound is 10 ms under the two seconds, for timers that aren't exact.
  expect(performance.now() - start).toBeGreaterThan(1990);
  tell({ online: false, auth_state: "reauth_required" });
  await page.getByRole("button", { name: "Sign in again" }).click();
  // The shell is still offline in this state, yet the expired sign-in stands alone.
  expect(offline.query()).toBeNull();
  expect(core.called("auth.startBrowserSignIn")).toEqual([{ origin: "https://orvane.app" }]);
  const identity = { ...orchardShell.identity, at_service: true };
  tell({ identity, auth_state: "reauth_required" });
  await shown("Make a sign-in link under Settings → Security on another computer");
  tell({ online: false, service_version: "older" });
  const outdated = page.getByText(/orvane.app runs an older version/);
  await expect.element(outdated).toBeVisible();
  await page.viewport(480, 600);
  const { scrollWidth, clientWidth } = outdated.element();
  // Equal widths mean that the text wraps within its box at 480 pixels and isn't cut off.
  expect(scrollWidth).toBe(clientWidth);
});

test("A workspace that is gone gives way to one that exists, where nobody reads what was for it", async () => {
  const rest = { ...orchardShell, workspaces: orchardShell.workspaces.slice(1) };
  await open();
  // These keys make the user count as writing, so useWorkspaceFallback opens the lost
  // conversation's place in Mill rather than Mill's first conversation.
  await userEvent.keyboard("Our sala");
  const { "conv.open": conversation } = core.answers;
  // Mill doesn't have Fern's conversation, and has to say so before the event sends the window
  // there.
  core.answers["conv.open"] = coreFailure("not_found", "not_found", "Gone");
  core.answers["workspace.getShell"] = { ...rest, active_workspace_id: "w2" };
  core.emit("shell", "shell_updated", { ...rest, active_workspace_id: "w2" });
  const [lost] = orchardShell.workspaces;
  // The notice joins title and workspace name without a space, because textContent puts the two
  // elements directly together.
  await shown(`can't access it${lost?.name}`);
  await expect.element(row("Wren")).toBeVisible();
  // The rest of the word and Enter arrive after the change, as from someone who hasn't noticed it
  // yet. They must neither be sent nor turn up in Wren's text field.
  await userEvent.keyboard("ries{Enter}");
  await shown("The conversation, agent or link may have been archived or removed.");
  await userEvent.keyboard("are{Enter}");
  expect(core.called("workspace.activate")).toEqual([{ workspaceId: "w2" }]);

  core.answers["conv.open"] = conversation;
  await row("Wren").click();
  await shown("Wren was here");
  await expect.element(page.getByRole("textbox", { name: /Wren/ })).toHaveValue("");
  expect(core.called("conv.sendMessage")).toEqual([]);
});

// In both cases no key was pressed shortly before, so the fallback leads to the first conversation
// and not to the place of the lost one.
test.each([
  ["was only reading in a workspace", async () => undefined],
  [
    "waits for a conversation in a workspace",
    async () => {
      // The new conversation never gets ready, which leaves the window waiting in a workspace that
      // then goes away.
      core.answers["conv.prepareSession"] = coreFailure("internal", "offline", "No line");
      await page.getByRole("button", { name: "New", exact: true }).click();
      await page.getByRole("menuitem", { name: "Moss" }).click();
      await shown("Something went wrong while loading");
    },
  ],
])("Whoever %s that is gone finds the first conversation of the next", async (_name, wait) => {
  await open();
  await wait();
  const next = {
    ...orchardShell,
    workspaces: orchardShell.workspaces.slice(1),
    active_workspace_id: "w2",
  };
  core.answers["workspace.getShell"] = next;
  core.emit("shell", "shell_updated", next);
  await shown("Wren was here");
  await expect.element(page.getByText("Fern was here")).not.toBeInTheDocument();
});

test("Whoever was writing on a page of a workspace that is gone writes to nobody in the next", async () => {
  // With an empty inbox no conversation is open, so the fallback has no lost one to point to and
  // takes the members page, where keys write no message.
  core.answers["inbox.open"] = inboxOf([]);
  await open("Explore agents");
  await page.getByText("Explore agents").click();
  await userEvent.keyboard("sala");
  const shell = { ...orchardShell, workspaces: orchardShell.workspaces.slice(1) };
  const next = { ...shell, active_workspace_id: "w2" };
  core.answers["workspace.getShell"] = next;
  // Changed before the event, so that Mill has a row for Wren to click after the rest has been
  // typed.
  core.answers["inbox.open"] = inboxOf([agentRow("Wren")]);
  core.emit("shell", "shell_updated", next);
  await expect.element(row("Wren")).toBeVisible();
  await userEvent.keyboard("ries{Enter}");
  await row("Wren").click();
  await shown("Wren was here");
  await expect.element(page.getByRole("textbox", { name: /Wren/ })).toHaveValue("");
  expect(core.called("conv.sendMessage")).toEqual([]);
});

test("Whoever is let into a conversation again sees it where they were told that it is gone", async () => {
  await open();
  const { "conv.open": conversation } = core.answers;
  core.answers["conv.open"] = coreFailure("not_found", "not_found", "Gone");
  core.emit("conv:session:fern", "conversation_changed", { convStreamId: "session:fern" });
  await shown("The conversation, agent or link may have been archived or removed.");
  core.answers["conv.open"] = conversation;
  // The conversation itself sends no event here. A change of the inbox has to be enough to make
  // the window ask for it again.
  core.emit("inbox:w1", "inbox_changed");
  await shown("Fern was here");
});

test("Whoever was removed from all of a service's spaces is told, and sees nothing of them", async () => {
  await open();
  await shown("Explore agents");
  // Opens the settings on a tab that belongs to a space, to see what becomes of it when the last
  // space goes.
  core.emit("navigation", "navigate_to", { workspaceId: "", settingsTab: "members" });
  await expect.element(page.getByRole("region", { name: "Members & invites" })).toBeVisible();
  const identity = { ...orchardShell.identity, at_service: true };
  const shell = { ...orchardShell, identity, workspaces: [], can_create_workspaces: false };
  core.answers["workspace.getShell"] = shell;
  core.emit("shell", "shell_updated", shell);
  await shown("You belong to no space at orvane.app any more");
  expect(page.getByText("Explore agents").query()).toBeNull();
  expect(page.getByRole("button", { name: "New space" }).query()).toBeNull();
  // The settings stay open but move to the profile, which doesn't need a space.
  await expect.element(page.getByRole("region", { name: "Profile" })).toBeVisible();
  expect(page.getByRole("button", { name: "Members & invites" }).query()).toBeNull();
  await userEvent.keyboard("{Escape}");
  await page.getByRole("complementary").getByRole("button").click();
  await expect.element(page.getByRole("menuitem", { name: "Account settings" })).toBeVisible();
  expect(page.getByRole("menuitem", { name: "Buy a plan" }).query()).toBeNull();
});

test("Whoever comes back to the only space finds a conversation that is open to them", async () => {
  await open();
  const { "conv.open": conversation } = core.answers;
  const gone = coreFailure("not_found", "not_found", "Gone");
  const tell = (shell: object) => {
    core.answers["workspace.getShell"] = shell;
    core.emit("shell", "shell_updated", shell);
  };
  const identity = { ...orchardShell.identity, at_service: true };
  // Without a space neither the inbox nor a conversation may be read, so both fail until the space
  // is back.
  core.answers["inbox.open"] = gone;
  core.answers["conv.open"] = gone;
  tell({ ...orchardShell, identity, workspaces: [] });
  await shown("You belong to no space at orvane.app any more");
  // Fern's conversation stays closed after the return. A window that went back to what was open
  // before would show an error instead of Wren.
  core.answers["conv.open"] = (params: { readonly convStreamId: string }) =>
    params.convStreamId === "session:fern"
      ? gone
      : (conversation as (params: object) => object)(params);
  core.answers["inbox.open"] = inboxOf([agentRow("Wren")]);
  tell({ ...orchardShell, identity });
  core.emit("resync", "connected");
  await shown("Wren was here");
});

test("A new space opens once it is made, and the reason shows when it isn't", async () => {
  await open();
  // Just the POST is refused. Other requests go through the same call and keep getting an empty
  // answer.
  core.answers["api.request"] = ({ method }: { readonly method: string }) =>
    method === "POST" ? { ok: false, error: { code: "free_workspace_limit" } } : {};
  await page.getByRole("button", { name: "New space" }).click();
  const field = page.getByRole("textbox", { name: "Name" });
  await field.fill("  Mill ");
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("alert")).toHaveTextContent("limit of spaces");
  // The id w2 is one the double already knows, so opening the new space ends in Wren's
  // conversation.
  core.answers["api.request"] = ({ method }: { readonly method: string }) =>
    method === "POST" ? { workspace: { id: "w2" } } : {};
  await userEvent.keyboard("{Shift}{Enter}");
  await shown("Wren was here");
  // One request for the refused try and one for the repeated one. Both carry the name without the
  // spaces typed around it.
  expect(core.called("api.request").filter(({ method }) => method === "POST")).toEqual([
    { method: "POST", path: "/api/app/workspaces", body: { name: "Mill" } },
    { method: "POST", path: "/api/app/workspaces", body: { name: "Mill" } },
  ]);
});

test("A new space takes no longer name than it will keep", async () => {
  await open();
  await page.getByRole("button", { name: "New space" }).click();
  // Five characters more than fit. Typing instead of filling sends them through the field one by
  // one.
  await userEvent.keyboard("M".repeat(85));
  await expect.element(page.getByRole("textbox", { name: "Name" })).toHaveValue("M".repeat(80));
});

test("Hidden spaces come back under the pointer, also right after they were hidden", async () => {
  await open();
  const mill = space("Mill");
  await page.getByRole("button", { name: "Hide other spaces" }).click();
  // The pointer still rests on the button that hid the spaces, and that alone must not bring them
  // back.
  await expect.element(mill).not.toBeInTheDocument();
  // On its way here the pointer leaves the button, which lifts the block in useCollapsedRail, and
  // entering the list then reveals the rest.
  await space("Orchard").hover();
  await expect.element(mill).toBeVisible();
  await page.getByText("Fern was here").hover();
  await expect.element(mill).not.toBeInTheDocument();
});

test("With thirty spaces the rail scrolls, and its foot stays in the window", async () => {
  const [first] = orchardShell.workspaces;
  // The first keeps the id w1, so that the active workspace is still known and no fallback sets
  // in. Each id differs, as the rail uses them as keys.
  const workspaces = Array.from({ length: 30 }, (_, at) => ({
    ...first,
    id: at === 0 ? "w1" : `s${at}`,
    name: `Space ${at}`,
  }));
  core.answers["workspace.getShell"] = { ...orchardShell, workspaces };
  await open();
  // The button below the list must be visible in full: the list has to shrink and scroll instead
  // of pushing it out.
  await expect.element(space("New space")).toBeInViewport({ ratio: 1 });
  await space("Space 29").click();
  await expect.element(space("Space 29")).toBeInViewport({ ratio: 1 });
});

test("The rail stays while another space's answer is slow", async () => {
  await open();
  // The new space's shell stays unanswered, so the rail has to draw from the last shell it had.
  const release = core.hold("workspace.getShell");
  await space("Mill").click();
  await shown("Wren was here");
  await expect.element(space("Orchard")).toBeVisible();
  release();
});

test("The focus goes on when what had it goes away", async () => {
  await open();
  const composer = page.getByRole("textbox");
  const press = async (name: string) => {
    (page.getByRole("button", { name, exact: true }).element() as HTMLElement).focus();
    await userEvent.keyboard("{Shift}{Enter}");
  };
  await press("Members");
  await press("Close");
  await expect.element(composer).toHaveFocus();
  // The focus is inside the list when the list is toggled away. It must not be lost with it, but
  // go to the text field.
  (page.getByRole("button", { name: "Members" }).element() as HTMLElement).focus();
  core.emit("navigation", "navigate_to", { workspaceId: "", panel: "toggle_sidebar" });
  await expect.element(composer).toHaveFocus();
});

test("An invitation closes with a sign-in, and opens again when its link is followed again", async () => {
  const follow = (code: string | null) => {
    core.answers["auth.getBootstrap"] = {
      ...bootstrap,
      shell: orchardShell,
      pending_invite_code: code,
    };
    core.emit("auth", "invite_code_changed");
  };
  // Closing the dialog sets the code through this call. The double answers as a changed bootstrap
  // and an event, so the window learns of it the same way as of a new link.
  core.answers["auth.setPendingInviteCode"] = ({ code }: { readonly code: string | null }) => {
    follow(code);
    return { code };
  };
  await open();
  const dialog = page.getByRole("dialog");
  const signIn = () => core.emit("auth", "auth_state_changed", { state: "signed_in" });
  const close = () => userEvent.keyboard("{Escape}");
  // The same link is followed three times and closed in turn by Escape, Escape and a sign-in. The
  // later rounds fail if the window remembers a link as already dealt with.
  for (const end of [close, close, signIn]) {
    follow("https://orchard.example/app/join/apples");
    await expect.element(dialog).toBeVisible();
    await end();
    await expect.element(dialog).not.toBeInTheDocument();
  }
});

test("What could not be sent is there to be copied, until it is thrown away", async () => {
  const typed = (place: string, words: string, order: number) => {
    const texts = JSON.stringify({ words, where: "Harvest", order });
    return { account_key: "a1", place: LEFT_WORDS + place, texts };
  };
  // The orders run against the positions: "From a tunnel" has order 1 and must be shown first
  // although it is second in the answer.
  const kept = [typed("1", "And then?", 2), typed("2", "From a tunnel", 1)];
  core.answers["typed.get"] = kept;
  await open();
  await page.getByRole("button", { name: "Show text" }).click();
  const texts = page.getByRole("dialog").getByRole("listitem");
  await expect.element(texts.first()).toHaveTextContent("From a tunnel");
  const written = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
  await texts.first().getByRole("button", { name: "Copy" }).click();
  expect(written.mock.calls).toEqual([["From a tunnel"]]);
  written.mockRestore();
  // With the core's answers held, each entry has to leave the list at once and not when the core
  // confirms it.
  const release = core.hold("typed.keep");
  for (const left of [1, 0]) {
    await texts.first().getByRole("button", { name: "Delete" }).click();
    await vi.waitFor(() => expect(texts.elements()).toHaveLength(left));
  }
  release();
  // The same call also keeps other typed things, such as the last place, which don't belong in
  // this count.
  const ofWords = ({ place }: { readonly place?: unknown }) => `${place}`.startsWith(LEFT_WORDS);
  const thrownAway = () => core.called("typed.keep").filter(ofWords);
  await vi.waitFor(() => expect(thrownAway().map(({ texts: rest }) => rest)).toEqual(["", ""]));
  await expect.element(page.getByRole("button", { name: "Show text" })).not.toBeInTheDocument();
});
