// A loaded deck. Its facts are known from the beginning; its slides arrive in order from
// the worker that reads them, and each can be shown as soon as it is there. Places and
// sizes are EMU.

import { asError, errorCode, WasmTrapError } from "@orvane/core/errors/coded-errors";
import { type PartFailure, PartFailureLog } from "@orvane/core/errors/part-failure-log";
import { releaseRegisteredFaces } from "@orvane/core/fonts/face-registry";
import type { Slide, SlideComment, SlideElement } from "@orvane/core/models/slide";
import { LayoutPublications, tellOfLayout } from "@orvane/core/source/layout-publications";
import {
  type ResourceMetrics,
  ResourceMetricsRecorder,
  resolveResourceOptions,
} from "@orvane/core/worker/resource-metrics";
import { resolveViewerMode } from "@orvane/core/worker/viewer-mode";
import type { SlideTextRunReport } from "@orvane/drawing/paint/element-text-run";
import { paintBeside, type SlidePaintOptions } from "../painter/paint-beside.ts";
import { readRuns } from "../painter/painting-calls.ts";
import {
  type DeckPaintOptions,
  type OpenDeck,
  openDeck,
  type PptxLoadOptions,
} from "./open-deck.ts";
import { resolveSlideLink } from "./slide-links.ts";

/** Only pages without a painting worker need it. */
const slidePainting = () => import("@orvane/drawing/paint/render-slide");

export interface SlideFailure extends PartFailure {
  readonly slideIndex: number;
  readonly partPath?: string;
}

export interface ElementBounds {
  readonly elementId: string;
  readonly bounds: Pick<SlideElement, "x" | "y" | "width" | "height" | "rotation">;
}

export class PptxPresentation {
  readonly paintOptions: DeckPaintOptions;
  readonly publications = new LayoutPublications();
  /** Holds the first failure of each slide. */
  readonly partFailureLog = new PartFailureLog<SlideFailure, number>(
    ({ slideIndex }) => slideIndex,
    (one, other) => one.slideIndex - other.slideIndex,
  );
  readonly #opened: OpenDeck;
  readonly #recorder: ResourceMetricsRecorder;
  readonly #slides: Slide[] = [];
  #layoutFailure: Error | undefined;
  #isDestroyed = false;

  static async load(
    source: string | ArrayBuffer,
    options: PptxLoadOptions = {},
  ): Promise<PptxPresentation> {
    const { policy, onResourceMetrics, debug } = resolveResourceOptions(options);
    const recorder = new ResourceMetricsRecorder({
      enabled: true,
      format: "pptx",
      mode: resolveViewerMode(options),
      policy,
      onMetrics: onResourceMetrics,
      emitToConsole: debug,
    });
    let deck: PptxPresentation | undefined;
    try {
      const opened = await openDeck(source, options, policy, recorder);
      deck = new PptxPresentation(opened, recorder);
      const opening = deck;
      tellOfLayout(opening, () => opening.availableSlideCount, options);
      deck.#readSlides();
      await (options.progressiveLayout ? deck.publications.begun : deck.publications.ended);
      recorder.succeed({ slides: deck.slideCount });
      return deck;
    } catch (error) {
      deck?.destroy();
      recorder.fail(error);
      throw error;
    }
  }

  private constructor(opened: OpenDeck, recorder: ResourceMetricsRecorder) {
    this.#opened = opened;
    this.#recorder = recorder;
    this.paintOptions = opened.paintOptions;
  }

  get slideCount(): number {
    return this.#opened.facts.slideCount;
  }

  get slideWidth(): number {
    return this.#opened.facts.slideWidth;
  }

  get slideHeight(): number {
    return this.#opened.facts.slideHeight;
  }

  /** The slides before this index can be shown. */
  get availableSlideCount(): number {
    return this.#slides.length;
  }

  get layoutComplete(): boolean {
    return this.#slides.length === this.slideCount;
  }

  /** Why the remaining slides cannot be had. */
  get layoutFailure(): Error | undefined {
    return this.#layoutFailure;
  }

  /** Fails when the remaining slides cannot be had. */
  waitUntilLayoutComplete(): Promise<void> {
    return this.publications.ended;
  }

  /** Undefined until it is available. */
  slideAt(index: number): Slide | undefined {
    return this.#slides[index];
  }

  /** This, notes and comments are known once the slide is available. */
  isHidden(index: number): boolean {
    return this.#slides[index]?.hidden ?? false;
  }

  /** What the speaker wrote below the slide. */
  getNotes(index: number): string | undefined {
    return this.#slides[index]?.notes;
  }

  getComments(index: number): readonly SlideComment[] {
    return this.#slides[index]?.comments ?? [];
  }

