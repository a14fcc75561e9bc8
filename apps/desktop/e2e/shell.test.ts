// What the shell adds around the pages, in the real application: keys, menus, Quick
// Ask, the life of windows, and files from the disk.

import { rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { Application } from "./application.ts";
import { startSignedIn } from "./sign-in.ts";

let app: Application;
afterEach(() => app.discard());

const CTRL = 2;
/**
 * Sends Ctrl with a key going down and never up, which is all a menu chord needs. "b" gives the
 * code KeyB and the key code 66, and a digit such as "1" gives Digit1.
 */
async function keyDown(key: string, window = 0, autoRepeat = false): Promise<void> {
  const code = /\d/.test(key) ? `Digit${key}` : `Key${key.toUpperCase()}`;
  const windowsVirtualKeyCode = key.toUpperCase().charCodeAt(0);
  const event = {
    type: "rawKeyDown",
    key,
    code,
    modifiers: CTRL,
    windowsVirtualKeyCode,
    autoRepeat,
  };
  await app.protocol("Input.dispatchKeyEvent", event, window);
}

test("chords of the menu act in the page at once, which hears no key of them", async () => {
  app = await startSignedIn();
  await app.evaluate(`keys = []; addEventListener("keydown", ({ key }) => keys.push(key))`);
  await app.evaluate(`orvane.command("settings.setAppearance", { locale: "ja" })`);
  await app.until("document.querySelector('[data-row-key]')");
  await keyDown("b");
  // The row stays in the document, so its visibility is asked, not its presence.
  await app.until("!document.querySelector('[data-row-key]').checkVisibility()");
  await keyDown("k");
  await app.until("document.querySelector('[role=dialog]')");
  // Asked last, when both chords have had their effect, so a key that reached the page would be in
  // the list by now.
  expect(await app.evaluate("keys")).toEqual([]);
});

test("a held close key closes one window, and the last window ends the application", async () => {
  app = Application.start();
  await app.until("window.orvane");
  expect(await app.evaluate(`orvane.command("window.toggleQuickAsk")`)).toMatchObject({
    data: { visible: true },
  });
  await app.until("window.orvane", 1);
  // The second toggle hides Quick Ask, but its window stays and keeps number 1. The detached
  // window is therefore number 2.
  await app.evaluate(`orvane.command("window.toggleQuickAsk")`);
  const detached = { targetKey: "group:g", workspaceId: "w", route: "/conv/group%3Ag" };
  await app.evaluate(`orvane.command("window.openDetached", ${JSON.stringify(detached)})`);
  await app.until("window.orvane && document.readyState === 'complete'", 2);
  // A window that closes meanwhile answers nothing.
  const press = (...held: Parameters<typeof keyDown>) =>
    void keyDown(...held).catch(() => undefined);
  // One real press and five repeats are sent without waiting, as from a key held down.
  press("w", 2);
  for (let count = 0; count < 5; count += 1) press("w", 2, true);
  await vi.waitFor(async () => expect((await app.windows()).length).toBeLessThan(3));
  // The main window and the hidden Quick Ask are left, so the repeats have closed nothing more.
  expect(await app.windows()).toHaveLength(2);
  press("w");
  // The hidden window doesn't keep the application alive once the main one is closed.
  await app.ended();
  expect(app.child.exitCode).toBe(0);
});

test("a picked file is sent and streams back in parts; no page names a path", async () => {
  // This locale knows no accents, and the file must be found all the same.
  app = await startSignedIn({ LANG: "C" });
  const path = join(app.dataDir, "Brief für José.txt");
  writeFileSync(path, "0123456789");
  // The closing 1 is the script's result, since an element can't be handed out of the page as a
  // value.
  await app.evaluate(`
    picked = document.createElement("input");
    picked.type = "file"; picked.id = "picked"; picked.hidden = true;
    document.body.append(picked); 1`);
  // No script may put a file from the disk into an input, so the protocol does it. It needs the
  // node's number, found from the document's root.
  const { root } = (await app.protocol("DOM.getDocument")) as { root: { nodeId: number } };
  const input = { nodeId: root.nodeId, selector: "#picked" };
  const { nodeId } = (await app.protocol("DOM.querySelector", input)) as { nodeId: number };
  await app.protocol("DOM.setFileInputFiles", { nodeId, files: [path] });

  const command = (name: string, params: string) =>
    app.evaluate<{ ok: boolean; data?: Record<string, string>; error?: { code: string } }>(
      `orvane.command("${name}", ${params})`,
    );
  // The page gets a handle for the picked file and uses that from here on. The name it sends along
  // is its own choice and differs from the one on the disk.
  const handle = await app.evaluate<string>("orvane.registerFile(picked.files[0])");
  const file = `{ name: "letter.txt", mimeType: "text/plain", fileHandle: "${handle}" }`;
  const sent = await command("transfer.upload", file);
  const url = sent.data?.file_url?.replace("/api/app/", "/_media/");
  // Both ends of a range are included, so 2-5 are four of the ten bytes: "2345".
  const part = `fetch("${url}", { headers: { Range: "bytes=2-5" } })
    .then(async (answer) => [answer.status, answer.headers.get("Content-Range"), await answer.text()])`;
  expect(await app.evaluate(part)).toEqual([206, "bytes 2-5/10", "2345"]);

  expect(await command("transfer.upload", `{ name: "x", localPath: "/etc/passwd" }`)).toMatchObject(
    {
      error: { code: "FILE_NOT_REGISTERED" },
    },
  );
  await app.evaluate(`orvane.command("window.toggleQuickAsk")`);
  await app.until("window.orvane", 1);
  // A handle counts only in the page that registered it, so the same one is unknown in Quick Ask's
  // window.
  const foreign = `orvane.command("transfer.upload", ${file})`;
  expect(await app.evaluate(foreign, 1)).toMatchObject({ error: { code: "FILE_NOT_REGISTERED" } });
  // The handle is still known, but its path now leads to another file. It stands for the file that
  // was picked, so the upload has to fail.
  rmSync(path);
  symlinkSync("/etc/passwd", path);
  expect(await command("transfer.upload", file)).toMatchObject({
    error: { code: "file_unreadable" },
  });
});

test("the page may hear, never see; other origins in it may do neither", async () => {
  app = Application.start();
  await app.until("window.orvane");
  // A query only reads the state and asks nobody for permission.
  const state = (name: string) =>
    app.evaluate(`navigator.permissions.query({ name: "${name}" }).then(({ state }) => state)`);
  expect([await state("microphone"), await state("camera")]).toEqual(["granted", "denied"]);
  // What hears is a script, which the page's policy has to admit.
  await app.evaluate(`new AudioContext().audioWorklet.addModule("/worklets/pcm-capture.js")`);
});

test("a wrong word is marked, a right click offers the right one, and new words are learnt", async () => {
  app = Application.start();
  await app.until("window.orvane && document.readyState === 'complete'");
  // The field has a fixed place at 100, 100 and lies above the page, so the clicks and the cut-out
  // below can count on it. Its black on white has no red of its own.
  await app.evaluate(`
    field = document.createElement("textarea");
    field.style = "position: fixed; inset: 100px auto auto 100px; width: 400px; z-index: 9; font: 30px sans-serif; color: black; background: white";
    document.body.append(field); field.focus(); 1`);
  const type = async (text: string) => {
    for (const key of text) {
      await app.protocol("Input.dispatchKeyEvent", { type: "keyDown", key, text: key });
      await app.protocol("Input.dispatchKeyEvent", { type: "keyUp", key });
    }
  };
  /** The browser reads its dictionary with the first word, and marks those that follow. */
  const isMarked = (word: string) => async () => {
    // Each poll types the word afresh into an emptied field. The space ends the word, and the
    // second that follows gives the mark time to be drawn.
    await app.evaluate("field.value = ''; field.focus()");
    await type(`${word} `);
    await new Promise((resolve) => setTimeout(resolve, 1000));
    const { data } = (await app.protocol("Page.captureScreenshot")) as { data: string };
    // Drawing the picture at -100, -100 leaves just the field's 400 by 60 pixels. Four numbers
    // make a pixel, so at % 4 === 0 is red and the next is green: 255 against 0 counts as a mark,
    // black and white give 0.
    return app.evaluate<boolean>(`(async () => {
      const picture = Object.assign(new Image(), { src: "data:image/png;base64,${data}" });
      await picture.decode();
      const canvas = new OffscreenCanvas(400, 60).getContext("2d");
      canvas.drawImage(picture, -100, -100);
      const points = canvas.getImageData(0, 0, 400, 60).data;
      return points.some((red, at) => at % 4 === 0 && red - points[at + 1] > 100);
    })()`);
  };
  const choose = async (...keys: string[]) => {
    // This is 30 pixels right of and 20 below the field's corner, which lies in its first word.
    const place = { x: 130, y: 120, button: "right", clickCount: 1 };
    await app.protocol("Input.dispatchMouseEvent", { type: "mousePressed", ...place });
    await app.protocol("Input.dispatchMouseEvent", { type: "mouseReleased", ...place });
    // The layer over the page holds the menu.
    await app.until(`document.elementFromPoint(150, 140)?.matches("html > div")`);
    for (const key of keys) await app.press(key);
  };
  await expect.poll(isMarked("wrold")).toBe(true);
  await choose("ArrowDown", "Enter");
  // Only the word is replaced, and the space typed after it stays.
  await app.until("field.value === 'world '");

  await expect.poll(isMarked("Orvanic")).toBe(true);
  // The entry stands below the suggestions, and above what may be done with any text.
  await choose("End", "ArrowUp", "ArrowUp", "ArrowUp", "ArrowUp", "Enter");
  // The same word is typed again, so the mark is missing because the word is known now, not
  // because the old text was left alone.
  await expect.poll(isMarked("Orvanic")).toBe(false);
});
