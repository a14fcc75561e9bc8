/*
 * Drives notices through a test shell and reads what the host was left with. Events enter by
 * events.handle or emit, and host.shownNotices keeps a record of each notice in order of creation,
 * closed ones included, so an index stands for the same notice throughout a test. Clicks are fired
 * by hand and followed to the page that receives the place. The array told collects the calls made
 * to the core, such as which window has the focus.
 */
import type { NotificationDue } from "@orvane/protocol/core-events";
import { expect, test, vi } from "vitest";
import { createTestShell } from "../test-shell.ts";

/**
 * A due notice for one conversation of workspace w, without an account unless more gives one.
 * Fields in more win over the defaults, even when they are undefined.
 */
const due = (convStreamId?: string, more: Partial<NotificationDue> = {}) =>
  ({
    topic: "notices",
    kind: "notification_due",
    rev: 1,
    payload: {
      kind: "message",
      name: "Ada",
      preview: "Hello",
      workspaceId: "w",
      convStreamId,
      ...more,
    },
  }) as const;

test("each conversation has one notice, and signing out takes all away", async () => {
  const { emit, events, host, openMain } = createTestShell();
  const { page } = openMain();
  await page.call("core:subscribe", [["notices"]]);
  // The second group:a has the same key as the first, so it closes that banner and takes its
  // place: three notices are created and two remain.
  for (const conversation of ["group:a", "group:a", "group:b"]) events.handle(due(conversation));
  const shown = () => host.shownNotices.map(({ isShown }) => isShown);
  expect(shown()).toEqual([false, true, true]);
  // The page subscribed to notices, yet the event is not passed on to it.
  expect(page.sent).toEqual([]);
  emit("auth", "auth_state_changed", { state: "signed_out" });
  expect(shown()).toEqual([false, false, false]);
});

test("a service that tells of thousands of conversations fills no screen", () => {
  const { events, host } = createTestShell();
  // Each conversation is new, so from the 21st on the oldest banner makes room. The last index
  // shown is therefore 2999, with 20 in all.
  for (let count = 0; count < 3000; count += 1) events.handle(due(`group:${count}`));
  const shown = host.shownNotices.flatMap(({ isShown }, index) => (isShown ? [index] : []));
  expect([shown.length, shown.at(-1)]).toEqual([20, 2999]);
});

test("a notice stays while another account is in use, leads to its own, and leaves with it", async () => {
  const answers: Record<string, unknown> = {};
  // Rewrites the answer that the shell gets when it next asks for its accounts. It changes nothing
  // until an auth event follows.
  const use = (inUse: string, ...accounts: readonly string[]) => {
    answers["auth.getBootstrap"] = {
      accounts: accounts.map((account_key) => ({ account_key, user_id: account_key })),
      active_account_key: inUse,
      shell: null,
    };
  };
  use("ann", "ann", "work");
  const { emit, events, host, windowManager, openMain, told } = createTestShell({ answers });
  const main = openMain();
  await main.page.call("core:subscribe", [["navigation"]]);
  const window = { targetKey: "group:a", workspaceId: "w", route: "/" };
  windowManager.openOrFocusDetached({ ...window, accountKey: "ann" });
  // Both take part in one group.
  for (const accountKey of ["ann", "work"]) events.handle(due("group:a", { accountKey }));
  const shown = () => host.shownNotices.map(({ isShown }) => isShown);
  use("work", "ann", "work");
  emit("auth", "auth_state_changed", { state: "signed_in" });
  // Lets the answer about accounts come in first. Polling would prove nothing here, as both
  // notices are already shown before the change.
  await new Promise((resolve) => setImmediate(resolve));
  expect(shown()).toEqual([true, true]);

  const place = { workspaceId: "w", convStreamId: "group:a" };
  // Both clicks end in the main window. Ann has a detached window for this group, but her account
  // is no longer in use, so it is passed over; the work account has no such window.
  for (const [index, accountKey] of ["ann", "work"].entries()) {
    host.shownNotices[index]?.clicked.fire();
    expect(main.page.sent.at(-1)?.data).toMatchObject([{ payload: { accountKey, ...place } }]);
    expect(told).toContainEqual(["notificationOpened", "group:a", accountKey]);
  }
  // The clicks made the center forget the first two banners, so these become notices 2 and 3,
  // hence the slices below.
  for (const accountKey of ["ann", "work"]) events.handle(due("group:a", { accountKey }));
  emit("notices", "notification_over", { accountKey: "work", ...place });
  expect(shown().slice(2)).toEqual([true, false]);
  // Ann is gone from the list, so her notice closes. The work notice was already closed by
  // notification_over.
  use("work", "work");
  emit("auth", "auth_state_changed", { state: "signed_in" });
  await vi.waitFor(() => expect(shown().slice(2)).toEqual([false, false]));
});

