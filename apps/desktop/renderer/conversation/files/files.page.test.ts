/*
 * Shows one conversation with files in it and uses them as a person would: opening, stepping,
 * zooming, copying, forwarding, dropping and playing. Most tests begin with showFiles, which puts
 * the blocks into a single message of the agent and returns the core, so that later answers can be
 * changed and calls counted. The files are made on the spot from canvases, data addresses and
 * recordings, and addresses that lead nowhere stand for failures. An answer has to be set before
 * the click or event that asks for it.
 */
import { MENU_KEY } from "@orvane/protocol/bridge";
import { coreFailure } from "@orvane/protocol/core-protocol";
import type { MessageBlock } from "@orvane/protocol/records/messages";
import type { WorkspaceShell } from "@orvane/protocol/records/workspace";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { CoreDouble } from "../../dev/core-double.ts";
import { showApplication } from "../../dev/show.tsx";
import { message, sessionRow, snapshot, workspaceAnswers } from "../../dev/workspace-answers.ts";
import { captureVideoPoster } from "./video-poster.ts";

/**
 * The canvases are alike and so is their data. The name after the mark makes each address
 * different without changing the picture.
 */
function picture(name: string): MessageBlock {
  const canvas = document.createElement("canvas");
  const url = `${canvas.toDataURL()}#${name}`;
  return { type: "attachment", name, url, kind: "image", size: "" };
}

// What follows the mark stays out of the data, as the way to ask for text does.
const table = "data:text/csv,tree,count%0AOak,3#?";

/**
 * Previews record an event when they open, so that call gets an answer here for each test.
 */
function showFiles(blocks: readonly MessageBlock[]): CoreDouble {
  const core = new CoreDouble(workspaceAnswers([{ ...message("m1", "agent", ""), blocks }]));
  core.answers["analytics.record"] = null;
  showApplication(core);
  return core;
}

const viewer = () => page.getByRole("dialog", { name: "Media viewer" });

test("The viewer steps round the conversation's pictures, and closes on Escape", async () => {
  showFiles([picture("oak.png"), picture("elm.png"), picture("ash.png")]);
  await page.getByTitle("ash.png").click();
  await expect.element(viewer().getByText("3 / 3")).toBeVisible();
  // From the third of three pictures the next one is the first again.
  await userEvent.keyboard("{ArrowRight}");
  await expect.element(viewer().getByText("oak.png")).toBeVisible();
  await userEvent.keyboard("{Escape}");
  await expect.element(viewer()).not.toBeInTheDocument();
});

test("Keys mean the picture that is open, and not the conversation behind it", async () => {
  showFiles([picture("oak.png")]);
  await page.getByTitle("oak.png").click();
  const shown = viewer().getByRole("img", { name: "oak.png" });
  await expect.element(shown).toBeVisible();
  // Sends the key as the bridge's own event, which userEvent can't do: it presses keys as the
  // browser reports them.
  const pressMenuKey = (key: KeyboardEventInit) =>
    document.dispatchEvent(
      new KeyboardEvent(MENU_KEY, { ...key, bubbles: true, cancelable: true }),
    );
  pressMenuKey({ key: "f", ctrlKey: true });
  await userEvent.keyboard("{Control>}={/Control}");
  await vi.waitFor(() => expect((shown.element() as HTMLElement).style.transform).toContain("1.5"));
  // Checked after the zoom has taken effect, which came later than the key for the search. A
  // search bar would have had its time to open.
  expect(document.querySelector("[data-local-search-bar]")).toBeNull();
  pressMenuKey({ key: "ArrowLeft", altKey: true });
  await expect.element(viewer()).not.toBeInTheDocument();
});

test("A picture that fails is asked for again, and opens nothing", async () => {
  showFiles([{ type: "attachment", name: "oak.png", url: "/no-such-oak.png", size: "" }]);
  const retry = page.getByRole("button", { name: "Click to retry" }).last();
  await expect.element(retry).toBeVisible();
  // Drops the record of the first, failed request, so that what is found below comes from the
  // click.
  performance.clearResourceTimings();
  await retry.click();
  const asked = () => performance.getEntriesByType("resource").map(({ name }) => name);
  // The added query makes a new address, so the browser can't answer with the failure it already
  // has.
  await vi.waitFor(() => expect(asked().join()).toContain("/no-such-oak.png?retry=1"));
  expect(viewer().query()).toBeNull();
});

