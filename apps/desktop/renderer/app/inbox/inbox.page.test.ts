/*
 * Shows the application in a real browser page on top of a double of the core, and checks what the
 * inbox displays, announces and asks for. A test puts its answers on the shared `core`, opens the
 * application, and then acts like a user or emits an event that makes the list be read again.
 * Answers for the first reading have to be in place before the application is shown. The double is
 * made anew for each test, so answers don't carry over, whereas storage, font size and clocks
 * belong to the page and are put back by hand.
 */
import { coreFailure } from "@orvane/protocol/core-protocol";
import type { DirectInboxRow, GroupInboxRow, InboxRow } from "@orvane/protocol/records/inbox";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { emptyGroup } from "../../conversation/rows/group-list.tsx";
import type { CoreDouble } from "../../dev/core-double.ts";
import { takeDrawn, untilNothingIsDrawn } from "../../dev/drawn.ts";
import { agentRow, inboxOf, orchardCore } from "../../dev/orchard.ts";
import { showApplication } from "../../dev/show.tsx";

let core: CoreDouble;
// The display mode lives in local storage, so a test that chose topics would otherwise change how
// the next one starts. The fixed viewport keeps widths and the number of rows in view the same.
beforeEach(async () => {
  localStorage.clear();
  await page.viewport(1320, 840);
  core = orchardCore();
});
// One test enlarges the root font size, which would otherwise stretch the rows of the tests after
// it.
afterEach(() => {
  document.documentElement.style.fontSize = "";
});

/**
 * Returns once Fern's conversation is on screen, so the list a test sets up must have one that
 * opens at the start. Tests without it call `showApplication` themselves. The returned function
 * takes the application away again.
 */
const open = async () => {
  const remove = showApplication(core);
  await expect.element(page.getByText("Fern was here")).toBeVisible();
  return remove;
};
/**
 * The space after the name matters among numbered rows: "A1" must not match the row of "A10".
 */
const row = (name: string) =>
  page.getByRole("listitem").getByRole("button", { name: new RegExp(`^${name} `) });
/**
 * Reads the order straight from the page, taking the first text beside each time. It does not
 * wait, so a change still under way has to be polled for.
 */
const names = () =>
  [...document.querySelectorAll("li button time")].map(
    (time) => time.parentElement?.firstChild?.textContent,
  );
/**
 * Steps arrive over the core's navigation channel instead of as keystrokes, which keeps these
 * tests independent of key bindings.
 */
const goTo = (panel: string) => core.emit("navigation", "navigate_to", { workspaceId: "", panel });

const base = { preview: "", unread: false, pinned: false, muted: false, last_activity_at: 1 };
const direct: DirectInboxRow = {
  ...base,
  kind: "direct",
  direct_id: "d1",
  peer: { user_id: "u2", name: "Bea", image: null },
  notify_seq: 1,
};
const group: GroupInboxRow = {
  ...base,
  kind: "group",
  group_id: "r1",
  name: "Harvest",
  avatar: null,
  preview: "Baskets are ready",
  preview_entities: [],
  preview_sender: null,
  preview_error: null,
  mentioned: true,
};

test("Whoever goes to a group by its name can name its members there, beside the thread that they missed", async () => {
  const missed = { ...group, unread: true, missed_thread: "thread:r1:m1" } as const;
  core.answers["inbox.open"] = inboxOf([agentRow("Fern"), missed]);
  // The usual answer is kept for all other places, because `open` still needs Fern's conversation.
  const conversation = core.answers["conv.open"] as (place: object) => unknown;
  // ":r1" occurs in "group:r1" as well as in "thread:r1:m1", so the group and its missed thread
  // both get this answer, members included.
  core.answers["conv.open"] = (place: { readonly convStreamId: string }) =>
    place.convStreamId.includes(":r1")
      ? {
          ...emptyGroup,
          conv_stream_id: place.convStreamId,
          loading: false,
          meta: {
            group: { id: "r1", name: "Harvest", avatar: null, can: {} },
            members: [
              { kind: "agent", id: "agent-moss", member_id: "p3", name: "Moss", avatar: null },
            ],
          },
        }
      : conversation(place);
  await open();
  goTo("command_palette");
  await expect.element(page.getByRole("combobox")).toHaveFocus();
  await userEvent.keyboard("harv{Enter}");
  // The "@" typed next goes to whatever has the focus, so the test has to wait for the message box
  // first.
  await expect.element(page.getByRole("textbox", { name: /^Message the group/ })).toHaveFocus();
  await userEvent.keyboard("@");
  await expect.element(page.getByRole("option", { name: /^Moss/ })).toBeVisible();
  await expect.element(page.getByRole("complementary", { name: "Thread" })).toBeVisible();
});

