/*
 * Shows the whole application in a real browser page on a double of the core, and checks what a
 * card that asks something draws, tells a screen reader and posts. `ask` puts one notice into a
 * conversation and lets the test's callback answer for the record behind it, so a test moves the
 * card along by changing what that callback returns. The function that comes back reads the POSTs
 * sent so far, which is how a test knows which decision left the card. Tests that need a second
 * card take the first application down through the shared `remove` before they ask again.
 */
import { coreFailure } from "@orvane/protocol/core-protocol";
import type { NoticeBlock } from "@orvane/protocol/records/messages";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { CoreDouble } from "../../dev/core-double.ts";
import { showApplication } from "../../dev/show.tsx";
import { message, workspaceAnswers } from "../../dev/workspace-answers.ts";

/**
 * Typed to return `unknown`, so that whatever `showApplication` gives back fits. Each `ask`
 * overwrites it, so it takes down the latest application only.
 */
let remove = () => undefined as unknown;
// Gives `performance.now` back even when the test that freezes it fails halfway. With a stopped
// clock, `isAimed` could go on refusing presses in later tests.
afterEach(() => void vi.restoreAllMocks());

/**
 * `body` is optional because `decide` sends one only with a yes that reaches further than once.
 */
type Request = { readonly method: string; readonly path: string; readonly body?: object };

/** A conversation whose message asks something; the service answers by path. */
function ask(
  notice: Omit<Extract<NoticeBlock, { approval: unknown }>, "type"> | object,
  answer: (request: Request) => unknown,
) {
  // The cast lets through notices that aren't approvals, such as requests, and shapes that the
  // types would refuse.
  const block = { type: "notice", ...notice } as NoticeBlock;
  // An answer of undefined becomes a `not_found` failure, which is how a test makes a reading or a
  // decision fail. A promise isn't nullish and passes through as it is, so one that never settles
  // keeps the card waiting. Paths that belong to no approval or request get an empty object.
  const core = new CoreDouble({
    ...workspaceAnswers([{ ...message("m1", "agent", ""), blocks: [block] }]),
    "api.request": (request: Request) =>
      /-(?:approvals|requests)\//.test(request.path)
        ? (answer(request) ?? coreFailure("not_found", "not_found", "No such path"))
        : {},
  });
  remove = showApplication(core);
  // The log is read anew at each call, so `posts()` after a click includes that click. GETs are
  // left out because polling and refetching add them at times that no test controls.
  return () =>
    core.called("api.request").filter(({ method }) => method === "POST") as unknown as Request[];
}