  /**
   * The bounds come in the order of the slide's elements. Those that the slide does not
   * have are left out.
   */
  async getElementBoundsByIds(
    index: number,
    elementIds: readonly string[],
  ): Promise<ElementBounds[]> {
    if (!this.#slides[index]) await this.waitUntilLayoutComplete();
    return this.elementBounds(index, elementIds);
  }

  /** The same of a slide that is available; nothing of others. */
  elementBounds(index: number, elementIds: readonly string[]): ElementBounds[] {
    const elements = this.#slides[index]?.elements ?? [];
    return elements.flatMap(({ id, x, y, width, height, rotation }) =>
      id !== undefined && elementIds.includes(id)
        ? [{ elementId: id, bounds: { x, y, width, height, rotation } }]
        : [],
    );
  }

  /**
   * The slide is painted in the worker, or on the page's thread where that cannot be had. A
   * closed deck paints nothing.
   */
  async paintSlide(
    canvas: HTMLCanvasElement,
    slide: Slide,
    options: SlidePaintOptions,
    onTextRun?: (run: SlideTextRunReport) => void,
  ): Promise<void> {
    if (this.#isDestroyed) return;
    const { slideWidth, slideHeight } = this;
    const { painter } = this.#opened;
    let shown = slide;
    if (painter?.isUsable && slide.parseError === undefined) {
      try {
        return await paintBeside(painter, canvas, slide, options, onTextRun);
      } catch (error) {
        if (painter.isUsable) {
          if (!(error instanceof WasmTrapError)) throw error;
          // What has brought a worker down would do worse to the page.
          const { message } = error;
          this.partFailureLog.add({ slideIndex: slide.index, message });
          shown = { ...slide, parseError: message };
        }
      }
    }
    const all = { ...this.paintOptions, ...options };
    const { renderSlide } = await slidePainting();
    await renderSlide(canvas, shown, slideWidth, slideHeight, all, onTextRun);
  }

  /** The texts of a slide as they are painted when it is so many pixels wide. */
  async collectSlideRuns(index: number, width: number): Promise<readonly SlideTextRunReport[]> {
    if (!this.#slides[index]) await this.waitUntilLayoutComplete();
    const slide = this.#slides[index];
    if (!slide) return [];
    // Nobody looks at it: it needs no pictures, and hardly any pixels.
    const unseen = { width, dpr: 1 / 64 };
    const { painter } = this.#opened;
    if (painter?.isUsable && slide.parseError === undefined) {
      const request = { ...unseen, wantsRuns: true, wantsPicture: false };
      try {
        const painted = await painter.paint(slide, request, () => true);
        return painted ? readRuns(painted) : [];
      } catch (error) {
        // One slide that cannot be painted does not keep the others from being searched.
        if (painter.isUsable && error instanceof WasmTrapError) return [];
        if (painter.isUsable) throw error;
      }
    }
    const runs: SlideTextRunReport[] = [];
    const { renderSlide } = await slidePainting();
    await renderSlide(
      new OffscreenCanvas(1, 1),
      slide,
      this.slideWidth,
      this.slideHeight,
      { ...this.paintOptions, fetchImage: undefined, fetchMedia: undefined, ...unseen },
      (run) => runs.push(run),
    );
    return runs;
  }

  resolveInternalTarget(ref: string, currentIndex: number): number | undefined {
    return resolveSlideLink(ref, currentIndex, this.#opened.facts.slides);
  }

  get partFailures(): readonly SlideFailure[] {
    return this.partFailureLog.list;
  }

  getResourceMetrics(): ResourceMetrics | undefined {
    return this.#recorder.metrics;
  }

  destroy(): void {
    this.#isDestroyed = true;
    this.#opened.painter?.destroy();
    this.#opened.reader.close();
    releaseRegisteredFaces(this.#opened.fonts.faces);
    this.#opened.sourceFonts.release();
    this.#opened.officeFonts.release();
    this.publications.close();
    this.partFailureLog.close();
  }

  async #readSlides(): Promise<void> {
    let hasFailed = false;
    if (this.slideCount === 0) this.#publish();
    while (!this.layoutComplete) {
      try {
        for await (const slide of this.#opened.reader.readPieces(this.#slides.length)) {
          this.#addSlide(slide);
          hasFailed = false;
        }
      } catch (failure) {
        if (this.#isDestroyed) return;
        const error = asError(failure);
        // One slide may bring the worker down; when the next does too, it is not the slide.
        if (hasFailed || errorCode(error) === "ooxml-resource-limit") return this.#publish(error);
        hasFailed = true;
        this.#addSlide(this.#unreadableSlide(error.message));
      }
    }
  }

  #addSlide(slide: Slide): void {
    const slideIndex = this.#slides.push(slide) - 1;
    const { parseError, partFailures = [] } = slide;
    if (parseError !== undefined) this.partFailureLog.add({ slideIndex, message: parseError });
    for (const failure of partFailures) this.partFailureLog.add({ slideIndex, ...failure });
    this.#publish();
  }

  #unreadableSlide(parseError: string): Slide {
    const previous = this.#slides.at(-1);
    const slideNumber = (previous?.slideNumber ?? 0) + 1;
    const index = this.#slides.length;
    return { index, slideNumber, parseError, elements: [], elementSources: [] };
  }

  #publish(error?: Error): void {
    this.#layoutFailure = error;
    const { layoutComplete: complete } = this;
    this.publications.publish({ exact: complete, complete, error });
  }
}