test("The spaces are one stop for Tab and so are the conversations, with arrow keys inside", async () => {
  // Sixty rows are more than fit into view, so that walking with the arrow keys has to scroll as
  // well.
  core.answers["inbox.open"] = inboxOf(
    Array.from({ length: 60 }, (_, at) => agentRow(at === 0 ? "Fern" : `Tree${at}`)),
  );
  await open();
  const stops: string[] = [];
  page.getByRole("button", { name: "Orchard", exact: true }).element().focus();
  // Presses Tab up to 15 times, or until the messages are reached, and notes for each stop the tag
  // of the list or scroller around it.
  for (let at = 0; at < 15 && !document.activeElement?.matches("[data-message-list]"); at += 1) {
    stops.push(document.activeElement?.closest("ul, [data-scroller]")?.localName ?? "");
    await userEvent.keyboard("{Tab}");
  }
  // One stop for the spaces and one for the conversations. If each row were a stop of its own,
  // "ul" would turn up far more often.
  expect(stops.filter((list) => list === "ul")).toHaveLength(2);

  (row("Fern").element() as HTMLElement).focus();
  // Fern is at index 0, so thirty steps down end at Tree30; one step up and Enter then open
  // Tree29.
  await userEvent.keyboard("{ArrowDown}".repeat(30));
  await expect.element(row("Tree30")).toHaveFocus();
  await expect.element(row("Tree30")).toBeInViewport();
  await userEvent.keyboard("{ArrowUp}{Enter}");
  await expect.element(page.getByText("Tree29 was here")).toBeVisible();
});

test("Whoever listens hears where something is new, but for what is open, muted or old", async () => {
  // The open conversation is named there, too.
  const said = () =>
    [...document.querySelectorAll("body > [aria-live] > p")]
      .map(({ textContent }) => textContent)
      .filter((text) => text !== "Fern");
  // The rows given are the whole new list, in order. The event only says that something changed,
  // so the answer must be replaced before it is emitted.
  const now = (...rows: InboxRow[]) => {
    core.answers["inbox.open"] = inboxOf(rows);
    core.emit("inbox:w1", "inbox_changed");
  };
  const [fern, reed, moss] = [agentRow("Fern"), agentRow("Reed"), agentRow("Moss")];
  const news = { unread: true, last_activity_at: Date.now() + 1000 };
  // Bea's message is unread from the very start, which makes it old news that must not be
  // announced.
  core.answers["inbox.open"] = inboxOf([fern, reed, moss, { ...direct, unread: true }]);
  await open();
  await expect.element(row("Moss")).toBeVisible();
  // Fern is open and Reed is muted, while Bea's row merely turns read. Only Moss is left to be
  // announced.
  now({ ...fern, ...news }, { ...reed, ...news, muted: true }, { ...moss, ...news }, direct);
  await expect.poll(said).toEqual(["Moss: 1 new message"]);
  // Reed is no longer muted here, and its time lies a second beyond the earlier news. A question
  // is announced in words of its own, not as a count.
  now(fern, { ...reed, ...news, asking: true, last_activity_at: Date.now() + 2000 }, moss, direct);
  await expect.poll(said).toContain("Reed: Asks you something, and waits for your answer.");
});