/**
 * Names match in part unless `exact` is set, and “Allow” would then find “Always allow” too.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });

test("A change to a file can be judged, and a yes that fails can be given again", async () => {
  const record = {
    tool: "edit",
    computer_name: "Oak",
    status: "pending",
    input: { path: "/home/ann/notes/list.ts", old_text: "a\nb", new_text: "a\nc" },
  };
  // Turned on between the two presses: the first yes fails, and the second goes through.
  let isReachable = false;
  const posts = ask(
    { key: "computer_approval", approval: { id: "p/1", tool: "edit", computer: "Oak" } },
    ({ method, path }) => {
      // The slash in the id has to arrive as `%2F`. Unescaped, it would split the id into two
      // segments, this check would answer nothing, and the card would never show its record.
      if (!path.startsWith("/api/app/computer-approvals/p%2F1")) return undefined;
      if (method === "GET") return record;
      // After the failure `decide` reads the record again, and the GET still says pending. That
      // keeps the buttons there for the second try.
      return isReachable ? { ...record, status: "done" } : undefined;
    },
  );
  await expect.element(page.getByText("Edit “list.ts” on Oak?")).toBeVisible();
  // Both texts share their first line, so only `b` counts as removed and only `c` as added. The
  // home folder is shortened to `~`.
  await expect.element(page.getByText("~/notes · 1 line removed · 1 line added")).toBeVisible();
  await expect.element(page.getByText("- b")).toBeVisible();
  await button("Allow for this conversation").click();
  await expect.element(page.getByText("Couldn't send your decision. Try again.")).toBeVisible();
  isReachable = true;
  await button("Allow for this conversation").click();
  await expect.element(page.getByText("Done. The agent will continue.")).toBeVisible();
  // Taken from the end of the log, as the yes that failed was a POST too.
  expect(posts().at(-1)).toMatchObject({
    path: "/api/app/computer-approvals/p%2F1/approve",
    body: { remember: "conversation" },
  });
  await expect.element(button("View changes")).toBeVisible();
});

test("Who listens hears what a yes is for, how far it reaches, and what came of it", async () => {
  const input = { path: "/home/ann/notes/list.ts", old_text: "a\nb", new_text: "a\nc" };
  // The record reads as pending until any decision is posted, and the answer to that POST is
  // already the end: `mutate` shows it without another reading.
  ask(
    { key: "computer_approval", approval: { id: "heard", tool: "edit", computer: "Oak" } },
    ({ method }) => ({
      tool: "edit",
      computer_name: "Oak",
      status: method === "GET" ? "pending" : "failed",
      input,
    }),
  );
  const asked = /Edit “list.ts” on Oak\?\s+~\/notes · 1 line removed/;
  await expect.element(page.getByRole("group", { name: asked })).toBeVisible();
  // The live region hangs directly under the body, outside the card. It is read by hand here, so
  // the checks on it need `vi.waitFor` to try again.
  const told = () => document.querySelector("body > [aria-live]")?.textContent;
  await vi.waitFor(() => expect(told()).toContain("Waiting for your answer"));
  expect(told()).toMatch(asked);
  // The first button is described by the details of the card, so whoever lands on it hears the
  // change itself, down to the removed line.
  await expect.element(button("Allow once")).toHaveAccessibleDescription(/- b/);
  await expect
    .element(button("Allow for this conversation"))
    .toHaveAccessibleDescription(/^“Allow for this conversation” lets the agent/);
  // Neither first nor explained: both ids drop out of the list, the joined text is empty, and
  // `aria-describedby` is left off.
  await expect.element(button("Decline")).toHaveAccessibleDescription("");
  // Looks the row up at each use, so that the check after the decision reads what stands there by
  // then.
  const message = () => page.getByRole("row").first().element();
  expect(message()).toHaveAccessibleName(/: Edit “list.ts” on Oak\?/);
  await button("Allow once").click();
  await vi.waitFor(() => expect(told()).toMatch(/Edit “list.ts” on Oak\? It didn't complete/));
  expect(message()).toHaveAccessibleName(/Edit “list.ts” on Oak\?.* It didn't complete/);
});

test("A path with a Hebrew name is copied as it is written", async () => {
  ask(
    { key: "computer_approval", approval: { id: "hebrew", tool: "edit", computer: "Oak" } },
    () => ({
      tool: "edit",
      computer_name: "Oak",
      status: "pending",
      input: { path: "/srv/שלום/list.ts", old_text: "a", new_text: "b" },
    }),
  );
  const path = page.getByText(/^\/srv\//);
  await expect.element(path).toBeVisible();
  getSelection()?.selectAllChildren(path.element());
  const clipboardData = new DataTransfer();
  // A copy event made by a script doesn't make the browser copy anything. Text can get into this
  // `clipboardData` only through a handler of the page, so the check below proves that the handler
  // ran and what it wrote.
  const copying = new ClipboardEvent("copy", { clipboardData, bubbles: true, cancelable: true });
  path.element().dispatchEvent(copying);
  expect(clipboardData.getData("text/plain")).toMatch(/^\/srv\/שלום/);
});

test("A tool without a card, and a risky command, are told apart", async () => {
  // Every plain object inherits a `constructor`. A lookup of cards by tool name that didn't mind
  // this would find a function instead of nothing.
  ask(
    { key: "computer_approval", approval: { id: "1", tool: "constructor", computer: "Oak" } },
    () => undefined,
  );
  await expect.element(page.getByText("Handle this on the web")).toBeVisible();
  remove();
  const input = { argv: ["rm", "-rf", "build"], cwd: "/home/ann/proj" };
  ask({ key: "computer_approval", approval: { id: "2", tool: "exec", computer: "Oak" } }, () => ({
    tool: "exec",
    computer_name: "Oak",
    status: "pending",
    input,
  }));
  await expect.element(page.getByText("rm -rf build")).toBeVisible();
  await expect.element(page.getByText("in ~/proj")).toBeVisible();
  await expect.element(page.getByText("Includes file deletion")).toBeVisible();
});

test("Where others ask an agent, its person allows the same again at most, and they wait", async () => {
  const record = { tool: "exec", computer_name: "Oak", status: "pending" };
  const notice = { key: "computer_approval", approval: { id: "1", tool: "exec", computer: "Oak" } };
  const own = { ...record, input: { command: "make" }, reach: "same" };
  // The answer to the yes is still running, so the card goes on without an end and without
  // buttons.
  const posts = ask(notice, ({ method }) =>
    method === "GET" ? own : { ...own, status: "running" },
  );
  await expect.element(button("Always allow exactly this")).toBeVisible();
  expect(button("Allow for this conversation").query()).toBeNull();
  await button("Always allow exactly this").click();
  // Polled, because the click may be over before the request has reached the core.
  await expect.poll(() => posts().at(-1)?.body).toEqual({ remember: "same" });
  remove();
  // `waits_for` takes the buttons away although the record is pending, while a running record
  // below still says that it runs.
  ask(notice, () => ({ ...record, input: {}, waits_for: "Ann" }));
  await expect.element(page.getByText("Waiting for Ann to decide on Oak.")).toBeVisible();
  expect(button("Decline").query()).toBeNull();
  remove();
  ask(notice, () => ({ ...record, status: "running", input: {}, waits_for: "Ann" }));
  await expect.element(page.getByText("Running…", { exact: true })).toBeVisible();
});

test("A job that is yet to be read isn't asked about as an account", async () => {
  const approval = { id: "job", title: "Pay the rent", connector: "" };
  // The reading never ends, so the card has nothing but the notice to go by: neither a record nor
  // an error.
  ask({ key: "connector_approval", approval }, () => new Promise(() => undefined));
  await expect.element(page.getByText("Pay the rent", { exact: true })).toBeVisible();
});

test("A command can't read differently from what runs", async () => {
  // U+202E turns the direction of what follows, so `fr- mr` would be drawn as `rm -rf` though
  // other characters run. The card has to write such marks out instead of obeying them.
  const input = { command: "echo \u202Efr- mr\u202C; ls", cwd: "/srv/\u2066a" };
  ask({ key: "computer_approval", approval: { id: "1", tool: "exec", computer: "Oak" } }, () => ({
    tool: "exec",
    computer_name: "Oak",
    status: "pending",
    input,
  }));
  await expect.element(page.getByText("echo [U+202E]fr- mr[U+202C]; ls")).toBeVisible();
  await expect.element(page.getByText("in /srv/[U+2066]a")).toBeVisible();
});

/** A question about a computer, with this for its tool. */
const askFor = (tool: string, input: object, more: object = {}) =>
  ask({ key: "computer_approval", approval: { id: "1", tool, computer: "Oak" } }, () => ({
    tool,
    computer_name: "Oak",
    status: "pending",
    input,
    ...more,
  }));

