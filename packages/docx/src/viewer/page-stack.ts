// Where the pages of a viewer lie: one below the other, each in its own size. Lengths are
// CSS pixels.

import type { ViewerLayoutMetrics } from "@orvane/core/viewer/layout-metrics";
import {
  computeScrollGeometry,
  positionAt,
  type ScrollGeometry,
  type UnitRange,
  type UnitStack,
  visibleRangeOf,
} from "@orvane/core/viewer/unit-range";
import type { ContentSize } from "@orvane/core/viewer/zoom-steps";
import type { DocxDocument } from "../document/docx-document.ts";

const pixelsPerPt = 4 / 3;

export interface PageStackHooks {
  readonly metrics: ViewerLayoutMetrics;
  document(): DocxDocument | undefined;
  scale(): number;
}

/**
 * Offsets, total height and visible ranges come from the last measure, whereas count, width and
 * height ask the document and the zoom each time. They agree only once measure has run after a
 * change.
 */
export class PageStack implements UnitStack {
  readonly #hooks: PageStackHooks;
  #geometry: ScrollGeometry = { offsets: [], totalHeight: 0 };
  #widest: ContentSize | undefined;

  constructor(hooks: PageStackHooks) {
    this.#hooks = hooks;
  }

  /** After every change of the pages or of the zoom. */
  measure(): void {
    const { metrics } = this.#hooks;
    const heights = Array.from({ length: this.count() }, (_, page) => this.height(page));
    this.#geometry = computeScrollGeometry(heights, metrics.gap(), metrics.verticalPadding());
    // Looked for again when next asked, since the pages may have changed.
    this.#widest = undefined;
  }

  /** Of the widest page, at zoom 1. */
  widestPage(): ContentSize | undefined {
    // While there are no pages the result is undefined and is not kept, so the next call looks
    // again.
    this.#widest ??= this.#findWidest();
    return this.#widest;
  }

  /**
   * These are arrow functions in fields, so they keep their stack when passed around on their own.
   */
  readonly count = (): number => this.#hooks.document()?.pageCount ?? 0;
  readonly offset = (page: number): number => this.#geometry.offsets[page] ?? 0;
  readonly width = (page: number): number => this.pointsToPixels(this.#page(page)?.widthPt);
  readonly height = (page: number): number => this.pointsToPixels(this.#page(page)?.heightPt);
  readonly indexAt = (offset: number): number => positionAt(this.#geometry, offset);
  readonly totalHeight = (): number => this.#geometry.totalHeight;

  rangeAt(offset: number, viewportHeight: number, overscan: number): UnitRange {
    return visibleRangeOf(this.#geometry, offset, viewportHeight, overscan);
  }

  /**
   * A page that is not there has no points and so takes 0 pixels. At scale 1.5, 595 points are
   * 1190 pixels.
   */
  pointsToPixels(points = 0): number {
    return points * pixelsPerPt * this.#hooks.scale();
  }

  #page(page: number) {
    return this.#hooks.document()?.pageSizeAt(page);
  }

  #findWidest(): ContentSize | undefined {
    let widest: ContentSize | undefined;
    for (let index = 0; index < this.count(); index += 1) {
      const { widthPt = 0, heightPt = 0 } = this.#page(index) ?? {};
      const contentWidth = widthPt * pixelsPerPt;
      // Of equally wide pages the first one stays, and the height is that of the same page.
      if (widest && widest.contentWidth >= contentWidth) continue;
      widest = { contentWidth, contentHeight: heightPt * pixelsPerPt };
    }
    return widest;
  }
}