test("Rows say what is pinned, muted, unread, a draft, unsent or archived", async () => {
  const agents = (core.answers["agents.get"] as { agents: object[] }).agents;
  // Archives the third agent, which is Reed, as the last part of the test shows.
  core.answers["agents.get"] = {
    agents: agents.map((agent, index) => ({ ...agent, archived_at: index === 2 ? 5 : null })),
  };
  core.answers["inbox.open"] = inboxOf(
    [
      agentRow("Fern"),
      agentRow("Reed", { unread: true, pinned: true, muted: true }),
      agentRow("Moss", { unread: true, muted: true }),
      { ...direct, pinned: true },
      group,
    ],
    {
      unsent_previews: { "agent:agent-moss": "Are you there?" },
      draft_previews: { "direct:d1": "Dear Bea", "group:r1": "**" },
    },
  );
  await open();
  // Bea leads because she is pinned. Reed is pinned too but archived, and so is missing until the
  // section is opened.
  expect(names()).toEqual(["Bea", "Fern", "Moss", "Harvest"]);
  await expect.element(row("Bea")).toHaveTextContent("Draft: Dear Bea");
  await expect.element(row("Bea").getByRole("img", { name: "Pinned" })).toBeVisible();
  await expect.element(row("Moss")).toHaveTextContent("Are you there?");
  for (const name of ["Failed to send", "Unread", "Muted"])
    await expect.element(row("Moss").getByRole("img", { name })).toBeVisible();
  // The group's draft, "**", is nothing but markup, so the row shows the last message instead of
  // an empty draft.
  await expect.element(row("Harvest")).toHaveTextContent("[Mentioned you] Baskets are ready");

  await page.getByRole("button", { name: "Archived 1" }).click();
  await expect.element(row("Reed").getByRole("img", { name: "Muted" })).toBeVisible();
  // Reed's row is unread in the data, but archived rows are drawn without a status; the muted sign
  // stays.
  expect(row("Reed").getByRole("img", { name: "Unread" }).query()).toBeNull();
});

test("A space in which nobody has written yet opens none of its groups, and says so", async () => {
  // The only conversation is a group without any message, so there is nothing that would open by
  // itself. `open` would wait in vain for Fern here.
  core.answers["inbox.open"] = inboxOf([{ ...group, preview: "" }]);
  showApplication(core);
  await expect.element(page.getByText("Select a conversation")).toBeVisible();
});

test("No row moves while a hand aims at one", async () => {
  const [fern, moss] = [agentRow("Fern"), agentRow("Moss")];
  core.answers["inbox.open"] = inboxOf([fern, moss]);
  await open();
  // However slow the machine is, the hand has only just moved.
  const now = performance.now();
  // With the clock standing still, the pointer move below stays recent for as long as the test
  // needs. Only `performance.now` is replaced, so timers and waiting go on as usual.
  const clock = vi.spyOn(performance, "now").mockReturnValue(now);
  // Registered at once, so that a failed expectation doesn't leave the clock frozen for the tests
  // that follow.
  onTestFinished(() => clock.mockRestore());
  dispatchEvent(new PointerEvent("pointermove"));
  core.answers["inbox.open"] = inboxOf([{ ...moss, preview: "Look at this" }, fern]);
  core.emit("inbox:w1", "inbox_changed");
  await expect.element(page.getByText("Look at this")).toBeVisible();
  // The new preview is already visible at this point, which proves that the new list has arrived
  // and only its order is held back.
  expect(names()).toEqual(["Fern", "Moss"]);
  clock.mockRestore();
  // Once time passes again, the order held back is applied without another event.
  await expect.poll(names).toEqual(["Moss", "Fern"]);
});

test("Pinning changes the list once the core says so", async () => {
  core.answers["inbox.setPreference"] = null;
  await open();
  await row("Reed").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Pin conversation" }).click();
  expect(core.called("inbox.setPreference")).toEqual([
    { workspaceId: "w1", rowKey: "agent:agent-reed", pinned: true },
  ]);
  // The command has been sent, yet the order is still the old one. Only the new answer and the
  // event below move Reed to the top.
  expect(names()).toEqual(["Fern", "Moss", "Reed"]);
  core.answers["inbox.open"] = inboxOf([
    agentRow("Fern"),
    agentRow("Moss"),
    agentRow("Reed", { pinned: true }),
  ]);
  core.emit("inbox:w1", "inbox_changed");
  await vi.waitFor(() => expect(names()).toEqual(["Reed", "Fern", "Moss"]));
});