test("a notice goes with its conversation or workspace, and all go with the application", () => {
  const { emit, events, host, leave } = createTestShell();
  for (const conversation of ["group:a", "group:b"]) events.handle(due(conversation));
  events.handle(due("group:c", { workspaceId: "other" }));
  emit("notices", "notification_over", { workspaceId: "w", convStreamId: "group:a" });
  const shown = () => host.shownNotices.map(({ isShown }) => isShown);
  expect(shown()).toEqual([false, true, true]);
  // Without a conversation the key is a prefix: "/w/" matches "/w/group:b" but not
  // "/other/group:c".
  emit("notices", "notification_over", { workspaceId: "w" });
  expect(shown()).toEqual([false, false, true]);
  leave();
  expect(shown()).toEqual([false, false, false]);
});

test("a notice of several conversations goes once none of them is unread", () => {
  const { emit, events, host } = createTestShell();
  const [a, b, c] = [
    { workspaceId: "w", convStreamId: "group:a" },
    { workspaceId: "w", convStreamId: "group:b" },
    { workspaceId: "other", convStreamId: "group:c" },
  ] as const;
  const accountKey = "ann";
  const conversations = [a, b, c];
  events.handle(due(undefined, { kind: "many", count: 3, accountKey, conversations }));
  // The unread set shrinks from a, b, c to a, c. Reading b again changes nothing, the whole
  // workspace "other" takes c, and reading a empties the set, which closes the notice.
  const read: readonly (readonly [object, isShown: boolean])[] = [
    [b, true],
    [b, true],
    [{ workspaceId: "other" }, true],
    [a, false],
  ];
  for (const [place, isShown] of read) {
    emit("notices", "notification_over", { accountKey, ...place });
    expect(host.shownNotices[0]).toMatchObject({ isShown });
  }
});

test("a file of the person's that was moved is named with its new folder, and a click leads there", () => {
  const { emit, host } = createTestShell();
  // The title is the file's name and the body names only the nearest folder, not the whole path.
  // The accented letters must come through unchanged.
  const path = "/home/ada/Téléchargements/Letter.odt";
  emit("notices", "files_moved", { paths: [path] });
  const [notice] = host.shownNotices;
  expect(notice).toMatchObject({ title: "Letter.odt", isShown: true });
  expect(notice?.body).toContain("“Téléchargements”");
  notice?.clicked.fire();
  expect(host.handedOver).toEqual([path]);
});

test("a Mac's Dock counts up to 99", () => {
  const { emit, host } = createTestShell();
  // Counts of zero or less clear the badge, 99 is still written out, and 100 is the first to
  // become "99+".
  for (const count of [-3, 1, 99, 100]) emit("badge", "badge_changed", { count });
  expect(host.badges).toEqual(["", "1", "99", "99+"]);
});

