// What a click on a link of a slide does.

import { openExternalHyperlink } from "@orvane/core/viewer/external-link";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";
import { isBackwardJump } from "../deck/slide-links.ts";
import type { SlideHyperlink } from "./slide-text-layer.ts";
import type { SlideViewerOptions } from "./viewer-options.ts";

export type ResolvedHyperlink = SlideHyperlink & {
  /** Where a link within the deck leads; nowhere without it. */
  readonly slideIndex?: number;
};

export interface HyperlinkHooks {
  deck(): PptxPresentation | undefined;
  /** Where the target is hidden, the slide before it may be meant. */
  goTo(slide: number, backwards: boolean): void;
  readonly onHyperlinkClick?: SlideViewerOptions["onHyperlinkClick"];
}

/** For the links of one slide, which may lead to the slide before or after it. */
export function hyperlinkHandler(
  ownSlide: number,
  { deck, goTo, onHyperlinkClick }: HyperlinkHooks,
): (link: SlideHyperlink) => void {
  return (link) => {
    const slideIndex =
      link.kind === "internal" ? deck()?.resolveInternalTarget(link.ref, ownSlide) : undefined;
    if (onHyperlinkClick) {
      onHyperlinkClick({ ...link, ...(slideIndex !== undefined && { slideIndex }) });
    } else if (link.kind === "external") {
      openExternalHyperlink(link.url);
    } else if (slideIndex !== undefined) {
      goTo(slideIndex, isBackwardJump(link.ref));
    }
  };
}