test("Activity is read as it was seen, and its mode is kept", async () => {
  const entry = {
    key: "k1",
    kind: "session",
    id: "moss",
    source: "Moss",
    avatar: null,
    updated_at: 1,
    title: "Pruning",
    preview: "Done",
    has_unread: true,
    unread_count: 2,
  };
  // The unread filter gets an empty list and any other filter gets the one entry, so the page
  // shows which filter was asked for.
  core.answers["api.request"] = ({ path, query }: { path: string; query?: { filter: string } }) =>
    path === "/api/app/activity"
      ? { entries: query?.filter === "unread" ? [] : [entry], snapshot: { upTo: 7 } }
      : {};
  const remove = await open();
  await page.getByRole("button", { name: "Display mode" }).click();
  await page.getByRole("menuitemradio", { name: "Activity" }).click();
  await page.getByRole("button", { name: "Read all" }).click();
  // The snapshot that came with the list goes back unchanged, so what is marked as read is bounded
  // by what was shown.
  expect(core.called("api.request")).toContainEqual({
    method: "POST",
    path: "/api/app/activity/read",
    workspaceId: "w1",
    body: { filter: "all", q: "", snapshot: { upTo: 7 } },
  });
  await page.getByRole("button", { name: "Activity filter" }).click();
  await page.getByRole("menuitemradio", { name: "Unread" }).click();
  await expect.element(page.getByText("No unread activity")).toBeVisible();
  remove();
  await open();
  // Storage was not cleared in between, so the list opens in activity mode again. That the entry
  // is visible also shows that the filter "unread" was not kept, since it would have given an
  // empty list.
  await page.getByText("2 new messages").click();
  await expect.element(page.getByText("Moss was here")).toBeVisible();
});

test("A list that can't be read says so, and is read again when asked", async () => {
  // The good answer is set aside, to be put back before the list is asked for again.
  const rows = core.answers["inbox.open"];
  core.answers["inbox.open"] = { ok: false, error: { code: "internal" } };
  showApplication(core);
  const again = page.getByRole("complementary").getByRole("button", { name: "Retry" });
  await expect.element(again).toBeVisible();
  core.answers["inbox.open"] = rows;
  await again.click();
  await expect.element(row("Fern")).toBeVisible();
});

test("Topics stand by agent and open their conversation", async () => {
  const topic = { preview: "", has_unread: false, running: false, channel: null };
  core.answers["conv.topics"] = {
    sessions: [
      { ...topic, id: "moss", title: "Pruning", agent: { id: "agent-moss", name: "Moss" } },
      { ...topic, id: "fern", title: "Watering", agent: { id: "agent-fern", name: "Fern" } },
    ],
    next_cursor: null,
  };
  // The mode is written to storage before the application starts, so no menu has to be used to
  // reach the topics.
  localStorage.setItem("orvane.chat.display-mode", "topics");
  await open();
  await page.getByRole("button", { name: /^Pruning/ }).click();
  await expect.element(page.getByText("Moss was here")).toBeVisible();
  // Opening a topic that exists must not prepare a new session.
  expect(core.called("conv.prepareSession")).toEqual([]);
  // The name ends in the number of topics, so this finds the heading of Moss's section and not the
  // topic itself.
  const section = page.getByRole("button", { name: /Moss 1$/ });
  await section.click();
  await expect.element(section).toHaveAttribute("aria-expanded", "false");
});