test("What stands behind a gap, or below the end of its box, is told of", async () => {
  const lines = Array.from({ length: 40 }, (_, index) => `# ${index}`).join("\n");
  // 61 line ends in a row enclose 60 empty lines. The 900 no-break spaces would push `; id` out of
  // sight just as well.
  askFor("exec", { command: `ls -l${"\n".repeat(61)}touch x${"\u00a0".repeat(900)}; id` });
  await expect.element(page.getByText("[60 empty lines]")).toBeVisible();
  await expect.element(page.getByText("touch x [900 blanks] ; id")).toBeVisible();
  remove();
  askFor("exec", { command: `ls -l\n${lines}\ntouch x` });
  // How many lines are left depends on the height of the box, so any number will do.
  const below = page.getByText(/… \(\d+ more lines\)/);
  await expect.element(below).toBeVisible();
  const box = [...document.querySelectorAll("pre")].at(-1)?.closest(".overflow-y-auto");
  // At the end of the box nothing is hidden any more, and the line that counts the rest has to go.
  box?.scrollTo(0, box.scrollHeight);
  await expect.element(below).not.toBeInTheDocument();
});

// Each row gives a tool something its card doesn't expect: an extra field, a second form of the
// command, or a list where text belongs. The last column is how it has to turn up under “Input”.
test.each([
  ["read", { path: "/srv/a.txt", run: "touch x" }, "run: touch x"],
  ["exec", { command: "ls", argv: ["touch", "x"] }, "argv: touch\n  x"],
  ["edit", { path: "a", old_text: "", new_text: ["touch x"] }, "new_text: touch x"],
  ["site", { origin: "https://a.example", more: { next: "touch x" } }, "next: touch x"],
  ["other", { more: { title: "Tidy up", url: "https://a.example/x" } }, "url: https://a.example/x"],
])("The card of %s leaves out nothing that it has no place for", async (tool, input, shown) => {
  askFor(tool, input, { agent_name: "Coder" });
  await expect.element(page.getByText("Input", { exact: true })).toBeVisible();
  // The raw input stands in the last box of the card. A text found in an earlier box wouldn't
  // prove that it is listed there.
  const boxes = [...document.querySelectorAll("section pre")].map((box) => box.textContent);
  expect(boxes.at(-1)).toContain(shown);
});

