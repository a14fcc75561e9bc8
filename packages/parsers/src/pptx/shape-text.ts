// The text of a shape: its list levels start from the styles of the master or the deck,
// take the font and colour of the shape's own style, and end with its placeholders.

import { definedOnly } from "@orvane/core/defined-only";
import type { TextBody } from "@orvane/core/models/slide";
import { colorHex, readColor } from "../drawing/colours.ts";
import type { Sourced } from "../drawing/drawing-context.ts";
import { attribute, child, descendant, type XmlElement } from "../xml/xml-element.ts";
import { placeholderOf } from "./placeholder-index.ts";
import { textKind } from "./placeholders.ts";
import type { DrawingScope, SheetView } from "./slide-scope.ts";
import { type ListLevels, listLevels } from "./text/list-levels.ts";
import { readTextBody } from "./text/text-body.ts";
import type { TextLook } from "./text/text-look.ts";

/** Nothing for shapes without letters or equations. */
export function readShapeText(
  layers: readonly [Sourced, ...Sourced[]],
  view: SheetView,
  scope: DrawingScope,
): TextBody | undefined {
  const [{ element: shape, context }] = layers;
  const body = child(shape, "p:txBody");
  if (!body || !hasContent(body)) return undefined;
  const [, nearest] = layers;
  const kind = textKind(placeholderOf(shape));
  const known = nearest && scope.placeholderLevels.get(nearest.element);
  const inherited = known ?? listLevels(listStyles(layers.slice(1)), scope.levels[kind]);
  if (nearest) scope.placeholderLevels.set(nearest.element, inherited);

  const style = styleLook(child(child(shape, "p:style"), "a:fontRef"), context);
  const levels = listLevels(listStyles(layers.slice(0, 1)), withLook(inherited, style));
  const frames = layers.flatMap(({ element }) => descendant(element, "p:txBody", "a:bodyPr") ?? []);
  const readLink = (link: XmlElement) => scope.readLink(link, view.relationships);
  const text = readTextBody(body, frames, { context, readLink, levels });
  // Where the text decides on the size of its shape, it has room.
  const hasRoom = text.autoFit === "sp" || text.wrap === "none";
  const isCut = scope.cutsTexts && attribute(frames[0], "vertOverflow") === "clip" && !hasRoom;
  return isCut ? { ...text, isCut } : text;
}

/** The weakest first. */
function listStyles(layers: readonly Sourced[]): Sourced[] {
  return layers
    .flatMap(({ element, context }) => {
      const list = descendant(element, "p:txBody", "a:lstStyle");
      return list ? [{ element: list, context }] : [];
    })
    .reverse();
}

function hasContent(body: XmlElement): boolean {
  return body.children.some(
    ({ name, children }) =>
      name === "a:p" && children.some((run) => !/^a:(pPr|endParaRPr)$/.test(run.name)),
  );
}

/** Reads a style's `a:fontRef`: a font set of the theme and a colour. */
export function styleLook(
  reference: XmlElement | undefined,
  context: Sourced["context"],
): TextLook {
  const { majorFont, minorFont } = context.theme;
  const set = attribute(reference, "idx");
  const color = readColor(reference, context);
  return definedOnly<TextLook>({
    fontFamily: set === "major" ? majorFont.latin : set === "minor" ? minorFont.latin : undefined,
    fill: color && { fillType: "solid", color: colorHex(color) },
  });
}

export function withLook(levels: ListLevels, look: TextLook): ListLevels {
  return (level) => {
    const { paragraph, text } = levels(level);
    return { paragraph, text: { ...text, ...look } };
  };
}
