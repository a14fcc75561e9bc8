/*
 * Drives a whole host and its browser: the tests open small pages, act on them by DevTools
 * commands or scripts, and check what the shell's handlers heard or what the page shows. One host
 * serves all tests, so menus and served addresses outlast the test that sets them, and several
 * tests clear the menu at their end. Shell and browser run side by side, so many results are
 * polled for, and a bare evaluate("0") serves as a round trip to the page.
 */
import { once } from "node:events";
import { writeFileSync } from "node:fs";
import { get } from "node:http";
import { join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import type { ContextMenuRequest, HostWindow, MenuItem, MenuRole, PageCall } from "../host.ts";
import type { HostFile } from "../host-file.ts";
import { BodyServer } from "./body-server.ts";
import type { ChromiumPage } from "./page.ts";
import { ORIGIN, startTestHost, type TestHost } from "./test-host.ts";

let running: TestHost;
beforeAll(async () => {
  running = await startTestHost();
});
afterAll(() => running.end());

/**
 * Sends the key without any text: the page gets its key events, but no letter is typed. Tests that
 * need a letter in a field send "keyDown" with a text themselves.
 */
async function press(page: ChromiumPage, key: string, code = key, modifiers = 0): Promise<void> {
  for (const type of ["rawKeyDown", "keyUp"]) {
    await page.protocol("Input.dispatchKeyEvent", { type, key, code, modifiers });
  }
}
/**
 * The protocol's modifiers are a bit mask: 1 is Alt, 2 Ctrl, 4 Meta and 8 Shift.
 */
const CTRL = 2;

test("calls arrive in order, with values, files and the true frame", async () => {
  const { host, open } = running;
  const heard: unknown[][] = [];
  const from: (PageCall["frame"] | undefined)[] = [];
  // Messages and requests write into one list, so the order between the two kinds is checked as
  // well.
  host.messages.onMessage("note", (call, ...args) => {
    from.push(call.frame);
    heard.push(args);
  });
  host.messages.onRequest("ask", async (_call, text) => {
    heard.push(["ask"]);
    if (text === "bad") throw new Error("No such thing");
    return { text, missing: null };
  });
  const { page } = await open(`<input type="file">`);
  const path = join(host.app.paths.resources, "notes.txt");
  writeFileSync(path, "x");
  const { root } = (await page.protocol("DOM.getDocument")) as { root: { nodeId: number } };
  const input = (await page.protocol("DOM.querySelector", {
    nodeId: root.nodeId,
    selector: "input",
  })) as { nodeId: number };
  // A file that is set this way lies on the disk and arrives with its path. The one that the
  // script makes further down has none, and arrives with an empty path.
  await page.protocol("DOM.setFileInputFiles", { files: [path], nodeId: input.nodeId });

  const answer = page.evaluate(`(() => {
    shell.post("note", 1, undefined, null, new Uint8Array([1, 2]));
    shell.post("note", document.querySelector("input").files[0], new File(["x"], "made.txt"));
    const answers = [shell.request("ask", "good"), shell.request("ask", "bad").catch((error) => error.message)];
    shell.post("note", 2);
    return Promise.all(answers);
  })()`);
  expect(await answer).toEqual([{ text: "good", missing: null }, "No such thing"]);
  const file = (path: string) => expect.objectContaining({ path });
  // Undefined and null stay apart, and the typed array arrives as its bare buffer. The 2 comes
  // last although it was posted while both requests were still open.
  expect(heard).toEqual([
    [1, undefined, null, new Uint8Array([1, 2]).buffer],
    [file(path), file("")],
    ["ask"],
    ["ask"],
    [2],
  ]);
  expect(from[0]).toEqual({ url: page.url(), isMain: true });
});

test("a call is on its way before the page does anything else", async () => {
  const { host, open } = running;
  const heard = new Promise((resolve) => host.messages.onMessage("sent", resolve));
  const { page } = await open("");
  // The timer lets evaluate return before the loop begins. From then on the page's task never
  // ends, so the message is heard only if it left at the moment of the post.
  await page.evaluate(`void setTimeout(() => { shell.post("sent"); for (;;); })`);
  await heard;
  // Breaks the endless loop, which would otherwise go on for as long as the page lives.
  await page.protocol("Runtime.terminateExecution");
});

test("a file that a page has made is read whole, or not at all once the page has gone", async () => {
  const { host, open } = running;
  const files: HostFile[] = [];
  host.messages.onRequest("made", (_call, ...made) => void files.push(...(made as HostFile[])));
  const window = await open("");
  // Few pieces of it end with a whole letter.
  const text = "計😀".repeat(1e5);
  // Each pair of letters takes 3 + 4 = 7 bytes in UTF-8, so a file has 700,000 bytes, and a cut at
  // a round number of bytes tends to fall inside a letter. The three types show that neither a
  // picture, a text nor an unnamed kind is treated differently.
  await window.page.evaluate(`shell.request("made", ...["image/png", "text/plain", ""].map((type) =>
    new File(["計😀".repeat(1e5)], "made", { type })))`);
  const [picture, words, late] = files;
  // A read that gives null becomes an empty buffer here, which doesn't equal the text, so the
  // check fails instead of passing over it.
  for (const file of [picture, words])
    expect(Buffer.from((await file?.read()) ?? []).equals(Buffer.from(text))).toBe(true);
  window.destroy();
  // The shell still holds this file, but its bytes were never fetched while the page lived, so the
  // read has nothing left to ask.
  expect(await late?.read()).toBeNull();
});

test("what is dragged takes its own file along, and no other one", async () => {
  const { host, open } = running;
  // Without margins each chip is exactly 50 pixels high, so y = 25 hits "one" and y = 75 hits
  // "two".
  const chip = (name: string) =>
    `<p draggable=true data-drags-file=${name} style="margin:0;height:50px">${name}</p>`;
  const { page } = await open(`<body style="margin:0">${chip("one")}${chip("two")}`);
  const path = join(host.app.paths.resources, "dragged.txt");
  writeFileSync(path, "x");
  await page.offerFile("two", path);
  // Keeps the drag inside the protocol, so that no drag of the system begins and takes over the
  // mouse.
  await page.protocol("Input.setInterceptDrags", { enabled: true });
  await page.evaluate(`started = []; addEventListener("dragstart", (event) =>
    started.push(event.defaultPrevented ? "nothing" : [...event.dataTransfer.files].map(({ name }) => name)))`);
  for (const y of [25, 75]) {
    const mouse = (type: string, x: number) =>
      page.protocol("Input.dispatchMouseEvent", { type, x, y, button: "left", buttons: 1 });
    await mouse("mousePressed", 20);
    // A drag begins only once the pressed pointer has gone some way, hence moves to 40 and 60
    // after the press at 20.
    await mouse("mouseMoved", 40);
    await mouse("mouseMoved", 60);
    await mouse("mouseReleased", 60);
  }
  // No file was offered for "one", so its drag is prevented before the page's own listener sees
  // it. "two" carries the one file that was offered under its name.
  await vi.waitFor(async () =>
    expect(await page.evaluate("started")).toEqual(["nothing", ["dragged.txt"]]),
  );
});

test("long texts reach a page whole, each in its place", async () => {
  const { host, open } = running;
  // The second text is 600,000 units long, with pairs of surrogates that a cut could part. The
  // third begins with half a pair, which UTF-8 can't express: it has to arrive as 55357, where a
  // replacement would read 65533.
  const messages = ["short", "😀\n".repeat(2e5), `\ud83d${"x".repeat(5e5)}`, "end ".repeat(1e5)];
  host.messages.onRequest("long", () => ({ messages: messages.map((text) => ({ text })) }));
  const { page } = await open("");
  // Only lengths and two code points per text come back, so the way back can neither hide nor
  // cause a damage to the texts.
  expect(
    await page.evaluate(`shell.request("long").then(({ messages }) => messages.map(({ text }) =>
      [text.length, text.codePointAt(0), text.codePointAt(text.length - 2)]))`),
  ).toEqual(
    messages.map((text) => [text.length, text.codePointAt(0), text.codePointAt(text.length - 2)]),
  );
});

test("a message that the shell fails on ends nothing", async () => {
  const { host, open } = running;
  const failed = vi.spyOn(console, "error").mockReturnValue();
  host.messages.onMessage("broken", () => {
    throw new Error("No such thing");
  });
  host.messages.onRequest("next", () => "answered");
  // Arrays nested 100,000 deep exhaust the call stack on their way to the page. The request has to
  // be refused with that error, rather than stay open or take the shell along.
  host.messages.onRequest("endless", () => JSON.parse(`${"[".repeat(1e5)}${"]".repeat(1e5)}`));
  const { page } = await open("");
  // The failing message goes first, so the answer to the second shows that the shell still listens
  // after it.
  expect(await page.evaluate(`shell.post("broken"); shell.request("next")`)).toBe("answered");
  const refused = `shell.request("endless").catch(({ message }) => message)`;
  expect(await page.evaluate(refused)).toContain("call stack");
  expect(failed).toHaveBeenCalledWith("[Windows] broken failed:", new Error("No such thing"));
  failed.mockRestore();
});

test("menus open by key and pointer; their accelerators never reach the page", async () => {
  const { host, open } = running;
  const { page } = await open(`<script>
    seen = []; addEventListener("keydown", (event) => seen.push(event.key));
  </script>`);
  const chosen: string[] = [];
  const item = (label: string, more: Partial<MenuItem> = {}): MenuItem => ({
    label,
    // The suffix tells a choice by accelerator from one by Enter or pointer, so the list at the
    // end proves the way as well as the item.
    click: ({ byAccelerator }) => chosen.push(byAccelerator ? `${label} by key` : label),
    ...more,
  });
  const menu = [
    { label: "File", submenu: [item("New", { accelerator: "CommandOrControl+N" }), item("Open")] },
    {
      label: "Go",
      submenu: [{ type: "separator" } as const, item("Back"), item("Next", { enabled: false })],
    },
  ];
  host.menus.setApplicationMenu(menu);
  // The menu is there once the page answers.
  await page.evaluate("0");
  // The menu changes before the shell has heard of the key.
  const pressed = press(page, "n", "KeyN", CTRL);
  await Promise.resolve();
  // The key is on its way while the same menu is set anew. It has to count exactly once, as the
  // single "New by key" below shows.
  host.menus.setApplicationMenu(menu);
  await pressed;
  await page.evaluate("0");
  await press(page, "F10");
  // One step down from F10 leads to "Open", the second item. Further down, one step to the right
  // leads to "Back", which means that the separator above it is passed over.
  await press(page, "ArrowDown");
  await press(page, "Enter");
  await press(page, "F10");
  await press(page, "ArrowRight");
  await press(page, "Enter");
  // This point lies on the first button of the menu bar, so the click opens its menu, and the
  // button that replaces it comes to lie under the resting pointer.
  const click = { x: 20, y: 14, button: "left", clickCount: 1 };
  await page.protocol("Input.dispatchMouseEvent", { type: "mousePressed", ...click });
  await page.protocol("Input.dispatchMouseEvent", { type: "mouseReleased", ...click });
  // Another language comes while the menu is open, and puts a new button under the pointer.
  host.menus.setApplicationMenu([{ label: "Datei", submenu: [item("Neu")] }]);
  await page.evaluate("0");
  // While the menu is open this letter belongs to it and never shows up in seen. The "a" after
  // Enter finds the menu closed, and is the only key that the page hears.
  await press(page, "n", "KeyN");
  await page.protocol("Input.dispatchMouseEvent", { type: "mouseMoved", x: 21, y: 14 });
  await press(page, "Enter");
  await press(page, "a", "KeyA");
  await vi.waitFor(() => expect(chosen).toEqual(["New by key", "Open", "Back", "Neu"]));
  expect(await page.evaluate("seen")).toEqual(["a"]);
  host.menus.setApplicationMenu([]);
});

test("without a desktop's own notices the browser shows them, until they are closed", async () => {
  const { host, open } = running;
  const { page } = await open("");
  const closed = vi.fn();
  const notice = host.notices.create({ title: "Ada", body: "Hello", action: "Open" });
  notice.onClose(closed);
  notice.show();
  await vi.waitFor(async () =>
    expect(await page.evaluate("Notification.permission")).toBe("granted"),
  );
  // One more round trip gives a close that comes too early the time to be heard before the next
  // line denies it.
  await page.evaluate("0");
  expect(closed).not.toHaveBeenCalled();
  notice.close();
  await vi.waitFor(() => expect(closed).toHaveBeenCalledOnce());
});

test("Alt that was held for a click or a move of the window opens no menu, and no letter is lost", async () => {
  const { host, open } = running;
  host.menus.setApplicationMenu([{ label: "File", submenu: [{ label: "New" }] }]);
  const { page } = await open("<textarea></textarea>");
  const key = (type: string, name: string, more = {}) =>
    page.protocol("Input.dispatchKeyEvent", { type, key: name, code: name, ...more });
  const point = (type: string) =>
    page.protocol("Input.dispatchMouseEvent", { type, x: 300, y: 300, button: "left" });
  // The rounds hold Alt for a click, for a move and for nothing. The first two type a line break
  // and an "a", the last only an "a" since Enter would act on the menu there: together "\na\naa".
  for (const meanwhile of [["mousePressed", "mouseReleased"], ["mouseMoved"], []]) {
    await key("rawKeyDown", "Alt");
    for (const type of meanwhile) await point(type);
    await key("keyUp", "Alt");
    await page.evaluate(`document.querySelector("textarea").focus()`);
    // Enter would open a menu whose name is marked.
    if (meanwhile.length > 0) await key("keyDown", "Enter", { text: "\r" });
    await key("keyDown", "a", { text: "a" });
  }
  expect(await page.evaluate(`document.querySelector("textarea").value`)).toBe("\na\naa");
  host.menus.setApplicationMenu([]);
});

test("a window goes back to its least size", async () => {
  const { open } = running;
  const window = await open("Words", { minWidth: 700 });
  const { page } = window;
  await new Promise<void>((resolve) => window.onReadyToShow(resolve));
  const { windowId } = (await page.protocol("Browser.getWindowForTarget")) as { windowId: number };
  await page.protocol("Browser.setWindowBounds", { windowId, bounds: { width: 500, height: 500 } });
  // The shell first has to see the 500 that the protocol has set. Only then does the width return
  // to the least size of 700, while the height of 500 stays, as no least height was given.
  await vi.waitFor(() => expect(window.bounds().width).toBe(500), 10_000);
  await vi.waitFor(
    () => expect(window.bounds()).toMatchObject({ width: 700, height: 500 }),
    10_000,
  );
});

test("a hidden window comes back in its own size, in the middle", async () => {
  const window = await running.open("", { resizable: false, width: 640, height: 420 });
  const { page } = window;
  const { windowId } = (await page.protocol("Browser.getWindowForTarget")) as { windowId: number };
  const bounds = { left: 90, top: 80, width: 700, height: 600 };
  // Gives the window a size that isn't its own, as something outside the shell might. When it is
  // shown again, 640 by 420 has to win over these 700 by 600.
  await page.protocol("Browser.setWindowBounds", { windowId, bounds });
  window.hide();
  window.center();
  window.show();
  const now = async () => (await page.protocol("Browser.getWindowBounds", { windowId })) as object;
  await vi.waitFor(async () =>
    expect(await now()).toMatchObject({ bounds: { left: 0, top: 0, width: 640, height: 420 } }),
  );
});

test("a window of the browser's own, which its icon opens, only tells that somebody asks for us", async () => {
  const { host, open } = running;
  const { page } = await open("");
  const asked = vi.fn();
  host.app.onActivate(asked);
  await page.protocol("Target.createTarget", { url: "chrome://newtab/", newWindow: true });
  await vi.waitFor(() => expect(asked).toHaveBeenCalledOnce());
});

test("under Wayland a hidden window comes back, with its page loaded anew", async () => {
  const { host, open } = running;
  const window = await open("hello");
  const { page } = window;
  const documents = vi.fn();
  page.onNewDocument(documents);
  // The variable is set for the call of hide alone, so hide has to decide by it at once.
  // Everything after runs in the usual environment again.
  vi.stubEnv("WAYLAND_DISPLAY", "wayland-0");
  window.hide();
  vi.unstubAllEnvs();
  window.show();
  await vi.waitFor(() => expect(documents).toHaveBeenCalledOnce(), 10_000);
  const text = () => page.evaluate("document.body?.textContent");
  await vi.waitFor(async () => expect(await text()).toBe("hello"), 10_000);
  // The page was loaded anew, but the shell's window is the same object as before and still counts
  // among the open ones. The close below has to work on it, too.
  expect(host.windows.all()).toContain(window);
  window.close();
  await vi.waitFor(() => expect(window.isDestroyed()).toBe(true), 10_000);
});

test("under Wayland a window that was hidden too soon closes, and comes back when it is wanted", async () => {
  const { host, open } = running;
  vi.stubEnv("WAYLAND_DISPLAY", "wayland-0");
  onTestFinished(() => void vi.unstubAllEnvs());
  // It isn't awaited: the window is in the list at once, while the browser has yet to make it.
  // Hiding it now is what the test calls too soon.
  void open("hello", { show: false });
  const window = host.windows.all().at(-1) as HostWindow;
  const page = window.page as ChromiumPage;
  window.hide();
  // The browser makes one window after the other.
  const { page: witness } = await open("witness");
  const isClosed = async () => {
    const answer = (await witness.protocol("Target.getTargets")) as {
      targetInfos: { type: string }[];
    };
    const pages = answer.targetInfos.filter(({ type }) => type === "page");
    // The hidden window is still in the shell's list but has no page in the browser, so there is
    // exactly one page fewer than windows.
    expect(pages).toHaveLength(host.windows.all().length - 1);
  };
  await vi.waitFor(isClosed, 10_000);
  const summon = () => window.onReadyToShow(() => window.show());
  // Its page is there, and has painted nothing.
  const hidden = new Promise<void>((resolve) => {
    // Hides the window in the short time between its new document and its first frame. The check
    // for visibility keeps a document that comes while the window is hidden from hiding it once
    // more.
    page.onNewDocument(() => {
      if (window.isVisible()) window.hide();
      resolve();
    });
  });
  summon();
  await hidden;
  await vi.waitFor(isClosed, 10_000);
  expect(window.isVisible()).toBe(false);
  // The next line expects the window to be visible already, so the callback for a window that is
  // ready runs within this very call, without waiting for a page that isn't there.
  summon();
  expect(window.isVisible()).toBe(true);
  window.close();
  await vi.waitFor(() => expect(window.isDestroyed()).toBe(true), 10_000);
});

test("a page that would lose something keeps its window, unless somebody closes it", async () => {
  const { open } = running;
  const window = await open(
    `<textarea autofocus style="position: fixed; inset: 0"></textarea>
    <script>addEventListener("beforeunload", (event) => event.preventDefault())</script>`,
  );
  const { page } = window;
  const click = { x: 50, y: 50, button: "left", clickCount: 1 };
  // Browsers heed an objection to leaving only from a page that somebody has used, so the click
  // has to come before the text and the hiding.
  await page.protocol("Input.dispatchMouseEvent", { type: "mousePressed", ...click });
  await page.protocol("Input.dispatchMouseEvent", { type: "mouseReleased", ...click });
  await page.protocol("Input.insertText", { text: "half a thought" });
  // Resolves one timer after the page was asked whether it may go. A page that was closed all the
  // same could not answer any more, so the answer also shows that it lives on.
  const objected = page.evaluate(
    `new Promise((resolve) => addEventListener("beforeunload", () => setTimeout(resolve)))`,
  );
  vi.stubEnv("WAYLAND_DISPLAY", "wayland-0");
  window.hide();
  vi.unstubAllEnvs();
  window.show();
  await objected;
  expect(await page.evaluate(`document.querySelector("textarea").value`)).toBe("half a thought");
  // The page objects here as well, but a window that is closed on purpose goes in spite of it.
  // Only hiding gives way to the objection.
  window.close();
  await vi.waitFor(() => expect(window.isDestroyed()).toBe(true), 10_000);
});

test("a right click leads to a menu whose editing acts where the person was", async () => {
  const { host, open } = running;
  const window = await open(
    `<input value="hello" style="position: fixed; left: 100px; top: 100px">`,
  );
  const { page } = window;
  const seen: ContextMenuRequest[] = [];
  page.onContextMenu((request) => {
    seen.push(request);
    // The menu opens over a field whose text is selected. Its "cut" has to reach that field and
    // selection, although the keys that choose it go to the menu.
    host.menus.popup([{ label: "Cut", role: "cut" }], { window });
  });
  await page.evaluate(`document.querySelector("input").select()`);
  const click = { x: 120, y: 110, button: "right", clickCount: 1 };
  await page.protocol("Input.dispatchMouseEvent", { type: "mousePressed", ...click });
  await page.protocol("Input.dispatchMouseEvent", { type: "mouseReleased", ...click });
  await vi.waitFor(() => expect(seen).toHaveLength(1));
  expect(seen[0]).toMatchObject({ selection: "hello", editable: true, can: { cut: true } });
  await page.evaluate("0");
  await press(page, "ArrowDown");
  await press(page, "Enter");
  const value = () => page.evaluate(`document.querySelector("input").value`);
  await vi.waitFor(async () => expect(await value()).toBe(""));

  host.system.clipboardWriteText("from the shell");
  await vi.waitFor(async () => {
    // Selecting everything before each try makes a late paste replace an earlier one. Without it,
    // two pastes would leave the text there twice and the check could never pass.
    await page.evaluate(`document.querySelector("input").select()`);
    page.edit("paste");
    expect(await value()).toBe("from the shell");
  });
});

/**
 * Opens a menu with this role as its only item and chooses it by keys. The round trip comes first
 * because keys that arrive before the menu does would go to the page.
 */
async function chooseRole(window: HostWindow & { readonly page: ChromiumPage }, role: MenuRole) {
  const { page } = window;
  running.host.menus.popup([{ label: role, role }], { window });
  await page.evaluate("0");
  await press(page, "ArrowDown");
  await press(page, "Enter");
}

test("the menu makes a window as large as its screen, and gives it its size back", async () => {
  const window = await running.open("hello");
  const { page } = window;
  const { windowId } = (await page.protocol("Browser.getWindowForTarget")) as { windowId: number };
  const isNow = (windowState: string) =>
    vi.waitFor(async () => {
      const now = await page.protocol("Browser.getWindowBounds", { windowId });
      expect(now).toMatchObject({ bounds: { windowState } });
    }, 10_000);
  await chooseRole(window, "zoom");
  await isNow("maximized");
  // The role is a switch: chosen again, it gives the window its normal state back.
  await chooseRole(window, "zoom");
  await isNow("normal");
});

test("the menu zooms by the steps of the browser's own keys", async () => {
  // A change of the window's size, as zooming is one, closes its menus a little later.
  const window = await running.open(
    "<script>onresize = () => { document.title = devicePixelRatio }</script>",
  );
  const { page } = window;
  const choose = (role: MenuRole) => chooseRole(window, role);
  // The title is written by the page's resize handler, so a title with the new factor means that
  // this event has passed. A menu opened before that could be closed by it.
  const zoomed = (factor: number) =>
    vi.waitFor(
      async () => expect(Number(await page.evaluate("document.title"))).toBeCloseTo(factor),
      10_000,
    );
  await choose("zoomIn");
  await zoomed(1.1);
  // The second step leads from 1.1 to 1.25, so the steps aren't even ones. The reset returns to 1
  // from either side, as the step down to 0.9 shows.
  await choose("zoomIn");
  await zoomed(1.25);
  await choose("resetZoom");
  await zoomed(1);
  await choose("zoomOut");
  await zoomed(0.9);
  await choose("resetZoom");
  await zoomed(1);
});

test("a question waits for the person, and a closed window answers it", async () => {
  const { host, open } = running;
  const window = await open("");
  const question = { message: "Delete?", buttons: ["Delete", "Keep"] };
  const checkbox = { label: "Don't ask again", checked: true };
  const answer = host.dialogs.message(window, { ...question, checkbox });
  const answered = vi.fn();
  void answer.then(answered);
  // One that comes before the question could be read is none.
  const agree = async () => {
    await press(window.page, "Enter");
    // The press sends no text, so the character that belongs to a real Enter follows on its own.
    await window.page.protocol("Input.dispatchKeyEvent", { type: "char", text: "\r" });
    expect(answered).toHaveBeenCalledWith({ button: 0, checked: true });
  };
  // An Enter that comes too early is ignored, so it is pressed anew every half second until one
  // counts. It chooses the first button, and the box keeps the tick it came with.
  await vi.waitFor(agree, { timeout: 30_000, interval: 500 });
  const left = host.dialogs.message(window, question);
  window.close();
  // Closing the window chooses "Keep", and not the "Delete" that Enter would. Without a checkbox
  // in the question, checked is false.
  expect(await left).toEqual({ button: 1, checked: false });
});

test("a window that is told to stop while it loads is whole in the end", async () => {
  const { host, open } = running;
  const asked = vi.fn(async () => undefined as unknown);
  host.profile.serve("https://parts.localhost", async () => {
    await asked();
    const headers = [["Content-Type", "text/javascript"]] as const;
    return { status: 200, headers, body: new TextEncoder().encode("document.title = 'whole'") };
  });
  const whole = await open(`<script src="https://parts.localhost/a.js"></script>`);
  const { page } = await open("");
  // The addresses of our own windows lead to a place in their page, too.
  const orders = [() => void page.load(`${whole.page.url()}#here`), () => page.reload()];
  for (const order of orders) {
    asked.mockClear();
    // The script's next request never gets an answer, which holds the page in the middle of
    // loading. Later ones are answered at once, so a second attempt can finish.
    asked.mockReturnValueOnce(new Promise(() => undefined));
    order();
    await vi.waitFor(() => expect(asked).toHaveBeenCalledOnce(), 30_000);
    await page.protocol("Page.stopLoading");
    await vi.waitFor(
      async () => expect(await page.evaluate("document.title")).toBe("whole"),
      10_000,
    );
    // One request is the stuck one, the other belongs to the attempt that came after the stop. A
    // third would mean that the page was loaded more often than it needed.
    expect(asked).toHaveBeenCalledTimes(2);
    // The place in the page survives the second attempt, and also the reload in the next round,
    // which starts from this address.
    expect(page.url()).toBe(`${whole.page.url()}#here`);
  }
});

test("a page that never comes is given up", async () => {
  const { host, open } = running;
  // A 204 tells the browser to stay where it is, so no document ever comes of this address,
  // however often it is asked for.
  const answer = vi.fn(async () => ({ status: 204, headers: [], body: null }));
  host.profile.serve("https://nothing.localhost", answer);
  const { page } = await open("");
  await page.load("https://nothing.localhost/");
  // The load above has come to its end although nothing was shown, and the number of attempts
  // stays below ten.
  expect(answer.mock.calls.length).toBeLessThan(10);
}, 60_000);

test("links and scripts can lead nowhere but through the shell", async () => {
  const { open } = running;
  const window = await open(`<a id="out" href="https://example.com/">out</a>
    <a id="window" href="/other" target="_blank">window</a><a id="mail" href="mailto:a@b.example">mail</a>`);
  const { page } = window;
  const asked: string[] = [];
  page.onNavigate((event) => {
    asked.push(`here ${event.url}`);
    // Each navigation is refused, so the page stays and can try the next way out.
    event.cancel();
  });
  page.onNewWindow((url) => asked.push(`window ${url}`));
  const here = page.url();
  for (const id of ["out", "window", "mail"]) {
    await page.evaluate(`document.querySelector("#${id}").click()`);
  }
  await page.evaluate(
    `window.open("https://example.com/opened"); location = "https://example.com/moved"`,
  );
  // The next address is set only after this one was heard, because a new navigation takes the
  // place of one that is still pending.
  await vi.waitFor(() => expect(asked).toContain("here https://example.com/moved"));
  await page.evaluate(`location = "https://cards.localhost/"`);
  // The whole list is compared: each attempt is told exactly once and in order, the link with a
  // target and window.open as windows, the others as navigations. The relative link arrives with
  // the page's own origin.
  await vi.waitFor(() =>
    expect(asked).toEqual([
      "here https://example.com/",
      `window ${ORIGIN}/other`,
      "here mailto:a@b.example",
      "window https://example.com/opened",
      "here https://example.com/moved",
      "here https://cards.localhost/",
    ]),
  );
  expect(page.url()).toBe(here);
  expect(running.host.windows.all().filter((each) => each.page.url() === here)).toHaveLength(1);
});

test("a card's scripts open no links and press no keys; a press of the person's opens one link", async () => {
  const { host, open } = running;
  // The frame's handler feigns a press and a menu key, opens a window, and then reports to its
  // parent. It runs once by a message, without any press, and again by a timer after a true click,
  // when the browser itself would let a script open windows.
  const card = `<body style="margin: 0"><a href="https://example.com/pressed">a link</a><script>
    onmessage = () => {
      dispatchEvent(new PointerEvent("pointerdown"));
      dispatchEvent(new KeyboardEvent("keydown", { key: "k", code: "KeyK", ctrlKey: true }));
      open("https://example.com/unasked");
      parent.postMessage("", "*");
    };
    document.querySelector("a").onclick = () => setTimeout(onmessage);
  </script>`;
  host.profile.serve("https://card.invalid", async () => ({
    status: 200,
    headers: [["Content-Type", "text/html"]],
    body: new TextEncoder().encode(card),
  }));
  // The click below may be repeated until it lands, and each time may tell of the link anew. A set
  // keeps that to one entry.
  const heard = new Set<string>();
  const click = () => heard.add("a menu item");
  host.menus.setApplicationMenu([
    { label: "Go", submenu: [{ label: "Next", accelerator: "CommandOrControl+K", click }] },
  ]);
  const { page } = await open(`<script>acted = 0; onmessage = () => { acted += 1; };</script>
    <iframe sandbox="allow-scripts" src="https://card.invalid/"
      style="position: fixed; left: 0; top: 100px; border: 0"></iframe>`);
  page.onNewWindow((url) => heard.add(`unasked ${url}`));
  page.onNavigate(({ url }) => heard.add(`unasked ${url}`));
  page.onCardLink((url) => heard.add(url));
  await page.evaluate(`frames[0].postMessage("", "*")`);
  // The report is the last thing the handler does, so all its attempts have been made by now.
  await vi.waitFor(async () => expect(await page.evaluate("acted")).toBe(1));
  // The browser finds a frame by what it has painted last.
  await vi.waitFor(async () => {
    // The frame begins at y = 100 and has no margin inside, so y = 108 falls on the first line,
    // where the link is.
    const mouse = { x: 10, y: 108, button: "left", clickCount: 1 };
    await page.protocol("Input.dispatchMouseEvent", { type: "mousePressed", ...mouse });
    await page.protocol("Input.dispatchMouseEvent", { type: "mouseReleased", ...mouse });
    expect(await page.evaluate("acted")).toBeGreaterThan(1);
  });
  expect([...heard]).toEqual(["https://example.com/pressed"]);
  host.menus.setApplicationMenu([]);
});

test("what records keys gets those of the menu, and so do input methods", async () => {
  const { host, open } = running;
  const click = vi.fn();
  host.menus.setApplicationMenu([
    { label: "Go", submenu: [{ label: "Next", accelerator: "CommandOrControl+K", click }] },
  ]);
  const { page } = await open(`<button id="recorder" data-records-keys>Press a key</button>
    <script>keys = []; addEventListener("keydown", ({ key }) => keys.push(key))</script>`);
  // While an element that records keys has the focus, Ctrl+K is left to the page, and the menu
  // item isn't chosen.
  await page.evaluate("recorder.focus()");
  await press(page, "k", "KeyK", CTRL);
  expect(await page.evaluate("keys")).toEqual(["k"]);
  await page.evaluate("recorder.blur()");
  // Browsers report a key that an input method is handling with the key code 229. The menu has to
  // leave it alone, though its code and modifiers match the accelerator.
  const composed = { key: "Process", code: "KeyK", modifiers: CTRL, windowsVirtualKeyCode: 229 };
  await page.protocol("Input.dispatchKeyEvent", { type: "rawKeyDown", ...composed });
  expect(await page.evaluate("keys")).toEqual(["k", "Process"]);
  await press(page, "k", "KeyK", CTRL);
  // Exactly one call over the whole test: only this last press, with neither a recorder nor an
  // input method in play, is the menu's.
  await vi.waitFor(() => expect(click).toHaveBeenCalledOnce());
  expect(await page.evaluate("keys")).toEqual(["k", "Process"]);
  host.menus.setApplicationMenu([]);
});

test("a request that the page drops cancels the shell's stream", async () => {
  const { host, open } = running;
  const { page } = await open("");
  const cancelled = vi.fn();
  host.profile.serve("https://media.localhost", async () => ({
    status: 200,
    headers: [["Access-Control-Allow-Origin", "*"]],
    body: new ReadableStream({
      // The stream gives ten bytes and never closes, so nothing but a cancel can end it. The page
      // aborts as soon as fetch has its answer, with the body still open.
      start: (controller) => controller.enqueue(new Uint8Array(10)),
      cancel: cancelled,
    }),
  }));
  await page.evaluate(`{
    const stop = new AbortController();
    fetch("https://media.localhost/film", { signal: stop.signal }).then(() => stop.abort());
  }`);
  await vi.waitFor(() => expect(cancelled).toHaveBeenCalled(), 30_000);
});

test("films that rest half-way hold up no picture", async () => {
  const { host, open } = running;
  host.profile.serve("https://album.localhost", async ({ url }) => ({
    status: 200,
    headers: [["Access-Control-Allow-Origin", "*"]],
    body: new ReadableStream({
      start(controller) {
        controller.enqueue(new Uint8Array(10));
        // Only the picture comes to an end. Each film keeps its connection open after its first
        // ten bytes.
        if (url.endsWith("picture")) controller.close();
      },
    }),
  }));
  const { page } = await open("");
  // Twenty films rest while the picture is asked for. If all shared one origin with its six
  // connections, the seventh film would already wait for ever.
  const size = page.evaluate(`(async () => {
    for (let film = 0; film < 20; film += 1) await fetch("https://album.localhost/film");
    return (await (await fetch("https://album.localhost/picture")).blob()).size;
  })()`);
  expect(await size).toBe(10);
});

test("a film of 200 MB streams and seeks, and no page finds the port that it comes over", async () => {
  const { host, open } = running;
  const { page } = await open("");
  // The spy lets the true method run and only records the addresses that it returns, which no page
  // gets to see.
  const offered = vi.spyOn(BodyServer.prototype, "offer");
  const MIB = 1024 * 1024;
  host.profile.serve("https://film.localhost", async ({ headers }) => {
    // "bytes=0-" and a missing range both give 0 and the status 200. Any later start gives 206 and
    // the rest of the film.
    const from = Number(/^bytes=(\d+)-/.exec(headers.get("range") ?? "")?.[1] ?? 0);
    const piece = new Uint8Array(MIB);
    let left = 200 * MIB - from;
    return {
      status: from > 0 ? 206 : 200,
      headers: [["Access-Control-Allow-Origin", "*"]],
      body: new ReadableStream({
        pull(controller) {
          controller.enqueue(left < MIB ? piece.subarray(0, left) : piece);
          // Can fall below zero: from 199 MiB + 5 on, MIB - 5 bytes are left, one short piece is
          // sent and left becomes -5. A whole film ends at exactly 0 after 200 pieces, so no empty
          // piece is ever sent.
          left -= MIB;
          if (left <= 0) controller.close();
        },
      }),
    };
  });
  const load = (range: string) =>
    page.evaluate(`(async () => {
      const answer = await fetch("https://film.localhost/", { headers: { Range: "${range}" } });
      let size = 0;
      for await (const chunk of answer.body) size += chunk.length;
      return [answer.url, answer.status, size];
    })()`);
  // The page sees the address that it asked for, and not the one of the port that the bytes came
  // over.
  expect(await load("bytes=0-")).toEqual(["https://film.localhost/", 200, 200 * MIB]);
  expect(await load(`bytes=${199 * MIB + 5}-`)).toEqual([expect.anything(), 206, MIB - 5]);

  // The addresses are in the order of the two loads.
  const [used = "", again = ""] = offered.mock.results.map(({ value }) => String(value));
  offered.mockRestore();
  const onceMore = {
    host: "127.0.0.1",
    port: new URL(used).port,
    headers: { host: new URL(used).host },
  };
  // The name was used up by the page's own load, so the server drops the connection without an
  // answer, and waiting for a response ends in an error.
  await expect(once(get(onceMore), "response")).rejects.toThrow();

  const { host: port } = new URL(again);
  const sandbox = running.openView({
    owner: page,
    host: "curious.invalid",
    background: "#fff",
    content: "page",
    escape: "taken",
    answer: async () => ({ status: 200, headers: [["Content-Type", "text/html"]], body: null }),
  });
  await sandbox.load("/");
  // In "no-cors" mode any answer at all would resolve the fetch, even one that the page may not
  // read, so "refused" means that none came. The socket tries the same port by another way.
  const tries = `Promise.all([
    fetch("http://${port}/", { mode: "no-cors" }).then(() => "answered", () => "refused"),
    new Promise((resolve) => {
      const socket = new WebSocket("ws://${port}/");
      socket.onopen = () => resolve("open");
      socket.onerror = () => resolve("refused");
    }),
  ]).then((found) => { reached = found; })`;
  await sandbox.evaluate(`void ${tries}`);
  // The variable exists only once both attempts are over, so the question is repeated until then.
  await vi.waitFor(async () =>
    expect(await sandbox.evaluate("reached")).toEqual(["refused", "refused"]),
  );
});