test("A double click agrees to one question, and not to the next that takes its place", async () => {
  const atFirst = new Promise<boolean>((resolve) => {
    // Catches the button in the very change that brings it. A check that looks again and again
    // could come after `FRESH_MS` and see it enabled already.
    const watch = new MutationObserver(() => {
      const all = [...document.querySelectorAll("button")];
      const yes = all.find(({ textContent }) => textContent === "Allow once");
      if (yes) resolve(yes.disabled);
    });
    // Has to watch before `askFor` shows the application, or the first drawing would be missed.
    watch.observe(document.body, { childList: true, subtree: true });
  });
  askFor("exec", { command: "make" });
  expect(await atFirst).toBe(true);
  await expect.element(button("Allow once")).toBeEnabled();
});

test("Whoever goes on clicking doesn't agree to what has only just appeared", async () => {
  // Only the timeouts are faked, so the test decides when freshness ends while everything else in
  // the page keeps real time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  try {
    askFor("exec", { command: "make" });
    const yes = () =>
      [...document.querySelectorAll("button")].find((one) => one.textContent === "Allow once");
    // Steps of a millisecond stop soon after the button appears, with nearly all of its 500 ms
    // still to come.
    while (!yes()) await vi.advanceTimersByTimeAsync(1);
    // Ten presses 200 ms apart take 2000 ms, four times `FRESH_MS`. Each one starts the wait anew,
    // so the timer set at 200 would end at 700 but is replaced at 400, and so on: the button stays
    // disabled throughout.
    for (let press = 0; press < 10; press += 1) {
      await vi.advanceTimersByTimeAsync(200);
      expect(yes()?.disabled).toBe(true);
      // Forced, as a click would otherwise wait for the button to be enabled. The press still
      // reaches the listener on the window, which is what starts the wait again.
      await userEvent.click(yes() as HTMLElement, { force: true });
    }
    // Longer than the 500 ms that run from the last press.
    await vi.advanceTimersByTimeAsync(600);
  } finally {
    // In `finally`, because later tests would hang on timeouts that nobody moves forward.
    vi.useRealTimers();
  }
  await expect.element(button("Allow once")).toBeEnabled();
});

test("A press is for the question that it was aimed at, and not for one that moves there", async () => {
  const posts = askFor("exec", { command: "make" });
  // `DecisionButtons` follows the pointer only once the buttons are no longer fresh, so moving the
  // card earlier would test the other guard.
  await expect.element(button("Allow once")).toBeEnabled();
  await button("Allow once").hover();
  // The pointer rests where the buttons are, then they go and come back under it.
  const card = document.querySelector("section") as HTMLElement;
  card.style.translate = "0 300px";
  const isUnder = () => document.querySelector("section button:hover") !== null;
  // The browser has to notice that the buttons left. Otherwise their return would bring no
  // `pointerenter`, and `useAim` would record no arrival.
  await expect.poll(isUnder).toBe(false);
  // However slow the machine is, the press comes right behind them.
  const arrival = performance.now();
  // With the clock stopped, the arrival and the first press have the same time, which is 0 ms
  // apart and less than `FRESH_MS`.
  const clock = vi.spyOn(performance, "now").mockReturnValue(arrival);
  card.style.translate = "";
  await expect.poll(isUnder).toBe(true);
  await button("Allow once").click();
  // `isAimed` swallowed the press, and counted the wait from it again.
  expect(posts()).toEqual([]);
  // Exactly 500 ms later the press counts, as the limit itself is no longer too early.
  clock.mockReturnValue(arrival + 500);
  await button("Allow once").click();
  await expect.poll(() => posts().length).toBe(1);
});

