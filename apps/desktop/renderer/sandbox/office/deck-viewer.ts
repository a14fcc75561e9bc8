/*
 * Makes the scrolling viewer for slides from the shared paged options, adding media playback with
 * labels from the page's texts. Slide changes reach the page as onVisibleUnit, and the other
 * notices keep their own names.
 */
import { legacyPpt } from "@orvane/pptx/deck/legacy-ppt";
import { PptxScrollViewer } from "@orvane/pptx/viewer/scroll-viewer";
import { pagedOptions } from "./viewer-options.ts";
import type { CreateViewer } from "./viewers.ts";

export const createDeckViewer: CreateViewer = (host, { onVisibleUnit, ...notices }, request) => {
  const { texts } = request;
  return new PptxScrollViewer(host, {
    ...pagedOptions("pptx", "slide", request),
    legacyPpt,
    enableMediaPlayback: true,
    loadingLabel: texts.get("loadingSlide") ?? "",
    mediaLabels: {
      playVideo: texts.get("playVideo") ?? "",
      playAudio: texts.get("playAudio") ?? "",
      unplayable: texts.get("unplayable") ?? "",
    },
    onVisibleSlideChange: onVisibleUnit,
    ...notices,
  });
};