test("A picture that is on its way hasn't failed, and opens nothing", async () => {
  const core = new CoreDouble(workspaceAnswers());
  // Still without an address, as it is being sent.
  const file = { id: "f1", url: "", name: "oak.png", mime_type: "image/png", size_bytes: 9 };
  const outbox = [
    { local_id: "o1", content: "", entities: [], attachments_preview: [file], status: "sending" },
  ] as const;
  core.answers["conv.open"] = snapshot([], { outbox });
  showApplication(core);
  const shown = page.getByTitle("oak.png");
  await expect.element(shown).toBeVisible();
  const image = document.querySelector<HTMLImageElement>("img[alt='oak.png']");
  // Waits until the picture has loaded. After that, a click that opens nothing can't be put down
  // to a picture that wasn't there yet.
  await vi.waitFor(() => expect(image?.naturalWidth).toBeGreaterThan(0));
  await shown.click();
  expect(viewer().query()).toBeNull();
});

test("A picture that is too large for the page shows as a smaller copy", async () => {
  const large = new OffscreenCanvas(4000, 2000);
  large.getContext("2d")?.fillRect(0, 0, 9, 9);
  const file = await large.convertToBlob();
  // The shell refuses it to a page that would draw it, and to nobody else.
  const fetch = vi.spyOn(window, "fetch").mockImplementation(async () => new Response(file));
  try {
    showFiles([{ type: "attachment", name: "oak.png", url: "/large-oak.png", size: "" }]);
    const shown = () => document.querySelector<HTMLImageElement>("img[alt='oak.png']");
    // The copy keeps the shape of two to one. It has 2896 × 1448 = 4193408 pixels, a little under
    // the 2048 × 2048 = 4194304 that the square picture in the next test comes down to.
    await vi.waitFor(() => expect(shown()?.naturalWidth).toBe(2896));
    expect(shown()?.naturalHeight).toBe(1448);
  } finally {
    fetch.mockRestore();
  }
});

/**
 * Takes two digits at a time as one byte: "2c00" becomes 44 and 0.
 */
const hexBlob = (hex: string) =>
  new Blob([Uint8Array.from(hex.match(/../g) ?? [], (byte) => Number.parseInt(byte, 16))]);

// Each case has the name for the title, the width that the copy must have, and a function that
// makes the picture when the test runs.
test.each([
  [
    "a huge one",
    2048,
    () => {
      const large = new OffscreenCanvas(6000, 6000);
      large.getContext("2d")?.fillRect(0, 0, 9, 9);
      return large.convertToBlob();
    },
  ],
  [
    "one that moves",
    3,
    () => {
      const frame = "2c0000000003000100000202045000";
      return hexBlob(`47494638396103000100800000000000ffffff${frame.repeat(2)}3b`);
    },
  ],
])("Of a picture that a person has just chosen, %s shows as a copy", async (_name, width, make) => {
  const url = URL.createObjectURL(await make());
  showFiles([{ type: "attachment", name: "oak.png", url, size: "" }]);
  const shown = () => document.querySelector<HTMLImageElement>("img[alt='oak.png']");
  await vi.waitFor(() => expect(shown()?.naturalWidth).toBe(width));
  // For the picture that moves this is the real check. Its width of 3 is the same before and
  // after, so only the other address shows that it is a copy.
  expect(shown()?.src).not.toBe(url);
});

