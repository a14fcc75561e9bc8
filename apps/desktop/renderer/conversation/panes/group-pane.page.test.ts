/*
 * Runs the whole application in a browser against a double of the core, and checks how groups and
 * their threads behave. Each test starts from the same group with two messages. It then changes
 * what the double answers, emits an event so that the page reads again, and looks at the page or
 * at the calls that reached the double. Replacing an answer alone changes nothing on screen, so
 * the event or a new showing has to follow it.
 */
import { LISTENED_TO } from "@orvane/protocol/bridge";
import { coreFailure } from "@orvane/protocol/core-protocol";
import { emptyDraft } from "@orvane/protocol/joined-draft";
import type { GroupMeta, GroupSnapshot } from "@orvane/protocol/records/conversation";
import type { InboxSnapshot } from "@orvane/protocol/records/inbox";
import type { GroupMessage } from "@orvane/protocol/records/messages";
import axe from "axe-core";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { CoreDouble } from "../../dev/core-double.ts";
import { inboxOf, orchardCore, orchardShell } from "../../dev/orchard.ts";
import { showApplication } from "../../dev/show.tsx";

/**
 * Grants all of the listed rights, so that no test below fails just because a control is hidden.
 */
const can = {
  mention_everyone: true,
  edit: true,
  delete: true,
  manage_members: true,
  set_visibility: true,
};
/**
 * Ada is the one person among two agents. The test about leaving relies on that: as long as nobody
 * else is a person, leaving means deleting the group. The count of three members matters there,
 * too.
 */
const meta: GroupMeta = {
  group: {
    id: "harvest",
    name: "Harvest",
    avatar: null,
    visibility: "private",
    reply_mode: "stream",
    standing_instructions: "",
    can,
  },
  members: [
    { kind: "user", id: "u1", member_id: "p1", name: "Ada", avatar: null },
    { kind: "agent", id: "agent-fern", member_id: "p2", name: "Fern", avatar: null },
    { kind: "agent", id: "agent-moss", member_id: "p3", name: "Moss", avatar: null },
  ],
  seats: [],
};

function said(id: string, name: string, content: string): GroupMessage {
  // Matches the member ids in meta: "Fern" becomes "agent-fern".
  const agentId = `agent-${name.toLowerCase()}`;
  return {
    id,
    created_at: "2026-03-02T10:00:00Z",
    sender: { kind: "agent", id: agentId, name, avatar: null },
    content,
    entities: [],
    reactions: [],
  };
}

/**
 * Everything but the messages is at rest: nothing unsent, nothing older, nobody writing. Tests
 * spread the result and replace the part that they are about.
 */
function groupSnapshot(messages: readonly GroupMessage[]): GroupSnapshot {
  return {
    conv_stream_id: "group:harvest",
    meta,
    messages,
    outbox: [],
    has_older: false,
    loading: false,
    pending: [],
    writing: [],
  };
}

let core: CoreDouble;
/**
 * Does nothing until beforeEach has shown the application. Tests that need a fresh start call it
 * first and store the next one here.
 */
let remove = () => undefined as unknown;
// The answers must be in place before the application is shown, because it asks for the inbox and
// the conversation as it starts. Each test gets a new double, so recorded calls don't pass from
// one to the next.
beforeEach(async () => {
  core = orchardCore();
  const row = {
    kind: "group",
    group_id: "harvest",
    name: "Harvest",
    avatar: null,
    preview: "Ripe",
  };
  core.answers["inbox.open"] = inboxOf([
    { ...row, visibility: "private", pinned: false, muted: false, unread: false } as never,
  ]);
  core.answers["conv.open"] = groupSnapshot([
    said("m1", "Fern", "The pears are ripe"),
    said("m2", "Moss", "And the plums"),
  ]);
  remove = showApplication(core);
  // Waits for the last message, so that tests begin with a conversation that has been drawn.
  await expect.element(page.getByText("And the plums")).toBeVisible();
});

/**
 * Tells the group's box from a thread's, whose placeholder is "Reply in thread". It is a function,
 * so each use looks the box up anew.
 */
const composer = () => page.getByPlaceholder(/^Message the group/);

test("A mention is chosen by keys, comes back by undo, and leaves as a part of the text", async () => {
  await composer().click();
  await userEvent.keyboard("@mo");
  await expect.element(page.getByRole("option", { name: /Moss.*Agent/ })).toBeVisible();
  // It is held a little long.
  await userEvent.keyboard("{Enter>3/}{Backspace}");
  // One Backspace empties the box, so the mention goes as a whole and not letter by letter.
  await expect.element(composer()).toHaveValue("");
  // Undo has to bring back the mention and not just its letters, or the entity below would be
  // missing.
  await userEvent.keyboard("{Control>}z{/Control}pick them{Enter}");
  // Exactly one message also shows that the repeated Enter, which chose the name, sent nothing.
  await vi.waitFor(() => expect(core.called("conv.sendMessage")).toHaveLength(1));
  expect(core.called("conv.sendMessage")[0]).toMatchObject({
    content: "@Moss pick them",
    entities: [{ kind: "agent", id: "agent-moss", offset: 0, length: 5 }],
  });
});

