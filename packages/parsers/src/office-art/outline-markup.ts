// The outline of a shape, told in the markup of newer drawings.

import type { TextRect } from "@orvane/core/models/word-drawings";
import { readVmlPath } from "../vml/vml-path.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { readArtPath, USUAL_SIDE } from "./art-path.ts";
import { artProperty } from "./art-properties.ts";
import type { ArtShape } from "./art-shapes.ts";
import { newerHandles, type ShapeSize } from "./older-handles.ts";
import { olderOutlineOf } from "./older-outlines.ts";
import { isTextKind, presetNameOf } from "./preset-names.ts";
import { type RetoldPreset, retoldPresetOf } from "./retold-presets.ts";

/**
 * The whole of a side: 5,400 of the usual 21,600 becomes 25,000.
 */
export const FULL_SHARE = 100_000;
/** Decks that were first written before 1997 call lines of any form by this name. */
const ODD_ARROW_KIND = 100;

/** A length in the usual space of an outline, as newer files count it. */
export function shareOf(length: number): number {
  return (length / USUAL_SIDE) * FULL_SHARE;
}

/** An `a:prstGeom`, or an `a:custGeom` where newer files have none like it. */
export function outlineMarkup(
  { kind, properties }: Pick<ArtShape, "kind" | "properties">,
  size: ShapeSize,
): XmlElement {
  // Without points of its own, a shape of this kind is still looked up by its preset name.
  const hasOwnPoints = kind === ODD_ARROW_KIND && properties.content(artProperty.points);
  const preset = isTextKind(kind) ? "rect" : hasOwnPoints ? undefined : presetNameOf(kind);
  // An undefined `preset` means that the shape's own path is read. A named one gets a path only
  // where its older form differs.
  const path =
    preset === undefined ? readArtPath(kind, properties) : olderOutlineOf(kind, properties);
  if (!path) {
    // Reached without a path: a shape with no preset name may still be a known preset retold by
    // formulas, whose guides need no scaling.
    const retold = preset === undefined ? retoldPresetOf(properties) : undefined;
    if (retold) return presetMarkup(retold.name, retold.guides);
    const values = newerHandles(kind, properties, size);
    // A single value is called `adj`, several are `adj1`, `adj2` and so on. Presets ending in
    // `Connector3` use `adj1` even for one value.
    const isNumbered = values.length > 1 || preset?.endsWith("Connector3");
    const guides = values.map(
      (value, index) => [isNumbered ? `adj${index + 1}` : "adj", shareOf(value)] as const,
    );
    return presetMarkup(preset ?? "rect", guides);
  }
  const { subpaths, subpathPaint, vmlTextRects } = readVmlPath(path);
  // Coordinates arrive as fractions of the outline's space, so 0.25 becomes 25000.
  const point = (x: number, y: number) =>
    element("a:pt", { x: Math.round(x * FULL_SHARE), y: Math.round(y * FULL_SHARE) });
  // Each subpath keeps its own fill and stroke, found by the same index. An arc needs this: its
  // first part is filled without a line, its second drawn without a fill.
  const paths = subpaths.map((commands, index) =>
    element(
      "a:path",
      {
        w: FULL_SHARE,
        h: FULL_SHARE,
        fill: subpathPaint[index]?.fill,
        stroke: subpathPaint[index]?.stroke,
      },
      commands.flatMap((command): XmlElement[] => {
        switch (command.cmd) {
          case "moveTo":
            return [element("a:moveTo", {}, [point(command.x, command.y)])];
          case "lineTo":
            return [element("a:lnTo", {}, [point(command.x, command.y)])];
          case "cubicTo": {
            const { x1, y1, x2, y2, x, y } = command;
            // Both control points come before the end point; their order gives the curve its form.
            return [element("a:cubicBezTo", {}, [point(x1, y1), point(x2, y2), point(x, y)])];
          }
          case "close":
            return [element("a:close")];
          // Other commands add nothing to the path.
          default:
            return [];
        }
      }),
    ),
  );
  // The text rectangle and its guides must precede the list of paths, as the format fixes this
  // order. Only the first rectangle is used.
  return element("a:custGeom", {}, [
    ...(vmlTextRects?.[0] ? textRectMarkup(vmlTextRects[0]) : []),
    element("a:pathLst", {}, paths),
  ]);
}

export function presetMarkup(prst: string, guides: RetoldPreset["guides"]): XmlElement {
  // Rounding is left until here, so 4,669 of 21,600 is written as 21616.
  const values = guides.map(([name, value]) =>
    element("a:gd", { name, fmla: `val ${Math.round(value)}` }),
  );
  return element("a:prstGeom", { prst }, [element("a:avLst", {}, values)]);
}

/** Its sides are shares of the shape, whose size is known to guides alone. */
function textRectMarkup({ l, t, r, b }: TextRect): XmlElement[] {
  const guide = (name: string, length: string, share: number) =>
    element("a:gd", { name, fmla: `*/ ${length} ${Math.round(share * FULL_SHARE)} ${FULL_SHARE}` });
  return [
    element("a:gdLst", {}, [
      ...[guide("left", "w", l), guide("top", "h", t)],
      ...[guide("right", "w", r), guide("bottom", "h", b)],
    ]),
    element("a:rect", { l: "left", t: "top", r: "right", b: "bottom" }),
  ];
}
