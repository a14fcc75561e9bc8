// What is selected in a viewer of slides, and the outline of a selected element.

import { ElementContextController } from "@orvane/core/viewer/element-context";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";
import {
  elementOutlineOn,
  hitTestSlideElement,
  maxElementContextCharacters,
  readPptxTextSelectionContext,
  type SlideElementContext,
  type SlideSelectionContext,
} from "./slide-context.ts";
import { surfaceTableExtents } from "./slide-painter.ts";
import type { SlideSlot } from "./slide-slot.ts";
import { checkHitTolerance, type SlideViewerOptions } from "./viewer-options.ts";

export type SlideSelection = ElementContextController<
  SlideSlot,
  PptxPresentation,
  SlideElementContext,
  SlideSelectionContext
>;

export interface SlideSelectionHooks {
  readonly wrapper: HTMLElement;
  readonly scrollHost: HTMLElement;
  slots(): ReadonlyMap<number, SlideSlot>;
  deck(): PptxPresentation | undefined;
  getContext(): SlideSelectionContext | undefined;
  reportError(error: unknown): void;
}

/**
 * Ties the general controller to slides: it turns positions on a canvas into lengths of the slide
 * and passes events on to the handlers in the options. The deck is taken out of the hooks because
 * the controller knows it as its resource.
 */
export function createSlideSelection(
  { deck, ...hooks }: SlideSelectionHooks,
  options: SlideViewerOptions,
): SlideSelection {
  // Read once, while the switches and handlers below are looked up in the options at each call.
  const tolerancePx = checkHitTolerance(options);
  const selection: SlideSelection = new ElementContextController({
    ...hooks,
    resource: deck,
    textSelectionEnabled: () => options.enableTextSelection === true,
    elementSelectionEnabled: () => options.enableElementSelection === true,
    textSelected: () => {
      // The wrapper's own document is asked, which need not be the global one.
      const selected = hooks.wrapper.ownerDocument.getSelection();
      return readPptxTextSelectionContext(hooks.wrapper, selected) !== undefined;
    },
    // `x` and `y` are fractions of the slide. The tolerance is in pixels of the canvas and has to
    // be converted too: 4 pixels on a canvas 960 wide are 38,100 units of a slide 9,144,000 wide.
    hitTest: async (presentation, slide, x, y, canvasWidth) => {
      const { slideWidth, slideHeight } = presentation;
      // A slide without a slot has no canvas, and then no painted table extents are handed to the
      // hit test.
      const canvas = hooks.slots().get(slide)?.canvas;
      return hitTestSlideElement(
        presentation,
        slide,
        { x: x * slideWidth, y: y * slideHeight },
        {
          tolerance: (tolerancePx / canvasWidth) * slideWidth,
          maxTextCharacters: maxElementContextCharacters,
        },
        canvas && surfaceTableExtents(canvas),
      );
    },
    outline: elementOutlineOn,
    onChange: (context) => options.onSelectionContextChange?.(context),
    onContextMenu: (originalEvent, getContext) =>
      options.onContextMenu?.({ originalEvent, getContext }),
  });
  // Whether there are handlers is looked up only here, when the selection is made.
  selection.bind(
    options.onSelectionContextChange !== undefined,
    options.onContextMenu !== undefined,
  );
  return selection;
}