test("Whoever writes or is called under a colleague's name is told by address", async () => {
  // The second name begins with the Cyrillic letter U+0410, which looks like the Latin A. The
  // strings differ but can't be told apart by eye, so the address has to be shown. The ids become
  // u2 and u3.
  const people = ["Ann", "\u0410nn"].map((name, index) => ({
    user_id: `u${index + 2}`,
    name,
    email: `${index}@x.y`,
    image: null,
    role: "member" as const,
    created_at: 0,
  }));
  // The application from beforeEach has to go, since members, messages and inbox are all replaced
  // before the next showing.
  void remove();
  core.answers["members.get"] = { members: people };
  const senders = people.map(({ user_id: id, name }) => ({
    kind: "user" as const,
    id,
    name,
    avatar: null,
  }));
  // Each message answers the other person: for index 0 the quoted sender is senders[1], for index
  // 1 it is senders[0]. That way the address is needed in the quote as well as beside the sender.
  const messages = senders.map((sender, index) => ({
    ...said(sender.id, sender.name, `I am ${sender.id}`),
    sender,
    reply_to: { id: "old", sender: senders[1 - index] ?? sender, content: "Who are you?" },
    reply_to_id: "old",
  }));
  const members = people.map(({ user_id: id, name }) => ({
    kind: "user" as const,
    id,
    member_id: id,
    name,
    avatar: null,
  }));
  core.answers["conv.open"] = { ...groupSnapshot(messages), meta: { ...meta, members } };
  const rows = people.map(({ user_id, name, image }) => ({
    kind: "direct" as const,
    direct_id: user_id,
    peer: { user_id, name, image },
    notify_seq: 1,
    preview: "",
    unread: false,
    pinned: false,
    muted: false,
    last_activity_at: 1,
  }));
  // Keeps the group's row in the inbox and adds a direct conversation with each of the two.
  const { rows: shown } = core.answers["inbox.open"] as InboxSnapshot;
  core.answers["inbox.open"] = inboxOf([...shown, ...rows]);
  remove = showApplication(core);
  // From here on the second person's address is looked for wherever a name is shown: at messages,
  // in quotes, in the command palette, among mentions, in the menu for new conversations and in
  // the choice of group members.
  await expect.element(page.getByText("1@x.y", { exact: true }).last()).toBeVisible();
  await expect.element(page.getByRole("listitem").getByText("1@x.y")).toBeVisible();
  await expect.element(page.getByRole("button", { name: /\(1@x\.y\): Who are you/ })).toBeVisible();
  core.emit("navigation", "navigate_to", { workspaceId: "", panel: "command_palette" });
  // The palette is searched with the Cyrillic spelling, which the Latin name doesn't contain.
  await page.getByRole("combobox", { name: "Command palette" }).fill("\u0410nn");
  await expect.element(page.getByRole("option", { name: /1@x\.y/ })).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await composer().click();
  // "nn" is the part that both spellings share, so either person may be offered.
  await userEvent.keyboard("@nn");
  await expect.element(page.getByRole("option", { name: /1@x\.y/ })).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await page.getByRole("button", { name: "New", exact: true }).click();
  await expect.element(page.getByRole("menuitem", { name: /1@x\.y/ })).toBeVisible();
  await page.getByRole("menuitem", { name: "New group chat" }).click();
  await expect.element(page.getByRole("checkbox", { name: /1@x\.y/ })).toBeVisible();
});

test.each([
  ["where somebody writes", false],
  ["behind a dialog", true],
])("What is typed while a group is made is in its message box, %s", async (_place, isCovered) => {
  // The former answer is kept for the requests that this test isn't about; just a POST is answered
  // with the new group's id.
  const { "api.request": answer } = core.answers as Record<string, (request: object) => object>;
  core.answers["api.request"] = (request: { readonly method: string }) =>
    request.method === "POST" ? { group: { id: "picnic" } } : answer?.(request);
  await page.getByRole("button", { name: "New", exact: true }).click();
  await page.getByRole("menuitem", { name: "New group chat" }).click();
  // The menu must be gone before the keys are typed, or they could land in it.
  await expect.element(page.getByRole("menu")).not.toBeInTheDocument();
  await expect.element(page.getByRole("textbox", { name: "Group name" })).toHaveFocus();
  // Holds back the answer that creates the group, so the words behind Enter are typed while it
  // doesn't exist yet.
  const release = core.hold("api.request");
  await userEvent.keyboard("Picnic{Enter}Dear all");
  // Checked at once and without polling: the letters have to find a text area already while the
  // request is pending.
  expect(document.activeElement).toMatchObject({ localName: "textarea", value: "Dear all" });
  // In the covered case a dialog takes the focus before the group is there. The text must still
  // arrive in the group's box, and the focus must reach it once the dialog has closed.
  if (isCovered) core.emit("navigation", "navigate_to", { panel: "shortcuts" });
  if (isCovered)
    await expect.element(page.getByRole("dialog", { name: "Keyboard Shortcuts" })).toHaveFocus();
  release();
  await expect.element(composer()).toHaveValue("Dear all");
  if (isCovered) await userEvent.keyboard("{Escape}");
  await expect.element(composer()).toHaveFocus();
  // The draft is saved under the id from the answer, "picnic", and not under one made up before
  // it.
  await vi.waitFor(() =>
    expect(core.called("conv.saveDraft")).toMatchObject([
      { convStreamId: "group:picnic", text: "Dear all" },
    ]),
  );
});

test("After a reaction by the mouse, the next letters are those of a message", async () => {
  await page.getByText("And the plums").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Add reaction" }).click();
  await page.getByRole("button", { name: "👍" }).click();
  // The focus is on the grid of messages after the reaction, not in the message box. The letters
  // typed next have to be led over from there, without losing the first one.
  await vi.waitFor(() => expect(document.activeElement?.role).toBe("grid"));
  await userEvent.keyboard("thanks");
  await expect.element(composer()).toHaveValue("thanks");
});

test("Names that were sent away come back with the next letter, or with their button", async () => {
  const moss = page.getByRole("option", { name: /Moss/ });
  await composer().click();
  await userEvent.keyboard("@m{Escape}");
  await expect.element(moss).not.toBeInTheDocument();
  await userEvent.keyboard("o");
  await expect.element(moss).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await page.getByRole("button", { name: "Mention (@)" }).click();
  await expect.element(moss).toBeVisible();
  // The button opens the list for the mention that was begun and adds no second "@".
  await expect.element(composer()).toHaveValue("@mo");
});

