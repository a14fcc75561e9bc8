// What only some documents hold takes much code to read: drawings, and texts of other formats. It
// is fetched for those that have some, before they are read, so that readers needn't wait for it.

import { createLazyLoader, loadedModule } from "@orvane/core/lazy-module";
import type { OfficePackage } from "../package/office-package.ts";
import { holdsMergedParts, textParts } from "./document-file.ts";

type DrawingReader = Pick<typeof import("./drawings/drawing-runs.ts"), "readDrawingRuns">;

let drawings: DrawingReader | undefined;
const mergedTexts = createLazyLoader(() => import("./merged/merged-text.ts"));

const latin = new TextDecoder("latin1");

/** In markup, whatever its prefixes are. The line above notes is drawn, too. */
const drawn = /[:<](?:drawing|pict|object|background|footnoteReference|endnoteReference)\b/;
/** To look through more takes longer than to fetch the code. */
const MOST_BYTES = 512 * 1024;

/**
 * Called before a document is read. False when nothing in it is drawn; without a file, all is made
 * ready. Whoever lays documents out fetches the code for that with the reader of drawings.
 */
export async function prepareReaders(
  loadDrawings: () => Promise<DrawingReader>,
  file?: OfficePackage,
): Promise<boolean> {
  const isMerged = !file || holdsMergedParts(file);
  const hasDrawings = isMerged || holdsDrawings(file);
  const [loaded] = await Promise.all([
    hasDrawings ? loadDrawings() : undefined,
    isMerged && mergedTexts.load(),
  ]);
  drawings ??= loaded;
  return hasDrawings;
}

function holdsDrawings(file: OfficePackage): boolean {
  return textParts(file).some((part) => {
    const markup = file.peek(part);
    if (!markup || markup.length > MOST_BYTES) return true;
    // Elsewhere than in UTF-8, letters have zeros between them.
    return markup.subarray(0, 4).includes(0) || drawn.test(latin.decode(markup));
  });
}

export const readDrawingRuns: DrawingReader["readDrawingRuns"] = (...input) =>
  loadedModule({ loaded: drawings }).readDrawingRuns(...input);

export const readMergedText: typeof import("./merged/merged-text.ts").readMergedText = (...input) =>
  loadedModule(mergedTexts).readMergedText(...input);