test("A file that is there and can't be shown is known to be replaced", async () => {
  // The input carries no old text, so `overwrite` alone tells that something is lost.
  askFor("write", { path: "/srv/list.db", content: "x", overwrite: true });
  await expect.element(page.getByText(/"list.db" already exists here/)).toBeVisible();
});

test("The name of a file keeps its blanks and line ends", async () => {
  askFor("write", { path: "/srv/my  docs/a  b\n.txt", content: "x" });
  const title = page.getByRole("heading", { name: /^Write “/ });
  await expect.element(title).toBeVisible();
  // Without `pre-wrap` a browser draws two blanks as one and a line end as a blank, so another
  // file's name could look the same. The path under the title has to keep them too.
  for (const part of [title.element(), ...document.querySelectorAll("section h2 + p")])
    expect(getComputedStyle(part).whiteSpace).toBe("pre-wrap");
});

// A number between two Hebrew letters joins their run from right to left, so `א 1 ב` would by
// default be drawn with the last letter first. The last column lists characters in the order in
// which they must stand from left to right.
test.each([
  [
    "path",
    "write",
    { path: "/srv/\u05d0/1/\u05d1 2.txt" },
    /^\/srv/,
    ["\u05d0", "1", "\u00b7", "2"],
  ],
  ["command", "exec", { command: "rm \u05d0 1 \u05d1" }, /^rm/, ["r", "\u05d0", "1", "\u05d1"]],
] as const)("A %s keeps its order around words from the right", async (...given) => {
  const [, tool, input, beginning, inOrder] = given;
  askFor(tool, { ...input, ...(tool === "write" && { content: "x\ny" }) });
  const place = page.getByText(beginning);
  await expect.element(place).toBeVisible();
  const words = place.element().firstChild as Text;
  // Measures where a single character is drawn, which its index in the text doesn't tell once
  // directions mix.
  const left = (letter: string) => {
    const range = document.createRange();
    range.setStart(words, words.data.lastIndexOf(letter));
    range.setEnd(words, range.startOffset + 1);
    return range.getBoundingClientRect().left;
  };
  // Sorting by position has to leave the list as it was; `toSorted` works on a copy, so the two
  // can be compared.
  expect(inOrder.toSorted((one, other) => left(one) - left(other))).toEqual(inOrder);
});

test("No line of a command ends behind the dashes of an option", async () => {
  // Twenty options, each a letter longer than the one before, make it likely that some of them
  // meet the end of a line at whatever width the card has.
  const options = Array.from({ length: 20 }, (_, index) => `--${"f".repeat(index + 1)}`);
  askFor("exec", { command: `tar ${options.join(" ")}` });
  const command = page.getByText(/^tar/);
  await expect.element(command).toBeVisible();
  // An inline element has one rectangle for each line that it is drawn on. Two would mean that the
  // option was broken, for instance right behind its dashes.
  const ends = [...command.element().querySelectorAll("span")].map(
    (option) => option.getClientRects().length,
  );
  expect(ends).toEqual(options.map(() => 1));
});

test("A new file of 50,000 lines opens at once", async () => {
  const content = Array.from({ length: 50_000 }, (_, index) => `${index}`).join("\n");
  ask({ key: "computer_approval", approval: { id: "1", tool: "write", computer: "Oak" } }, () => ({
    tool: "write",
    computer_name: "Oak",
    status: "pending",
    input: { path: "/srv/list.ts", content },
  }));
  // Six lines are shown: 50,000 less 49,994.
  await expect.element(page.getByText("… (49,994 more lines)")).toBeVisible();
  const elements = document.querySelectorAll("*").length;
  (button("Show full context & path").element() as HTMLElement).click();
  // The last line is `49999`, so its presence means that the whole file is in the page.
  await expect.poll(() => document.body.textContent?.includes("49999")).toBe(true);
  // An element for each line held the page for many seconds.
  expect(document.querySelectorAll("*").length).toBeLessThan(elements + 10);
});