test("Only what is shown of a long answer counts for folding it", async () => {
  // Twenty characters a hundred times make 2000.
  const long = "The pears are ripe. ".repeat(100);
  // The same long text stands in three messages, but two of them carry an error or a post to
  // another group. The fourth is long by its link alone: its target has 1600 characters, while a
  // reader sees a few words.
  core.answers["conv.open"] = groupSnapshot([
    said("m1", "Fern", long),
    { ...said("m2", "Moss", long), error: { code: "internal" } as never },
    { ...said("m3", "Moss", long), group_posts: [{ group_id: "g", group_name: "Cider" }] },
    said("m4", "Moss", `See [the pears](https://pears.example/${"ripe".repeat(400)}).`),
  ]);
  core.emit("conv:group:harvest", "conversation_changed");
  await expect.element(page.getByRole("button", { name: "Show more" })).toBeVisible();
  // One button among four messages. The wait above it makes sure that the new messages have been
  // drawn before they are counted.
  expect(page.getByRole("button", { name: "Show more" }).elements()).toHaveLength(1);
});

test("An answer to one message says to which", async () => {
  await page.getByText("The pears are ripe").hover();
  // Several messages can have such a button; the first one belongs to the first message.
  await page.getByRole("button", { name: "Reply", exact: true }).first().click();
  await composer().fill("Today");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(core.called("conv.sendMessage")).toHaveLength(1));
  // The answer carries the sender's name and an excerpt beside the id.
  expect(core.called("conv.sendMessage")[0]).toMatchObject({
    replyTo: { message_id: "m1", sender_name: "Fern", excerpt: "The pears are ripe" },
  });
});

test("Where it is narrow, a message's buttons lie over the ends of its lines", async () => {
  // A text that runs from right to left, so its lines end on the left and the buttons have to
  // change sides.
  const hebrew = "האגסים בשלים, והשזיפים כמעט";
  core.answers["conv.open"] = groupSnapshot([
    said("m1", "Fern", "The pears are ripe"),
    said("m2", "Moss", hebrew),
  ]);
  core.emit("conv:group:harvest", "conversation_changed");
  await page.viewport(440, 700);
  // The viewport is shared by the tests, so its size is put back even if this one fails.
  onTestFinished(() => page.viewport(1320, 840));
  for (const [index, words] of ["The pears are ripe", hebrew].entries()) {
    await page.getByText(words).hover();
    // A range measures the words themselves; the element around them may be as wide as the whole
    // row.
    const text = document.createRange();
    text.selectNodeContents(page.getByText(words).element());
    // The index pairs each text with the button of its own message.
    const button = page.getByRole("button", { name: "Reply", exact: true }).nth(index).element();
    const { left, right } = button.getBoundingClientRect();
    const line = text.getBoundingClientRect();
    // The button has to lie wholly to one side of the words. For words from 100 to 220, a button
    // that begins at 230 passes, and one from 200 to 230 doesn't.
    expect(right < line.left || left > line.right, words).toBe(true);
  }
});

/** Those that nobody has answered in yet. */
function answerThreads(): void {
  // Takes the group's answer as it is now, so a test that changes the group has to do so before
  // the call.
  const group = core.answers["conv.open"] as GroupSnapshot;
  // The same command opens groups and threads, so the answer depends on the id. A thread gets the
  // group's first message as its meta, whichever thread was asked for, and no messages.
  core.answers["conv.open"] = ({ convStreamId }: { readonly convStreamId: string }) =>
    convStreamId === group.conv_stream_id
      ? group
      : { ...group, conv_stream_id: convStreamId, meta: group.messages[0], messages: [] };
}

/** What comes there counts as seen. */
const expectInSight = (...convStreamIds: readonly string[]) =>
  expect
    .poll(() => (core.called("conv.tellInSight").at(-1)?.convStreamIds as string[])?.toSorted())
    .toEqual(convStreamIds);

test("Where there is no room for both, a thread stands in its group's place", async () => {
  answerThreads();
  // Asserted before the thread opens, so that the next report can be told from the first.
  await expectInSight("group:harvest");
  await page.getByText("The pears are ripe").hover();
  await page.getByRole("button", { name: "Reply in thread" }).first().click();
  await expect.element(page.getByPlaceholder("Reply in thread")).toBeVisible();
  await expect.element(composer()).toBeVisible();
  // The reported ids are sorted before they are compared, so they have to be passed in sorted
  // order: "group:" before "thread:".
  await expectInSight("group:harvest", "thread:harvest:m1");
  await page.viewport(660, 420);
  onTestFinished(() => page.viewport(1320, 840));
  // The group's box is hidden rather than checked for removal; the group is still there and comes
  // back below.
  await expect.element(composer()).not.toBeVisible();
  await expectInSight("thread:harvest:m1");
  // Its title leads to the message that it began with.
  await page.getByRole("button", { name: "Thread", exact: true }).click();
  await expect.element(composer()).toBeVisible();
  // The list takes the place of both.
  await page.getByRole("button", { name: "Toggle Conversation List" }).click();
  // With no ids the last report must be an empty list, so leaving has to be told as well.
  await expectInSight();
});

test("A conversation that pages still hold is in sight no more once another page is open", async () => {
  await expectInSight("group:harvest");
  await page.getByRole("button", { name: "Members" }).click();
  await expectInSight();
  // Drops the earlier reports. Otherwise the empty list from before the restart would satisfy the
  // next check, even if nothing were told again.
  core.calls.length = 0;
  // After a restart the core has to hear anew what is in sight, and the hidden conversation must
  // not be among it.
  core.emit("resync", "core_restarted");
  await expectInSight();
  await page
    .getByRole("button", { name: /Harvest/ })
    .first()
    .click();
  // The way back counts, too: the pane was kept, so being in sight can't hang on its being
  // mounted.
  await expectInSight("group:harvest");
});