test("Topics that are too old for the first look come when they are asked for", async () => {
  const topic = (name: string) => ({
    id: name,
    title: `${name} bed`,
    agent: { id: `agent-${name}`, name },
    preview: "",
    has_unread: false,
    running: false,
    channel: null,
  });
  // The first page carries a cursor, and asking with it brings the last one, whose cursor is null.
  core.answers["conv.topics"] = ({ cursor }: { readonly cursor?: string }) =>
    cursor
      ? { sessions: [topic("Moss")], next_cursor: null }
      : { sessions: [topic("Fern")], next_cursor: "after" };
  localStorage.setItem("orvane.chat.display-mode", "topics");
  await open();
  // The plus says that the count may be incomplete while older pages remain. It is gone below,
  // once the last page has been read.
  await expect.element(page.getByRole("button", { name: /Fern 1\+$/ })).toBeVisible();
  await page.getByRole("button", { name: "Load older" }).click();
  await expect.element(page.getByRole("button", { name: /Moss 1$/ })).toBeVisible();
  await expect.element(page.getByRole("button", { name: /Fern 1$/ })).toBeVisible();
  expect(page.getByRole("button", { name: "Load older" }).elements()).toEqual([]);
});

test("The keys step through the list, and round it to what is unread", async () => {
  core.answers["inbox.open"] = inboxOf([
    agentRow("Fern"),
    agentRow("Moss"),
    agentRow("Reed", { unread: true }),
  ]);
  await open();
  const current = (name: string) => expect.element(row(name)).toHaveAttribute("aria-current");
  goTo("next_conversation");
  await current("Moss");
  // From Moss the way back leads past Fern, who has nothing unread, and round the start of the
  // list to Reed at its end.
  goTo("previous_unread");
  await current("Reed");
  goTo("next_conversation");
  // Reed is the last row and a plain step does not go round. Nothing visible marks a step not
  // taken, so the pause gives a wrong one time to show.
  await new Promise((resolve) => setTimeout(resolve, 50));
  await current("Reed");
});

test("A topic that was asked for elsewhere does not open here", async () => {
  core.answers["conv.prepareSession"] = { convStreamId: "session:new" };
  await open();
  const start = async () => {
    await page.getByRole("button", { name: "New", exact: true }).click();
    await page.getByRole("menuitem", { name: "Moss" }).click();
  };
  // Keeps the answer back until `release` is called, which leaves time to change to another space
  // while the request is under way.
  const release = core.hold("conv.prepareSession");
  await start();
  await page.getByRole("button", { name: "Mill" }).click();
  await expect.element(page.getByText("Wren was here")).toBeVisible();
  release();
  // Gives the late answer a chance to open its topic in the wrong space before the check is
  // repeated.
  await new Promise((resolve) => setTimeout(resolve, 50));
  await expect.element(page.getByText("Wren was here")).toBeVisible();
  // The same start without leaving the space does open the topic, which shows that the first one
  // was dropped because of the change and not for want of an answer.
  await start();
  await expect.element(page.getByText("New was here")).toBeVisible();
});

test("An agent that a colleague deletes while it is chosen is said to be gone", async () => {
  // The agent still stands in the menu, and only choosing it brings the failure.
  core.answers["conv.prepareSession"] = coreFailure("not_found", "not_found", "");
  await open();
  await page.getByRole("button", { name: "New", exact: true }).click();
  await page.getByRole("menuitem", { name: "Moss" }).click();
  await expect.element(page.getByText("This content no longer exists")).toBeVisible();
});

test("Of two thousand conversations, a message draws one", async () => {
  const rows = Array.from({ length: 2000 }, (_, index) => agentRow(`A${index}`));
  rows.unshift(agentRow("Fern"));
  core.answers["inbox.open"] = inboxOf(rows);
  await open();
  await expect.element(row("A1")).toBeVisible();
  // The first drawing has to be over, or its rows would be counted along with the one that the
  // message causes.
  await untilNothingIsDrawn();
  // The array is changed in place and the answer is not set again, so the test relies on the
  // answer holding this very array. Index 1500 is A1499, because Fern was put in front.
  const [news] = rows.splice(1500, 1);
  if (news) rows.unshift({ ...news, preview: "News", unread: true });
  core.emit("inbox:w1", "inbox_changed");
  await expect.element(page.getByText("News")).toBeVisible();
  const drawn = takeDrawn();
  // The rows that stood above the moved one all shift by a place, and still only the row with the
  // news may be drawn.
  expect(drawn.get("ConversationRow")).toBe(1);
  expect(drawn.get("AgentConversationPane")).toBeUndefined();
});

