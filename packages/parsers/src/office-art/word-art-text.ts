// Text that is stretched along an outline, as the text of a newer shape.

import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type ArtSurroundings, lookMarkup } from "./art-markup.ts";
import type { ArtShape } from "./art-shapes.ts";
import { bendMarkup, readWordArt } from "./word-art.ts";

/** A `p:txBody`; nothing for other shapes. */
export function wordArtMarkup(
  shape: ArtShape,
  surroundings: ArtSurroundings,
): XmlElement | undefined {
  const art = readWordArt(shape);
  if (!art) return undefined;
  const { text, typeface, size, isBold, isItalic, alignment } = art;
  // The size is written in hundredths, so 36 becomes 3600. Fill and line of the shape go to its
  // letters, but its geometry has no place among the properties of a run.
  const letters = element("a:rPr", { sz: Math.round(size * 100), b: isBold, i: isItalic }, [
    ...lookMarkup(shape, surroundings).filter(({ name }) => !name.endsWith("Geom")),
    typeface ? element("a:latin", { typeface }) : undefined,
  ]);
  const frame = { lIns: 0, tIns: 0, rIns: 0, bIns: 0, wrap: "none", fromWordArt: true };
  return element("p:txBody", {}, [
    element("a:bodyPr", frame, [bendMarkup(art)]),
    ...text.split(/\r\n?|\n/).map((line) => {
      // Each line becomes a paragraph with the same letter properties. A carriage return with its
      // line feed counts as one break, and an empty line still gets its paragraph.
      const words = element("a:r", {}, [letters, element("a:t", {}, line)]);
      return element("a:p", {}, [element("a:pPr", { algn: alignment }), words]);
    }),
  ]);
}
