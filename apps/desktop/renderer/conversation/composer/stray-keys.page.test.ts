/*
 * Runs the whole application in a browser against a scripted core and checks where keys, pastes
 * and focus end up while conversations, dialogs and windows change. Apart from the test of early
 * typing, the tests start with `open`, which shows Fern's conversation beside rows for Moss and
 * Ivy. They then type during a gap, made by a delay or by `core.hold` until its release is called.
 * The outcome is read from the message box or from the calls that the core recorded, such as
 * `conv.saveDraft` and `conv.sendMessage`.
 */
import { coreFailure } from "@orvane/protocol/core-protocol";
import { emptyDraft } from "@orvane/protocol/joined-draft";
import { expect, onTestFinished, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { showApplication } from "../../dev/show.tsx";
import { SlowCore } from "../../dev/slow-core.ts";
import { message, sessionRow, snapshot } from "../../dev/workspace-answers.ts";

/**
 * The placeholder carries the agent's name, so finding `composer("Moss")` also shows that the page
 * has moved on to Moss.
 */
const composer = (name = "Fern") =>
  page.getByPlaceholder(`Reply, or hand a new task to ${name}...`);
/**
 * Only the beginning of the accessible name is matched, so whatever else a row shows after the
 * name doesn't matter.
 */
const row = (name: string) => page.getByRole("button", { name: new RegExp(`^${name}`) }).first();

/** `kept` waits in the message box of Moss. */
async function open(answerMs = 0, kept = ""): Promise<SlowCore> {
  const core = new SlowCore(answerMs);
  const moss = { id: "g2", name: "Moss", avatar: null };
  const ivy = { id: "g3", name: "Ivy", avatar: null };
  const rows = [
    sessionRow("s1"),
    sessionRow("s2", { agent: moss }),
    sessionRow("s3", { agent: ivy }),
  ];
  core.answers["inbox.open"] = { rows, has_more: false, unsent_previews: {}, draft_previews: {} };
  // Taken out before the answer is replaced, because the new function still needs it for
  // session:s1.
  const first = core.answers["conv.open"] as () => unknown;
  // Every stream but session:s1 gets Moss's snapshot, session:s3 included. Tests about Ivy
  // therefore look at the calls made for session:s3 and not at what the page shows.
  core.answers["conv.open"] = async ({ convStreamId }: { convStreamId: string }) => {
    if (convStreamId === "session:s1") return first();
    await new Promise((resolve) => setTimeout(resolve, answerMs));
    const meta = { agent: moss, title: null };
    return snapshot([message("m9", "agent", "Hi")], { conv_stream_id: "session:s2", meta });
  };
  // Told before the application is shown, so the draft is there from the start. With an empty
  // `kept`, no draft is told at all.
  if (kept) core.tellDraft("session:s2", { draft: { ...emptyDraft, text: kept } });
  showApplication(core);
  // Visible is not yet focused. Tests that depend on the first focus wait for that themselves.
  await expect.element(composer()).toBeVisible();
  return core;
}

test.each([
  ["a message", () => page.getByText("Hello there").click()],
  ["the row of the open conversation", () => row("Fern").click()],
  ["a button whose menu was just closed", () => closeMenu()],
])("A sentence typed after a click on %s is in the composer", async (_place, click) => {
  await open();
  // Nothing here gives the focus to the composer. The sentence gets there only if the application
  // leads the keys to it.
  await click();
  await userEvent.keyboard("so do I, and more");
  await expect.element(composer()).toHaveValue("so do I, and more");
});

test("The message box has the focus before its dialog has gone, for screen readers, and no key is lost", async () => {
  const core = await open();
  // The focus that the page begins with is on its way yet, and would come in between.
  await expect.element(composer()).toHaveFocus();
  // Each step holds the element that got the focus and whether a dialog was still in the document
  // at that moment.
  const steps: [Element, boolean][] = [];
  const note = ({ target }: FocusEvent) =>
    steps.push([target as Element, document.querySelector("[role=dialog]") !== null]);
  // `focusin` bubbles up to the window, which `focus` does not.
  addEventListener("focusin", note);
  onTestFinished(() => removeEventListener("focusin", note));
  const openDialog = async () => {
    core.emit("navigation", "navigate_to", { workspaceId: "", panel: "shortcuts" });
    await expect.element(page.getByRole("dialog", { name: "Keyboard Shortcuts" })).toHaveFocus();
  };
  await openDialog();
  await userEvent.keyboard("{Escape}");
  await expect.element(composer()).toHaveFocus();
  // The last move has to be to the composer, with `true` for a dialog that was still there.
  expect(steps.at(-1)).toEqual([composer().element(), true]);
  await openDialog();
  // Escape and the words go out in one call, with no wait for the dialog to close in between.
  await userEvent.keyboard("{Escape}so do I");
  await expect.element(composer()).toHaveValue("so do I");
  // The rows build on each other: the space makes "so do I ", Backspace takes it away again, and
  // Enter sends "so do I" and leaves the box empty.
  for (const [key, text] of [
    [" ", "so do I "],
    ["{Backspace}", "so do I"],
    ["{Enter}", ""],
  ] as const) {
    await openDialog();
    await userEvent.keyboard("{Escape}");
    // Waits only until the focus is outside the dialog, not until the composer has it, so that the
    // key comes as early as possible.
    await vi.waitFor(() => expect(document.activeElement?.closest("[role=dialog]")).toBeNull());
    await userEvent.keyboard(key);
    await expect.element(composer()).toHaveValue(text);
  }
  // An array in `toMatchObject` has to agree in length too, so this also proves that Enter sent
  // exactly one message.
  expect(core.called("conv.sendMessage")).toMatchObject([{ content: "so do I" }]);
  await openDialog();
  await userEvent.keyboard("{Escape}");
  await vi.waitFor(() => expect(document.activeElement?.localName).toBe("textarea"));
  // One step back from the composer has to reach the message list, so nothing left over from the
  // dialog may stand between them in the tab order.
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
  await expect.element(page.getByRole("grid", { name: "Messages" })).toHaveFocus();
});

test("Where words are composed of several keys, a click on a message leads to the composer", async () => {
  const core = await open();
  core.emit("settings", "language_changed", { locale: "ja" });
  // The translated name shows that the page has taken up the new language before the click.
  await expect.element(page.getByRole("grid", { name: "メッセージ" })).toBeVisible();
  await page.getByText("Hello there").click();
  // Found by its attribute, since the English placeholder that `composer` looks for is gone. The
  // check doesn't poll, so the focus has to be there as soon as the click is done.
  expect(document.activeElement).toBe(document.querySelector("textarea[data-composer]"));
});

test.each([
  ["main", "?"],
  ["own", "?surface=detached&workspaceId=w1&route=/conv/session%3As1"],
])(
  "What was typed before the page of a window (%s) was there is in its composer",
  async (_window, address) => {
    // The address has to stand before the application is shown. It is put back afterwards because
    // the tests of this file share one page.
    history.replaceState(null, "", address);
    onTestFinished(() => history.replaceState(null, "", "?"));
    const core = new SlowCore(100);
    // The first call gives "Dear" and later ones give nothing. The reset at the first `focusin`
    // also drops a "Dear" that nobody has fetched, so the page has to ask before it focuses a
    // field.
    const takeTypedEarly = vi.fn(() => "").mockReturnValueOnce("Dear");
    // As in the window, it is over once somebody has turned to a field.
    addEventListener("focusin", () => takeTypedEarly.mockReset().mockReturnValue(""), {
      once: true,
    });
    Object.assign(core.bridge, { takeTypedEarly });
    showApplication(core);
    await vi.waitFor(() => expect(document.activeElement?.localName).toBe("textarea"));
    // Begins with a space: "Dear" and " Fern" make "Dear Fern" only if the caret stands behind the
    // early text.
    await userEvent.keyboard(" Fern");
    await expect.element(composer()).toHaveValue("Dear Fern");
  },
);

test("An accent stays where it was typed, and comes with its letter", async () => {
  await open();
  const list = page.getByRole("grid", { name: "Messages" }).element() as HTMLElement;
  list.focus();
  // A dead key gives no letter yet. Moving the focus at this point would part the accent from the
  // letter that follows.
  list.dispatchEvent(new KeyboardEvent("keydown", { key: "Dead", bubbles: true }));
  expect(document.activeElement).toBe(list);
  await userEvent.keyboard("á");
  await expect.element(composer()).toHaveValue("á");
});

async function closeMenu(): Promise<void> {
  await page.getByRole("button", { name: "New", exact: true }).click();
  // Escape has to meet an open menu. Nothing waits for the menu to go afterwards, so the sentence
  // typed next comes while it may still be closing.
  await expect.element(page.getByRole("menu")).toBeVisible();
  await userEvent.keyboard("{Escape}");
}

test("With the message list chosen by Tab, letters of its own keep their meaning", async () => {
  await open();
  (composer().element() as HTMLElement).focus();
  // Reaches the list by keyboard, since a click on a message leads to the composer instead.
  await userEvent.keyboard("{Shift>}{Tab}{/Shift}");
  const list = page.getByRole("grid", { name: "Messages" });
  await expect.element(list).toHaveFocus();
  const quote = { key: "q", code: "KeyQ", bubbles: true, cancelable: true };
  // Dispatched by hand and so handled synchronously, which lets the next check run before any
  // frame is drawn.
  list.element().dispatchEvent(new KeyboardEvent("keydown", quote));
  // The next letter may come before the next frame, and belongs to the message.
  expect(document.activeElement).toBe(composer().element());
  await expect.element(page.getByRole("button", { name: "Remove quote" })).toBeVisible();
  // The q was taken as the command to quote and must not turn up as text.
  await expect.element(composer()).toHaveValue("");
});

function pasteFile(name: string): void {
  const clipboardData = new DataTransfer();
  clipboardData.items.add(new File(["ripe"], name, { type: "image/png" }));
  const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  // The paste goes to whatever has the focus, so the caller has to see to that first.
  document.activeElement?.dispatchEvent(paste);
}

/** What was last saved as the draft of a conversation. */
const keptIn = (core: Awaited<ReturnType<typeof open>>, convStreamId: string) =>
  core.called("conv.saveDraft").findLast((draft) => draft.convStreamId === convStreamId)?.text;

// One answer comes soon, the other long after everything has been typed.
test.each([100, 2000])(
  "What is typed on the way to another conversation waits for it %i ms",
  async (answerMs) => {
    const core = await open(answerMs);
    (composer().element() as HTMLElement).focus();
    await userEvent.keyboard("Mine");
    await row("Moss").click();
    // "Dea" loses its last letter and goes on to "Dear Moss", which Enter sends. Only "and" is
    // left in the box, so editing keys and Enter have to be kept in order along with the letters.
    await userEvent.keyboard("Dea{Backspace}ar Moss{Enter}and");
    await expect.element(composer("Moss")).toHaveValue("and");
    await vi.waitFor(() =>
      expect(core.called("conv.sendMessage")).toMatchObject([
        { convStreamId: "session:s2", content: "Dear Moss" },
      ]),
    );
    // The text of the conversation that was left has to be saved under its own id and not carried
    // along.
    await vi.waitFor(() => expect(keptIn(core, "session:s1")).toBe("Mine"), 5000);
  },
);

test("What is typed for a conversation that was left before it came is its draft", async () => {
  const core = await open();
  (composer().element() as HTMLElement).focus();
  // No conversation comes until `release`, so all four rows are chosen and typed for while nothing
  // has been answered.
  const release = core.hold("conv.open");
  for (const name of ["Moss", "Ivy", "Moss", "Fern"]) {
    await row(name).click();
    await userEvent.keyboard(`to ${name}`);
  }
  release();
  await expect.element(composer()).toHaveValue("to Fern");
  await vi.waitFor(() => expect(keptIn(core, "session:s3")).toBe("to Ivy"), 5000);
  // Moss was visited twice, so its draft may hold the words more than once. Ivy's has to match
  // exactly.
  await vi.waitFor(() => expect(keptIn(core, "session:s2")).toContain("to Moss"), 5000);
});

test("What is typed for a conversation that was left before it came waits for room on the disk", async () => {
  const core = await open();
  const release = core.hold("conv.open");
  // Each attempt to save fails from here on, until the answer is replaced below.
  core.answers["conv.saveDraft"] = coreFailure("internal", "disk_full", "No room");
  await row("Moss").click();
  await userEvent.keyboard("Dear Moss");
  await row("Fern").click();
  release();
  await expect.element(page.getByText("The disk is full")).toBeVisible();
  let kept = "";
  // Saving works again. The test does nothing more, so the application has to try again by itself
  // and still have the whole text.
  core.answers["conv.saveDraft"] = ({ text }: Record<string, string>) => {
    kept = String(text);
  };
  await vi.waitFor(() => expect(kept).toBe("Dear Moss"), 5000);
});

test("Whoever looks elsewhere, or comes back at once, goes on behind what they typed", async () => {
  const core = await open(0, "Dear ");
  // Both are held, so on the way back to Moss there is neither a loaded conversation nor a
  // finished save to take the text from.
  const releases = ["conv.open", "conv.saveDraft"].map((name) => core.hold(name));
  await row("Moss").click();
  await userEvent.keyboard("old ");
  const box = composer("Moss").element() as HTMLElement;
  // Losing and regaining the focus must not move the caret: "Dear ", "old ", "friend " and "Moss"
  // have to follow one another.
  box.blur();
  box.focus();
  await userEvent.keyboard("friend ");
  await row("Fern").click();
  await row("Moss").click();
  await userEvent.keyboard("Moss");
  for (const release of releases) release();
  await expect.element(composer("Moss")).toHaveValue("Dear old friend Moss");
  await vi.waitFor(() => expect(keptIn(core, "session:s2")).toBe("Dear old friend Moss"));
});

test("What is typed as a conversation opens in its own window is for that conversation", async () => {
  const core = await open();
  await expect.element(composer()).toHaveFocus();
  let show = () => undefined as unknown;
  // The answer stays pending until `show` is called, which keeps the moment open in which the new
  // window is on its way.
  core.answers["window.openDetached"] = () =>
    new Promise((resolve) => {
      show = () => resolve({});
    });
  // It would tell of that draft as if it were the open conversation's.
  core.answers["conv.saveDraft"] = {};
  await row("Moss").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Open in new window" }).click();
  // Typed in this window while the other is awaited: "Hello" is sent to session:s2, and "Dear
  // Moss" becomes the draft there.
  await userEvent.keyboard("Hello{Enter}Dear Moss");
  const sent = { convStreamId: "session:s2", content: "Hello" };
  await vi.waitFor(() => expect(core.called("conv.sendMessage")).toMatchObject([sent]));
  // The desktop shows that window, and leaves the focus to this one.
  show();
  await expect.element(composer()).toHaveFocus();
  // With the window shown, keys belong to Fern again, and nothing typed for Moss may be left in
  // the box.
  await userEvent.keyboard("Dear Fern");
  await expect.element(composer()).toHaveValue("Dear Fern");
  await vi.waitFor(() => expect(keptIn(core, "session:s2")).toBe("Dear Moss"), 5000);
});

test("Nothing flashes on the way from one conversation to the next", async () => {
  await open(50);
  // Waits out what the first opening leaves inert, since that attribute is checked again below.
  await vi.waitFor(() => expect(document.querySelector("[inert]")).toBeNull());
  // The element itself and not a locator, which would find Moss's list once that has come.
  const list = page.getByRole("grid", { name: "Messages" }).element();
  const words = [page.getByText("Hello there"), page.getByText("Hi", { exact: true })];
  const frames: boolean[] = [];
  let isOver = false;
  const look = () => {
    // True when the words of either conversation are in the document. A single frame with neither
    // is the flash that the last line rules out.
    frames.push(words.some((text) => text.elements().length > 0));
    if (!isOver) requestAnimationFrame(look);
  };
  look();
  // A click through the DOM runs its handlers at once, so the state right after it can be checked
  // before a frame is drawn.
  (row("Moss").element() as HTMLElement).click();
  await Promise.resolve();
  // What is seen meanwhile is no second conversation.
  expect(list.closest("[inert]")).not.toBeNull();
  // In the next frame the old list has to be either gone or still visible, but never present and
  // hidden.
  requestAnimationFrame(() => frames.push(!list.isConnected || list.checkVisibility()));
  await expect.element(page.getByText("Hi", { exact: true })).toBeVisible();
  await vi.waitFor(() => expect(list.isConnected).toBe(false));
  isOver = true;
  expect(frames).not.toContain(false);
});

test("The Enter that opens a conversation, held down or pressed twice, leaves the draft that waits there", async () => {
  const core = await open(0, "Not yet");
  const enter = (autoRepeat: boolean) => {
    // Sent through the browser's protocol because the test needs to set `autoRepeat`. Only the key
    // going down is sent.
    const key = { key: "Enter", code: "Enter", windowsVirtualKeyCode: 13, text: "\r" };
    return cdp().send("Input.dispatchKeyEvent", { type: "keyDown", ...key, autoRepeat });
  };
  (row("Moss").element() as HTMLElement).focus();
  // Both presses are sent off together, so the second may arrive when Moss's composer already has
  // the focus.
  await Promise.all([enter(false), enter(false)]);
  await expect.element(composer("Moss")).toHaveFocus();
  await enter(true);
  // Shift and Enter make a new line, which is the break in the text expected below.
  await userEvent.keyboard(", or is it?{Shift>}{Enter}{/Shift}");
  // Another window has had the focus, until an Enter there closed it.
  dispatchEvent(new Event("blur"));
  await Promise.all([enter(true), enter(false)]);
  await userEvent.keyboard("Yes");
  await expect.element(composer("Moss")).toHaveValue("Not yet, or is it?\nYes");
  // A fresh press on its own does send. One call in total proves that none of the earlier presses
  // did.
  await enter(false);
  await vi.waitFor(() => expect(core.called("conv.sendMessage")).toHaveLength(1));
});

// All pages of the tests share one clipboard, and another may copy something meanwhile.
test("What is pasted on the way to another conversation waits for it, too", {
  retry: 3,
}, async () => {
  const core = await open(1000);
  const field = composer().element() as HTMLTextAreaElement;
  field.focus();
  await userEvent.keyboard("Copied");
  field.select();
  // Puts "Copied" on the clipboard and empties Fern's box, which is why no text may be kept for
  // session:s1 at the end.
  await userEvent.cut();
  await row("Moss").click();
  // Looked up while Fern was open. Giving it the focus again must not turn the typing back to
  // Fern.
  field.focus();
  await userEvent.keyboard("It is ");
  await userEvent.paste();
  await expect.element(composer("Moss")).toHaveValue("It is Copied");
  expect(keptIn(core, "session:s1")).toBeFalsy();
});

test("What is sent as its conversation comes leaves the palette's field as it is", async () => {
  const core = await open();
  const release = core.hold("conv.open");
  await row("Moss").click();
  await userEvent.keyboard("hello{Enter}");
  core.emit("navigation", "navigate_to", { panel: "command_palette" });
  const field = page.getByRole("combobox");
  await expect.element(field).toHaveFocus();
  // The word is split around the release: "y" makes "ivy" only if sending the message neither took
  // the focus nor changed the field.
  await userEvent.keyboard("iv");
  release();
  await vi.waitFor(() => expect(core.called("conv.sendMessage")).toHaveLength(1), 5000);
  await userEvent.keyboard("y");
  await expect.element(field).toHaveValue("ivy");
});

test("A file for a conversation that was left before it came waits there", async () => {
  const core = await open();
  const release = core.hold("conv.open");
  await row("Ivy").click();
  await userEvent.keyboard("See");
  pasteFile("ripe.png");
  await row("Moss").click();
  // Checked while `conv.open` is still held: the file goes to the core under Ivy's id without
  // waiting for her conversation.
  await vi.waitFor(() =>
    expect(core.called("conv.stageAttachment")).toMatchObject([
      { convStreamId: "session:s3", files: [{ name: "ripe.png" }] },
    ]),
  );
  release();
  await vi.waitFor(() => expect(keptIn(core, "session:s3")).toBe("See"), 5000);
});

test("What is typed on a page without conversation reaches none that is chosen later", async () => {
  const core = await open();
  const release = core.hold("conv.open");
  await row("Ivy").click();
  await userEvent.keyboard("Dear Ivy");
  await page.getByRole("button", { name: "Members" }).click();
  // Typed once before the Members page is visible and once after, as the keys could be kept for a
  // later conversation in either state.
  await userEvent.keyboard("stray");
  await expect.element(page.getByRole("heading", { name: "Members" })).toBeVisible();
  await userEvent.keyboard("stray");
  release();
  await row("Moss").click();
  await expect.element(composer("Moss")).toHaveValue("");
  await vi.waitFor(() => expect(keptIn(core, "session:s3")).toBe("Dear Ivy"), 5000);
});

test("Whoever composes words, and not just accents, has the composer after a click on a message", async () => {
  await open();
  // The focus that the page begins with would come in between.
  await expect.element(composer()).toHaveFocus();
  const field = composer().element() as HTMLElement;
  // Plays one composition that begins with the given key, clicks on a message and gives what has
  // the focus then.
  const focusedAfter = async (key: string) => {
    field.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
    for (const type of ["compositionstart", "compositionend"])
      field.dispatchEvent(new CompositionEvent(type, { bubbles: true }));
    await page.getByText("Hello there").click();
    return document.activeElement;
  };
  // The accent comes first, while the page has not yet met a key of an input method.
  expect(await focusedAfter("Dead")).not.toBe(field);
  expect(await focusedAfter("Process")).toBe(field);
  await page.getByRole("button", { name: "Copy" }).first().click();
  await expect.element(composer()).toHaveFocus();
  // Beside everything, and after a dialog that was opened with the mouse.
  const { clientHeight } = page.getByRole("main").element();
  // Three pixels above the lower edge of the main area, to hit its empty space and no control.
  await page.getByRole("main").click({ position: { x: 20, y: clientHeight - 3 } });
  await expect.element(composer()).toHaveFocus();
  await page.getByRole("button", { name: "Search conversations" }).click();
  await expect.element(page.getByRole("dialog")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.element(composer()).toHaveFocus();

  const file = document.createElement("aside");
  // Sets the attribute `data-artifact-panel`. A button inside such a panel keeps the focus when
  // clicked, unlike the Copy button above.
  file.dataset.artifactPanel = "";
  const next = file.appendChild(document.createElement("button"));
  next.textContent = "Next sheet";
  document.querySelector("main")?.append(file);
  onTestFinished(() => file.remove());
  await page.getByRole("button", { name: "Next sheet" }).click();
  // Lets a frame and a task after it go by, so that a focus moved with a delay would show.
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  expect(document.activeElement).toBe(next);
});

test("A word that an input method begins while a button has the focus comes to the composer", async () => {
  await open();
  const button = page.getByRole("button", { name: "New", exact: true }).element() as HTMLElement;
  // Uses `taken` from below, which works because the first call comes after that line.
  const press = (code: string) =>
    button.dispatchEvent(new KeyboardEvent("keydown", { ...taken, code, bubbles: true }));
  // Browsers report this for any key that an input method takes, so only `code` tells the keys
  // apart.
  const taken = { key: "Process", keyCode: 229 };
  button.focus();
  // Keys that begin no word, so the button has to keep the focus.
  for (const code of ["ShiftLeft", "Space", "Enter", "ArrowDown"]) press(code);
  expect(document.activeElement).toBe(button);
  press("KeyN");
  await expect.element(composer()).toHaveFocus();
});

test("The next letter is for the conversation that was just chosen, and stands behind its draft", async () => {
  const core = await open(0, "Dear Moss, ");
  const before = document.activeElement;
  const release = core.hold("conv.open");
  (row("Moss").element() as HTMLElement).click();
  // Gives only pending microtasks a turn. The new box has to be there with its draft although
  // `conv.open` is still held.
  await Promise.resolve();
  const box = document.activeElement;
  expect(box).not.toBe(before);
  expect(box).toMatchObject({ localName: "textarea", value: "Dear Moss, " });
  await userEvent.keyboard("how ");
  // Leaves "ar" as an unfinished composition, and the conversation arrives in the middle of it.
  await cdp().send("Input.imeSetComposition", { text: "ar", selectionStart: 2, selectionEnd: 2 });
  release();
  await expect.element(page.getByText("Hi", { exact: true })).toBeVisible();
  expect(box).toMatchObject({ value: "Dear Moss, how ar" });
  // Finishes the composition: "are you" replaces "ar" behind "Dear Moss, how ". Replacing the
  // textarea or resetting its value would have broken it off.
  await cdp().send("Input.insertText", { text: "are you" });
  await expect.element(composer("Moss")).toHaveValue("Dear Moss, how are you");
  expect(document.activeElement).toBe(box);
  await vi.waitFor(() => expect(keptIn(core, "session:s2")).toBe("Dear Moss, how are you"));
});
