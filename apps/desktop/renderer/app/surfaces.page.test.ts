/*
 * These tests show the application as the workbench or as a detached window and follow what it
 * opens, restores and names. The query in the address picks the kind of window, its workspace,
 * route, title and account, so it must be set before the application is shown. From then on a core
 * double drives the page with answers and events. Several tests hold or delay an answer, to see
 * what becomes of typed words, titles or links while it is outstanding.
 */
import { coreFailure } from "@orvane/protocol/core-protocol";
import type { BootstrapData, WorkspaceShell } from "@orvane/protocol/records/workspace";
import { afterEach, expect, test } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { inboxOf, orchardCore, orchardShell } from "../dev/orchard.ts";
import { showApplication } from "../dev/show.tsx";
import { message, snapshot } from "../dev/workspace-answers.ts";

/**
 * Read once, before a test changes the address. Going back to it after each test keeps a detached
 * window's query from deciding what the next test shows.
 */
const address = location.href;
afterEach(() => history.replaceState(null, "", address));

test("A long conversation in a window of its own ends at the message box", async () => {
  await page.viewport(920, 720);
  // The route contains an identifier that is already encoded, so its percent sign is encoded
  // again: %3A becomes %253A. Reading the query undoes one layer and leaves /conv/session%3Afern.
  const route = encodeURIComponent("/conv/session%3Afern");
  history.replaceState(null, "", `?surface=detached&workspaceId=w1&route=${route}`);
  const core = orchardCore();
  // Forty messages are more than a window 720 pixels high can show, so the last one, Apple 39, is
  // in view only if the list stands at its end.
  const messages = Array.from({ length: 40 }, (_, index) =>
    message(`m${index}`, "agent", `Apple ${index}`),
  );
  core.answers["conv.open"] = snapshot(messages, { conv_stream_id: "session:fern" });
  showApplication(core);
  await expect.element(page.getByText("Apple 39")).toBeInViewport();
  await expect.element(page.getByRole("textbox")).toBeInViewport({ ratio: 1 });
  await expect.element(page.getByRole("textbox")).toHaveFocus();
  // The main window, which would say so as well, may be out of sight.
  core.emit("shell", "shell_updated", { ...orchardShell, auth_state: "reauth_required" });
  await expect.element(page.getByRole("button", { name: "Sign in again" })).toBeVisible();
  // The notice takes room from the conversation. A ratio of 1 demands that the whole box is still
  // visible, not just its edge.
  await expect.element(page.getByRole("textbox")).toBeInViewport({ ratio: 1 });
});

test("A window begins with all that was written elsewhere until it had the keys", async () => {
  const route = encodeURIComponent("/conv/session%3Afern");
  history.replaceState(null, "", `?surface=detached&workspaceId=w1&route=${route}`);
  const core = orchardCore();
  // Plays another window that changes the draft of this conversation.
  const write = (text: string) =>
    core.tellDraft("session:fern", { draft: { text, entities: [], quote: null, reply_to: null } });
  write("Dear Fern, the ap");
  showApplication(core);
  await expect.element(page.getByRole("textbox")).toHaveFocus();
  // While the save is held, the words typed here aren't yet known to the core, and the other draft
  // arrives in exactly that gap.
  const release = core.hold("conv.saveDraft");
  await userEvent.keyboard(" ripe");
  await expect.element(page.getByRole("textbox")).toHaveValue("Dear Fern, the ap ripe");
  // Both sides began with "Dear Fern, the ap". Here " ripe" was added, elsewhere "ples are", and
  // the box must end with both: "Dear Fern, the apples are ripe".
  write("Dear Fern, the apples are");
  release();
  await expect.element(page.getByRole("textbox")).toHaveValue("Dear Fern, the apples are ripe");
});

