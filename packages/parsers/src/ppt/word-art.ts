// Text that is stretched along an outline. It stands in the shape's properties, and fill and
// line of the shape are those of its letters.

import { type ArtSurroundings, lookMarkup } from "../office-art/art-markup.ts";
import { artProperty, artSwitch } from "../office-art/art-properties.ts";
import type { ArtShape } from "../office-art/art-shapes.ts";
import { firstTextKind, lastTextKind, presetNameOf } from "../office-art/preset-names.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";

const usualSize = 36;

/** A `p:txBody`; nothing for other shapes. */
export function wordArtMarkup(
  shape: ArtShape,
  surroundings: ArtSurroundings,
): XmlElement | undefined {
  const { kind, properties } = shape;
  const text = properties.text(artProperty.wordArtText);
  if (!text || kind < firstTextKind || kind > lastTextKind) return undefined;
  const typeface = properties.text(artProperty.wordArtFont);
  const letters = element(
    "a:rPr",
    {
      sz: Math.round((properties.fraction(artProperty.wordArtSize) ?? usualSize) * 100),
      b: properties.isOn(artSwitch.isBold),
      i: properties.isOn(artSwitch.isItalic),
    },
    [
      ...lookMarkup(shape, surroundings).filter(({ name }) => !name.endsWith("Geom")),
      typeface ? element("a:latin", { typeface }) : undefined,
    ],
  );
  return element("p:txBody", {}, [
    element("a:bodyPr", { lIns: 0, tIns: 0, rIns: 0, bIns: 0, wrap: "none" }, [
      element("a:prstTxWarp", { prst: presetNameOf(kind) }),
    ]),
    ...text
      .split(/\r\n?|\n/)
      .map((line) => element("a:p", {}, [element("a:r", {}, [letters, element("a:t", {}, line)])])),
  ]);
}
