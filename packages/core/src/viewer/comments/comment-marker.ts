// The numbered mark of a comment on its unit.

import type { Point } from "../../canvas/affine.ts";
import { percentOf } from "../layer-measures.ts";
import { authorAccentColour } from "./comment-styles.ts";

export interface CommentMarkerOptions {
  readonly occurrenceKey: string;
  /** The number of the comment among those that are seen, from 0. */
  readonly visibleIndex: number;
  readonly author: string | undefined;
  readonly active: boolean;
  readonly zoom: number;
  readonly onSetActive: (id: string, active: boolean) => void;
}

/** The diameter at zoom 1, in CSS pixels. */
export const MARKER_DIAMETER = 24;

/** `placeCommentMarker` puts it where it belongs. */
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

/** Centres a mark on a point, or as near to it as leaves the whole mark on its unit. */
export function placeCommentMarker(
  { style }: HTMLElement,
  { x, y }: Point,
  { clientWidth, clientHeight }: HTMLElement,
  zoom: number,
): void {
  const radius = (MARKER_DIAMETER / 2) * zoom;
  const within = (place: number, extent: number) =>
    percentOf(Math.max(radius, Math.min(place, extent - radius)), extent);
  style.left = within(x, clientWidth);
  style.top = within(y, clientHeight);
}