test("A question stays in sight when a file comes over the thread, and nobody sees what comes there", async () => {
  const group = core.answers["conv.open"] as GroupSnapshot;
  const files = [
    { url: "/api/media/list", name: "list.txt", size_bytes: 3, mime_type: "text/plain" },
  ];
  const root = { ...said("m1", "Fern", "The pears are ripe"), attachments: { files } };
  // The thread's first message is the one with the file, as its meta; the group goes on with the
  // answer it had.
  core.answers["conv.open"] = ({ convStreamId: id }: { readonly convStreamId: string }) =>
    id.startsWith("thread:") ? { ...group, conv_stream_id: id, meta: root, messages: [] } : group;
  const question = { id: "q1", title: "Notes", connector: "mcp_notes", agent_name: "Moss" };
  const approvals = [{ ...question, asked_by: "Ann" }];
  const { "api.request": answer } = core.answers;
  // Only the path for connector cards gets the question. The event that follows makes the page ask
  // for it.
  core.answers["api.request"] = (asked: { readonly path: string }) =>
    asked.path.endsWith("/connector-cards") ? { approvals, requests: [] } : (answer ?? {});
  core.emit("connectors", "connectors_changed");
  await page.getByText("The pears are ripe").hover();
  await page.getByRole("button", { name: "Reply in thread" }).first().click();
  await page
    .getByRole("button", { name: /list\.txt/ })
    .first()
    .click();
  // The file covers the thread's box, while the question about the connector stays visible.
  await expect.element(page.getByPlaceholder("Reply in thread")).not.toBeVisible();
  await expect.element(page.getByText("Only you can see this")).toBeVisible();
  await expect.element(page.getByText(/^Ann asks in/)).toBeVisible();
  // The thread is still open under the file but no longer counts as seen; the group beside it
  // does.
  await expectInSight("group:harvest");
  await page.viewport(660, 420);
  onTestFinished(() => page.viewport(1320, 840));
  // In the narrow window the file takes the group's place as well, so nothing that comes to either
  // is seen.
  await expectInSight();
});

test("What is typed as a thread opens is in its message box", async () => {
  answerThreads();
  // Holds the thread's own opening back, so the letters come before there is anything to show of
  // it.
  const release = core.hold("conv.open");
  await page.getByText("The pears are ripe").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Reply in thread" }).click();
  await userEvent.keyboard("so do I");
  // Seen before the release: the text is in the box already while the thread is loading.
  await expect.element(page.getByPlaceholder("Reply in thread")).toHaveValue("so do I");
  release();
  // After the release the text has to be saved as the thread's draft. The last call is compared,
  // since a draft may be saved more than once on the way.
  await vi.waitFor(() =>
    expect(core.called("conv.saveDraft").at(-1)).toMatchObject({
      convStreamId: "thread:harvest:m1",
      text: "so do I",
    }),
  );
});

// The last column is the number of extra stops the focus makes between the close button and the
// message box: none for the mouse, one for keys.
test.each([
  ["the mouse can begin a word at once", (close: Element) => userEvent.click(close), 0],
  // A screen reader moves by keys that the page never sees.
  [
    "keys is heard in the message box",
    (close: Element) => {
      (close as HTMLElement).focus();
      // The focus was set by script, so Shift is the first key that the page gets to see before
      // Enter closes the thread.
      return userEvent.keyboard("{Shift}{Enter}");
    },
    1,
  ],
] as const)("Whoever closes a thread with %s", async (_name, press, stops) => {
  answerThreads();
  const { documentElement } = document;
  // Marks the document as it is when a screen reader listens; it is taken off afterwards, as the
  // element outlives the test.
  documentElement.toggleAttribute(LISTENED_TO, true);
  onTestFinished(() => documentElement.removeAttribute(LISTENED_TO));
  await page.getByText("The pears are ripe").hover();
  await page.getByRole("button", { name: "Reply in thread" }).first().click();
  // The thread's box must have taken the focus before the listener is added, or that move would be
  // counted as a step.
  await expect.element(page.getByPlaceholder("Reply in thread")).toHaveFocus();
  const steps: unknown[] = [];
  const note = ({ target }: FocusEvent) => steps.push(target);
  // Put on the window, where focusin arrives from every element by bubbling.
  addEventListener("focusin", note);
  onTestFinished(() => removeEventListener("focusin", note));
  const close = page.getByRole("complementary").getByRole("button", { name: "Close" }).element();
  await press(close);
  await expect.element(composer()).toHaveFocus();
  // The close button and the group's box make two; with keys there is one stop in between, so
  // three.
  expect(steps).toHaveLength(2 + stops);
  // Just the ends are named. What the stop in between is remains open here.
  expect([steps[0], steps.at(-1)]).toEqual([close, composer().element()]);
});

test("Whoever takes something out of a thread's message box goes on writing there", async () => {
  answerThreads();
  // Told before the thread is opened, so its box starts with a quote that can be removed.
  core.tellDraft("thread:harvest:m1", { draft: { ...emptyDraft, quote: "Pears" } });
  await page.getByText("The pears are ripe").hover();
  await page.getByRole("button", { name: "Reply in thread" }).first().click();
  // Focused by script and pressed by key, because a click would bring the mouse into it.
  (page.getByRole("button", { name: "Remove quote" }).element() as HTMLElement).focus();
  await userEvent.keyboard("{Enter}");
  // The pressed button goes with the quote. Without help the focus would fall back to the body,
  // and the next letters with it.
  await expect.element(page.getByPlaceholder("Reply in thread")).toHaveFocus();
});