// The columns are the case's name, the root font size, the height of a row with its gap in pixels,
// and the number of rows scrolled past. A row is 3.25rem with a gap of 0.125rem, which makes 52 +
// 2 = 54 at 16px and 78 + 3 = 81 at 24px.
test.each([
  ["text of the usual size", "16px", 54, 370],
  ["larger text", "24px", 81, 370],
  ["the top row still near", "16px", 54, 5],
])(
  "With %s, what is read stays in place while messages arrive everywhere",
  async (_name, fontSize, rowStep, above) => {
    document.documentElement.style.fontSize = fontSize;
    let rows = Array.from({ length: 1000 }, (_, index) => agentRow(`A${index}`));
    rows.unshift(agentRow("Fern"));
    // A function, because `news` replaces the array and each reading has to see the latest one.
    core.answers["inbox.open"] = () => inboxOf(rows);
    await open();
    const scroller = document.querySelector("[data-scroller]") as HTMLElement;
    // With 370 rows of 54 pixels this is 20000, 20 pixels into the next row. The row that is
    // watched, A372, lies a little below that edge.
    scroller.scrollTop = above * rowStep + 20;
    const read = `A${above + 2}`;
    await expect.element(row(read)).toBeVisible();
    const topOf = (name: string) => row(name).element().getBoundingClientRect().top;
    const before = topOf(read);
    const news = async (index: number) => {
      const [one] = rows.slice(index, index + 1);
      if (!one) return;
      rows = [{ ...one, preview: `News of ${one.agent.name}` }, ...rows.toSpliced(index, 1)];
      const asked = core.called("inbox.open").length;
      core.emit("inbox:w1", "inbox_changed");
      // Counting the readings before and after the event makes sure that the list was really asked
      // for again, for otherwise an unmoved row would prove nothing.
      await vi.waitFor(() => expect(core.called("inbox.open").length).toBeGreaterThan(asked));
      await new Promise((resolve) => setTimeout(resolve, 50));
    };
    // The news come from below, from the very top of the view, and from above it.
    for (const index of [900, above + 1, 2]) {
      await news(index);
      // News from below puts one more row above the one being read, and news from above leaves
      // that number as it was. Neither may shift it by a whole pixel; fractions are allowed for
      // rounding.
      expect(Math.abs(topOf(read) - before)).toBeLessThan(1);
    }
  },
);

test("A time says another thing when another day has come", async () => {
  const time = new Date(2026, 4, 12, 14, 5).getTime();
  // Only the date and intervals are faked. Timeouts stay real, because waiting for elements
  // depends on them.
  vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval"], now: time + 1000 });
  try {
    core.answers["inbox.open"] = inboxOf([agentRow("Fern", { last_activity_at: time })]);
    await open();
    await expect.element(row("Fern")).toHaveTextContent("14:05");
    vi.setSystemTime(new Date(2026, 4, 14, 0, 1));
    // Setting the date runs no timers by itself. A minute of intervals has to pass before the
    // label is worked out anew, and 12 May 2026 was a Tuesday.
    vi.advanceTimersByTime(60_000);
    await expect.element(row("Fern")).toHaveTextContent("Tue");
  } finally {
    vi.useRealTimers();
  }
});

test("A conversation of another year says which", async () => {
  // Counted from the current year, so the test doesn't age. The 28th can't be mistaken for a
  // month, which settles the order of the two numbers.
  const lastYear = new Date(new Date().getFullYear() - 1, 0, 28, 12);
  core.answers["inbox.open"] = inboxOf([{ ...agentRow("Fern"), last_activity_at: +lastYear }]);
  await open();
  const year = String(lastYear.getFullYear() % 100);
  await expect.element(row("Fern").getByRole("time")).toHaveTextContent(`01/28/${year}`);
});
