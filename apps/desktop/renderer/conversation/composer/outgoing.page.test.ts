/*
 * Runs the whole application in a browser against a `SlowCore`, and follows what is typed, pasted
 * or dropped until the core has it or it has come back. A test sets the core's answers, or holds a
 * call with `hold`, and acts while the answer is out; calling the returned function lets it go.
 * What the core was asked is read from `called` and `calls`, what the conversation holds from
 * `messages`. Most cases are about order: of messages, of their files, and of drafts saved
 * meanwhile.
 */
import { coreFailure } from "@orvane/protocol/core-protocol";
import type { UploadSource } from "@orvane/protocol/records/drafts";
import type { BootstrapData } from "@orvane/protocol/records/workspace";
import { expect, test, vi } from "vitest";
import { cdp, page, userEvent } from "vitest/browser";
import { showApplication } from "../../dev/show.tsx";
import { SlowCore } from "../../dev/slow-core.ts";
import { shell } from "../../dev/workspace-answers.ts";

const composer = () => page.getByPlaceholder(/^Reply, or hand a new task/);
const field = () => composer().element() as HTMLTextAreaElement;

/**
 * Resolves once the composer has the focus, as `userEvent.keyboard` types into whatever has it.
 * Answers that matter from the start are set before this.
 */
async function open(core: SlowCore): Promise<SlowCore> {
  showApplication(core);
  await expect.element(composer()).toBeVisible();
  field().focus();
  return core;
}

/** True when the page leaves the paste to the field. */
function paste(...pasted: readonly (File | string)[]): boolean {
  const clipboardData = new DataTransfer();
  for (const one of pasted)
    if (typeof one === "string") clipboardData.setData("text/plain", one);
    else clipboardData.items.add(one);
  const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  // An event made by a script inserts nothing by itself, so pasted text is in the field only if
  // the page put it there. The result is false once the page has called `preventDefault`.
  return field().dispatchEvent(event);
}

/**
 * 8 MiB for each file.
 */
const large = () => new Uint8Array(8 * 1024 * 1024);
const picture = (name: string) => new File([large()], name, { type: "image/png" });

/**
 * All files of all calls in one list, in the order they were handed over, so a file staged again
 * is in it twice.
 */
const attached = (core: SlowCore) =>
  core.called("conv.stageAttachment").flatMap(({ files }) => files as readonly UploadSource[]);

/** Messages as the conversation holds them in the end. */
const said = (core: SlowCore) =>
  core.messages
    .slice(1)
    .map(({ blocks }) =>
      blocks.map((block) => ("text" in block ? block.text : "name" in block ? block.name : "")),
    );

test.each([0, 100, 2000])(
  "Quick messages arrive in order with their own files from a core that takes %i ms",
  async (answerMs) => {
    const core = await open(new SlowCore(answerMs, answerMs * 2));
    await userEvent.keyboard("One{Enter}");
    await expect.element(composer()).toHaveValue("");
    // Pasted before "Two" is typed, so it belongs to that message, and "Three", sent right behind
    // it, must go without a file.
    paste(picture("two.png"));
    await userEvent.keyboard("Two{Enter}Three{Enter}");
    paste(picture("four.png"), new File([large()], "four.pdf"));
    await userEvent.keyboard("Four{Enter}");
    paste(picture("five.png"));
    // Enter with no text sends the picture alone.
    await userEvent.keyboard("{Enter}And more");
    // Six are the message that was there from the start and the five sent here. Slow answers add
    // up, hence the 30 seconds.
    await vi.waitFor(() => expect(core.messages).toHaveLength(6), 30_000);
    expect(said(core)).toEqual([
      ["One"],
      ["Two", "two.png"],
      ["Three"],
      ["Four", "four.png", "four.pdf"],
      ["five.png"],
    ]);
    // Leaves time for a late answer, which mustn't touch what was written since.
    await new Promise((resolve) => setTimeout(resolve, answerMs + 300));
    await expect.element(composer()).toHaveValue("And more");
    await vi.waitFor(() => expect(core.called("conv.saveDraft").at(-1)?.text).toBe("And more"));
    await expect.element(page.getByRole("status", { name: "Sending" })).not.toBeInTheDocument();
    // The copy shown while sending must have given way to the one from the core.
    expect(page.getByText("Three").elements()).toHaveLength(1);
  },
);

