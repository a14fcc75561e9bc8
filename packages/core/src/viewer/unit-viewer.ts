// Shows one unit of a document at a time, on a canvas that stays its caller's.

import { supersedePaints } from "../canvas/paint-turns.ts";
import { CanvasHostWrapper } from "./canvas-host.ts";
import { CanvasSlotRenderer } from "./canvas-slot-renderer.ts";
import { CloseUps } from "./close-ups.ts";
import type { FormatTypes } from "./document-format.ts";
import {
  DocumentViewer,
  type DocumentViewerOptions,
  type DocumentViewerSetup,
  type ViewerSurface,
} from "./document-viewer.ts";
import { defaultDevicePixelRatio } from "./layout-metrics.ts";
import { createUnitSlot, type UnitSlot } from "./page-slot.ts";
import { VisibleIndexNotifier } from "./visible-index.ts";
import {
  type ContentSize,
  clampZoom,
  fitZoom,
  type ZoomFit,
  zoomInStep,
  zoomOutStep,
} from "./zoom-steps.ts";

export interface UnitViewerOptions<Types extends FormatTypes> extends DocumentViewerOptions<Types> {
  /** CSS pixels, until a zoom is set. By default pages have their own size, and slides the canvas's. */
  readonly width?: number | undefined;
  readonly dpr?: number | undefined;
  /** 0.1 and 4 by default. */
  readonly zoomMin?: number | undefined;
  readonly zoomMax?: number | undefined;
  /** What units are fitted into; by default the element that holds the canvas. */
  readonly container?: HTMLElement | undefined;
  /**
   * Called after the attempt to repaint has ended, and only if the clamped scale differs from the
   * one before.
   */
  readonly onScaleChange?: ((scale: number) => void) | undefined;
}

export interface UnitViewerSetup<
  Types extends FormatTypes,
  Options extends UnitViewerOptions<Types>,
> extends DocumentViewerSetup<Types, Options> {
  readonly canvas: HTMLCanvasElement;
  /** Called when another unit is shown, and when more units have come. */
  readonly onUnitChange?:
    | ((unit: number, unitCount: number, layoutComplete: boolean) => void)
    | undefined;
}

/**
 * Stands in while there is no document: the height becomes 0, and the scale 1 unless a width or a
 * zoom is set.
 */
const noSize: ContentSize = { contentWidth: 0, contentHeight: 0 };

/**
 * One slot serves for all units and is filed anew under the unit it shows, so the map has one
 * entry at most. Navigation and zooming both go through show, which waits for the unit, makes it
 * the current one, paints it and then gives notice. Each wait may be overtaken by a newer request,
 * so the request number is compared again after it.
 */
export abstract class UnitViewer<
  Types extends FormatTypes,
  Options extends UnitViewerOptions<Types>,