test("What failed without a connection is asked for again when there is one", async () => {
  const core = showFiles([
    { type: "attachment", name: "oak.png", url: "/no-oak.png", size: "" },
    { type: "attachment", name: "owl.mp3", url: "/no-owl.mp3", size: "" },
    { type: "attachment", name: "hill.mp4", url: "/no-hill.mp4", size: "" },
  ]);
  await expect.element(page.getByText("Could not load image").last()).toBeVisible();
  // A sound that failed gives way to a plain chip, so the missing audio element is the sign that
  // this failure has arrived.
  await vi.waitFor(() => expect(document.querySelector("audio")).toBeNull());
  performance.clearResourceTimings();
  const shell = core.answers["workspace.getShell"] as WorkspaceShell;
  core.emit("shell", "shell_updated", { ...shell, online: false });
  // The page must have shown that it is offline before the next event. Two events in a row could
  // be drawn as one, and no return of the connection would be seen.
  await expect.element(page.getByText(/You're offline/)).toBeVisible();
  core.emit("shell", "shell_updated", { ...shell, online: true });
  const asked = () => performance.getEntriesByType("resource").map(({ name }) => name);
  await vi.waitFor(() => expect(asked().join()).toContain("/no-oak.png?retry=1"));
  // The chip mounts its audio element again with the same address, so no retry is looked for here.
  await vi.waitFor(() => expect(asked().join()).toContain("/no-owl.mp3"));
  await vi.waitFor(() => expect(asked().join()).toContain("/no-hill.mp4"));
});

test("A file that didn't come is named, as people do something else by then", async () => {
  const core = showFiles([picture("oak.png")]);
  core.answers["system.downloadAttachment"] = coreFailure("internal", "offline", "No line");
  // Holds the answer back until come is called. The viewer can thus be closed while the download
  // is still under way.
  const come = core.hold("system.downloadAttachment");
  await page.getByTitle("oak.png").click();
  await viewer().getByRole("button", { name: "Download" }).click();
  await userEvent.keyboard("{Escape}");
  await expect.element(viewer()).not.toBeInTheDocument();
  come();
  const notice = page.getByText("Can't connect. Check your network and try again.");
  await expect.element(notice).toBeVisible();
  // The notice itself gives the reason, and the element after it names the file.
  expect(notice.element().nextElementSibling?.textContent).toBe("oak.png");
});

test("A picture is forwarded to a composer, and stays here when that fails", async () => {
  const core = showFiles([picture("oak.png")]);
  const other = { id: "g2", name: "Moss", avatar: null };
  // This agent can still be talked to and its title also contains "tree". That it is archived is
  // the one thing left to keep it out of the list.
  const archived = { id: "g3", name: "Reed", callsign: "Reed", avatar: null };
  core.answers["agents.get"] = { agents: [{ ...archived, archived_at: 1, can: { talk: true } }] };
  core.answers["inbox.open"] = {
    rows: [
      sessionRow("s1"),
      sessionRow("s2", { agent: other, title: "Trees" }),
      sessionRow("s3", { agent: archived, title: "Dead trees" }),
    ],
    has_more: false,
    unsent_previews: {},
    draft_previews: {},
  };
  core.answers["conv.forwardAttachment"] = coreFailure("not_found", "not_found", "Gone");
  await page.getByTitle("oak.png").click();
  await viewer().getByRole("button", { name: "Forward" }).click();
  const dialog = page.getByRole("dialog", { name: "Forward to conversation" });
  // Typed without a click first, so the letters go wherever the dialog has put the focus.
  await userEvent.keyboard("tree");
  // Notices go by themselves.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  await dialog.getByRole("button", { name: "Moss · Trees" }).click();
  expect(dialog.getByRole("button", { name: /^Reed/ }).query()).toBeNull();
  await expect.element(page.getByText("This content no longer exists")).toBeVisible();

  // The failure left the dialog and the viewer open, so the same button can be pressed again, this
  // time with success.
  core.answers["conv.forwardAttachment"] = {};
  await dialog.getByRole("button", { name: "Moss · Trees" }).click();
  await expect.element(page.getByText("Added to Moss · Trees message box")).toBeVisible();
  await expect.element(viewer()).not.toBeInTheDocument();
  // The last call is the one that worked. The block names no type of its own, yet image/png has to
  // be passed on.
  expect(core.called("conv.forwardAttachment").at(-1)).toMatchObject({
    convStreamId: "session:s2",
    name: "oak.png",
    mimeType: "image/png",
  });
});

test("A picture of the web is copied by the address that the shell gave it", async () => {
  // A real picture is needed, since copying fetches the address and reads what comes back.
  const image = await (await fetch(document.createElement("canvas").toDataURL())).blob();
  const core = showFiles([{ type: "text", text: "![Sales](https://a.example/sales.png)" }]);
  core.answers["system.showPicture"] = { address: URL.createObjectURL(image) };
  const write = vi.spyOn(navigator.clipboard, "write").mockResolvedValue();
  await page.getByRole("button", { name: /a\.example/ }).click();
  await page.getByRole("img", { name: "Sales" }).click();
  // It is said for a moment only.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  await viewer().getByRole("button", { name: "Copy" }).click();
  await expect.element(viewer().getByRole("button", { name: "Copied" })).toBeVisible();
  expect(write).toHaveBeenCalledOnce();
  write.mockRestore();
});

test("A table opens beside the conversation, and Escape leads back to the composer, for Enter at once", async () => {
  const core = showFiles([{ type: "attachment", name: "trees.csv", url: table, size: "" }]);
  const composer = page.getByPlaceholder(/^Reply, or hand a new task/);
  await composer.fill("So do I");
  await page.getByTitle("trees.csv").click();
  await expect.element(page.getByRole("cell", { name: "Oak" })).toBeVisible();
  const previews = () => core.called("analytics.record").map(({ event }) => event);
  // The order counts: opened comes first, and loaded when the table is there.
  await vi.waitFor(() =>
    expect(previews()).toEqual(["file_preview_opened", "file_preview_loaded"]),
  );
  // Searches all that was recorded as one text, so the name of the file can't hide in some other
  // field.
  expect(JSON.stringify(core.called("analytics.record"))).not.toContain("trees");

  // Both keys go out in one call. Enter can send the text only if the focus is back in the
  // composer by then.
  await userEvent.keyboard("{Escape}{Enter}");
  await expect.element(page.getByRole("cell", { name: "Oak" })).not.toBeInTheDocument();
  await expect.element(composer).toHaveFocus();
  // Empty means that the text was sent by that Enter.
  await expect.element(composer).toHaveValue("");
});

test("Escape closes a file also from a button whose hint shows, and no letter after it is lost", async () => {
  showFiles([{ type: "attachment", name: "trees.csv", url: table, size: "" }]);
  await page.getByTitle("trees.csv").click();
  await expect.element(page.getByRole("cell", { name: "Oak" })).toBeVisible();
  const close = page.getByRole("button", { name: "Close preview" });
  // The focus has to come by the keyboard, one Tab after another, because the hint is expected to
  // show for it.
  while (document.activeElement !== close.element()) await userEvent.keyboard("{Tab}");
  const hint = () => document.querySelector("[data-slot=tooltip-content]");
  await vi.waitFor(() => expect(hint()?.textContent).toContain("Close preview"));
  // The letters follow Escape without a pause. The first of them would be missing from the
  // composer if the focus came back late.
  await userEvent.keyboard("{Escape}so do I");
  await expect.element(close).not.toBeInTheDocument();
  await vi.waitFor(() => expect(hint()).toBeNull());
  const composer = page.getByPlaceholder(/^Reply, or hand a new task/);
  await expect.element(composer).toHaveValue("so do I");
  await expect.element(composer).toHaveFocus();
});

test("A file that is dropped beside the conversation goes to its composer, too", async () => {
  const core = showFiles([{ type: "attachment", name: "trees.csv", url: table, size: "" }]);
  core.answers["conv.stageAttachment"] = [{ local_id: "acorn.txt" }];
  await page.getByTitle("trees.csv").click();
  const cell = page.getByRole("cell", { name: "Oak" });
  await expect.element(cell).toBeVisible();
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File(["x"], "acorn.txt"));
  const composer = page.getByPlaceholder(/^Reply, or hand a new task/);
  /** The pointer goes from one element to another, faster than the page draws. */
  const move = (from: Element | null, to: Element | null) => {
    const event = { dataTransfer, bubbles: true, cancelable: true };
    to?.dispatchEvent(new DragEvent("dragenter", { ...event, relatedTarget: from }));
    from?.dispatchEvent(new DragEvent("dragleave", { ...event, relatedTarget: to }));
  };
  const hints = () => page.getByText("Drop files to attach to this chat").elements();
  const row = cell.element().parentElement;
  move(null, row);
  // A move from the row into its own cell sends a leave as well, though the pointer is still
  // inside. The hint has to stay, and there may be just one.
  move(row, cell.element());
  await vi.waitFor(() => expect(hints()).toHaveLength(1));
  move(cell.element(), composer.element());
  await vi.waitFor(() => expect(hints()).toHaveLength(1));
  move(composer.element(), null);
  await vi.waitFor(() => expect(hints()).toEqual([]));
  cell
    .element()
    .dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true }));
  // The drop was on the table, yet the file is staged once for the conversation beside it.
  await vi.waitFor(() => expect(core.called("conv.stageAttachment")).toHaveLength(1));

  const folder = { isDirectory: true, name: "acorn.txt" } as FileSystemEntry;
  // A script can't put a real folder into a DataTransfer, so each item now claims to be one.
  vi.spyOn(DataTransferItem.prototype, "webkitGetAsEntry").mockReturnValue(folder);
  cell
    .element()
    .dispatchEvent(new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true }));
  await expect.element(page.getByText("Folders can't be attached")).toBeVisible();
  const clipboardData = new DataTransfer();
  clipboardData.items.add(new File(["x"], "hazels"));
  Object.assign(folder, { name: "hazels" });
  composer
    .element()
    .dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true }));
  await expect.element(page.getByText("hazels")).toBeVisible();
  // Still the one call from the first drop: neither folder was staged.
  expect(core.called("conv.stageAttachment")).toHaveLength(1);
  vi.restoreAllMocks();
});

