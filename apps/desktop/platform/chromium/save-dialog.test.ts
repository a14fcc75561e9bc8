/*
 * Runs the real SaveDialog, its body server and a real DevToolsSession against a browser made of
 * plain objects. The script meant for the extension's worker is run right here, with a made-up
 * download interface as its "chrome". Each case sets what the person answers, and checks what
 * choosePlace gives and whether the download was called off.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { BodyServer } from "./body-server.ts";
import type { Browser } from "./browser-process.ts";
import { type DevToolsConnection, DevToolsSession } from "./devtools.ts";
import { SaveDialog } from "./save-dialog.ts";

type Change = Readonly<Record<string, { readonly current: string }>>;

/** What the browser offers its extensions, and a person who gives this answer. */
function browserWith(answer: Change) {
  // Shared by the download and its cancelling: both report to whoever listens at that moment.
  // Cancelling reports USER_CANCELED itself, so the dialog has to stop listening first, or a
  // chosen place might come out as null.
  const listeners = new Set<(change: object) => void>();
  const tell = (change: object) => {
    for (const listener of listeners) listener(change);
  };
  const downloads = {
    onChanged: {
      addListener: (listener: (change: object) => void) => listeners.add(listener),
      removeListener: (listener: (change: object) => void) => listeners.delete(listener),
    },
    download: vi.fn(async () => {
      // Another download's end comes first. A dialog that didn't compare the number would take it
      // for the person's answer and give null.
      setTimeout(tell, 0, { id: 1, error: { current: "USER_CANCELED" } });
      setTimeout(tell, 5, { id: 2, ...answer });
      return 2;
    }),
    cancel: vi.fn(async (id: number) => tell({ id, error: { current: "USER_CANCELED" } })),
    erase: async () => undefined,
  };
  // Answers as the protocol does: a script that throws or rejects is no failed call, but a result
  // with exceptionDetails.
  const evaluate = async ({ expression }: { expression: string }) => {
    const run = new Function("chrome", `return ${expression}`);
    try {
      return { result: { value: await run({ downloads }) } };
    } catch (error) {
      return { result: {}, exceptionDetails: { text: String(error) } };
    }
  };
  // Just enough for the extension to start: its id, and a worker whose address has the same id.
  // Other methods get an empty object.
  const answers: Readonly<Record<string, object>> = {
    "Extensions.loadUnpacked": { id: "ours" },
    "Target.getTargets": { targetInfos: [{ url: "chrome-extension://ours/worker.js" }] },
  };
  const pipe = { call: async (_method: string, params: never) => evaluate(params) };
  const connection = {
    browser: { call: async (method: string) => answers[method] ?? {} },
    session: (id: string) => new DevToolsSession(pipe as unknown as DevToolsConnection, id),
  };
  return { browser: { connection } as unknown as Browser, downloads };
}

// The last column counts the calls of cancel. Only a chosen place leaves a download running; after
// a no or an error it has already ended.
test.each([
  ["a place", { filename: { current: "/home/ada/Plan.txt" } }, "/home/ada/Plan.txt", 1],
  ["a no", { error: { current: "USER_CANCELED" } }, null, 0],
  ["a full disk", { error: { current: "FILE_NO_SPACE" } }, /FILE_NO_SPACE/, 0],
])(
  "the browser's dialog tells of %s, and nothing is written",
  async (_name, answer, told, calledOff) => {
    const bodies = new BodyServer();
    await bodies.start();
    const { browser, downloads } = browserWith(answer);
    // Stands in for the profile, in which the dialog uses a folder named "saving".
    const folder = mkdtempSync(join(tmpdir(), "orvane-save-"));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const dialog = new SaveDialog(
      async () => browser,
      bodies,
      () => folder,
    );
    const chosen = dialog.choosePlace({ defaultPath: "Plan.txt", content: "" });
    // A full disk has to reject with the browser's own reason, so that it can't be mistaken for a
    // no, which is null.
    if (told instanceof RegExp) await expect(chosen).rejects.toThrow(told);
    else expect(await chosen).toBe(told);
    expect(downloads.cancel).toHaveBeenCalledTimes(calledOff);
  },
);
