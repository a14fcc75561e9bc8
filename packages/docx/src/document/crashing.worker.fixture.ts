// Shows three empty pages, and comes down over the second one; and over a file that says so.

import { serveDocument } from "@orvane/core/worker/serve-document";
import type { PageCalls, WorkerCalls } from "./document-calls.ts";

/**
 * The error is reported before the loop, which never gives the thread back: calls that wait for an
 * answer then get none.
 */
function crash(): never {
  reportError(new Error("out of memory"));
  for (;;);
}

/**
 * A page without any content, the same for every page number.
 */
const nothing = { paragraphs: [], fonts: [], transforms: [], runs: [], elements: [], comments: [] };

const page = serveDocument<Partial<WorkerCalls>, PageCalls>({
  addFace() {},
  removeFace() {},
  giveUp() {},
  async openDocument({ file }) {
    if ((await new Response(file).text()) === "crash") crash();
    return { hasRevisions: false, showsRevisions: false, comments: [], parseError: undefined };
  },
  async layOut({ layout }) {
    // All three pages are told at once and as complete, so a failure can only come with the
    // painting.
    const pages = [0, 1, 2].map(() => ({ widthPt: 72, heightPt: 72, bookmarks: [], comments: [] }));
    await page.call("onPages", { layout, from: 0, pages, isComplete: true });
  },
  async paint({ page: index }) {
    // Pages count from 0, so this is the second.
    if (index === 1) crash();
    return { picture: await createImageBitmap(new ImageData(1, 1)), failures: [] };
  },
  async readPage() {
    return { record: JSON.stringify(nothing), letters: new ArrayBuffer(0) };
  },
});
