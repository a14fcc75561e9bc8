/*
 * Plays the keyboard's ways through the application against a double of the core: the command
 * palette, the search in messages and the small Quick Ask window. Panels are opened by a
 * navigation event, and Quick Ask by a query in the address that must be set before the page is
 * shown. Answers of the double are replaced and announced by events, or held back, to bring about
 * late, refused and reordered replies. What the page sent is then read from the calls that the
 * double recorded. Storage is cleared before each test, and the address is put back after it.
 */
import type { AgentRecord } from "@orvane/protocol/records/agents";
import type { BootstrapData } from "@orvane/protocol/records/workspace";
import axe from "axe-core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { CoreDouble } from "../dev/core-double.ts";
import { agentRow, inboxOf, orchardCore, orchardShell } from "../dev/orchard.ts";
import { jumpedTo, showApplication } from "../dev/show.tsx";
import { message } from "../dev/workspace-answers.ts";

let core: CoreDouble;
/**
 * Takes the shown page away. Most tests just set it; the one in which the panel closes and opens
 * again also calls it.
 */
let remove = () => undefined as unknown;
beforeEach(async () => {
  localStorage.clear();
  await page.viewport(1320, 840);
  core = orchardCore();
  // Repeats the query in its snippet, so a visible hit also tells which words were searched for.
  // It belongs to Reed's conversation, which is not the one open at the start.
  core.answers["search.queryLocal"] = ({ query }: { readonly query: string }) => [
    {
      conv_stream_id: "session:reed",
      message_id: "m-reed",
      conversation_title: "Reed",
      sender_name: "Reed",
      created_at: "2026-03-02T10:00:00Z",
      snippet: `A word about ${query}`,
    },
  ];
});
afterEach(() => {
  // Typed words are kept at once then, and not during the next test.
  dispatchEvent(new Event("pagehide"));
  history.replaceState(null, "", address);
});
/**
 * Read once while the file loads, before a test adds a query to the address.
 */
const address = location.href;

/**
 * Waits for Fern's conversation, the one in front at the start. Offers such as "New topic (Fern)"
 * depend on it.
 */
const open = async () => {
  remove = showApplication(core);
  await expect.element(page.getByText("Fern was here")).toBeVisible();
};
const panel = (name: string) =>
  core.emit("navigation", "navigate_to", { workspaceId: "", panel: name });
const option = (name: RegExp) => page.getByRole("option", { name });
/**
 * Gives each violation with its markup, so a failed comparison with the empty list shows which
 * element is at fault.
 */