test("A long argument is drawn as far as it shows, and whole when that is asked for", async () => {
  // 799 times five characters and another four make 3999, so the two halves of the emoji are the
  // 4000th and the 4001st. A cut after 4000 would part them.
  const line = `${"word ".repeat(799)}word😀${"word ".repeat(2000)}`;
  const body = `${line}\n${line}\n\n${"word ".repeat(200_000)}the end`;
  ask({ key: "connector_approval", approval: { id: "1", title: "Mail", connector: "" } }, () => ({
    tool: "send",
    status: "pending",
    input: { body },
    account_name: "",
  }));
  await expect.element(button("Show full text")).toBeVisible();
  // The body has more than a million characters, so this holds only while most of it stays out of
  // the page.
  expect(document.body.textContent?.length).toBeLessThan(20_000);
  await expect.element(page.getByText(/… \([\d,]{5,} more lines\)/)).toBeVisible();
  await button("Show full text").click();
  expect(document.body.textContent).toContain("the end");
  const paragraphs = [...document.querySelectorAll("p")].map(({ textContent }) => textContent);
  // With the `u` flag a whole pair counts as one character, so this finds only halves that were
  // torn apart.
  expect(paragraphs.filter((text) => /\p{Surrogate}/u.test(text))).toEqual([]);
  // A paragraph that ended elsewhere would look like the end of a line.
  expect(paragraphs.filter((text) => text?.startsWith("word ")).slice(0, 2)).toEqual([
    `${line}\n`,
    `${line}\n`,
  ]);
});

test("A question that lapsed meanwhile says so to whoever still answers it", async () => {
  const record = {
    tool: "gmail_send_message",
    input: { title: "Tea" },
    account_name: "",
    place: null,
  };
  let status = "pending";
  ask(
    { key: "connector_approval", approval: { id: "1", title: "Gmail", connector: "gmail" } },
    ({ method }) =>
      method === "GET"
        ? { ...record, status }
        : coreFailure("conflict", "already_decided", "It has lapsed"),
  );
  await expect.element(button("Always allow")).toBeVisible();
  // The record lapses while the card still shows its buttons. The POST is refused, `decide` reads
  // again, and that reading brings the end.
  status = "expired";
  await button("Always allow").click();
  await expect
    .element(page.getByText("Expired without a decision. Nothing was changed."))
    .toBeVisible();
  // The words for a yes must not appear just because that button was pressed: the outcome comes
  // from the record.
  expect(document.body.textContent).not.toContain("Always allowed.");
  // Its own words name the line that they are folded into.
  await expect.element(button("Show all Title Tea")).toBeVisible();
});

test("A yes to what others would read by now says so, and asks anew", async () => {
  const readers = { visibility: "private", people: 2 };
  const call = { tool: "post_message", input: { message: "Tea" }, account_name: "", place: null };
  let record = { ...call, status: "pending", group: "Orchard", reach: "once", readers };
  const posts = ask(
    { key: "connector_approval", approval: { id: "1", title: "Orchard", connector: "" } },
    ({ method }) => {
      // The POST being answered is already in the log. The first finds a length of 1 and comes
      // back pending with other readers; the second finds 2 and is done. `posts` is set by then,
      // as no POST comes before `ask` has returned.
      if (method !== "GET")
        record =
          posts().length > 1
            ? { ...record, status: "done" }
            : { ...record, readers: { visibility: "public", people: 9 } };
      return record;
    },
  );
  await expect.element(page.getByText("Private · 2 members")).toBeVisible();
  await button("Allow").dblClick();
  await expect.element(page.getByText("Public · 9 members")).toBeVisible();
  await expect.element(page.getByText(/Other people would read this/)).toBeVisible();
  // The second half of the double click must not agree to the new readers, which nobody had seen
  // when it was made.
  expect(posts()).toHaveLength(1);
  await button("Allow").click();
  await expect.element(page.getByText("Done. The agent will continue.")).toBeVisible();
});