/**
 * A message of the outbox that failed, shared by the next two tests. The literal types are kept
 * for the status.
 */
const unsent = {
  local_id: "l1",
  content: "So do I",
  entities: [],
  attachments_preview: [],
  status: "failed",
} as const;

test("Whoever sends a message of a thread again by keys goes on writing there", async () => {
  const group = core.answers["conv.open"] as GroupSnapshot;
  // The failed message is in the thread's outbox alone, so there is a single badge to find.
  core.answers["conv.open"] = ({ convStreamId: id }: { readonly convStreamId: string }) =>
    id.startsWith("thread:")
      ? { ...group, conv_stream_id: id, meta: group.messages[0], messages: [], outbox: [unsent] }
      : group;
  core.answers["conv.retryOutbox"] = null;
  await page.getByText("The pears are ripe").hover();
  await page.getByRole("button", { name: "Reply in thread" }).first().click();
  const badge = page.getByRole("button", { name: "Failed to send", exact: true });
  await expect.element(badge).toBeVisible();
  (badge.element() as HTMLElement).focus();
  // Shift comes first so that the page has seen a key, and takes what follows as work by keyboard.
  await userEvent.keyboard("{Shift}{Enter}");
  const again = page.getByRole("dialog").getByRole("button", { name: "Retry" });
  await expect.element(again).toBeVisible();
  (again.element() as HTMLElement).focus();
  // The letters follow Enter without a pause, while the popover is still closing, and all three
  // have to arrive.
  await userEvent.keyboard("{Shift}{Enter}and");
  await expect.element(page.getByPlaceholder("Reply in thread")).toHaveValue("and");
  // The letters in the box prove the focus; this proves that the retry went out, and once.
  expect(core.called("conv.retryOutbox")).toHaveLength(1);
});

// Each case opens something else over the thread. The function is run twice per case, so it has to
// work again after the first closing.
test.each([
  [
    "a menu",
    async () => {
      await page.getByText("So do I").click({ button: "right" });
      await expect.element(page.getByRole("menu")).toBeVisible();
    },
  ],
  [
    "a popover",
    async () => {
      await page.getByRole("button", { name: "Failed to send", exact: true }).click();
      await expect.element(page.getByRole("dialog")).toBeVisible();
    },
  ],
  [
    "the reactions",
    async () => {
      await page.getByText("So do I").click({ button: "right" });
      await page.getByRole("menuitem", { name: "Add reaction" }).click();
      await expect.element(page.getByRole("button", { name: "👍" })).toBeVisible();
    },
  ],
  [
    "a file",
    async () => {
      await page.getByRole("button", { name: /list\.txt/ }).click();
      await expect.element(page.getByPlaceholder("Reply in thread")).not.toBeVisible();
    },
  ],
])("Whoever closes %s over a thread goes on writing there, however soon", async (_name, open) => {
  const group = core.answers["conv.open"] as GroupSnapshot;
  const file = { url: "/api/media/list", name: "list.txt", size_bytes: 3, mime_type: "text/plain" };
  // The answer and the unsent message have different words, because a search for "So do I" has to
  // find the answer alone.
  const answer = { ...said("m3", "Moss", "So do I"), attachments: { files: [file] } };
  const outbox = [{ ...unsent, content: "Ripe?" }];
  core.answers["conv.open"] = ({ convStreamId: id }: { readonly convStreamId: string }) =>
    id.startsWith("thread:")
      ? { ...group, conv_stream_id: id, meta: group.messages[0], messages: [answer], outbox }
      : group;
  await page.getByText("The pears are ripe").hover();
  await page.getByRole("button", { name: "Reply in thread" }).first().click();
  // Each row of keys, with a pause between two of them.
  for (const keys of [["{Escape}at once{Enter}"], ["{Escape}", "soon{Enter}"]]) {
    // Opened once for each row of keys. Both rows close it by Escape, write and send.
    await open();
    for (const [index, pressed] of keys.entries()) {
      // The wait is 0 ms before the first piece and 100 ms before the second. "at once" thus
      // follows Escape directly, and "soon" comes after the closing has had some time.
      await new Promise((resolve) => setTimeout(resolve, index * 100));
      await userEvent.keyboard(pressed);
    }
  }
  const convStreamId = "thread:harvest:m1";
  // Both messages have to be complete, in order and sent to the thread. A lost first letter or a
  // message to the group would fail here.
  await vi.waitFor(() =>
    expect(core.called("conv.sendMessage")).toMatchObject(
      ["at once", "soon"].map((content) => ({ convStreamId, content })),
    ),
  );
});

test("Whoever comes back to a group writes to the group, not into the thread beside it", async () => {
  const group = core.answers["conv.open"] as GroupSnapshot;
  core.answers["conv.open"] = ({ convStreamId: id }: { readonly convStreamId: string }) =>
    id.startsWith("thread:")
      ? { ...group, conv_stream_id: id, meta: said("m1", "Fern", "Ripe") }
      : group;
  // A second group made from the first one's row, so that there is another conversation to go to
  // and come back from.
  const { rows } = core.answers["inbox.open"] as InboxSnapshot;
  const cellar = { ...rows[0], group_id: "cellar", name: "Cellar" } as (typeof rows)[number];
  core.answers["inbox.open"] = inboxOf([...rows, cellar]);
  core.emit("inbox:w1", "inbox_changed");
  // Anchored at the start of the name, and the first match is taken, as other buttons can begin
  // with the same word.
  const row = (name: string) => page.getByRole("button", { name: new RegExp(`^${name}`) }).first();
  // The focused element's data-composer says which conversation the next letters go to, also where
  // two boxes are visible.
  const expectToWriteIn = (convStreamId: string) =>
    expect.poll(() => document.activeElement?.getAttribute("data-composer")).toBe(convStreamId);
  // Leaves a thread open in each of the groups, with the focus in it. That is the state in which
  // coming back could put the focus on the wrong side.
  for (const [name, id] of [
    ["Cellar", "cellar"],
    ["Harvest", "harvest"],
  ] as const) {
    await row(name).click();
    await expectToWriteIn(`group:${id}`);
    await page.getByText("The pears are ripe").hover();
    await page.getByRole("button", { name: "Reply in thread" }).first().click();
    await expectToWriteIn(`thread:${id}:m1`);
  }
  core.emit("navigation", "navigate_to", { workspaceId: "", panel: "command_palette" });
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  await userEvent.keyboard("Cellar{Enter}");
  // The palette has to be gone first, since it holds the focus as long as it is open.
  await expect.element(page.getByRole("combobox")).not.toBeInTheDocument();
  await expectToWriteIn("group:cellar");
  await row("Harvest").click();
  // Waits until the thread's box is there and usable, for it could still take the focus until
  // then.
  await expect.element(page.getByPlaceholder("Reply in thread")).toBeEnabled();
  await expectToWriteIn("group:harvest");
});

