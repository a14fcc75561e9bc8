// The viewers of documents by their format. Each is fetched when a document needs it.

import { mathRenderer } from "@orvane/core/equations/math-renderer";
import { tiffCodec } from "./tiff-codec.ts";

/** What a viewer tells of itself. Units are pages or slides, counted from 0. */
export interface ViewerNotices {
  readonly onVisibleUnit: (top: number, count: number, isComplete: boolean) => void;
  readonly onScaleChange: (scale: number) => void;
}

/** Scrolls through the units of a document. */
export interface DocumentViewer {
  load(document: ArrayBuffer): Promise<void>;
  scrollToUnit(unit: number): void;
  getScale(): number;
  zoomIn(): void;
  zoomOut(): void;
  fitWidth(): void;
  destroy(): void;
}

type CreateViewer = (host: HTMLElement, notices: ViewerNotices) => DocumentViewer;

const commonOptions = {
  enableTextSelection: true,
  progressiveLayout: true,
  background: "transparent",
  gap: 16,
  /** Leaves room for the control bar. */
  paddingBottom: 64,
  math: mathRenderer,
  tiff: tiffCodec,
};

export const viewers = new Map<string, () => Promise<CreateViewer>>([
  [
    "docx",
    async () => {
      const { DocxScrollViewer } = await import("@orvane/docx");
      return (host, { onVisibleUnit, onScaleChange }) => {
        const viewer = new DocxScrollViewer(host, {
          ...commonOptions,
          onVisiblePageChange: onVisibleUnit,
          onScaleChange,
          onError: (error) => console.warn("[OfficeSandbox] docx render error:", error),
        });
        return Object.assign(viewer, {
          scrollToUnit: (page: number) => viewer.scrollToPage(page, { behavior: "smooth" }),
        });
      };
    },
  ],
  [
    "pptx",
    async () => {
      const { PptxScrollViewer } = await import("@orvane/pptx");
      return (host, { onVisibleUnit, onScaleChange }) => {
        const viewer = new PptxScrollViewer(host, {
          ...commonOptions,
          enableMediaPlayback: true,
          onVisibleSlideChange: onVisibleUnit,
          onScaleChange,
          onError: (error) => console.warn("[OfficeSandbox] pptx render error:", error),
        });
        return Object.assign(viewer, {
          scrollToUnit: (slide: number) => viewer.scrollToSlide(slide, { behavior: "smooth" }),
        });
      };
    },
  ],
]);