test("A message is the core's from its Enter, whatever is written until it has the files", async () => {
  const core = await open(new SlowCore(0));
  // The promise below runs its function at once, so `copied` is the real one before anything is
  // pasted.
  let copied = () => undefined as unknown;
  core.copying = new Promise((resolve) => {
    copied = () => resolve(undefined);
  });
  paste(picture("two.png"));
  await userEvent.keyboard("Two{Enter}And more{Enter}Then");
  // Its page may go now.
  await vi.waitFor(() => expect(core.called("conv.sendMessage")).toHaveLength(2));
  // The message names its files by the ids the page gave them, so it needn't wait until they are
  // copied.
  expect(core.called("conv.sendMessage")[0]?.attachmentIds).toEqual(
    attached(core).map(({ localId }) => localId),
  );
  // Both are handed over, yet neither is in the conversation: the second waits behind the first,
  // which still lacks its file.
  expect(said(core)).toEqual([]);
  for (const words of ["Two", "And more"]) expect(page.getByText(words).elements()).toHaveLength(1);
  copied();
  await vi.waitFor(() => expect(said(core)).toEqual([["Two", "two.png"], ["And more"]]));
  await vi.waitFor(() => expect(core.called("conv.saveDraft").at(-1)?.text).toBe("Then"));
  // No draft had the words once more that had left it.
  const names = core.calls.map(({ name }) => name);
  // From the last send on, no saved draft may hold words that have left. Drafts saved before it
  // may.
  const since = core.calls.slice(names.lastIndexOf("conv.sendMessage"));
  const drafts = since.filter(({ name }) => name === "conv.saveDraft");
  expect(drafts.map(({ params }) => params.text).join()).not.toMatch(/Two|And/);
  await expect.element(composer()).toHaveValue("Then");
});

test("A message shows until an answer holds it, and not a moment longer", async () => {
  const core = await open(new SlowCore(0));
  // The line to a service is silent: no answer comes, and nothing says so.
  const release = core.hold("conv.open");
  await userEvent.keyboard("Still there?{Enter}");
  await vi.waitFor(() => expect(said(core)).toEqual([["Still there?"]]));
  // Time enough for the message to vanish too early, if it were to.
  await new Promise((resolve) => setTimeout(resolve, 300));
  await expect.element(page.getByText("Still there?")).toBeVisible();
  await expect.element(page.getByRole("status", { name: "Sending" })).toBeVisible();
  release();
  await expect.element(page.getByRole("status", { name: "Sending" })).not.toBeInTheDocument();
  expect(page.getByText("Still there?").elements()).toHaveLength(1);
  // It doesn't come back when its conversation no longer shows it.
  core.messages = core.messages.slice(0, 1);
  // Tells the page that the conversation has changed; by now it holds only its first message.
  core.emit("conv:session:s1", "conversation_changed", { convStreamId: "session:s1" });
  await expect.element(page.getByText("Still there?")).not.toBeInTheDocument();
});

test("A message that waits for its file goes, also when its writer chooses another language", async () => {
  const core = await open(new SlowCore(0));
  const release = core.hold("conv.stageAttachment");
  paste(picture("two.png"));
  await userEvent.keyboard("Two{Enter}");
  core.emit("settings", "language_changed", { locale: "es" });
  // Waiting for the Spanish name makes sure that the page is drawn anew before the file is let go.
  await expect.element(page.getByRole("grid", { name: "Mensajes" })).toBeVisible();
  release();
  await vi.waitFor(() => expect(said(core)).toEqual([["Two", "two.png"]]));
});

test("A message whose answer was lost with its core is asked for once more, by its name", async () => {
  const core = await open(new SlowCore(0));
  const take = core.answers["conv.sendMessage"];
  // Fails once and puts the real answer back, so the second call succeeds. This failure passes
  // `true` at its end and the send is repeated; those in the tests below don't, and there the
  // words return to the composer.
  core.answers["conv.sendMessage"] = () => {
    core.answers["conv.sendMessage"] = take;
    return coreFailure("internal", "call_failed", "The core died", true);
  };
  await userEvent.keyboard("Still there?{Enter}");
  await vi.waitFor(() => expect(said(core)).toEqual([["Still there?"]]));
  const [first, second] = core.called("conv.sendMessage");
  // The same id in both calls lets a core see that they are one message.
  expect(second?.messageId).toBe(first?.messageId);
  await expect.element(composer()).toHaveValue("");
});

