// What of a deck the reader has selected: text, or an element that was clicked. Places
// are EMU from the corner of the slide.

import type { Slide, SlideElement, TextBody } from "@orvane/core/models/slide";
import type { SelectionContextOptions } from "@orvane/core/viewer/document-format";
import { elementTextBodies } from "@orvane/drawing/text/element-text-bodies";
import type { ElementBounds } from "../deck/pptx-presentation.ts";
import type { SlideCommentContext } from "./comment-places.ts";

/**
 * Where a piece of selected content comes from; what is not known of the element is left out.
 */
interface SlideElementPlace {
  readonly slideIndex: number;
  readonly elementIndex?: number | undefined;
  readonly elementId?: string | undefined;
  readonly origin?: Slide["elementSources"][number]["origin"] | undefined;
}

export interface SlideElementContext extends SlideElementPlace {
  readonly kind: "element";
  readonly elementType: SlideElement["type"];
  readonly bounds: ElementBounds["bounds"];
  readonly text: string;
}

export interface SlideTextContext {
  readonly kind: "text";
  readonly text: string;
  /** The elements that the text belongs to, in reading order. */
  readonly places: readonly SlideElementPlace[];
}

export type SlideSelectionContext = SlideTextContext | SlideElementContext | SlideCommentContext;

export const MAX_ELEMENT_CONTEXT_CHARACTERS = 4000;

export function elementSelectionContext(
  context: SlideElementContext,
  maxTextCharacters?: number,
): SlideElementContext {
  // Without a limit `slice` keeps the whole text. The context that was passed in stays unchanged.
  return { ...context, text: context.text.slice(0, maxTextCharacters) };
}

export function elementText(element: SlideElement): string {
  return elementTextBodies(element).map(bodyText).join("\n");
}

/**
 * Runs are joined without a gap and paragraphs by a line break: "a", a break and "b", followed by
 * a paragraph "c", give three lines.
 */
function bodyText({ paragraphs }: TextBody): string {
  return paragraphs
    .map(({ runs }) =>
      runs
        .map((run) => {
          if (run.type === "text") return run.text;
          // Other kinds of run count with their fallback text, or with nothing.
          return run.type === "break" ? "\n" : (run.fallbackText ?? "");
        })
        .join(""),
    )
    .join("\n");
}

/**
 * Marks the text layer of a slide, which also carries the slide's index.
 */
const surface = '[data-ooxml-selection-surface="pptx"]';

/** Nothing unless the selection lies in the text of slides inside the root. */
export function readPptxTextSelectionContext(
  root: HTMLElement,
  selection: Selection | null,
  { maxTextCharacters }: SelectionContextOptions = {},
  selectedText?: string,
): SlideTextContext | undefined {
  // Only the first range of a selection is looked at; a mere caret selects nothing.
  const range = selection && selection.rangeCount > 0 && selection.getRangeAt(0);
  if (!range || range.collapsed) return undefined;
  // Both ends have to lie in a text layer under the root, though not in the same one, so a
  // selection may span slides. Text nodes have no `closest`, so their parent is asked instead.
  const isInside = [range.startContainer, range.endContainer].every((node) => {
    const layer = (node instanceof Element ? node : node.parentElement)?.closest(surface);
    return layer && root.contains(layer);
  });
  if (!isInside) return undefined;

  // Keyed by slide and element, so a shape with several selected runs is listed once. Setting a
  // key again keeps its first position, and with it the order of the document.
  const places = new Map<string, SlideElementPlace>();
  for (const run of root.querySelectorAll<HTMLElement>(`${surface} [data-run-index]`)) {
    if (!range.intersectsNode(run)) continue;
    const place = placeOfRun(run);
    places.set(`${place.slideIndex}/${place.elementIndex}`, place);
  }
  // Text that the caller hands over goes before the selection's own, even when it is empty.
  const text = (selectedText ?? selection.toString()).slice(0, maxTextCharacters);
  return { kind: "text", text, places: [...places.values()] };
}

function placeOfRun(run: HTMLElement): SlideElementPlace {
  const { shapeId, elementIndex, elementOrigin } = run.dataset;
  // -1 stands for a layer that does not name its slide.
  const slideIndex = Number(run.closest<HTMLElement>(surface)?.dataset.slideIndex ?? -1);
  return {
    slideIndex,
    ...(elementIndex !== undefined && { elementIndex: Number(elementIndex) }),
    elementId: shapeId,
    ...(isOrigin(elementOrigin) && { origin: elementOrigin }),
  };
}

/**
 * Data attributes can hold any string, so an unknown origin is dropped rather than passed on.
 */
function isOrigin(text: string | undefined): text is NonNullable<SlideElementPlace["origin"]> {
  return text === "slide" || text === "layout" || text === "master";
}