> extends DocumentViewer<Types, Options> {
  readonly canvasElement: HTMLCanvasElement;
  protected readonly surface: ViewerSurface;
  readonly #host: CanvasHostWrapper;
  readonly #slot: UnitSlot;
  /** Tells of the unit that is asked for, while the slot still shows another. */
  readonly #loading: UnitSlot["loading"];
  /** The slot, under the unit that it shows. */
  readonly #slots = new Map<number, UnitSlot>();
  readonly #painter: CanvasSlotRenderer<Types["run"]>;
  readonly #closeUps: CloseUps;
  readonly #listeners = new AbortController();
  readonly #notices: VisibleIndexNotifier;
  #unit = 0;
  /**
   * Undefined until a zoom is set; so long, the first width decides the scale.
   */
  #scale: number | undefined;
  /** Counts what the reader asks for; whatever was asked for before has no effect. */
  #request = 0;

  protected constructor(setup: UnitViewerSetup<Types, Options>) {
    super(setup);
    const { canvas, options, format, onUnitChange } = setup;
    this.canvasElement = canvas;
    this.#host = new CanvasHostWrapper(canvas, {
      wrapperCssText: "position:relative;display:inline-block;vertical-align:top",
      forceDisplayBlock: true,
    });
    const { wrapper } = this.#host;
    const { loading, ...slot } = createUnitSlot(wrapper, canvas, {
      textSelection: options.enableTextSelection,
      elementSelection: options.enableElementSelection,
      ...(format.createLoading && { createLoading: format.createLoading }),
    });
    // The painter gets the slot without its loading indicator, because this class switches that
    // itself: it must also cover the wait for a unit the slot does not hold yet.
    this.#slot = { ...slot, loading: undefined };
    this.#loading = loading;
    // Sizes are handed on as functions, since unit and zoom change after the constructor has run.
    const width = () => this.#width();
    const height = () => this.#height();
    const isSearched = (unit: number) => this.isSearched(unit);
    this.surface = { wrapper, slots: () => this.#slots, width, height, isSearched };
    const { paintHooks } = this;
    const scale = () => this.getScale();
    const reportError = (error: unknown) => this.errors.report(error);
    this.#closeUps = new CloseUps({
      scale,
      width,
      height,
      reportError,
      paint: paintHooks.paint,
      dpr: () => options.dpr ?? defaultDevicePixelRatio(),
      slots: () => this.#slots.values(),
    });
    const closeUps = this.#closeUps;
    this.#painter = new CanvasSlotRenderer({
      ...paintHooks,
      scale,
      width,
      height,
      reportError,
      dpr: (unit) => closeUps.wholeDpr(unit),
    });
    // Nobody tells which of the elements around the canvas is scrolled.
    const listening = { capture: true, passive: true, signal: this.#listeners.signal };
    // Scroll events of elements do not bubble, so only a capturing listener on the document hears
    // them.
    canvas.ownerDocument.addEventListener("scroll", () => closeUps.schedule(), listening);
    window.addEventListener("resize", () => closeUps.schedule(), listening);
    this.#notices = new VisibleIndexNotifier((...notice) => onUnitChange?.(...notice));
    this.enterPage();
  }

  getScale(): number {
    const { contentWidth } = this.#naturalSize();
    // With a first width of 400 and a unit 800 wide, the scale is 0.5.
    const { firstWidth = contentWidth } = this;
    return this.#scale ?? (contentWidth > 0 ? firstWidth / contentWidth : 1);
  }

  async setScale(scale: number): Promise<void> {
    const { zoomMin = 0.1, zoomMax = 4, onScaleChange } = this.options;
    // Read before the new scale is stored, or the two would never differ.
    const previous = this.getScale();
    const next = clampZoom(scale, zoomMin, zoomMax);
    this.#scale = next;
    await this.showAgain();
    if (next !== previous) onScaleChange?.(next);
  }

  zoomIn(): Promise<void> {
    return this.setScale(zoomInStep(this.getScale()));
  }

  zoomOut(): Promise<void> {
    return this.setScale(zoomOutStep(this.getScale()));
  }

  fitWidth(): Promise<void> {
    return this.#fit("width");
  }

  fitPage(): Promise<void> {
    return this.#fit("page");
  }

  /** Until a zoom is set; without it, units have their own size. */
  protected get firstWidth(): number | undefined {
    return this.options.width;
  }

  protected get topUnit(): number {
    return this.#unit;
  }

  protected get currentUnit(): number {
    return this.#unit;
  }

  /** Shows the unit that is chosen, once it is there. */
  protected async show(choose: () => number | Promise<number>): Promise<void> {
    const { document } = this;
    if (!document || this.unitCount === 0) return;
    // Raised before anything is awaited. If unit 5 is asked for and then unit 7, the first call
    // holds 1, finds 2 in the field after its wait and ends without painting.
    const request = ++this.#request;
    const isCurrent = () => request === this.#request;
    try {
      const unit = await choose();
      if (!isCurrent() || !(await this.waitFor(document, unit)) || !isCurrent()) return;
      // Compared before the field is overwritten; painting the same unit again, as after a zoom,
      // keeps the selection.
      const isOther = unit !== this.#unit;
      if (isOther) this.selection.clear();
      // Set before painting, because the sizes are taken from the current unit.
      this.#unit = unit;
      await this.#paint(unit);
      if (!isCurrent()) return;
      this.#notices.resetIndex();
      this.#notify();
      if (isOther) this.selection.emitChange();
    } catch (error) {
      // An overtaken request fails silently; its error no longer concerns what is shown.
      if (isCurrent()) throw error;
    } finally {
      // A newer request may be waiting with the indicator on, so an older one must not turn it
      // off.
      if (isCurrent()) this.#loading?.setLoading(false);
    }
  }

  protected showAgain(): Promise<void> {
    return this.show(() => this.#unit);
  }

  protected waitFor(document: Types["document"], unit: number): Promise<boolean> {
    const isThere = this.format.contentOf(document, unit) !== undefined;
    // Turned on only for a unit whose content has yet to come.
    this.#loading?.setLoading(!isThere);
    return this.whenThere(document, unit);
  }

  /** Whether text is looked for in the unit. */
  protected isSearched(_unit: number): boolean {
    return true;
  }

  protected reveal(unit: number, _backwards = false): void {
    // Nobody awaits this call, so a failure is reported here instead of being left as an unhandled
    // rejection.
    if (unit !== this.#unit) this.show(() => unit).catch((error) => this.errors.report(error));
  }

  protected async open(): Promise<void> {
    // Set here as well, since show returns early while the document has no units.
    this.#unit = 0;
    await this.show(() => 0);
  }

  protected clear(): void {
    // Makes a request that is still waiting stop at its next check.
    this.#request++;
    this.#closeUps.release(this.#slot);
    this.#slots.clear();
    this.onCleared();
  }

  protected onUnits(): void {
    const slot = this.#slots.get(this.#unit);
    if (!slot) return;
    // If the current unit no longer exists, the last one is shown: at unit 4 with 3 units left,
    // that is unit 2.
    if (this.#unit >= this.unitCount) this.reveal(Math.max(0, this.unitCount - 1));
    else void this.#painter.show(this.#unit, slot);
    // The unit may be the same, but the count or its completeness can have changed.
    this.#notify();
  }

  /** Called when a unit has come onto the page. */
  protected onShown(_slot: UnitSlot): void {}
  /** It is no longer, or is about to be painted anew. */
  protected onCleared(): void {}

  protected leavePage(): void {
    this.clear();
    this.#slot.turn++;
    // Removes both the scroll and the resize listener.
    this.#listeners.abort();
    this.#closeUps.destroy();
    supersedePaints(this.canvasElement);
    this.#host.restore();
  }

  #naturalSize(): ContentSize {
    return this.document ? this.format.sizeOf(this.document, this.#unit) : noSize;
  }

  #width(): number {
    const { contentWidth } = this.#naturalSize();
    // A unit without a width cannot be scaled, so the first width is used even after a zoom was
    // set.
    const isFirst = this.#scale === undefined || contentWidth === 0;
    const width = isFirst ? this.firstWidth : undefined;
    return width ?? Math.round(contentWidth * (this.#scale ?? 1));
  }

  #height(): number {
    const { contentWidth, contentHeight } = this.#naturalSize();
    // Taken from the rounded width, so that the proportions hold: a unit of 800 by 600 shown 400
    // wide is 300 high. The check avoids a division by zero.
    return contentWidth > 0 ? Math.round((contentHeight * this.#width()) / contentWidth) : 0;
  }

  async #fit(fit: ZoomFit): Promise<void> {
    const container = this.options.container ?? this.#host.wrapper.parentElement;
    if (!container) return;
    const { clientWidth: containerWidth, clientHeight: containerHeight } = container;
    const zoom = fitZoom({ ...this.#naturalSize(), containerWidth, containerHeight }, fit);
    // A container or unit that yields no positive zoom leaves the scale as it was.
    if (zoom > 0) await this.setScale(zoom);
  }

  async #paint(unit: number): Promise<void> {
    const slot = this.#slot;
    this.onCleared();
    // The slot is released before it is filed under the new unit, while the map still has it under
    // the old one.
    this.#closeUps.release(slot);
    this.#slots.clear();
    this.#slots.set(unit, slot);
    const [width, height] = [this.#width(), this.#height()];
    Object.assign(this.canvasElement.style, { width: `${width}px`, height: `${height}px` });
    await this.#painter.render(unit, slot, false);
    this.#closeUps.schedule();
    this.selection.redrawOutline(slot);
    // The document may have been cleared during the render; then the map is empty and the unit
    // does not count as shown.
    if (this.#slots.has(unit)) this.onShown(slot);
  }

  #notify(): void {
    this.#notices.publish({ topIndex: this.#unit }, this.unitCount, this.hasAllUnits);
  }
}