test("An answer to a teammate's message says its words, without tags and half-open marks", async () => {
  // The first message has tags and a bold mark that was never closed, because it was cut off. Its
  // quote has to read "Pick a da": the words that are there, and nothing of the markup.
  core.answers["conv.open"] = groupSnapshot([
    { ...said("m1", "Fern", "<b>Pick</b> a **da"), is_cut_off: true },
    { ...said("m2", "Moss", "Monday"), reply_to_id: "m1" },
    // Nobody stopped this one.
    { ...said("m3", "Fern", "Half of it"), is_cut_off: true, has_failed: true },
  ]);
  core.emit("conv:group:harvest", "conversation_changed");
  await expect.element(page.getByRole("button", { name: "Fern: Pick a da" })).toBeVisible();
  await expect.element(page.getByText("Half of it", { exact: true })).toBeVisible();
  // The locator has to match a single element, so this fails if the third message, which broke off
  // by an error, is called stopped as well.
  await expect.element(page.getByText("Stopped", { exact: true })).toBeVisible();
});

test("A link to a teammate has their face, whatever its words", async () => {
  // The link's words say Fern, but its target is Moss, who also sends the message. The face must
  // follow the target.
  core.answers["conv.open"] = groupSnapshot([
    said("m1", "Moss", "Here is [Fern](/app/members/agent-moss)"),
  ]);
  core.emit("conv:group:harvest", "conversation_changed");
  const link = page.getByRole("link", { name: "Fern" });
  await expect.element(link).toBeVisible();
  const faceIn = (element: Element | null) =>
    element?.querySelector("[data-orvane-avatar]")?.getAttribute("data-orvane-avatar");
  const sender = document.querySelector("[data-message-id=m1]");
  // Compares the link's face with that of the message's first avatar, its sender.
  expect(faceIn(link.element())).toBe(faceIn(sender));
  // Without this, two missing avatars would be equal and the test would pass.
  expect(faceIn(sender)).toBeTruthy();
});

test("An answer to a message that is only a card says what stands on it", async () => {
  // The message has no text of its own, so the heading of the card is what its quote can say.
  const ui = { children: [{ type: "heading", text: "Pick a day" }] };
  core.answers["conv.open"] = groupSnapshot([
    { ...said("m1", "Fern", ""), ui },
    { ...said("m2", "Moss", "Monday"), reply_to_id: "m1" },
  ]);
  core.emit("conv:group:harvest", "conversation_changed");
  await expect.element(page.getByRole("button", { name: "Fern: Pick a day" })).toBeVisible();
});

test.each([
  ["deleted", "session:fern", "Fern was here"],
  ["left", "group:harvest", "The pears are ripe"],
  ["left while one of its threads shows", "thread:harvest:m1", "The pears are ripe"],
])("Nothing stays in its own window of a conversation that was %s", async (_how, id, text) => {
  // Awaited, as the address is changed next and the old application must not react to it.
  await remove();
  // The application reads from the query that it stands in its own window, and which conversation
  // to show.
  history.replaceState(null, "", `?surface=detached&workspaceId=w1&route=/conv/${id}`);
  onTestFinished(() => history.replaceState(null, "", location.pathname));
  // The session needs the double's own answers, without the group that beforeEach put in.
  if (id.startsWith("session:")) core = orchardCore();
  const group = core.answers["conv.open"];
  // Here the thread and its group need different answers until both are replaced by the failure
  // below.
  if (id.startsWith("thread:"))
    core.answers["conv.open"] = ({ convStreamId }: { readonly convStreamId: string }) =>
      convStreamId === id ? { ...groupSnapshot([]), meta: said("m1", "Fern", text) } : group;
  remove = showApplication(core);
  await expect.element(page.getByText(text).first()).toBeVisible();
  // The failure replaces the answer for whatever is asked, so a thread and its group are gone
  // together.
  core.answers["conv.open"] = coreFailure("not_found", "not_found", "Not found");
  // A thread hears of it through its group: "thread:harvest:m1" becomes "group:harvest". The other
  // ids don't match the pattern and stay as they are.
  core.emit(`conv:${id.replace(/^thread:(\w+):.*/, "group:$1")}`, "conversation_changed");
  await expect.element(page.getByText(text)).not.toBeInTheDocument();
  // Besides the text, the message box has to go, so that nobody writes into a conversation that is
  // gone.
  await expect.element(page.getByRole("textbox")).not.toBeInTheDocument();
  await expect.element(page.getByText("This content no longer exists")).toBeVisible();
});