const faults = async () => {
  const { violations } = await axe.run();
  return violations.map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html)}`);
};

test("A few letters and Enter open what they name", async () => {
  await open();
  panel("command_palette");
  const field = page.getByRole("combobox", { name: "Command palette" });
  await expect.element(field).toHaveFocus();
  await expect.element(option(/^New topic \(Fern\)/)).toBeVisible();
  expect(await faults()).toEqual([]);
  await userEvent.keyboard("mos{Enter}");
  await expect.element(page.getByText("Moss was here")).toBeVisible();
  // Whoever names the open one again means to write there.
  page.getByRole("button", { name: "Members" }).element().focus();
  panel("command_palette");
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard("mos{Enter}");
  // Moss is open already, so choosing it again leads into the text field. The focus was moved to
  // "Members" before, so it can't be there by chance.
  await expect.element(page.getByRole("textbox", { name: /Moss/ })).toHaveFocus();
});

test.each([true, false])("Credit activity is offered to those who may see it: %s", async (may) => {
  const [workspace] = orchardShell.workspaces;
  const can = { ...workspace!.can, view_workspace_usage: may };
  core.answers["workspace.getShell"] = {
    ...orchardShell,
    workspaces: [{ ...workspace, can }],
  };
  await open();
  panel("command_palette");
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  await userEvent.keyboard("ac");
  // Something else that "ac" finds is awaited first. Only then does the absence of the credit
  // entry mean that it is not offered.
  await expect.element(option(/Space computers/)).toBeVisible();
  expect(option(/Credit activity/).elements()).toHaveLength(may ? 1 : 0);
});

test("A name beyond the rows that the list begins with is found, however it is typed", async () => {
  // The list doubles with each load, from 1 row to 2 and then to 4, where `has_more` ends. The new
  // names carry 1 at first, then 2 and 3, so "Café Zürich 3" takes exactly two loads.
  let rows = [agentRow("Fern")];
  core.answers["inbox.open"] = () => inboxOf(rows, { has_more: rows.length < 4 });
  core.answers["inbox.loadMore"] = () => {
    rows = [...rows, ...rows.map((_, at) => agentRow(`Café Zürich ${rows.length + at}`))];
    core.emit("inbox:w1", "inbox_changed");
    return { ok: true };
  };
  await open();
  panel("command_palette");
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  // Opening the palette must not load the rest of the list. That begins with the typing.
  expect(core.called("inbox.loadMore")).toEqual([]);
  // Without accents, in the other order and with two spaces, and still it has to find "Café
  // Zürich".
  await userEvent.keyboard("zurich  cafe");
  await expect.element(option(/Café Zürich 3/)).toBeVisible();
  expect(core.called("inbox.loadMore")).toHaveLength(2);
});

test("A conversation that comes late leaves the focus to the dialog in front of it", async () => {
  await open();
  // Held before the click, so Moss's conversation is still on its way when the palette opens in
  // front of it.
  const release = core.hold("conv.open");
  await page
    .getByRole("listitem")
    .getByRole("button", { name: /^Moss / })
    .click();
  panel("command_palette");
  const field = page.getByRole("combobox", { name: "Command palette" });
  await expect.element(field).toHaveFocus();
  release();
  // Asks for presence and not for visibility, as the dialog is still in front.
  await expect.element(page.getByText("Moss was here")).toBeInTheDocument();
  // What appears takes the focus, if at all, before the next picture of the page.
  await new Promise(requestAnimationFrame);
  await expect.element(field).toHaveFocus();
});

test("What has no name is looked for in messages, and a hit opens at its message", async () => {
  await open();
  panel("command_palette");
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  // Nobody is called "pears", so Enter takes the offer to search messages, and the word goes along
  // into that search.
  await userEvent.keyboard("pears{Enter}");
  await expect.element(page.getByRole("combobox", { name: "Search messages" })).toHaveFocus();
  await expect.element(option(/A word about pears/)).toBeVisible();
  expect(await faults()).toEqual([]);
  await userEvent.keyboard("{Enter}");
  await jumpedTo("Reed was here");

  // The key that opens one in the same conversation writes nothing there.
  panel("search");
  await userEvent.keyboard("pears");
  await expect.element(option(/A word about pears/)).toBeVisible();
  await userEvent.keyboard("{Enter}");
  const composer = page.getByRole("textbox", { name: /Reed/ });
  await expect.element(composer).toHaveFocus();
  // The Enter that chose the hit moves the focus into the composer. It must not arrive there as a
  // line break or send anything.
  await expect.element(composer).toHaveValue("");
});

test("Topics are found by their titles, and messages are offered whatever has the name", async () => {
  const topic = (id: string, title: string) => ({
    id,
    title,
    agent: { id: `agent-${id}`, name: id },
    preview: "",
    has_unread: false,
    running: false,
    channel: null,
  });
  // The first title contains Markdown. It has to be found and shown without the asterisks.
  const older = [topic("moss", "What the **florist** wants"), topic("ivy", "Another florist")];
  // Holds back the last page of topics until the choice has been moved, so that a row arrives
  // while another one is chosen.
  const late = Promise.withResolvers<void>();
  // Three pages: no cursor gives "Watering", "older" gives Moss's topic, and "oldest" gives Ivy's
  // once `late` is resolved. Both hits for "florist" thus lie beyond the first page.
  core.answers["conv.topics"] = async ({ cursor }: { readonly cursor?: string }) => {
    if (cursor === "oldest") await late.promise;
    if (cursor === "oldest") return { sessions: older.slice(1), next_cursor: null };
    return cursor
      ? { sessions: older.slice(0, 1), next_cursor: "oldest" }
      : { sessions: [topic("fern", "Watering")], next_cursor: "older" };
  };
  await open();
  panel("command_palette");
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  // Topics stay out of the list until something is typed.
  expect(option(/Watering/).elements()).toEqual([]);
  await userEvent.keyboard("florist");
  await expect.element(option(/^What the florist wants/)).toHaveAttribute("data-chosen");
  await expect.element(option(/^Search messages for “florist”/)).toBeInViewport();
  expect(await faults()).toEqual([]);
  // From the first row upwards the choice wraps round to the last one, the search in messages.
  await userEvent.keyboard("{ArrowUp}");
  late.resolve();
  await expect.element(option(/^Another florist/)).toBeVisible();
  // The late row must not move the choice. Enter still leads to the messages, as the next line
  // shows, and not to "Another florist".
  await userEvent.keyboard("{Enter}");
  await expect.element(option(/A word about florist/)).toBeVisible();
  await userEvent.keyboard("{Escape}");
  panel("command_palette");
  await option(/^What the florist wants/).click();
  await expect.element(page.getByText("Moss was here")).toBeVisible();
});

test("A question typed where somebody is looked for goes along to a new topic, once", async () => {
  core.answers["conv.prepareSession"] = { convStreamId: "session:moss" };
  await open();
  panel("new");
  const field = page.getByRole("combobox", { name: "New topic with an agent, or create…" });
  await expect.element(field).toHaveFocus();
  // A sentence that names nobody leaves the new topic as the chosen row.
  await userEvent.keyboard("What does he want?");
  await expect.element(option(/^New topic \(Fern\)/)).toHaveAttribute("data-chosen");
  await userEvent.keyboard("{Enter}");
  // The words arrive as the draft of the new topic. They are not sent by themselves.
  await vi.waitFor(() =>
    expect(core.called("conv.saveDraft")[0]).toMatchObject({ text: "What does he want?" }),
  );
  panel("new");
  // "Once" means that the question is gone when the panel opens again, where the first choice is
  // an agent as usual.
  await expect.element(field).toHaveValue("");
  await expect.element(option(/^(?:Moss|Fern)/).first()).toHaveAttribute("data-chosen");
});

test("Of a thousand names the palette draws those in sight, and keys reach the last", async () => {
  const rows = Array.from({ length: 1000 }, (_, at) => agentRow(`Tree ${at}`));
  core.answers["inbox.open"] = inboxOf([agentRow("Fern"), ...rows]);
  await open();
  panel("command_palette");
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  await userEvent.keyboard("tree");
  await expect.element(option(/^Tree 0/)).toBeVisible();
  // Of 1000 matches fewer than 40 are in the document, so the rows beyond have to be drawn when
  // the keys reach them.
  expect(document.querySelectorAll("[role=option]").length).toBeLessThan(40);
  // What was said is offered behind them all.
  await userEvent.keyboard("{ArrowUp}{ArrowUp}");
  // The first key up wraps round to the offer to search messages, and the second reaches the last
  // name, which was not drawn until then.
  await expect.element(option(/^Tree 999/)).toBeInViewport();
  await expect.element(option(/^Tree 999/)).toHaveAttribute("aria-selected", "true");
});

test("Beginning something new goes on with typing, also when it was pressed", async () => {
  await open();
  // "New" asks with whom if no agent is in front.
  await page.getByRole("navigation").getByText("Members").click();
  panel("command_palette");
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  await option(/^New\b/).click();
  // The same dialog now asks for an agent. The focus has to be back in its field although the
  // pointer pressed a row.
  await expect.element(page.getByPlaceholder(/agent/i)).toBeVisible();
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  // A name that nobody has yet may be that of a new group.
  await userEvent.keyboard("apple pickers");
  await expect.element(option(/^Fern/)).not.toBeInTheDocument();
  await expect.element(option(/^New group chat/)).toBeVisible();
});

// Mode, typed words, the row they choose and the heading they open. "invite" and "dark" are not in
// the labels of their rows, so those are found by other words.
test.each([
  ["new", "new agent", "New agent", "New agent"],
  ["jump", "new group", "New group chat", "New group chat"],
  ["jump", "invite", "Members", "Members"],
  ["jump", "dark", "Preferences", "Preferences"],
])("In mode %s %j and Enter lead where they name", async (mode, text, chosen, opened) => {
  await open();
  panel(mode === "new" ? "new" : "command_palette");
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  await userEvent.keyboard(text);
  // Enter has to wait for this row. Pressed earlier, it could act on what was chosen before the
  // typing.
  await expect.element(option(new RegExp(`^${chosen}`))).toHaveAttribute("data-chosen");
  await userEvent.keyboard("{Enter}");
  await expect
    .element(page.getByRole("combobox", { name: /^Command palette|^New topic/ }))
    .not.toBeInTheDocument();
  await expect.element(page.getByRole("heading", { name: opened }).first()).toBeInTheDocument();
});

test("A search waits for the typing to rest, and for a composition to end", async () => {
  await open();
  panel("search");
  const field = page.getByRole("combobox", { name: "Search messages" });
  await expect.element(field).toBeVisible();
  const input = field.element() as HTMLInputElement;
  // Each letter right after the other, however busy the machine is.
  for (const text of ["a", "ap", "app"]) {
    // Uses the setter of the prototype, because React puts its own on the element to remember the
    // value. Set through that one, the value would look unchanged and the input event would be
    // ignored.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set?.call(input, text);
    input.dispatchEvent(new InputEvent("input", { bubbles: true }));
  }
  const queries = () => core.called("search.queryLocal").map(({ query }) => query);
  // Three letters in quick succession make one search, for the last state of the field.
  await vi.waitFor(() => expect(queries()).toEqual(["app"]));

  input.dispatchEvent(new CompositionEvent("compositionstart", { bubbles: true }));
  await field.fill("appりん");
  // That nothing is asked can't be waited for, so the test lets 350 ms go by and then looks. The
  // open composition has to hold the search back for all that time.
  await new Promise((resolve) => setTimeout(resolve, 350));
  expect(queries()).toEqual(["app"]);
  input.dispatchEvent(new CompositionEvent("compositionend", { bubbles: true }));
  await vi.waitFor(() => expect(queries()).toEqual(["app", "appりん"]));

  // Messages at a service can't be searched without it.
  core.answers["search.queryLocal"] = { ok: false, error: { code: "offline" } };
  await field.fill("apples");
  await expect.element(page.getByText(/^Can't connect/)).toBeVisible();
});

test("Quick Ask sends once, and keeps what was typed since and what failed", async () => {
  // The query chooses the surface that is drawn, so it is set before the application is shown.
  history.replaceState(null, "", "?surface=quick-ask");
  core.answers["system.getQuickAskShortcut"] = { keys: "Mod+Shift+Space", enabled: true };
  remove = showApplication(core);
  const field = page.getByRole("textbox");
  await expect.element(field).toHaveFocus();
  expect(await faults()).toEqual([]);

  const release = core.hold("conv.sendMessage");
  // The second Enter comes while the first message is still held and must not send it again. The
  // spaces around the question are dropped: " When? " goes out as "When?".
  await userEvent.keyboard(" When? {Enter}{Enter}");
  await userEvent.keyboard("And");
  release();
  await expect.element(page.getByText(/^Sent to Fern/)).toBeVisible();
  // What was typed during the sending belongs to the next question and survives the success of the
  // first.
  await expect.element(field).toHaveValue("And");
  expect(core.called("conv.sendMessage")).toMatchObject([
    { convStreamId: "session:fern", content: "When?" },
  ]);

  core.answers["conv.sendMessage"] = { ok: false, error: { code: "offline" } };
  const refuse = core.hold("conv.sendMessage");
  await page.getByRole("button", { name: "Send" }).click();
  await userEvent.keyboard("Or{Enter}");
  refuse();
  await expect.element(page.getByText(/^Can't connect/).first()).toBeVisible();
  // Refused words come back in front of those that followed, on a line of their own, so the order
  // of typing is kept.
  await expect.element(field).toHaveValue("And\nOr");
  await expect.element(field).toHaveFocus();
  // Whoever chooses another agent types on, and so does whoever clicks beside the field.
  await page.getByRole("combobox").click();
  await page.getByRole("option", { name: "Moss" }).click();
  // The letters go on right behind "Or" and make "Oregon?", which shows that the focus and the
  // caret are back at the end of the text.
  await userEvent.keyboard("egon? ");
  await expect.element(field).toHaveValue("And\nOregon? ");
  await page.getByRole("heading").click();
  await userEvent.keyboard("Yes");
  await expect.element(field).toHaveValue("And\nOregon? Yes");
  // Letters choose from a closed list.
  (page.getByRole("combobox").element() as HTMLElement).focus();
  // While the list of agents has the focus, a letter chooses there: "f" leads to Fern. The field
  // must not receive it, as the check after this shows.
  await userEvent.keyboard("f");
  await expect.element(page.getByRole("combobox")).toHaveTextContent("Fern");
  await expect.element(field).toHaveValue("And\nOregon? Yes");
  (page.getByRole("button", { name: "Send" }).element() as HTMLElement).focus();
  await userEvent.keyboard("{Escape}");
  // Escape hides the panel from a button too, not just from the field, and asks for it once.
  expect(core.called("window.toggleQuickAsk")).toHaveLength(1);
});

test("A quick question stays its writer's, whoever has taken the page before it is sent", async () => {
  history.replaceState(null, "", "?surface=quick-ask");
  // With no conversation listed, a session has to be prepared before sending. That gives the test
  // a moment in which to change the account.
  core.answers["inbox.open"] = inboxOf([]);
  core.answers["conv.prepareSession"] = { convStreamId: "session:new" };
  remove = showApplication(core);
  await expect.element(page.getByPlaceholder(/^Ask Fern/)).toHaveFocus();
  const release = core.hold("conv.prepareSession");
  // The first question is on its way when the account changes, while the rest of the words is
  // unsent. The two are dealt with differently below.
  await userEvent.keyboard("When?{Enter}And Ada's ");
  const bootstrap = core.answers["auth.getBootstrap"] as BootstrapData;
  core.answers["auth.getBootstrap"] = { ...bootstrap, active_account_key: "kim" };
  core.emit("auth", "auth_state_changed", { state: "signed_in" });
  // The next account must not find the unsent words of the one before.
  await expect.element(page.getByRole("textbox")).toHaveValue("");
  release();
  // Reads `calls` and not `called`, for the account a call was made for is noted beside its
  // parameters.
  const sent = () => core.calls.filter(({ name }) => name === "conv.sendMessage");
  await vi.waitFor(() => expect(sent()).toHaveLength(1));
  expect(sent()).toMatchObject([
    { params: { content: "When?" }, forAccount: orchardShell.identity.account_key },
  ]);
});

test("Quick Ask offers no agent that answers nobody any more", async () => {
  history.replaceState(null, "", "?surface=quick-ask");
  const { agents } = core.answers["agents.get"] as { agents: readonly AgentRecord[] };
  // The first agent, Fern, may still be edited but not talked to. Having some right to an agent is
  // not enough to be offered it.
  core.answers["agents.get"] = {
    agents: agents.map((agent, at) => ({ ...agent, can: { edit: true, talk: at > 0 } })),
  };
  remove = showApplication(core);
  await expect.element(page.getByPlaceholder(/^Ask Moss/)).toBeVisible();
  await page.getByRole("combobox").click();
  // Waits for the open list, so that Fern's absence from it means something.
  await expect.element(page.getByRole("option", { name: "Moss" })).toBeVisible();
  expect(page.getByRole("option", { name: "Fern" }).query()).toBeNull();
});

test("Whoever has talked with no agent yet asks the first one, in one conversation", async () => {
  history.replaceState(null, "", "?surface=quick-ask");
  core.answers["inbox.open"] = inboxOf([]);
  core.answers["conv.prepareSession"] = { convStreamId: "session:new" };
  remove = showApplication(core);
  await expect.element(page.getByPlaceholder(/^Ask Fern/)).toHaveFocus();
  // Both questions are asked before the one preparation is answered. The second has to wait for
  // the same session and not prepare another.
  const release = core.hold("conv.prepareSession");
  await userEvent.keyboard("When?{Enter}Where?{Enter}");
  release();
  await expect.element(page.getByText(/^Sent to Fern/)).toBeVisible();
  expect(core.called("conv.prepareSession")).toHaveLength(1);
  expect(core.called("conv.sendMessage")).toMatchObject([
    { convStreamId: "session:new", content: "When?" },
    { convStreamId: "session:new", content: "Where?" },
  ]);
  // A reminder of the same agent comes first in the list: nobody asks there.
  core.answers["inbox.open"] = inboxOf([{ ...agentRow("Fern"), is_planned: true }]);
  core.emit("inbox:w1", "inbox_changed");
  await userEvent.keyboard("Why?{Enter}");
  await vi.waitFor(() => expect(core.called("conv.sendMessage")).toHaveLength(3));
  // The listed conversation with Fern is a planned one, so the prepared session goes on being
  // used.
  expect(core.called("conv.sendMessage")[2]).toMatchObject({ convStreamId: "session:new" });
  // The conversation is listed, and deleted: the next question begins another.
  const fern = agentRow("Fern");
  // The first round lists the conversation below Moss's, the second takes it away. The changing
  // placeholder shows that each list has arrived before the test goes on.
  for (const [rows, shown] of [
    [[agentRow("Moss"), fern], "Moss"],
    [[], "Fern"],
  ] as const) {
    core.answers["inbox.open"] = inboxOf(rows);
    core.emit("inbox:w1", "inbox_changed");
    await expect.element(page.getByPlaceholder(new RegExp(`^Ask ${shown}`))).toBeVisible();
  }
  await userEvent.keyboard("Who?{Enter}");
  // The remembered session is dropped once its conversation was listed and then disappeared, so a
  // second one is prepared.
  await vi.waitFor(() => expect(core.called("conv.prepareSession")).toHaveLength(2));
});

test("A question goes to whom it was begun for, whoever answers meanwhile", async () => {
  history.replaceState(null, "", "?surface=quick-ask");
  remove = showApplication(core);
  await expect.element(page.getByPlaceholder(/^Ask Fern/)).toHaveFocus();
  await userEvent.keyboard("When");
  // Moss now stands first and would be asked by default, but the words already typed were meant
  // for Fern.
  core.answers["inbox.open"] = inboxOf([agentRow("Moss"), agentRow("Reed"), agentRow("Fern")]);
  core.emit("inbox:w1", "inbox_changed");
  // Some desktops close the panel meanwhile.
  dispatchEvent(new Event("pagehide"));
  // Comes after `pagehide`, upon which the typed words are kept. The page shown next finds them,
  // along with whom they are for.
  remove();
  remove = showApplication(core);
  await page.getByRole("combobox").click();
  // Makes sure that the new order has arrived before the question is finished. Otherwise Fern
  // might be asked just because the list was old.
  await expect.element(page.getByRole("option").first()).toHaveTextContent("Moss");
  await userEvent.keyboard("{Escape}");
  await page.getByRole("heading").click();
  await userEvent.keyboard("?{Enter}");
  await expect.element(page.getByText(/^Sent to Fern/)).toBeVisible();
  // With the question sent, the choice is free again and follows the order of the list.
  await expect.element(page.getByPlaceholder(/^Ask Moss/)).toBeVisible();
});

test("A question begun in one workspace is asked in no other", async () => {
  history.replaceState(null, "", "?surface=quick-ask");
  remove = showApplication(core);
  const field = page.getByRole("textbox");
  await expect.element(field).toHaveFocus();
  const go = (workspace: string) =>
    core.emit("shell", "shell_updated", { ...orchardShell, active_workspace_id: workspace });
  // Each workspace keeps its own unsent words: the field is empty in "w2" and has the salaries
  // again in "w1".
  await userEvent.keyboard("Our salaries");
  go("w2");
  await expect.element(field).toHaveValue("");
  await userEvent.keyboard("Lunch?");
  go("w1");
  await expect.element(field).toHaveValue("Our salaries");

  // What was refused goes back to where it was asked.
  core.answers["conv.sendMessage"] = { ok: false, error: { code: "offline" } };
  const refuse = core.hold("conv.sendMessage");
  await userEvent.keyboard("{Enter}");
  go("w2");
  await expect.element(field).toHaveValue("Lunch?");
  refuse();
  await expect.element(page.getByText(/^Can't connect/)).toBeVisible();
  // The refusal arrives while "w2" is in front. Its reason is shown, but the refused words must
  // not join those in this field.
  await expect.element(field).toHaveValue("Lunch?");
  go("w1");
  await expect.element(field).toHaveValue("Our salaries");
});

test("Quick Ask says that an agent waits for a yes, and opens its question", async () => {
  history.replaceState(null, "", "?surface=quick-ask");
  remove = showApplication(core);
  await expect.element(page.getByRole("textbox")).toHaveFocus();
  await userEvent.keyboard("Tidy up{Enter}");
  await expect.element(page.getByText(/^Sent to Fern/)).toBeVisible();
  const convStreamId = "session:fern";
  // Without a connection it is still on this computer.
  const conversation = core.answers["conv.open"] as (params: object) => object;
  // The id that the page gave its message. The answers below use it, because the same words may
  // have been sent more than once.
  const [{ messageId } = {}] = core.called("conv.sendMessage") as { messageId?: string }[];
  // Two entries with the same text: the one with this message's id is being sent, the other failed
  // earlier. "Sending" has to win, so the id decides and not the text.
  const outbox = [
    { local_id: messageId, content: "Tidy up", status: "sending" },
    { local_id: "earlier", content: "Tidy up", status: "failed" },
  ];
  core.answers["conv.open"] = (params: object) => ({ ...conversation(params), outbox });
  core.emit(`conv:${convStreamId}`, "outbox_changed");
  await expect.element(page.getByText("Fern: Sending")).toBeVisible();
  // The lost sign-in takes the place of "Sending", since signing in again is what helps now. The
  // next event restores the shell.
  core.emit("shell", "shell_updated", { ...orchardShell, auth_state: "reauth_required" });
  await expect.element(page.getByRole("button", { name: "Sign in again" })).toBeVisible();
  core.emit("shell", "shell_updated", orchardShell);
  core.answers["conv.open"] = conversation;
  core.emit(`conv:${convStreamId}`, "outbox_changed");
  await expect.element(page.getByText(/^Sent to Fern/)).toBeVisible();
  const preview = { message_id: "m", sender_name: "Fern", content: "", ui: null, stage: "asking" };
  core.emit(`conv:${convStreamId}`, "preview_snapshot", { convStreamId, preview });
  await expect.element(page.getByText("Fern: Waiting for your answer")).toBeVisible();
  // The question is stored, and nothing shows that anybody works on it any more. This has to read
  // as stopped and not as sent.
  const question = message(messageId ?? "", "human", "Tidy up");
  core.answers["conv.open"] = (params: object) => ({
    ...conversation(params),
    messages: [question],
  });
  core.emit(`conv:${convStreamId}`, "outbox_changed");
  await expect.element(page.getByText("Fern: Stopped")).toBeVisible();
  const failure = { type: "notice", key: "turn_error", code: "model_error" };
  // Dated far ahead, so it counts as later than the question whatever the clock of the machine
  // says.
  const answer = { ...message("late", "agent", ""), createdAt: "2100-01-01T00:00:00Z" };
  const messages = [{ ...answer, blocks: [failure] }];
  core.answers["conv.open"] = (params: object) => ({ ...conversation(params), messages });
  core.emit(`conv:${convStreamId}`, "outbox_changed");
  await expect.element(page.getByText("Fern: The model call failed")).toBeVisible();
  // The main window goes on to another workspace meanwhile.
  core.emit("shell", "shell_updated", { ...orchardShell, active_workspace_id: "w2" });
  await expect.element(page.getByPlaceholder(/^Ask Wren/)).toBeVisible();
  // With nothing typed, Enter opens the conversation that the panel tells about. It has to open in
  // "w1", where the question was asked, although "w2" is in front by now.
  await userEvent.keyboard("{Enter}");
  await expect
    .poll(() => core.called("window.openDetached"))
    .toMatchObject([{ workspaceId: "w1", targetKey: convStreamId }]);
});

test("Quick Ask tells of an answer until it was read, be it in another window", async () => {
  history.replaceState(null, "", "?surface=quick-ask");
  remove = showApplication(core);
  await expect.element(page.getByRole("textbox")).toHaveFocus();
  const conversation = core.answers["conv.open"] as (params: object) => object;
  await userEvent.keyboard("When?{Enter}");
  await expect.element(page.getByText(/^Sent to Fern/)).toBeVisible();
  // A second ahead, so the answer is surely later than the question that was just sent.
  const answeredAt = Date.now() + 1000;
  const answer = { ...message("a", "agent", "Now"), createdAt: new Date(answeredAt).toISOString() };
  core.answers["conv.open"] = (params: object) => ({ ...conversation(params), messages: [answer] });
  core.emit("conv:session:fern", "outbox_changed");
  const told = page.getByText(/^Fern has answered/);
  const field = page.getByRole("textbox");
  await expect.element(field).toHaveAccessibleDescription(/^Fern has answered/);
  // Lists Fern's conversation as active at the time of the answer, and as read or unread. Reading
  // it in another window reaches this panel in the same way.
  const list = (unread: boolean) => {
    core.answers["inbox.open"] = inboxOf([
      agentRow("Fern", { unread, last_activity_at: answeredAt }),
    ]);
    core.emit("inbox:w1", "inbox_changed");
  };
  list(true);
  // The hint is there already, so waiting for it would prove nothing. The pause gives the new list
  // time to take it away wrongly.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(told.elements()).not.toEqual([]);
  list(false);
  await expect.element(field).toHaveAccessibleDescription("");
  expect(told.elements()).toEqual([]);
});

test("Escape hides the panel of Quick Ask also while nobody is signed in", async () => {
  history.replaceState(null, "", "?surface=quick-ask");
  // No account and no shell: the panel shows its signed-out page, which has no field for a
  // question, and Escape must work there too.
  core.answers["auth.getBootstrap"] = { accounts: [], active_account_key: null, shell: null };
  remove = showApplication(core);
  await page.getByRole("button", { name: "Switch language" }).click();
  const language = page.getByRole("menuitemradio", { name: "English" });
  await expect.element(language).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.element(language).not.toBeInTheDocument();
  // The first Escape closes the open menu and nothing more. The panel is hidden by the second one.
  expect(core.called("window.toggleQuickAsk")).toHaveLength(0);
  await userEvent.keyboard("{Escape}");
  expect(core.called("window.toggleQuickAsk")).toHaveLength(1);
});