test("What fails comes back in order before what was written since, and the caret stays", async () => {
  const core = await open(new SlowCore(0));
  // This answer stays for every send, so both messages fail.
  core.answers["conv.sendMessage"] = coreFailure("quota", "too_many_attachments", "Too many");
  const release = core.hold("conv.sendMessage");
  paste(picture("kept.png"));
  await userEvent.keyboard("First{Enter}Second{Enter}then this");
  // Behind "then". The 13 signs of "First" and "Second" with their line breaks come in front, so
  // the caret has to move to 17, where the "!" shows it.
  field().setSelectionRange(4, 4);
  release();
  await expect.element(composer()).toHaveValue("First\nSecond\nthen this");
  await userEvent.keyboard("!");
  await expect.element(composer()).toHaveValue("First\nSecond\nthen! this");
  // The picture came back along with the words.
  await expect.element(page.getByRole("button", { name: "Remove" })).toBeVisible();
});

test("A file dropped beside the conversation is not left to the browser", async () => {
  await open(new SlowCore(0));
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File(["x"], "letter.txt"));
  const drop = new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true });
  // Here false means that the page took the drop. Otherwise the browser might open the file in
  // place of the application.
  expect(page.getByRole("navigation").first().element().dispatchEvent(drop)).toBe(false);
  await expect.element(page.getByText("letter.txt")).not.toBeInTheDocument();
});

test("What fails waits for the word that an input method is composing", async () => {
  const core = await open(new SlowCore(0));
  core.answers["conv.sendMessage"] = coreFailure("quota", "too_many_attachments", "Too many");
  const release = core.hold("conv.sendMessage");
  // Composes through the browser's own protocol, as key events alone start no composition.
  const compose = (text: string) =>
    cdp().send("Input.imeSetComposition", { text, selectionStart: 2, selectionEnd: 2 });
  await userEvent.keyboard("First{Enter}");
  await compose("にほ");
  release();
  // The draft has the returned words while the composition is still open; the field shows them
  // once it has ended.
  await vi.waitFor(() => expect(core.called("conv.saveDraft").at(-1)?.text).toBe("First\nにほ"));
  await compose("にほん");
  // Ends the composition, with this word in place of the one being composed.
  await cdp().send("Input.insertText", { text: "日本" });
  await expect.element(composer()).toHaveValue("First\n日本");
});

// The same picture comes with a different text each time, and that text decides. True means that
// the paste is left to the field.
test.each([
  ["Cells with a picture of themselves are pasted as text", "Tea\t2", true],
  ["A picture with its address is attached", "https://example.org/a.png", false],
  ["A picture from a folder is attached", "/pictures/image.png", false],
])("%s", async (_case, text, isText) => {
  await open(new SlowCore(0));
  expect(paste(text, new File(["x"], "image.png", { type: "image/png" }))).toBe(isText);
});

test("Lines within a title of a slide are pasted as lines", async () => {
  await open(new SlowCore(0));
  // The break within a title arrives as a vertical tab, which has to become a line break.
  paste("Plans\vfor spring");
  await expect.element(composer()).toHaveValue("Plans\nfor spring");
});

test("A long text that can't be attached is in the composer, before what was written since", async () => {
  const core = await open(new SlowCore(0));
  core.answers["conv.stageAttachment"] = coreFailure("internal", "disk_full", "No room");
  const release = core.hold("conv.stageAttachment");
  // 6,000 signs, enough for the page to take the paste for a file, hence the false below.
  const text = "All the plans. ".repeat(400);
  expect(paste(text)).toBe(false);
  await userEvent.keyboard("and this");
  release();
  // Text that comes back is set apart by a line break from what was typed meanwhile.
  await expect.element(composer()).toHaveValue(`${text}\nand this`);
});

