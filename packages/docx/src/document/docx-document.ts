// A loaded document. It is laid out in the background, and its first pages can be shown
// while the others are still to come. Lengths are points.

import { preloadClassicChartRenderer } from "@orvane/core/chart/classic-chart-loader";
import { asError } from "@orvane/core/errors/coded-errors";
import { releaseRegisteredFaces } from "@orvane/core/fonts/face-registry";
import {
  type LayoutPublication,
  LayoutPublications,
} from "@orvane/core/source/layout-publications";
import {
  type ResourceMetrics,
  ResourceMetricsRecorder,
  resolveResourceOptions,
} from "@orvane/core/worker/resource-metrics";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { openLayoutSession } from "../layout/open-session.ts";
import { paginateDocument } from "../pagination/paginate-document.ts";
import type { PictureSources } from "../paint/page-pictures.ts";
import { layOutInSlices } from "./lay-out-in-slices.ts";
import { type OpenDocument, type OpenDocumentOptions, openDocument } from "./open-document.ts";
import { PageKeeper, type StoredPage } from "./page-keeper.ts";

export interface DocxLoadOptions extends OpenDocumentOptions {
  /** The document is loaded when its first page is there; the others follow. */
  readonly progressiveLayout?: boolean;
}

export interface PagePublication extends LayoutPublication {
  /** Of the pages that are there. */
  readonly pageCount: number;
}

export class DocxDocument {
  readonly publications = new LayoutPublications<PagePublication>();
  readonly #opened: OpenDocument;
  readonly #recorder: ResourceMetricsRecorder;
  readonly #pictures: PictureSources;
  readonly #keeper = new PageKeeper();
  #pages: readonly StoredPage[] = [];
  #isComplete = false;
  #isDestroyed = false;

  /** The signal ends the loading, and does nothing to a loaded document. */
  static async load(
    source: string | ArrayBuffer,
    options: DocxLoadOptions = {},
    signal?: AbortSignal,
  ): Promise<DocxDocument> {
    const { policy, onResourceMetrics, debug } = resolveResourceOptions(options);
    const recorder = new ResourceMetricsRecorder({
      enabled: true,
      format: "docx",
      mode: "main",
      policy,
      onMetrics: onResourceMetrics,
      emitToConsole: debug,
    });
    let document: DocxDocument | undefined;
    try {
      const opened = await openDocument(source, options, policy, recorder, signal);
      document = new DocxDocument(opened, recorder, options);
      signal?.throwIfAborted();
      void document.#layOut();
      const { begun, ended } = document.publications;
      await Promise.race([options.progressiveLayout ? begun : ended, rejectOnAbort(signal)]);
      recorder.succeed({ pages: document.pageCount });
      return document;
    } catch (error) {
      document?.destroy();
      recorder.fail(error);
      throw error;
    }
  }

  private constructor(
    opened: OpenDocument,
    recorder: ResourceMetricsRecorder,
    { tiff, threeD, regionMap, chartEx }: DocxLoadOptions,
  ) {
    this.#opened = opened;
    this.#recorder = recorder;
    const { source, formulas, fetchImage, regionalFormat } = opened;
    const { resources } = source;
    const renderers = { threeD, regionMap, chartEx };
    const loading = { fetchImage, regionalFormat, ...renderers, ...(tiff && { tiff }) };
    this.#pictures = { resources, formulas, ...loading };
    const hasCharts = [...resources.values()].some(({ kind }) => kind === "chart");
    if (hasCharts) preloadClassicChartRenderer();
  }

  /** Grows until the layout is complete. */
  get pageCount(): number {
    return this.#pages.length;
  }

  get layoutComplete(): boolean {
    return this.#isComplete;
  }

  /** Fails when the remaining pages cannot be had. */
  waitUntilLayoutComplete(): Promise<void> {
    return this.publications.ended;
  }

  /** Another record when the page has changed, as page counts do. */
  pageAt(index: number): LaidOutPage | undefined {
    const stored = this.#pages[index];
    return stored && this.#keeper.open(stored);
  }

  pageSizeAt(index: number): Pick<LaidOutPage, "widthPt" | "heightPt"> | undefined {
    return this.#pages[index];
  }

  pageOfBookmark(name: string): number | undefined {
    const page = this.#pages.findIndex(({ bookmarks }) => bookmarks.includes(name));
    return page < 0 ? undefined : page;
  }

  /** What paints the pictures of its pages. */
  get pictures(): PictureSources {
    return this.#pictures;
  }

  getResourceMetrics(): ResourceMetrics | undefined {
    return this.#recorder.metrics;
  }

  destroy(): void {
    this.#isDestroyed = true;
    this.#opened.reader.close();
    releaseRegisteredFaces(this.#opened.fonts.loaded);
    this.publications.close();
  }

  async #layOut(): Promise<void> {
    const { source, view } = this.#opened;
    try {
      const walk = paginateDocument(openLayoutSession(source, view), source.showsTotalPages);
      const layout = await layOutInSlices(
        walk,
        (page) => this.#keeper.store(page),
        () => !this.#isDestroyed,
        (pages) => this.#publish(pages, false),
      );
      if (!layout) return;
      const failure = layout.diagnostics.find(({ severity }) => severity === "error");
      this.#keeper.keepOnly(layout.pages);
      this.#publish(layout.pages, !failure);
      if (failure) throw new Error(failure.message);
    } catch (error) {
      if (this.#isDestroyed) return;
      const pageCount = this.pageCount;
      this.publications.publish({
        pageCount,
        exact: false,
        complete: false,
        error: asError(error),
      });
    }
  }

  #publish(pages: readonly StoredPage[], complete: boolean): void {
    this.#pages = pages;
    this.#isComplete = complete;
    this.publications.publish({ pageCount: pages.length, exact: complete, complete });
  }
}

function rejectOnAbort(signal: AbortSignal | undefined): Promise<never> {
  return new Promise((_, reject) => {
    signal?.addEventListener("abort", () => reject(signal.reason), { once: true });
  });
}