/** Silence, a byte for each of 8000 samples a second. */
function wave(seconds: number): string {
  // One byte for each sample, so a minute takes 480000 bytes.
  const size = seconds * 8000;
  // Eleven numbers of four bytes make the 44 bytes of the head. The second is the length of the
  // file without its first 8 bytes: for one second, 44 + 8000 - 8 = 8036.
  const head = new Uint32Array([
    0x46464952,
    36 + size,
    0x45564157,
    0x20746d66,
    16,
    0x10001,
    8000,
    8000,
    0x80001,
    0x61746164,
    size,
  ]);
  // In samples of one unsigned byte, 128 is the middle and therefore silence. Zeros would be the
  // lowest value.
  return URL.createObjectURL(
    new Blob([head, new Uint8Array(size).fill(128)], { type: "audio/wav" }),
  );
}

/**
 * Records about half a second of a canvas: ten frames with 50 milliseconds after each.
 */
async function recordFilm(): Promise<string> {
  const canvas = document.createElement("canvas");
  const context = canvas.getContext("2d");
  const recorder = new MediaRecorder(canvas.captureStream(20));
  const pieces: Blob[] = [];
  recorder.ondataavailable = ({ data }) => void pieces.push(data);
  recorder.start();
  for (let frame = 0; frame < 10; frame += 1) {
    // The square moves by one pixel each time, because a canvas gives its stream a new frame only
    // when something is painted.
    context?.fillRect(frame, 0, 9, 9);
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  // Started without an interval, the recorder hands over its data when it stops, just before the
  // stop event. Without this wait the film could be empty.
  await new Promise((resolve) => {
    recorder.onstop = resolve;
    recorder.stop();
  });
  return URL.createObjectURL(new Blob(pieces, { type: "video/webm" }));
}

test("A film silences the sound before it, and opens elsewhere when it can't be played", async () => {
  // The sound lasts a minute so that it is still playing when the film opens. The last file holds
  // no film at all, and so can't be played.
  const core = showFiles([
    { type: "attachment", name: "owl.wav", url: wave(60), size: "" },
    { type: "attachment", name: "hill.webm", url: await recordFilm(), size: "" },
    { type: "attachment", name: "phone.mov", url: "data:video/quicktime,x", size: "" },
  ]);
  core.answers["system.openAttachmentExternal"] = null;
  await page.getByRole("button", { name: "Play", exact: true }).click();
  // The label changes with the play event of the element, so the sound has really begun before the
  // film is opened.
  await expect.element(page.getByRole("button", { name: "Pause", exact: true })).toBeVisible();
  await page.getByTitle("hill.webm").click();
  await vi.waitFor(() => expect(document.querySelector("audio")?.paused).toBe(true));
  await userEvent.keyboard("{Escape}");
  await page.getByTitle("phone.mov").click();
  await viewer().getByRole("button", { name: "Open in Default App" }).click();
  expect(core.called("system.openAttachmentExternal")).toMatchObject([{ name: "phone.mov" }]);
});

test("The picture of a film waits until somebody sees the page", async () => {
  // Replaces what the document says about itself. The browser sends no event for that, which is
  // why visibilitychange is dispatched by hand below.
  const hidden = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  vi.useFakeTimers();
  const done = vi.fn();
  // Nobody feeds this source, so the film neither loads nor fails by itself. Only a limit of time
  // can end the wait.
  void captureVideoPoster(URL.createObjectURL(new MediaSource())).then(done);
  // The async form lets promises settle between the timers. A whole minute passes without an end,
  // as no time is counted against a hidden page.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(done).not.toHaveBeenCalled();
  hidden.mockReturnValue(false);
  document.dispatchEvent(new Event("visibilitychange"));
  // Once the page can be seen, five seconds are enough for the attempt to give up, and it ends
  // just once.
  await vi.advanceTimersByTimeAsync(5000);
  expect(done).toHaveBeenCalledOnce();
  vi.useRealTimers();
  hidden.mockRestore();
});
