// Draws the comments of a page: a tint on what they are about, numbered marks, and cards in
// the margin beside it. Fetched when a viewer is to show comments.

import { buildCommentCards } from "@orvane/core/viewer/comments/comment-cards";
import type { CommentGeometry } from "@orvane/core/viewer/comments/comment-geometry";
import {
  createCommentMarker,
  MARKER_DIAMETER,
  placeCommentMarker,
} from "@orvane/core/viewer/comments/comment-marker";
import { measureComments, sharedRuntime } from "@orvane/core/viewer/comments/comment-runtime";
import {
  authorAccentColour,
  installCommentUiStyles,
} from "@orvane/core/viewer/comments/comment-styles";
import { placeElement } from "@orvane/core/viewer/layer-measures";
import type { UnitSlot } from "@orvane/core/viewer/page-slot";
import type { CommentLook, CommentRuntime } from "@orvane/core/viewer/unit-comments";
import type { DocxDocument } from "../document/docx-document.ts";
import type { CommentArea } from "../paint/comment-areas.ts";
import type { RectPt } from "../text/rects.ts";
import { resolveDocxCommentThreads } from "./anchor-runs.ts";
import { commentText, isShownThread } from "./comment-texts.ts";
import { MarkerPlaces, rectInPixels } from "./marker-places.ts";

/**
 * Adds to the shared runtime the drawing of comments for this kind of document. The document is
 * asked for at each drawing, so the runtime stays usable when the viewer turns to another one. A
 * drawing takes the areas recorded for the page, converts them from points to pixels, puts tints
 * and marks into the marker layer and cards into the margin, and returns the measured geometry.
 * Without a document, page size, record or marker layer it returns undefined and draws nothing.
 */
export function createCommentRuntime(document: () => DocxDocument | undefined): CommentRuntime {
  return {
    ...sharedRuntime,
    drawComments: (slot, look) => {
      const shown = document();
      return shown && buildDocxCommentMargin(slot, shown, look);
    },
  };
}

/** The distance between a mark and the text that it belongs to, at zoom 1. */
const MARKER_GAP = 4;

/** Where everything lies, in CSS pixels from the page's corner. */
function buildDocxCommentMargin(
  { unit, wrapper, comments: { markerLayer, margin } }: UnitSlot,
  document: DocxDocument,
  { showsMarkers, includeResolved, ...look }: CommentLook,
): CommentGeometry | undefined {
  const size = document.pageSize(unit);
  const record = document.recordOf(unit);
  if (!size || !record || !markerLayer) return undefined;
  const { comments: areas, runs } = record;
  installCommentUiStyles(wrapper.ownerDocument);
  const { clientWidth, clientHeight } = wrapper;
  // The scale comes from the width on screen, so it holds at any zoom: 600 pixels for 450 pt give
  // 4/3 pixels per point.
  const pixelsPerPt = clientWidth / size.widthPt;
  // Only threads with an area on this page stay, which is why the lookup of their areas further
  // down can do without a check.
  const threads = resolveDocxCommentThreads(document)
    .filter(({ root }) => isShownThread(root, includeResolved) && areas.has(root.id))
    .map(({ root, replies }) => ({
      root: { ...root, text: commentText(root) },
      replies: replies.map((reply) => ({ ...reply, text: commentText(reply) })),
      occurrenceKey: root.id,
      active: root.id === look.activeId,
      lines: areas.get(root.id)!.map((area) => inPixels(area, pixelsPerPt)),
    }));

  const tints = threads.flatMap(({ root, active, lines }) =>
    lines
      .flatMap(({ parts }) => parts)
      .map((rect) => {
        const tint = wrapper.ownerDocument.createElement("div");
        tint.className = "ooxml-comment-highlight";
        tint.dataset.ooxmlCommentHighlight = "";
        tint.dataset.active = String(active);
        tint.style.setProperty("--ooxml-comment-author-accent", authorAccentColour(root.author));
        placeElement(tint, rect, clientWidth, clientHeight);
        return tint;
      }),
  );
  // A thread over several pages has its card on the first.
  const own = threads.filter(({ root }) => document.getCommentPage(root.id) === unit);
  // A card would like to stand level with the first line of its text. This line and the marks
  // below read the first entry unchecked, so a recorded list of areas must not be empty.
  const cardThreads = own.map((thread) => ({ ...thread, preferredTop: thread.lines[0]!.rect.y }));
  // Without a visible margin there are no cards, and the marks then name none that they control.
  const cards = margin && !margin.hidden ? buildCommentCards(margin, cardThreads, look) : undefined;
  const marked = showsMarkers ? own : [];
  // One object finds the places for all marks of the page, and it gets the runs only if there is a
  // mark to place.
  const places = new MarkerPlaces(marked.length > 0 ? runs : [], pixelsPerPt);
  // The index counts from 0 among the threads marked on this page, so threads that began on an
  // earlier page take up no number.
  const markers = marked.map((thread, visibleIndex) => {
    const { occurrenceKey, active, root, lines } = thread;
    const { author } = root;
    const marker = createCommentMarker(wrapper.ownerDocument, {
      ...look,
      occurrenceKey,
      visibleIndex,
      author,
      active,
    });
    const { rect, isRightToLeft } = lines[0]!;
    // Radius and gap grow with the zoom: at zoom 2 the gap of 4 becomes 8 pixels.
    const x = places.take(rect, isRightToLeft, {
      radius: (MARKER_DIAMETER / 2) * look.zoom,
      gap: MARKER_GAP * look.zoom,
      pageWidth: clientWidth,
    });
    placeCommentMarker(marker, { x, y: rect.y + rect.height / 2 }, wrapper, look.zoom);
    const card = cards?.get(occurrenceKey);
    if (card) marker.setAttribute("aria-controls", card.id);
    return marker;
  });
  // Replacing the whole content at once keeps tints and marks of the last drawing from piling up.
  markerLayer.replaceChildren(...tints, ...markers);
  // This takes in all threads shown on the page, also those that have their card and mark on an
  // earlier one.
  return measureComments(
    threads.map(({ occurrenceKey, active, lines }) => ({
      occurrenceKey,
      active,
      anchorRects: lines.map(({ rect }) => rect),
    })),
    { wrapper, margin, cards },
  );
}

/**
 * The rect stands for the whole line and serves marks, cards and anchors. The parts serve the
 * tints, which leave out what lies between them.
 */
function inPixels({ rect, parts, isRightToLeft }: CommentArea, pixelsPerPt: number) {
  const inCss = (area: RectPt) => rectInPixels(area, pixelsPerPt);
  return { rect: inCss(rect), parts: parts.map(inCss), isRightToLeft };
}
