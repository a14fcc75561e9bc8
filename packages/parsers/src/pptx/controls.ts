// Controls on a slide, such as players of their own, by the pictures that were last made of
// them.

import type { SlideElement } from "@orvane/core/models/slide";
import { attribute, child, childrenOf, descendant } from "../xml/xml-element.ts";
import { findOlderPreview } from "./older-preview.ts";
import { type DrawingPlace, readPicture } from "./shape.ts";

/**
 * Controls without any picture are left out of the result.
 */
export function readControls(place: DrawingPlace): SlideElement[] {
  const { root, context } = place.view;
  const controls = childrenOf(descendant(root, "p:cSld", "p:controls"), "p:control");
  return controls.flatMap((control): SlideElement[] => {
    // The control's own picture comes before those of its fallback, and only the first one found
    // is used.
    const [preview] = [control, ...(control.fallback ?? [])].flatMap(
      (one) => child(one, "p:pic") ?? [],
    );
    // Once there is a preview the older one is not tried, even if this picture can't be read.
    if (preview) {
      const picture = readPicture([{ element: preview, context }], place);
      return picture ? [picture] : [];
    }
    // A bare number gets the prefix of older drawings' shape names: 1026 becomes _x0000_s1026.
    // Other ids stay as they are.
    const id = attribute(control, "spid")?.replace(/^(?=\d+$)/, "_x0000_s");
    const stored = findOlderPreview(place, id);
    return stored
      ? [{ type: "picture", id, ...place.placement(stored.frame), ...stored.picture }]
      : [];
  });
}
