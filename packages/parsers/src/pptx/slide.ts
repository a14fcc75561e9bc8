// A slide as its record: what the master and layout draw, then its own drawings, with
// the background that counts. A slide whose part cannot be read says so instead.

import { asError } from "@orvane/core/errors/coded-errors";
import type { Slide, SlideElement } from "@orvane/core/models/slide";
import { colorOfRole } from "../drawing/colours.ts";
import { placedDirectly } from "../drawing/frames.ts";
import { codedFailure, toldFailure } from "../source/coded-failure.ts";
import { booleanAttribute, descendant, numberAttribute } from "../xml/xml-element.ts";
import { readSlideComments } from "./comments.ts";
import { readControls } from "./controls.ts";
import type { DeckFile } from "./deck-file.ts";
import { readNotes } from "./notes.ts";
import type { DrawingPlace } from "./shape.ts";
import { readShapeTree } from "./shape-tree.ts";
import { openSlide, readOrNote, type SheetView, type SlideScope } from "./slide-scope.ts";

/**
 * A failure while the slide is opened or read becomes a record with `parseError` and empty lists,
 * so one damaged slide costs no more than itself. The index and number are worked out before the
 * `try` so that the failed record can carry them too.
 */
export function readSlide(deck: DeckFile, index: number): Slide {
  // The stated number shifts what is shown, not the index: with 5 stated, index 2 is slide 7, and
  // with nothing stated it is slide 3.
  const first = numberAttribute(deck.presentation, "firstSlideNum") ?? 1;
  const numbers = { index, slideNumber: first + index };
  const part = deck.slides[index]?.part;
  try {
    // Thrown inside the `try`, so that an index beyond the deck ends in the same kind of record as
    // a damaged part.
    if (part === undefined) throw new Error("The file does not hold this slide");
    return { ...numbers, ...readContent(openSlide(deck, part)) };
  } catch (error) {
    const operation = { format: "pptx", operation: "slide", usage: deck.file.usage } as const;
    const { message } = asError(codedFailure(error, operation));
    const parseError = toldFailure(message, part, `Slide ${numbers.slideNumber}`);
    return { ...numbers, parseError, elements: [], elementSources: [] };
  }
}

function readContent(scope: SlideScope): Omit<Slide, "index" | "slideNumber"> {
  const elements: SlideElement[] = [];
  const elementSources: Slide["elementSources"] = [];
  for (const view of shownSheets(scope.views)) {
    // The views run from the slide down to its master, so `below` holds the sheets behind this one
    // and is empty for the last.
    const place: DrawingPlace = {
      view,
      below: scope.views.slice(scope.views.indexOf(view) + 1),
      scope,
      placement: placedDirectly,
    };
    const drawn = readShapeTree(descendant(view.root, "p:cSld", "p:spTree"), place);
    // Both lists grow in step: entry n of `elementSources` tells which sheet drew element n.
    for (const element of [...drawn, ...readControls(place)]) {
      elements.push(element);
      elementSources.push({ origin: view.origin });
    }
  }
  const { background, deck, failures } = scope;
  const [{ part }] = scope.views;
  // This must run before the record is built, because `partFailures` depends on how long the list
  // of failures is by then.
  const remarks = readOrNote(failures, part, () => ({
    notes: readNotes(deck, part),
    comments: readSlideComments(deck, part),
  }));
  return {
    ...(booleanAttribute(scope.views[0].root, "show") === false && { hidden: true }),
    ...remarks,
    elements,
    elementSources,
    background: background?.fill,
    theme: readThemeFacts(scope),
    ...(failures.length > 0 && { partFailures: failures }),
  };
}

/** The rearmost first. A slide may hide what lies below it, and a layout its master. */
function shownSheets(views: readonly SheetView[]): readonly SheetView[] {
  // With views of slide, layout and master, a slide that says false leaves only itself, and a
  // layout that says false leaves layout and slide.
  const last = views.findIndex(({ root }) => booleanAttribute(root, "showMasterSp") === false);
  return (last < 0 ? views : views.slice(0, last + 1)).toReversed();
}

function readThemeFacts({ views: [{ context }] }: SlideScope): Slide["theme"] {
  const { theme } = context;
  return {
    defaultTextColor: colorOfRole("tx1", context),
    majorFont: theme.majorFont.latin,
    minorFont: theme.minorFont.latin,
    hlinkColor: colorOfRole("hlink", context),
  };
}