test("The window of a topic comes back to it when that is opened again, and goes back", async () => {
  const route = encodeURIComponent("/conv/session%3Afern");
  history.replaceState(null, "", `?surface=detached&workspaceId=w1&route=${route}`);
  const core = orchardCore();
  showApplication(core);
  await expect.element(page.getByText("Fern was here")).toBeVisible();
  // The shell keeps a place for whoever doesn't listen yet.
  const isListening = () =>
    [...core.subscriptions].some(({ topics }) => topics.includes("navigation"));
  // An event that is emitted before the page subscribes to navigation would reach nobody, so the
  // test waits for the subscription.
  await expect.poll(isListening).toBe(true);
  for (const [convStreamId, words] of [
    ["session:moss", "Moss was here"],
    ["session:fern", "Fern was here"],
  ]) {
    core.emit("navigation", "navigate_to", { workspaceId: "", convStreamId });
    await expect.element(page.getByText(words ?? "")).toBeVisible();
  }
  // The window has shown Fern, Moss and Fern again, so one step back is Moss.
  core.emit("navigation", "navigate_to", { workspaceId: "", panel: "back" });
  await expect.element(page.getByText("Moss was here")).toBeVisible();

  core.answers["conv.prepareSession"] = coreFailure("internal", "offline", "No line");
  await page.getByRole("button", { name: "Untitled", exact: true }).click();
  await page.getByRole("menuitem", { name: "New topic" }).click();
  const failed = page.getByText("Something went wrong while loading");
  await expect.element(failed).toBeVisible();
  // Opening a conversation that exists has to clear away the failure of the one that couldn't be
  // made.
  core.emit("navigation", "navigate_to", { workspaceId: "", convStreamId: "session:moss" });
  await expect.element(failed).not.toBeInTheDocument();
});