test("A screenshot that the core couldn't keep is sent to it again from the page", async () => {
  const core = new SlowCore(0);
  // Reports every file handed over so far as failed, the second attempt included.
  const staged = () =>
    attached(core).map(({ localId = "", name, mimeType }) => {
      const file = { local_id: localId, name, mime_type: mimeType, size_bytes: 1 };
      return { ...file, status: "failed" as const };
    });
  // The failure reaches the page twice, as news about the draft and as the answer to the call.
  core.answers["conv.stageAttachment"] = () => {
    core.tellDraft("session:s1", { staged: staged() });
    return staged();
  };
  // The core can't read the file again either, so the page has to hand over the one it still has.
  core.answers["conv.retryStagedAttachment"] = coreFailure(
    "validation",
    "file_unreadable",
    "Choose it again",
  );
  await open(core);
  paste(new File(["A picture"], "shot.png", { type: "image/png" }));
  await page.getByRole("button", { name: "Retry upload" }).click();
  await vi.waitFor(() => expect(core.called("conv.stageAttachment")).toHaveLength(2));
  const [first, again] = attached(core);
  // The second attempt has the same name and type under a new id, and the first is cancelled so
  // that the draft doesn't keep both.
  expect(again).toEqual({ ...first, localId: again?.localId });
  expect(core.called("conv.cancelStagedAttachment")).toMatchObject([{ localId: first?.localId }]);
});

test("What is still written is kept for its account before another is chosen", async () => {
  const core = new SlowCore(0);
  const bootstrap = core.answers["auth.getBootstrap"] as BootstrapData;
  const other = { account_key: "other", origin: "https://example.org", user_id: "u9", name: "Kim" };
  // A second account has to be there for the menu to offer another one.
  core.answers["auth.getBootstrap"] = {
    ...bootstrap,
    accounts: [...bootstrap.accounts, { ...other, email: "" }],
  };
  core.answers["auth.useAccount"] = null;
  await open(core);
  await userEvent.keyboard("See here");
  await page.getByRole("button", { name: "Ada" }).last().click();
  await page.getByRole("menuitem", { name: /Kim/ }).click();
  await vi.waitFor(() => expect(core.called("auth.useAccount")).toHaveLength(1));
  // Later it would be the other's.
  await new Promise((resolve) => setTimeout(resolve, 300));
  const changes = core.calls.filter(({ name }) => /saveDraft|useAccount/.test(name));
  // The last two calls in exactly this order: nothing may be saved once the other account is in
  // use.
  expect(changes.slice(-2)).toMatchObject([
    { name: "conv.saveDraft", params: { text: "See here" } },
    { name: "auth.useAccount" },
  ]);
});

test("Whoever is asked before signing out, and stays, has taken nothing back", async () => {
  const core = new SlowCore(0);
  const identity = { ...shell.identity, at_service: true };
  core.answers["workspace.getShell"] = { ...shell, identity };
  // Makes signing out ask first, which the test needs twice: once to stay and once to go.
  core.answers["auth.hasUnsent"] = true;
  core.answers["auth.signOut"] = null;
  await open(core);
  // Keeps the message on its way while the question is open.
  const release = core.hold("conv.stageAttachment");
  paste(picture("late.png"));
  await userEvent.keyboard("See here{Enter}");
  const signOut = async () => {
    await page.getByRole("button", { name: "Ada" }).last().click();
    await page.getByRole("menuitem", { name: "Sign Out" }).click();
  };
  await signOut();
  await page.getByRole("button", { name: "Cancel" }).click();
  // Had the question taken the message back, its words would be here again.
  await expect.element(composer()).toHaveValue("");
  release();
  await vi.waitFor(() => expect(said(core)).toEqual([["See here", "late.png"]]));
  expect(core.called("auth.signOut")).toEqual([]);
  await signOut();
  // The notice follows the checkbox: what is unsent is kept at first, and deleted once it is
  // ticked. The call below has `keepsWayBack` false for that reason.
  await expect.element(page.getByRole("alert")).toHaveTextContent("until you come back");
  await page.getByRole("checkbox").click();
  await expect.element(page.getByRole("alert")).toHaveTextContent("deletes it from this computer");
  await page.getByRole("button", { name: "Sign Out" }).click();
  await vi.waitFor(() =>
    expect(core.called("auth.signOut")).toEqual([{ accountKey: "a1", keepsWayBack: false }]),
  );
});
