// The records of an enhanced metafile that collect a path and then fill, stroke or clip with
// it, and those that clip to a region.

import { clipAround, clipTo, selectClip } from "../clip.ts";
import { type CollectedPath, type DeviceContext, report } from "../device-context.ts";
import { deviceToCanvas } from "../mapping.ts";
import { Outline, rectanglesOutline } from "../outline.ts";
import { fillOutline, strokeOutline } from "../painting.ts";
import type { Numbers, RecordCursor } from "../record-cursor.ts";
import type { EmfHandlers } from "./handlers.ts";

/**
 * GDI's numbers for combining regions. Its modes 2 and 3, union and exclusive or, are not carried
 * out here and are reported.
 */
const AND = 1;
const DIFFERENCE = 4;
const COPY = 5;

export const pathRecords: EmfHandlers = {
  // Drops an earlier path, whether finished or not. The new one cannot be painted or clipped with
  // until ENDPATH marks it as finished.
  BEGINPATH: ({ now }) => {
    now.path = { outline: new Outline(new Path2D()), commands: 0, isOpen: true };
  },
  ENDPATH: ({ now }) => {
    if (now.path) now.path.isOpen = false;
  },
  CLOSEFIGURE: ({ now, paintBudget }) => {
    // Outside a path that is being collected there is no figure to close, and a finished path must
    // not change any more.
    if (!now.path?.isOpen) return;
    paintBudget.close(now.path.outline);
    now.path.outline.close();
  },
  ABORTPATH: ({ now }) => {
    now.path = undefined;
  },
  FILLPATH: (dc) => {
    const path = takePath(dc);
    if (path) fillOutline(dc, path.outline);
  },
  STROKEPATH: (dc) => {
    const path = takePath(dc);
    if (path) strokeOutline(dc, path.outline);
  },
  // The path is taken once for both steps, since a second takePath would find none. The stroke
  // comes last so that the fill does not cover its inner half.
  STROKEANDFILLPATH: (dc) => {
    const path = takePath(dc);
    if (!path) return;
    fillOutline(dc, path.outline);
    strokeOutline(dc, path.outline);
  },
  WIDENPATH: (dc) => {
    // The finished path stays as it was, not widened, for the record that uses it next.
    if (dc.now.path?.isOpen === false) report(dc, "WIDENPATH");
  },
  SELECTCLIPPATH: (dc, record) => {
    // A record too short to hold a mode counts as an intersection.
    const mode = record.remaining >= 4 ? record.u32() : AND;
    const path = takePath(dc);
    if (!path) return;
    if (mode === DIFFERENCE) {
      clipAround(dc, path.outline);
      return;
    }
    // Without an old clip, the clipTo below leaves the path alone as the clip. Modes that are not
    // known are reported and then intersect, like AND.
    if (mode === COPY) dc.now.clip = undefined;
    else if (mode !== AND) report(dc, `SELECTCLIPPATH (mode ${mode})`);
    clipTo(dc, path.outline, dc.now.fillRule);
  },
  EXTSELECTCLIPRGN: selectRegion,
};

/** A path that is still being collected stays. */
function takePath({ now }: DeviceContext): CollectedPath | undefined {
  const { path } = now;
  // One test covers both a missing path and an open one. A finished path is removed as it is
  // handed out, so it serves a single record.
  if (path?.isOpen !== false) return undefined;
  now.path = undefined;
  return path;
}

/** Regions of a clip are in pixels of the device. */
function selectRegion(dc: DeviceContext, record: RecordCursor): void {
  const [size, mode] = [record.u32(), record.u32()];
  // Copying an empty region lifts the clip. This has to be settled before readRegion, because no
  // region data follows in that case.
  if (mode === COPY && size === 0) {
    dc.now.clip = undefined;
    return;
  }
  const rectangles = readRegion(record);
  const toCanvas = deviceToCanvas(dc);
  if (mode === COPY) {
    selectClip(dc, rectangles, toCanvas);
  } else if (mode === DIFFERENCE) {
    clipAround(dc, rectanglesOutline(rectangles, toCanvas));
  } else if (mode === AND) {
    clipTo(dc, rectanglesOutline(rectangles, toCanvas));
  } else {
    // Unlike in SELECTCLIPPATH, the clip stays as it was.
    report(dc, `EXTSELECTCLIPRGN (mode ${mode})`);
  }
}

/** Left, top, right and bottom of each rectangle. */
export function readRegion(record: RecordCursor): Numbers {
  // The region's header has its size and type before the count, then the data size and the
  // bounding rectangle, 4 + 16 bytes. Three rectangles make 12 numbers.
  record.skip(8);
  const count = record.u32();
  record.skip(20);
  return record.numbers(count * 4, 32);
}