// Each row gives a name for the test, the query, the button that opens the menu and the item that
// begins a topic. The route in the second row is written out in its doubly encoded form.
test.each([
  ["the workbench", "", "New", "Moss"],
  [
    "a window of its own",
    "?surface=detached&workspaceId=w1&route=%2Fconv%2Fsession%253Afern",
    "Untitled",
    "New topic",
  ],
])(
  "Words for a topic that can't be made wait in its place, in %s",
  async (_name, address, button, item) => {
    // Within this test the parameter hides the constant of the same name. A row without a query
    // gets the bare path, which drops any query that stands there.
    history.replaceState(null, "", address || location.pathname);
    const core = orchardCore();
    core.answers["conv.prepareSession"] = coreFailure("internal", "offline", "No line");
    showApplication(core);
    await expect.element(page.getByText("Fern was here")).toBeVisible();
    // Held so that the words below are typed while the topic is still being made.
    const release = core.hold("conv.prepareSession");
    await page.getByRole("button", { name: button, exact: true }).click();
    await page.getByRole("menuitem", { name: item }).click();
    await userEvent.keyboard("Dear{Enter}");
    const word = { text: "mo", selectionStart: 2, selectionEnd: 2 };
    // Begins a composition as an input method does: "mo" stands in the box with the cursor behind
    // its second letter, but isn't final. The failure then arrives in the middle of it.
    await cdp().send("Input.imeSetComposition", word);
    release();
    await expect.element(page.getByText(/^Can't connect/)).toBeVisible();
    // Ends the composition with "Mo". Had the failure replaced the box, the composition or the
    // line before it would be lost, and the value below would not be "Dear\nMo".
    await cdp().send("Input.insertText", { text: "Mo" });
    await expect.element(page.getByText("Something went wrong while loading")).toBeVisible();
    await expect.element(page.getByRole("textbox").last()).toHaveValue("Dear\nMo");
    // No entry of the sidebar may be marked as current while the topic doesn't exist.
    expect(document.querySelector("aside [aria-current]")).toBeNull();
    await userEvent.keyboard("ss{Enter}");
    // Must be set before the retry, which asks the core again. The letters "ss" have meanwhile
    // completed "Moss", and the text moves along into the new topic.
    core.answers["conv.prepareSession"] = { convStreamId: "session:moss" };
    await page.getByRole("button", { name: "Retry" }).click();
    await expect.element(page.getByText("Moss was here")).toBeVisible();
    await expect.element(page.getByRole("textbox").last()).toHaveValue("Dear\nMoss");
    // Fern was shown before, so a draft saved under its identifier would put these words into the
    // wrong conversation.
    expect(core.called("conv.saveDraft").map(({ convStreamId }) => convStreamId)).not.toContain(
      "session:fern",
    );
  },
);

test("Whoever starts the page again goes on writing where they were", async () => {
  const core = orchardCore();
  const close = showApplication(core);
  await page.getByRole("button", { name: /^Moss/ }).first().click();
  await expect.element(page.getByText("Moss was here")).toBeVisible();
  close();
  // Nothing in the address names a conversation, so Moss can appear again only because the place
  // was remembered.
  const closeAgain = showApplication(core);
  await expect.element(page.getByRole("textbox")).toHaveFocus();
  await expect.element(page.getByText("Moss was here")).toBeVisible();
  closeAgain();

  // It was deleted elsewhere.
  const { "conv.open": open } = core.answers;
  // Just Moss is gone. Other conversations still get the former answer, so the page has somewhere
  // to go when the remembered place fails.
  core.answers["conv.open"] = (place: { convStreamId: string }) =>
    place.convStreamId === "session:moss"
      ? coreFailure("not_found", "not_found", "The conversation is gone")
      : (open as (asked: object) => unknown)(place);
  showApplication(core);
  await expect.element(page.getByText("Fern was here")).toBeVisible();
});

test("A window of its own has the name of what it shows, also once that is another one", async () => {
  const route = encodeURIComponent("/conv/session%3Afern");
  history.replaceState(null, "", `?surface=detached&workspaceId=w1&route=${route}&title=Asked`);
  const core = orchardCore();
  const { "conv.open": open } = core.answers;
  // Collects the resolver of each request to open the conversation, as the page may ask more than
  // once. All stay unanswered until the loop below.
  const waiting: ((answer: unknown) => void)[] = [];
  core.answers["conv.open"] = () => new Promise((resolve) => waiting.push(resolve));
  // With an empty inbox the name can't be taken from one of its rows.
  core.answers["inbox.open"] = inboxOf([]);
  showApplication(core);
  await expect.poll(() => waiting.length).toBeGreaterThan(0);
  // Until a conversation has answered, the title from the address stands.
  expect(document.title).toBe("Asked");
  const named = (name: string) =>
    snapshot([message("m1", "agent", "Here")], {
      conv_stream_id: "session:fern",
      meta: { agent: { id: "agent-fern", name, avatar: null }, title: null },
    });
  for (const answer of waiting) answer(named("Fern"));
  await expect.poll(() => document.title).toBe("Fern");
  core.answers["conv.open"] = named("Bracken");
  core.emit("conv:session:fern", "conversation_changed");
  await expect.poll(() => document.title).toBe("Bracken");
  // The usual answers come back before the window moves on, or Moss would be called Bracken too.
  core.answers["conv.open"] = open;
  core.emit("navigation", "navigate_to", { workspaceId: "", convStreamId: "session:moss" });
  await expect.poll(() => document.title).toBe("Moss");
});

test("A window says whose conversation it shows, and switches to that account", async () => {
  const route = encodeURIComponent("/conv/session%3Afern");
  history.replaceState(null, "", `?surface=detached&workspaceId=w1&route=${route}&account=a1`);
  const core = orchardCore();
  const other = { account_key: "a2", origin: "https://elsewhere.example", user_id: "u2" };
  const bootstrap = core.answers["auth.getBootstrap"] as BootstrapData;
  const accounts = [{ ...bootstrap.accounts[0], name: "Mo Berg" }, other];
  // The address asks for account a1 while a2 is in use, so the window has to name the owner
  // instead of showing the conversation.
  core.answers["auth.getBootstrap"] = { ...bootstrap, accounts, active_account_key: "a2" };
  showApplication(core);
  await expect.element(page.getByText("belongs to your account Mo Berg")).toBeVisible();
  await page.getByRole("button", { name: "Switch to this account" }).click();
  expect(core.called("auth.useAccount")).toEqual([{ accountKey: "a1" }]);
  // This answer leaves the active account as the bootstrap had it, and the conversation appears
  // after the event.
  core.answers["auth.getBootstrap"] = { ...bootstrap, accounts };
  core.emit("auth", "auth_state_changed", { state: "signed_in" });
  await expect.element(page.getByText("Fern was here")).toBeVisible();
});

// In the first row the workspace alone leads to the account, through its workspace_ids. In the
// second the current account has w2 as well, so the notice must name the account.
test.each([
  ["link to a workspace", "w8", {}],
  // Both accounts may belong to the workspace.
  ["notice", "w2", { accountKey: "a2" }],
])("A %s of another account opens there, once that account is in use", async (...given) => {
  const [, workspaceId, whose] = given;
  const core = orchardCore();
  const bootstrap = core.answers["auth.getBootstrap"] as BootstrapData;
  const workspace_ids = [workspaceId];
  const elsewhere = { origin: "https://elsewhere.example", user_id: "u2", workspace_ids };
  const accounts = [...bootstrap.accounts, { ...elsewhere, account_key: "a2" }];
  core.answers["auth.getBootstrap"] = { ...bootstrap, accounts };
  core.answers["auth.useAccount"] = null;
  showApplication(core);
  await expect.element(page.getByText("Fern was here")).toBeVisible();
  const link = { workspaceId, convStreamId: "session:moss" } as const;
  core.emit("navigation", "navigate_to", { ...link, ...whose });
  await expect.poll(() => core.called("auth.useAccount")).toEqual([{ accountKey: "a2" }]);
  // Activating the workspace at this point would ask for it on behalf of the account being left.
  expect(core.called("workspace.activate")).toEqual([]);

  const shell = bootstrap.shell as WorkspaceShell;
  // Gives the next shell the workspace of the link: for w8 the entry w2 is renamed, for w2 the
  // list stays as it is.
  const workspaces = shell.workspaces.map((one) =>
    one.id === "w2" ? { ...one, id: workspaceId } : one,
  );
  const identity = { ...shell.identity, account_key: "a2" };
  core.answers["workspace.getShell"] = { ...shell, workspaces, identity };
  core.answers["auth.getBootstrap"] = {
    ...bootstrap,
    accounts,
    active_account_key: "a2",
    shell: { ...shell, workspaces, identity },
  };
  core.emit("auth", "auth_state_changed", { state: "signed_in" });
  // The link has outlived the change of account and is opened last, without the account key that
  // came with the notice.
  await expect.poll(() => core.called("conv.open").at(-1)).toEqual(link);
});

test("The next account's workspaces aren't opened by the page of the former one", async () => {
  const core = orchardCore();
  showApplication(core);
  await expect.element(page.getByText("Fern was here")).toBeVisible();
  const [one] = orchardShell.workspaces;
  const workspaces = [{ ...one, id: "w3", name: "Harbour" }];
  const identity = { ...orchardShell.identity, account_key: "a2" };
  const next = { ...orchardShell, workspaces, identity, active_workspace_id: "w3" };
  // The shell of the next account comes without a change of the bootstrap, so the page still
  // belongs to the former one.
  core.emit("shell", "shell_updated", next as WorkspaceShell);
  await expect.element(page.getByRole("button", { name: "Harbour" }).first()).toBeVisible();
  // Checked after the new name is visible, since before that the absence of a call would prove
  // nothing.
  expect(core.called("inbox.open")).not.toContainEqual({ workspaceId: "w3" });
});