test.each([
  ["broken", "Something went wrong while loading"],
  ["offline", "Can't connect to the network"],
  ["reauth_required", "Your sign-in has expired. Sign in again."],
])("A conversation that can't be read (%s) says why, and offers another try", async (code, why) => {
  await remove();
  const answer = core.answers["conv.open"];
  // The second argument is the code that chooses the words; the last one, "Broken", isn't what the
  // reader is told.
  core.answers["conv.open"] = coreFailure("internal", code, "Broken");
  remove = showApplication(core);
  await expect.element(page.getByText(why)).toBeVisible();
  // Put back before the click, so the other try gets the conversation.
  core.answers["conv.open"] = answer;
  await page.getByRole("button", { name: "Retry" }).click();
  await expect.element(page.getByText("And the plums")).toBeVisible();
});

test("Settings show what the service has accepted", async () => {
  // Reading succeeds and each change fails, so what the dialog shows afterwards must be the last
  // accepted state.
  core.answers["api.request"] = ({ method }: { readonly method: string }) =>
    method === "GET" ? {} : coreFailure("internal", "broken", "Broken");
  await page.getByRole("button", { name: "Group settings" }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("radio", { name: "Public" }).click();
  await page.getByRole("button", { name: "Cancel" }).click();
  // Making the group public is asked about first, and a cancelled question sends nothing.
  expect(core.changes()).toEqual([]);
  await dialog.getByRole("radio", { name: "In a thread" }).click();
  await vi.waitFor(() =>
    expect(core.changes()).toMatchObject([
      { method: "PATCH", path: "/api/app/groups/harvest", body: { reply_mode: "thread" } },
    ]),
  );
  // The request was sent and refused, so the choice goes back to the one in meta, "stream".
  await expect.element(dialog.getByRole("radio", { name: "In the stream" })).toBeChecked();
  // Two quick choices fail one after the other.
  const release = core.hold("api.request");
  for (const name of ["In a thread", "In the stream"])
    await dialog.getByRole("radio", { name }).click();
  release();
  // One change from before and two quick ones make three. Both failures have to be undone in such
  // a way that the accepted choice is left, not the first of the two.
  await vi.waitFor(() => expect(core.changes()).toHaveLength(3));
  await expect.element(dialog.getByRole("radio", { name: "In the stream" })).toBeChecked();
  await dialog.getByRole("button", { name: /^Members/ }).click();
  const seat = dialog.getByRole("switch", { name: "Allow Fern to speak up" });
  await seat.click();
  await vi.waitFor(() => expect(core.changes()).toHaveLength(4));
  // The switch was on, was turned off by the click and comes back as the fourth change fails.
  await expect.element(seat).toBeChecked();
});

test("Settings follow whoever else changes them", async () => {
  await page.getByRole("button", { name: "Group settings" }).click();
  const dialog = page.getByRole("dialog");
  await expect.element(dialog.getByRole("radio", { name: "In the stream" })).toBeChecked();
  // Whoever types on behind what was just saved loses nothing.
  core.answers["api.request"] = {};
  const rules = dialog.getByRole("textbox", { name: "Ground rules" });
  // Leaving the field is what saves the rules here; there is no button for them.
  await rules.fill("Be kind");
  (rules.element() as HTMLElement).blur();
  await vi.waitFor(() =>
    expect(core.called("api.request")).toContainEqual(
      expect.objectContaining({ body: { standing_instructions: "Be kind" } }),
    ),
  );
  // The added space hasn't been saved. The news that follows holds the saved text without it, and
  // must not overwrite the field.
  await rules.fill("Be kind ");
  const news = { name: "Pears", reply_mode: "thread", standing_instructions: "Be kind" } as const;
  const changed: GroupMeta = { ...meta, group: { ...meta.group, ...news } };
  core.answers["conv.open"] = { ...groupSnapshot([]), meta: changed };
  core.emit("conv:group:harvest", "conversation_changed");
  await expect.element(dialog.getByRole("radio", { name: "In a thread" })).toBeChecked();
  await expect.element(dialog.getByRole("textbox", { name: "Name" })).toHaveValue("Pears");
  // A name that came from somebody else isn't an unsaved edit, so no button offers to save it.
  expect(dialog.getByRole("button", { name: "Save" }).query()).toBeNull();
  await expect.element(rules).toHaveValue("Be kind ");
});

test("Two people write ground rules at once, and neither loses theirs", async () => {
  core.answers["api.request"] = {};
  await page.getByRole("button", { name: "Group settings" }).click();
  const rules = page.getByRole("dialog").getByRole("textbox", { name: "Ground rules" });
  // Plays the other person: the group comes back with their rules, and the event makes the dialog
  // read them.
  const others = (standing_instructions: string) => {
    const changed = { ...meta, group: { ...meta.group, standing_instructions } };
    core.answers["conv.open"] = { ...groupSnapshot([]), meta: changed };
    core.emit("conv:group:harvest", "conversation_changed");
  };
  await rules.fill("Be brief");
  others("Name sources");
  // Both began from empty rules, so the two additions are joined, with the other person's line
  // first.
  await expect.element(rules).toHaveValue("Name sources\nBe brief");
  await rules.fill("Name sources\nBe very brief");
  others("Name all sources\nBe kind");
  // The second round changes the same lines on both sides. The other person's "Name all sources"
  // replaces the line that was left alone here, their "Be kind" is added, and "Be very brief" is
  // kept behind it.
  await expect.element(rules).toHaveValue("Name all sources\nBe kind\nBe very brief");
});

test("Ground rules that can't be kept without a connection don't go unasked", async () => {
  // The answer and the event say the same, so the page is offline whether it uses the payload or
  // asks again.
  core.answers["workspace.getShell"] = { ...orchardShell, online: false };
  core.emit("shell", "shell_updated", { ...orchardShell, online: false });
  await page.getByRole("button", { name: "Group settings" }).click();
  await page.getByRole("textbox", { name: "Ground rules" }).fill("Be brief");
  // Closing would normally be enough to keep the rules; without a connection it has to ask first.
  await userEvent.keyboard("{Escape}");
  await expect.element(page.getByText("Discard what you wrote?")).toBeVisible();
});

test("Nobody is offered to be added whom a colleague has added meanwhile", async () => {
  await page.getByRole("button", { name: "Group settings" }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("button", { name: /^Members/ }).click();
  await dialog.getByRole("button", { name: "Add members" }).click();
  await dialog.getByText("Reed").click();
  // The count on the button proves that Reed was chosen before the news comes.
  await expect.element(dialog.getByRole("button", { name: "Add 1" })).toBeVisible();
  const reed = { kind: "agent", id: "agent-reed", member_id: "p4", name: "Reed", avatar: null };
  const members = [...meta.members, reed as GroupMeta["members"][number]];
  core.answers["conv.open"] = { ...groupSnapshot([]), meta: { ...meta, members } };
  core.emit("conv:group:harvest", "conversation_changed");
  // Reed is a member now and drops out of the choice. With nobody left in it, the button has to
  // go.
  await expect.element(dialog.getByRole("button", { name: /^Add \d/ })).not.toBeInTheDocument();
});

test("Whoever leaves a private group is asked first, and told what comes of it", async () => {
  // A function, so that each use filters the calls made up to then.
  const gone = () => core.called("api.request").filter(({ method }) => method === "DELETE");
  await page.getByRole("button", { name: "Group settings" }).click();
  await page.getByRole("button", { name: "Leave" }).click();
  // Ada is the only person in the group, so "Leave" asks about deleting it.
  const last = page.getByRole("dialog", { name: "Delete “Harvest”?" });
  await last.getByRole("button", { name: "Cancel" }).click();
  const ben = { kind: "user", id: "u2", member_id: "p4", name: "Ben", avatar: null } as const;
  // With Ben there are four members and two people, so the next "Leave" is a real leaving and gets
  // another question.
  const changed: GroupMeta = { ...meta, members: [...meta.members, ben] };
  core.answers["conv.open"] = { ...groupSnapshot([]), meta: changed };
  core.emit("conv:group:harvest", "conversation_changed");
  await expect.element(page.getByRole("button", { name: "Members 4" })).toBeVisible();
  await page.getByRole("button", { name: "Leave" }).click();
  const question = page.getByRole("dialog", { name: "Leave “Harvest”?" });
  await expect.element(question).toHaveTextContent("has to add you");
  // An open question has sent nothing yet.
  expect(gone()).toEqual([]);
  // The other one leaves, too, and nothing is deleted that nobody was asked about.
  core.answers["conv.open"] = groupSnapshot([]);
  core.emit("conv:group:harvest", "conversation_changed");
  // The change has to have reached the dialog before the answer is given, otherwise the case
  // wouldn't be tested.
  await vi.waitFor(() => expect(document.body.textContent).not.toMatch(/Members\D*4/));
  await question.getByRole("button", { name: "Leave" }).click();
  // Ada's membership, p1, is taken out, as the question said. The group itself isn't deleted,
  // although she is the last person again.
  await vi.waitFor(() =>
    expect(gone()).toMatchObject([{ path: "/api/app/groups/harvest/members/p1" }]),
  );
});

test("Settings go with their group, and don't come up again with the next one", async () => {
  const group = core.answers["conv.open"];
  const change = () => core.emit("conv:group:harvest", "conversation_changed");
  await page.getByRole("button", { name: "Group settings" }).click();
  const dialog = page.getByRole("dialog");
  await expect.element(dialog).toBeVisible();
  core.answers["conv.open"] = coreFailure("not_found", "not_found", "Not found");
  change();
  await expect.element(dialog).not.toBeInTheDocument();
  // The group can be read again, as if the next one had opened in the same pane.
  core.answers["conv.open"] = group;
  change();
  await expect.element(page.getByText("The pears are ripe")).toBeVisible();
  // Checked after the messages are back, so a dialog that remembered being open would have
  // appeared by then.
  expect(dialog.query()).toBeNull();
});

test("A new name is offered to be saved as it will be kept, and none that nobody sees", async () => {
  await page.getByRole("button", { name: "Group settings" }).click();
  const dialog = page.getByRole("dialog");
  const name = dialog.getByRole("textbox", { name: "Name" });
  const save = dialog.getByRole("button", { name: "Save" });
  // A zero-width space and a word joiner: the field isn't empty, yet nobody would see a name.
  await name.fill("\u200b\u2060");
  await expect.element(save).not.toBeInTheDocument();
  // The last character turns the direction of the text that follows it. It must be dropped, and
  // the field has to show the name as it was sent.
  await name.fill("Pears\u202e");
  await save.click();
  await expect.element(name).toHaveValue("Pears");
  expect(core.called("api.request")).toContainEqual(
    expect.objectContaining({ method: "PATCH", body: { name: "Pears" } }),
  );
});

test("Screen readers reach what messages hold, and the menus over them", async () => {
  // Turns each violation into a line with its rule and the elements concerned, so a failure can be
  // read without running it again.
  const faults = async () => {
    // In the list of conversations some buttons are named by what they do, not by their text.
    const { violations } = await axe.run({ exclude: "aside[aria-label=Orchard]" });
    return violations.map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html)}`);
  };
  // The field for words that were typed ahead goes a moment after the conversation has come.
  await expect.poll(faults, { timeout: 10_000 }).toEqual([]);
  // The second round looks at the page with the menu open, since its parts don't exist before.
  await page.getByText("The pears are ripe").click({ button: "right" });
  await expect.element(page.getByRole("menu")).toBeVisible();
  // While it still fades in, its text is paler than it will be.
  await expect.poll(faults).toEqual([]);
});
