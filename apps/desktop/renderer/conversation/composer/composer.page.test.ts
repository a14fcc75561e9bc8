/*
 * Drives the whole application in a real browser against a double of the core, and checks what the
 * composer shows and which calls reach the core. Most tests open the page with prepared answers,
 * type with real keys, then let the core tell of drafts, outbox items or streamed answers through
 * its events. Calls can be held back and released, which fixes the order of a save or a send
 * against further typing. Where something must not happen, a test waits a few hundred milliseconds
 * before it looks.
 */
import { LISTENED_TO } from "@orvane/protocol/bridge";
import { coreFailure } from "@orvane/protocol/core-protocol";
import type { OutboxItem } from "@orvane/protocol/records/messages";
import { expect, onTestFinished, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { say } from "../../design/spoken.ts";
import { CoreDouble } from "../../dev/core-double.ts";
import { showApplication } from "../../dev/show.tsx";
import { SlowCore } from "../../dev/slow-core.ts";
import { message, sessionRow, snapshot, workspaceAnswers } from "../../dev/workspace-answers.ts";

/**
 * Does nothing until open has put the removal of its application here; the test of refused drafts
 * uses it to take the page away while the core lives on.
 */
let remove = () => undefined as unknown;

/**
 * The pattern leaves out the name at the end, so it finds the composer whichever agent the
 * conversation belongs to.
 */
const composer = () => page.getByPlaceholder(/^Reply, or hand a new task/);
const savedTexts = (core: CoreDouble) => core.called("conv.saveDraft").map(({ text }) => text);

/**
 * Answers that a test needs from the start must be set on the core before this, since the page
 * asks for them while it comes up.
 */
async function open(core = new CoreDouble(workspaceAnswers())): Promise<CoreDouble> {
  remove = showApplication(core);
  await expect.element(composer()).toBeVisible();
  return core;
}

test("A message leaves once, and what is typed meanwhile stays", async () => {
  const core = await open();
  await composer().fill("Plant a tree");
  // Both calls hang from here on, so the second Enter and the words behind it come while the first
  // message is still on its way.
  const releaseDraft = core.hold("conv.saveDraft");
  const release = core.hold("conv.sendMessage");
  await userEvent.keyboard("{Enter}{Enter} and");
  releaseDraft();
  await vi.waitFor(() => expect(core.called("conv.sendMessage")).toHaveLength(1));
  expect(core.called("conv.sendMessage")[0]).toMatchObject({
    workspaceId: "w1",
    convStreamId: "session:s1",
    content: "Plant a tree",
    clearDraft: true,
  });
  await userEvent.keyboard(" water it");
  release();
  // What was typed during the send must outlast its end: " and" came before the draft was
  // released, " water it" while the send still hung.
  await expect.element(composer()).toHaveValue(" and water it");
  await vi.waitFor(() => expect(savedTexts(core).at(-1)).toBe(" and water it"));
  // Counted once more after the release, because a second send that had merely waited for the
  // first would show up only now.
  expect(core.called("conv.sendMessage")).toHaveLength(1);
});

test("A run of typing is taken back at once, in the composer as in a field", async () => {
  const core = await open();
  await composer().click();
  // An announcement begins and ends in the middle of the typing, and must not cut the run in two.
  const unsay = say("News", 0);
  await userEvent.keyboard("hello big");
  unsay();
  await userEvent.keyboard(" world{Backspace}{Backspace}");
  // The first undo brings back both deleted letters, "hello big wor" to "hello big world"; the
  // second takes away all that was typed. Deletions and typing are thus two steps, and the two
  // redos below end at "hello big wor" again.
  for (const text of ["hello big world", ""]) {
    await userEvent.keyboard("{Control>}z{/Control}");
    await expect.element(composer()).toHaveValue(text);
  }
  await userEvent.keyboard("{Control>}yy{/Control}");
  await expect.element(composer()).toHaveValue("hello big wor");
  // Each letter changes the list below this field.
  core.emit("navigation", "navigate_to", { panel: "command_palette" });
  const field = page.getByRole("combobox");
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard("sett{Control>}z{/Control}");
  await expect.element(field).toHaveValue("");
  await userEvent.keyboard("{Escape}");
  await expect.element(composer()).toHaveFocus();
  // Once a message has left, undo must not bring its text back into the box.
  await userEvent.keyboard("{Enter}{Control>}z{/Control}");
  await expect.element(composer()).toHaveValue("");
});

test("Shift and Enter make a line, and blanks alone are never sent", async () => {
  const core = await open();
  await composer().click();
  // The Enter that sends nothing also adds no line: the value below has one line break, and that
  // is from Shift and Enter.
  await userEvent.keyboard("  {Enter}");
  await userEvent.keyboard("{Shift>}{Enter}{/Shift}x");
  await expect.element(composer()).toHaveValue("  \nx");
  expect(core.called("conv.sendMessage")).toEqual([]);
});

test("A file that can't be had holds the message up by name, and keys take it out", async () => {
  const core = new CoreDouble(workspaceAnswers());
  const file = { local_id: "f1", name: "plan.txt", mime_type: "text/plain", size_bytes: 1 };
  core.tellDraft("session:s1", {
    draft: { text: "Look", entities: [], quote: "Oaks", reply_to: null },
    staged: [{ ...file, status: "failed" }],
  });
  await open(core);
  await composer().click();
  await userEvent.keyboard("{Enter}");
  const told = page.getByText("plan.txt", { exact: true });
  // The tray shows the name once before Enter; the second place is where the person is told what
  // holds the message up.
  await expect.poll(() => told.elements().length).toBe(2);
  expect(core.called("conv.sendMessage")).toEqual([]);
  const back = () => userEvent.keyboard("{Shift>}{Tab}{/Shift}");
  // Shift and Tab walk backwards from the text: first the quote, then the two buttons of the
  // failed file. "Retry upload" is the first enabled button of the box, so the next press leaves
  // it for the message list.
  for (const name of ["Remove quote", "Remove", "Retry upload"]) {
    await back();
    await expect.element(page.getByRole("button", { name, exact: true })).toHaveFocus();
  }
  await back();
  await expect.element(page.getByRole("grid", { name: "Messages" })).toHaveFocus();
  // Screen readers let letters through once they hear of a place that they couldn't find themselves.
  // An input method would lose the start of a word there.
  const { documentElement } = document;
  onTestFinished(() => documentElement.removeAttribute(LISTENED_TO));
  let steps: (string | null)[] = [];
  // Notes every element that gets the focus by its label, or by its role if it has none, so that a
  // detour on the way to the composer can be seen.
  const note = ({ target }: FocusEvent) =>
    steps.push((target as HTMLElement).ariaLabel ?? (target as HTMLElement).role);
  addEventListener("focusin", note);
  onTestFinished(() => removeEventListener("focusin", note));
  // With the attribute set, the focus has to pass a menuitem before it reaches the composer;
  // without it, it goes there directly. Both ways must keep the letters typed right behind Enter,
  // so "Look" gains "so" twice.
  for (const [name, ...way] of [["Remove quote", "menuitem"], ["Remove"]]) {
    documentElement.toggleAttribute(LISTENED_TO, way.length > 0);
    steps = [];
    (page.getByRole("button", { name, exact: true }).element() as HTMLElement).focus();
    await userEvent.keyboard("{Enter}so");
    await expect.element(composer()).toHaveFocus();
    expect(steps).toEqual([name, ...way, composer().element().ariaLabel]);
  }
  await expect.element(composer()).toHaveValue("Looksoso");
});

test("A refused message keeps its text and says why", async () => {
  const core = new CoreDouble(workspaceAnswers());
  core.answers["conv.sendMessage"] = coreFailure("quota", "too_many_attachments", "Too many");
  await open(core);
  await composer().fill("Everything");
  await userEvent.keyboard("{Enter}");
  const reason = page.getByText("At most 100 attachments");
  await expect.element(reason).toBeVisible();
  await expect.element(composer()).toHaveValue("Everything");
  // Pressed again, the button gets the click and not the notice.
  const { bottom } = reason.element().getBoundingClientRect();
  const button = page.getByRole("button", { name: "Send" }).element().getBoundingClientRect();
  expect(bottom).toBeLessThan(button.top);
});

test("Text typed right before leaving a conversation is kept for it", async () => {
  const core = new CoreDouble(workspaceAnswers());
  const other = { id: "g2", name: "Moss", avatar: null };
  core.answers["inbox.open"] = {
    rows: [sessionRow("s1"), sessionRow("s2", { agent: other })],
    has_more: false,
    unsent_previews: {},
    draft_previews: {},
  };
  // A function, since the two conversations need different answers: the agent's name in each
  // decides the placeholder by which the test tells that the other composer is there.
  core.answers["conv.open"] = ({ convStreamId }: { convStreamId: string }) =>
    snapshot([message("m1", "agent", "Hello")], {
      conv_stream_id: convStreamId,
      meta: {
        agent: convStreamId === "session:s2" ? other : { id: "g1", name: "Fern", avatar: null },
        title: null,
      },
    });
  await open(core);
  await composer().fill("For Fern");
  await page.getByRole("button", { name: /^Moss/ }).first().click();
  await expect
    .element(page.getByPlaceholder("Reply, or hand a new task to Moss..."))
    .toHaveValue("");
  // Other saves may stand beside this one; what counts is that the text went to the conversation
  // that was left and not to the one just opened.
  expect(core.called("conv.saveDraft")).toContainEqual(
    expect.objectContaining({ convStreamId: "session:s1", text: "For Fern" }),
  );
});

test("A draft that could not be read is not replaced by an empty one", async () => {
  const core = new CoreDouble(workspaceAnswers());
  core.answers["drafts.get"] = coreFailure("internal", "broken", "Broken");
  await open(core);
  // Gives a delayed save the time to show itself. An empty list checked at once would prove
  // nothing.
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(core.called("conv.saveDraft")).toEqual([]);
  const draft = { text: "From before", entities: [], quote: null, reply_to: null };
  core.answers["drafts.get"] = [{ convStreamId: "session:s1", draft, staged: [] }];
  // The answer alone changes nothing on the page; the event makes it read the drafts again.
  core.emit("drafts", "drafts_changed");
  await expect.element(composer()).toHaveValue("From before");
});

test("Who comes back to a draft goes on writing behind it", async () => {
  const core = new CoreDouble(workspaceAnswers());
  const draft = { text: "From before", entities: [], quote: null, reply_to: null };
  core.tellDraft("session:s1", { draft });
  await open(core);
  // Focused by script and not by a click, because a click would place the caret itself. The new
  // words then show where the composer had put it: at the end.
  (composer().element() as HTMLElement).focus();
  await userEvent.keyboard(" and after");
  await expect.element(composer()).toHaveValue("From before and after");
});

test.each([
  ["internal", "disk_full"],
  ["validation", "message_too_long"],
] as const)(
  "A draft that the core refuses (%s: %s) is kept without its composer",
  async (category, code) => {
    const core = new CoreDouble(workspaceAnswers());
    core.answers["conv.saveDraft"] = coreFailure(category, code, "It is not saved");
    await open(core);
    await composer().fill("Nearly lost");
    await vi.waitFor(() => expect(savedTexts(core)).toEqual(["Nearly lost"]));
    // Only the full disk is looked for on the page; for the message that is too long, the test
    // checks just the saves.
    if (code === "disk_full")
      await expect.element(page.getByText("The disk is full")).toBeVisible();
    remove();
    // The composer is gone by now, and no await lies between its removal and this line. The second
    // save must therefore come from something that outlives it, with the same text.
    core.answers["conv.saveDraft"] = null;
    await vi.waitFor(() => expect(savedTexts(core)).toEqual(["Nearly lost", "Nearly lost"]));
  },
);

test("Who goes on writing in another window has the words there", async () => {
  const core = await open(new SlowCore(0));
  // A second application on the same page and the same core plays the other window; first and last
  // below tell their composers apart.
  showApplication(core);
  const [one, other] = [composer().first(), composer().last()];
  let written = "";
  for (const [field, words] of [
    [one, "When "],
    [other, "do we "],
    [one, "leave?"],
  ] as const) {
    // Each field has to show the other's words before it is written in: "When ", then "When do we
    // ", then "When do we leave?".
    await expect.element(field).toHaveValue(written);
    await field.click();
    await userEvent.keyboard(words);
    written += words;
    // Sent to the window itself, as if the person had gone over to the other one.
    dispatchEvent(new Event("blur"));
  }
  await expect.element(other).toHaveValue("When do we leave?");
  await vi.waitFor(() => expect(savedTexts(core).at(-1)).toBe("When do we leave?"));
});

test("A word that is being composed is whole before another window's words come in", async () => {
  const core = await open();
  const elsewhere = (text: string) => {
    const draft = { text, entities: [], quote: null, reply_to: null };
    core.tellDraft("session:s1", { draft });
  };
  elsewhere("When ");
  await expect.element(composer()).toHaveValue("When ");
  (composer().element() as HTMLElement).focus();
  // Goes through the browser's protocol, since plain key presses don't open a composition. Each
  // call replaces the unfinished word, and insertText below ends it.
  const compose = (text: string) =>
    cdp().send("Input.imeSetComposition", { text, selectionStart: 2, selectionEnd: 2 });
  await compose("にほ");
  await vi.waitFor(() => expect(savedTexts(core).at(-1)).toBe("When にほ"));
  elsewhere("When do we にほ");
  // A change in the middle of a composition would break the word off, so the text from elsewhere
  // has to wait, and the box stays as it was.
  await new Promise((resolve) => setTimeout(resolve, 300));
  await expect.element(composer()).toHaveValue("When にほ");
  await compose("にほん");
  await cdp().send("Input.insertText", { text: "日本" });
  // Both changes start from "When にほ": the other side put in "do we ", this side made "日本" of the
  // last word, and the joined text has both.
  await expect.element(composer()).toHaveValue("When do we 日本");
  await vi.waitFor(() => expect(savedTexts(core).at(-1)).toBe("When do we 日本"));
});

test("Half a message from another computer comes up with the focus, and not behind the next one", async () => {
  // The document claims to have the focus whatever the browser does, so the test decides when the
  // person is here and when they are away.
  const isHere = vi.spyOn(document, "hasFocus").mockReturnValue(true);
  onTestFinished(() => isHere.mockRestore());
  const core = await open();
  await composer().click();
  await userEvent.keyboard("Hi{Enter}");
  await vi.waitFor(() => expect(core.called("conv.sendMessage")).toHaveLength(1));
  const draft = { text: "Dear Milo", entities: [], quote: null, reply_to: null, version: "b1" };
  core.tellDraft("session:s1", { draft: { ...draft, isElsewhere: true } });
  await new Promise((resolve) => setTimeout(resolve, 300));
  // The person has just sent from here and is still in the field, so the words from elsewhere must
  // not appear behind the message.
  await expect.element(composer()).toHaveValue("");
  // Away and back again: with the new focus, the draft that was held back comes up.
  isHere.mockReturnValue(false);
  (composer().element() as HTMLElement).blur();
  (composer().element() as HTMLElement).focus();
  await expect.element(composer()).toHaveValue("Dear Milo");
});

test("Words change for what was done with them elsewhere, but not while somebody writes them", async () => {
  const isHere = vi.spyOn(document, "hasFocus").mockReturnValue(true);
  onTestFinished(() => isHere.mockRestore());
  const core = await open();
  await composer().click();
  const changed = { text: "Send it all", entities: [], quote: null, reply_to: null, version: "b1" };
  let written = "";
  // In each round the words are saved first, and then the core tells of a draft that was removed
  // or changed elsewhere. The next words must still go on from what was written here: "Dear",
  // "Dear Ben", "Dear Ben, hello".
  for (const [words, draft] of [
    ["Dear", null],
    [" Ben", { ...changed, isElsewhere: true }],
    [", hello", null],
  ] as const) {
    await userEvent.keyboard(words);
    written += words;
    await vi.waitFor(() => expect(savedTexts(core).at(-1)).toBe(written));
    core.tellDraft("session:s1", { draft });
    await new Promise((resolve) => setTimeout(resolve, 300));
  }
  // The two expectations belong together in this order: right after the last round the words still
  // stand, and when the typing has stopped for a while the removal is followed and the box
  // empties.
  await expect.element(composer()).toHaveValue(written);
  await expect.element(composer()).toHaveValue("");
});

test("Who goes on from another computer's words says which, and later ones stay apart", async () => {
  const core = await open();
  const isElsewhere = true as const;
  const elsewhere = (text: string, version: string) => {
    const draft = { text, entities: [], quote: null, reply_to: null, version, isElsewhere };
    core.tellDraft("session:s1", { draft });
  };
  elsewhere("Dear Ben", "b1");
  await expect.element(composer()).toHaveValue("Dear Ben");
  // Held so that version "b2" arrives while the save that began from "b1" is under way.
  const release = core.hold("conv.saveDraft");
  await composer().fill("Dear Ben, hello");
  elsewhere("Dear Ben, good morning", "b2");
  release();
  await vi.waitFor(() =>
    expect(core.called("conv.saveDraft")).toMatchObject([
      { text: "Dear Ben, hello", replaces: "b1" },
    ]),
  );
});

test("A draft follows other windows, and what two of them write at once is joined", async () => {
  const core = await open();
  const elsewhere = (text: string) => {
    const draft = { text, entities: [], quote: null, reply_to: null };
    core.tellDraft("session:s1", { draft });
  };
  elsewhere("Typed over there");
  await expect.element(composer()).toHaveValue("Typed over there");
  // While this save hangs, the other window's text comes in, and both sides have changed the same
  // "Typed over there".
  const release = core.hold("conv.saveDraft");
  await composer().click();
  await userEvent.keyboard(" and here");
  elsewhere("Typed over there, too");
  await vi.waitFor(() => expect(savedTexts(core).at(-1)).toBe("Typed over there and here"));
  await expect.element(composer()).toHaveValue("Typed over there and here");
  release();
  // Both additions stay, the one from elsewhere first: ", too" and then " and here".
  await expect.element(composer()).toHaveValue("Typed over there, too and here");
});

test("Who is writing goes on where they are when words of another computer come", async () => {
  // Tests beside this one may have the focus of the whole browser.
  const isHere = vi.spyOn(document, "hasFocus").mockReturnValue(true);
  onTestFinished(() => isHere.mockRestore());
  const core = await open();
  await composer().click();
  // Three steps back from the end of eight characters put the caret at 5, right before "Ben".
  await userEvent.keyboard("Dear Ben{ArrowLeft}{ArrowLeft}{ArrowLeft}");
  await vi.waitFor(() => expect(savedTexts(core).at(-1)).toBe("Dear Ben"));
  // The caret keeps its place in the words and not its number. Ten characters come in before it,
  // so 5 becomes 15, and "old " still lands before "Ben". The second round changes the text on
  // both sides of the caret, and "big " lands there, too.
  for (const [text, typed, all] of [
    ["From home\nDear Ben", "old ", "From home\nDear old Ben"],
    ["From here\nMy dear old Ben, hello", "big ", "From here\nMy dear old big Ben, hello"],
  ] as const) {
    const draft = { text, entities: [], quote: null, reply_to: null };
    core.tellDraft("session:s1", { draft });
    await expect.element(composer()).toHaveValue(text);
    await userEvent.keyboard(typed);
    await expect.element(composer()).toHaveValue(all);
    await vi.waitFor(() => expect(savedTexts(core).at(-1)).toBe(all));
  }
});

test("Who comes back from another computer goes on behind what they wrote there", async () => {
  const isHere = vi.spyOn(document, "hasFocus").mockReturnValue(true);
  onTestFinished(() => isHere.mockRestore());
  const core = await open();
  await composer().click();
  await userEvent.keyboard("Hi{Enter}D");
  await vi.waitFor(() => expect(savedTexts(core).at(-1)).toBe("D"));
  // The caret stands at the end of "D", and each longer text must take it along to the new end, or
  // " meet" would land in the middle.
  for (const text of ["De", "Dear B", "Dear Ben, we"]) {
    const draft = { text, entities: [], quote: null, reply_to: null };
    core.tellDraft("session:s1", { draft });
    await expect.element(composer()).toHaveValue(text);
  }
  await userEvent.keyboard(" meet");
  await expect.element(composer()).toHaveValue("Dear Ben, we meet");
});

test("A message on its way shows so, and a failed one offers Retry and Delete", async () => {
  const item: OutboxItem = {
    local_id: "l1",
    content: "Are you there?",
    entities: [],
    attachments_preview: [],
    status: "sending",
  };
  const core = new CoreDouble({
    ...workspaceAnswers(),
    "conv.retryOutbox": null,
    "conv.deleteOutbox": null,
  });
  // The page learns of the new state by reading the conversation again after the event, so the
  // answer has to be in place first.
  const show = (outbox: OutboxItem) => {
    core.answers["conv.open"] = snapshot([message("m1", "agent", "Hello")], { outbox: [outbox] });
    core.emit("conv:session:s1", "outbox_changed");
  };
  await open(core);
  show(item);
  await expect.element(page.getByRole("status", { name: "Sending" })).toBeVisible();
  show({ ...item, status: "waiting" });
  await expect.element(page.getByRole("status")).toHaveTextContent("until the service has room");
  // The double keeps its list whatever is deleted, so the same item can come back as failed and be
  // deleted a second time. That is why two equal deletions are expected at the end.
  await page.getByRole("button", { name: "Delete" }).click();
  show({ ...item, status: "failed", error: coreFailure("rate_limit", "timeout", "Slow").error });
  await expect
    .element(page.getByRole("button", { name: "Some messages failed to send" }))
    .toBeVisible();
  await page.getByRole("button", { name: "Failed to send", exact: true }).click();
  await expect.element(page.getByText("That took too long. Try again.")).toBeVisible();
  await page.getByRole("button", { name: "Retry" }).click();
  // Opened anew, because Retry and Delete are reached through this button.
  await page.getByRole("button", { name: "Failed to send", exact: true }).click();
  await page.getByRole("button", { name: "Delete" }).click();
  expect(core.called("conv.retryOutbox")).toEqual([{ workspaceId: "w1", localId: "l1" }]);
  const deleted = { workspaceId: "w1", localId: "l1" };
  expect(core.called("conv.deleteOutbox")).toEqual([deleted, deleted]);
});

test("An answer streams in and ends as one message", async () => {
  const core = await open();
  const preview = { message_id: "m2", sender_name: "Fern", ui: null, stage: "" };
  // Each preview carries the whole text so far and takes the place of the one before; nothing is
  // put together from pieces.
  for (const content of ["The", "The apple", "The apple tree"]) {
    core.emit("conv:session:s1", "preview_snapshot", {
      convStreamId: "session:s1",
      preview: { ...preview, content },
    });
  }
  await expect.element(page.getByText("The apple tree")).toBeVisible();
  await expect.element(page.getByText("Writing a reply")).toBeVisible();
  // Taken before the event, so that the wait below is for a new reading and not for one that was
  // made earlier.
  const fetches = core.called("conv.open").length;
  // The finished message and a preview with the same id come in one answer, and the page must show
  // the text once.
  core.answers["conv.open"] = snapshot(
    [message("m1", "agent", "Hello there"), message("m2", "agent", "The apple tree")],
    { streaming_preview: { ...preview, content: "The apple tree" } },
  );
  core.emit("conv:session:s1", "conversation_changed");
  await vi.waitFor(() => expect(core.called("conv.open").length).toBeGreaterThan(fetches));
  // Only when the row of the real message is there does counting the cells say anything; before
  // that, the preview alone would give one.
  await vi.waitFor(() => expect(document.querySelector('[data-message-id="m2"]')).not.toBeNull());
  expect(page.getByRole("gridcell").getByText("The apple tree").elements()).toHaveLength(1);
});