test("notices say who and what", () => {
  const { events, host } = createTestShell();
  // An empty preview leaves just the mark of the mention, with no space trailing after it. For a
  // question or a failure the body is a fixed sentence, and for many the title comes from the
  // count, not from the name.
  events.handle(due("group:a", { kind: "mention", preview: "" }));
  events.handle(due("group:b", { kind: "question", preview: undefined }));
  events.handle(due("session:c", { kind: "failure", preview: "" }));
  events.handle(due(undefined, { kind: "many", count: 3, preview: undefined }));
  expect(host.shownNotices.map(({ title, body }) => [title, body])).toEqual([
    ["Ada", "[Mentioned you]"],
    ["Ada", "Asks you something, and waits for your answer."],
    ["Ada", "Something went wrong. Try again."],
    ["3 conversations have new messages", ""],
  ]);
});

test("a click leads to the window that shows the conversation, else to the main one", async () => {
  const { events, host, windowManager, openMain, told } = createTestShell();
  const main = openMain();
  await main.page.call("core:subscribe", [["navigation"]]);
  const request = { targetKey: "group:a", workspaceId: "w", route: "/" };
  const detached = windowManager.openOrFocusDetached(request);
  await host.opened[1]!.page.call("core:subscribe", [["navigation"]]);
  for (const conversation of ["group:a", "group:b"]) {
    // The message lies in a thread, another stream than the conversation of the notice. The window
    // is sought by the conversation, while the place to go to is that of the message.
    const message = {
      convStreamId: `thread:${conversation}`,
      messageId: `last of ${conversation}`,
    };
    events.handle(due(conversation, { message }));
    host.shownNotices.at(-1)?.clicked.fire();
  }
  expect(host.opened.find((window) => window === detached)?.page.focused).toBe(true);
  // Group a has its own window and group b has none, so each page must have received exactly one
  // place.
  const places = ({ page }: typeof main) => page.sent.map(({ data }) => data[0]);
  expect(places(main)).toMatchObject([
    { payload: { workspaceId: "w", convStreamId: "thread:group:b", messageId: "last of group:b" } },
  ]);
  expect(places(host.opened[1]!)).toMatchObject([{ payload: { messageId: "last of group:a" } }]);
  expect(told).toContainEqual(["notificationOpened", "group:a", undefined]);
});

test("nobody has read an answer that Quick Ask only tells of", () => {
  const { host, windowManager, openMain, told } = createTestShell();
  openMain().focus();
  windowManager.toggleQuickAsk();
  host.opened[1]?.focus();
  // Quick Ask does have the focus, but the core is told null, so what arrives meanwhile isn't
  // taken as read.
  expect(told.filter(([name]) => name === "windowFocused")).toEqual([
    ["windowFocused", "main"],
    ["windowFocused", null],
  ]);
});

test("the core knows which window has the person's eyes", () => {
  const { host, windowManager, openMain, told } = createTestShell();
  const main = openMain();
  const request = { targetKey: "group:a", workspaceId: "w", route: "/" };
  windowManager.openOrFocusDetached(request);
  const detached = host.opened[1]!;
  main.focus();
  detached.focus();
  // The detached window has had the focus since, so this late blur changes nothing and is not
  // reported.
  main.blur();
  host.screenLock.fire(true);
  host.screenLock.fire(false);
  detached.blur();
  // In order: main gains the focus, the detached window takes it, the lock hides it, unlocking
  // brings it back without a new focus event, and the last blur leaves no window.
  expect(told.map(([, id]) => id)).toEqual(["main", "wc:2", null, "wc:2", null]);
});

test("a busy window that tells late of the focus it had takes it from nobody", () => {
  const { host, windowManager, openMain, told } = createTestShell();
  const main = openMain();
  windowManager.openOrFocusDetached({ targetKey: "group:a", workspaceId: "w", route: "/" });
  const busy = host.opened[1]!;
  main.focus();
  main.blur();
  main.focus();
  // Arrives late and puts the busy window after main in the list. Its blur removes it again, and
  // main, still in the list, is reported without having to say anything.
  busy.focus();
  busy.blur();
  expect(told.at(-1)).toEqual(["windowFocused", "main"]);
});
