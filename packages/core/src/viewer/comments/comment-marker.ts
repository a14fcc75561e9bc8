// The numbered mark of a comment on its unit.

import { authorAccentColour } from "./comment-styles.ts";

export interface CommentMarkerOptions {
  readonly occurrenceKey: string;
  /** Counted from 0. */
  readonly visibleIndex: number;
  readonly author: string | undefined;
  readonly active: boolean;
  readonly zoom: number;
  readonly onSetActive: (id: string, active: boolean) => void;
}

/** At zoom 1, in CSS pixels. */
export const MARKER_DIAMETER = 24;

/** The caller gives it a place, on which it is centred. */
export function createCommentMarker(
  document: Document,
  { occurrenceKey, visibleIndex, author, active, zoom, onSetActive }: CommentMarkerOptions,
): HTMLElement {
  const marker = document.createElement("button");
  marker.type = "button";
  marker.className = "ooxml-comment-marker";
  marker.dataset.ooxmlCommentId = occurrenceKey;
  marker.dataset.ooxmlCommentMarker = "";
  marker.ariaPressed = String(active);
  marker.ariaLabel = [visibleIndex + 1, author].filter(Boolean).join(", ");
  marker.textContent = String(visibleIndex + 1);
  const size = `${MARKER_DIAMETER * zoom}px`;
  Object.assign(marker.style, { width: size, height: size, transform: "translate(-50%,-50%)" });
  marker.style.fontSize = `${(MARKER_DIAMETER / 2) * zoom}px`;
  marker.style.setProperty("--ooxml-comment-author-accent", authorAccentColour(author));
  marker.addEventListener("click", () => onSetActive(occurrenceKey, !active));
  return marker;
}
