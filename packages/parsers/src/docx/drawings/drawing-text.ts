// Text that is written in the markup of drawings, as the shapes of diagrams have it,
// turned into paragraphs like those of any text box.

import { entryOf } from "@orvane/core/entry-of";
import type { ShapeRun, ShapeText } from "@orvane/core/models/word-drawings";
import type { Paragraph, TextRun } from "@orvane/core/models/word-text";
import { graphemeClusters } from "@orvane/core/text/grapheme-clusters";
import { colorHex, readColor } from "../../drawing/colours.ts";
import type { DrawingContext } from "../../drawing/drawing-context.ts";
import { fractionAttribute, oneOf, roundPoints } from "../../drawing/measures.ts";
import { resolveTypeface } from "../../drawing/theme.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  descendant,
  numberAttribute,
  type XmlElement,
} from "../../xml/xml-element.ts";
import { emuPoints } from "./anchor.ts";

/**
 * In points. `sz` counts hundredths of a point, so this equals `sz="1800"`. It holds where the
 * list style states no size.
 */
const DEFAULT_SIZE = 18;

/**
 * Only alignments that differ from the usual left one have an entry, so `l` is looked up without a
 * match, just like an unknown value.
 */
const alignments: Readonly<Record<string, Paragraph["alignment"]>> = {
  ctr: "center",
  r: "right",
  just: "both",
  dist: "distribute",
};

/** Reads a text body with its place in the shape; nothing where it has no words. */
export function readDrawnText(
  body: XmlElement | undefined,
  context: DrawingContext,
  color: string | undefined,
): Partial<ShapeRun> | undefined {
  const text = body && readDrawingText(body, context, color);
  // A line break counts as a run, so a body that holds nothing but `a:br` is kept. One with only
  // empty paragraphs is not.
  if (!text?.some(({ runs }) => runs.length > 0)) return undefined;
  return { textBoxContent: text, ...readTextPlace(child(body, "a:bodyPr")) };
}

/** Where text stands in its shape. */
export function readTextPlace(place: XmlElement | undefined): ShapeText {
  // The fallbacks are 91440 and 45720 EMU at 12700 to the point. `??` keeps a stated zero:
  // `lIns="0"` gives 0, not 7.2.
  return {
    textInsetL: emuPoints(place, "lIns") ?? 7.2,
    textInsetT: emuPoints(place, "tIns") ?? 3.6,
    textInsetR: emuPoints(place, "rIns") ?? 7.2,
    textInsetB: emuPoints(place, "bIns") ?? 3.6,
    textAnchor: oneOf(attribute(place, "anchor"), ["ctr", "b"]),
    textWrap: attribute(place, "wrap") === "none" ? "none" : undefined,
  };
}

/** `color` is what the shape's style gives to letters. */
function readDrawingText(
  body: XmlElement,
  context: DrawingContext,
  color: string | undefined,
): Paragraph[] {
  // Without a list style the body itself is handed over. It carries neither `sz` nor a fill of its
  // own, so `textFormat` answers with the default size and the shape's colour.
  const stated = descendant(body, "a:lstStyle", "a:lvl1pPr", "a:defRPr");
  const usual = textFormat(stated ?? body, context, { fontSize: DEFAULT_SIZE, color });
  return childrenOf(body, "a:p").map((paragraph) => {
    const properties = child(paragraph, "a:pPr");
    const spacing = fractionAttribute(child(child(properties, "a:lnSpc"), "a:spcPct"), "val");
    // In hundredths of a point: 600 becomes 6 in the result below. It stays undefined where
    // nothing is stated, which differs from a stated 0.
    const after = numberAttribute(child(child(properties, "a:spcAft"), "a:spcPts"), "val");
    const bullet = attribute(child(properties, "a:buChar"), "char");
    const letters = (element: XmlElement) => textFormat(element, context, usual);
    // Formats the paragraph mark, whose size is also the paragraph's default. Where `a:endParaRPr`
    // is missing, the paragraph element has no letter properties, so the usual ones hold.
    const mark = letters(child(paragraph, "a:endParaRPr") ?? paragraph);
    // Children are kept in their order. Anything with an `a:t` counts as text, whatever its name;
    // `a:pPr` and `a:endParaRPr` have none and drop out here.
    const runs = paragraph.children.flatMap((element): Paragraph["runs"] => {
      if (element.name === "a:br") return [{ type: "break", breakType: "line" }];
      const text = child(element, "a:t")?.text;
      if (!text) return [];
      return [{ type: "text", text, ...letters(child(element, "a:rPr") ?? element) }];
    });
    const own = readColor(child(properties, "a:buClr"), context);
    // Breaks have no colour, so the first run with text decides for a bullet without `a:buClr`. If
    // that gives none either, the numbering gets no `color` key.
    const first = runs.find((run) => run.type === "text");
    const bulletColor = own ? colorHex(own) : first?.color;
    return {
      type: "paragraph",
      runs,
      defaultFontSize: mark.fontSize,
      paragraphMarkFontFacts: { fontSize: mark.fontSize, fontFamily: mark.fontFamily },
      alignment: entryOf(alignments, attribute(properties, "algn")),
      indentLeft: emuPoints(properties, "marL"),
      indentFirst: emuPoints(properties, "indent"),
      spaceAfter: after === undefined ? undefined : after / 100,
      lineSpacing:
        spacing === undefined ? undefined : { rule: "auto", value: roundPoints(spacing) },
      ...(bullet !== undefined && {
        // Some diagrams are stored with two signs, of which only the first is shown.
        numbering: {
          text: graphemeClusters(bullet)[0] ?? "",
          ...(bulletColor && { color: bulletColor }),
        },
      }),
    };
  });
}

type Format = Omit<TextRun, "type" | "text">;

/**
 * Only size and colour fall back to `usual`; a missing typeface falls back to the theme's minor
 * fonts instead. A `b` or `i` that is off becomes undefined, the same as one that is absent.
 */
function textFormat(
  properties: XmlElement,
  context: DrawingContext,
  usual: Pick<Format, "fontSize" | "color">,
): Format {
  const size = numberAttribute(properties, "sz");
  const own = readColor(child(properties, "a:solidFill"), context);
  const typeface = (name: string, missing: string) =>
    resolveTypeface(context.theme, attribute(child(properties, name), "typeface") ?? missing);
  return {
    fontSize: size === undefined ? usual.fontSize : size / 100,
    fontFamily: typeface("a:latin", "+mn-lt"),
    fontFamilyEastAsia: typeface("a:ea", "+mn-ea"),
    bold: booleanAttribute(properties, "b") || undefined,
    italic: booleanAttribute(properties, "i") || undefined,
    color: own ? colorHex(own) : usual.color,
  };
}