test("Where others may read along, an account is allowed once or always in that place", async () => {
  const record = {
    status: "pending",
    tool: "gmail_send_message",
    input: { to: "moss@a.example", subject: "Lunch" },
    account_name: "ada@a.example",
    place: { kind: "group", name: "Orchard", allowed: false },
  };
  const posts = ask(
    { key: "connector_approval", approval: { id: "1", title: "Gmail", connector: "gmail" } },
    ({ method }) => (method === "GET" ? record : { ...record, status: "done" }),
  );
  await expect.element(page.getByText("Use your Gmail account in Orchard?")).toBeVisible();
  await expect.element(page.getByText("Send an email")).toBeVisible();
  await expect.element(button("Always allow")).not.toBeInTheDocument();
  await button("Always allow in this group").click();
  // The button names the group, but what is sent is `account`: the place isn't part of the body.
  expect(posts()[0]?.body).toEqual({ remember: "account" });
  await expect.element(page.getByText("To moss@a.example · Subject Lunch")).toBeVisible();
});

test("A call that names no place is asked about all the same, and says what is allowed always", async () => {
  const record = { tool: "gmail_send_message", input: {}, account_name: "ada@a.example" };
  ask(
    { key: "connector_approval", approval: { id: "1", title: "Gmail", connector: "gmail" } },
    () => ({ ...record, status: "pending", place: null, covers: "all" }),
  );
  const reach = /covers whatever comes up/;
  // Only the yes that reaches further carries the line about its reach; the plain “Allow” must not
  // sound as if it covered more than this call.
  await expect.element(button("Always allow")).toHaveAccessibleDescription(reach);
  await expect.element(button("Allow")).not.toHaveAccessibleDescription(reach);
});

// Both addresses seem to be about `f.png`, but the first says more behind the name and the second
// before it. Shown by name alone, either would hide that part.
test.each(["https://a.example/f.png?from=secret", "/api/app/files/secret?name=f.png"])(
  "The address of a file that says more than its name shows to its end: %s",
  async (file) => {
    ask(
      { key: "connector_approval", approval: { id: "1", title: "Gmail", connector: "gmail" } },
      () => ({ tool: "gmail_send_message", input: { file }, status: "pending", place: null }),
    );
    await expect.element(page.getByText(file)).toBeVisible();
  },
);

test("A declined server leaves nothing to press", async () => {
  ask(
    {
      key: "connector_request",
      request: {
        id: "1",
        kind: "add_server",
        title: "Docs",
        connector: "mcp_docs",
        host: "d.example",
      },
    },
    () => ({ status: "cancelled", place: null }),
  );
  await expect
    .element(page.getByText("You declined. The external service was removed."))
    .toBeVisible();
  // Looks only inside the card of this message, as the rest of the application has buttons of its
  // own.
  expect(document.querySelector('[data-message-id="m1"] section button')).toBeNull();
});

test("A server yet to be chosen is named in the reader's language", async () => {
  const unnamed = { id: "1", kind: "connect", connector: "", host: null };
  // The title is in Spanish and the page in English. With no host to name either, the card has to
  // use its own words.
  const request = { ...unnamed, title: "servidor de herramientas" };
  ask({ key: "connector_request", request }, () => ({ status: "requested", place: null }));
  await expect.element(page.getByText("Connect tool server")).toBeVisible();
});

test("A team that left the catalogue can only be declined", async () => {
  ask(
    {
      key: "marketplace_approval",
      approval: { id: "1", kind: "group", entry: "Press office", name: "Press" },
    },
    () => ({
      kind: "group",
      entry: null,
      name: "Press",
      members: ["Sol", "Wren"],
      slots: 2,
      status: "pending",
    }),
  );
  // The record no longer has an entry, so this name can only come from the notice.
  await expect.element(page.getByText("Add the agent team “Press office”")).toBeVisible();
  await expect.element(page.getByText("Members: Sol, Wren")).toBeVisible();
  await expect.element(button("Add")).toBeDisabled();
  // A no has to stay possible when a yes has nothing left to add, or the question could never be
  // closed from here.
  await expect.element(button("Don't add")).toBeEnabled();
});
