// How letters look. Looks are stacked: list levels, placeholders, the paragraph and the
// run each say something, and the later one wins where both speak. A look therefore
// holds only the members that its markup sets.

import { definedOnly } from "@orvane/core/defined-only";
import type { Fill } from "@orvane/core/drawingml/drawing-records";
import type { SlideTextRun } from "@orvane/core/models/slide";
import { withoutSorting } from "@orvane/core/regional-format";
import { readHex } from "../../drawing/colours.ts";
import type { DrawingContext } from "../../drawing/drawing-context.ts";
import { readEffects } from "../../drawing/effects.ts";
import { readFill } from "../../drawing/fills.ts";
import { readLine } from "../../drawing/lines.ts";
import { fractionAttribute, oneOf } from "../../drawing/measures.ts";
import { resolveTypeface } from "../../drawing/theme.ts";
import {
  attribute,
  booleanAttribute,
  child,
  numberAttribute,
  type XmlElement,
} from "../../xml/xml-element.ts";

type FillMember = "color" | "glyphFill" | "patternFill" | "noFill";
type LinkMember = "hyperlink" | "hyperlinkUsesTextFill";

/**
 * The record spreads a fill over four members, of which one should be set. A look keeps it as one
 * `fill`, so that a later look replaces the whole choice and leaves no rest of an earlier one.
 */
export type TextLook = Partial<
  Omit<SlideTextRun, "type" | "text" | "fieldType" | FillMember | LinkMember>
> & { readonly fill?: Fill };

/** Reads an `a:rPr`, `a:defRPr` or `a:endParaRPr`. */
export function readTextLook(
  properties: XmlElement | undefined,
  context: DrawingContext,
  inheritedLanguage?: string,
): TextLook {
  if (!properties) return {};
  // Read before the typefaces, since those that name a font of the theme depend on it. The
  // inherited language steps in for that lookup but isn't put into the look.
  const lang = withoutSorting(attribute(properties, "lang"));
  const typeface = (name: string) =>
    resolveTypeface(
      context.theme,
      attribute(child(properties, name), "typeface"),
      lang ?? inheritedLanguage,
    );
  const size = numberAttribute(properties, "sz");
  const spacing = numberAttribute(properties, "spc");
  const baseline = fractionAttribute(properties, "baseline");
  const line = child(properties, "a:ln");
  // Its presence matters as much as its content: with a list, all three effects are set on the
  // result after `definedOnly` has run, so undefined ones stay as keys and overwrite those below.
  const effects = child(properties, "a:effectLst");
  const { glow, shadow, reflection } = readEffects(effects, context);
  const latin = readFace(typeface("a:latin"));
  // A style in the name of the face wins over the attribute: `Arial,BoldItalic` is bold even with
  // `b="0"`. A name without style leaves the choice to the attribute, which may be unset.
  const look = definedOnly<TextLook>({
    fontSize: size === undefined ? undefined : size / 100,
    fontFamily: latin.family,
    fontFamilyEa: typeface("a:ea"),
    fontFamilyCs: typeface("a:cs"),
    fontFamilySym: typeface("a:sym"),
    bold: latin.bold || booleanAttribute(properties, "b"),
    italic: latin.italic || booleanAttribute(properties, "i"),
    caps: oneOf(attribute(properties, "cap"), ["all", "small", "none"]),
    lang,
    fill: readFill(properties, context),
    outline: line && readLine([{ element: line, context }]),
    highlight: readHex(child(properties, "a:highlight"), context),
    ...readUnderline(properties, context),
    ...readStrike(attribute(properties, "strike")),
    letterSpacing: spacing === undefined ? undefined : spacing / 100,
    baseline: baseline === undefined ? undefined : Math.round(baseline * 100_000),
  });
  // An empty list of effects hides those of the level below.
  return effects ? { ...look, glow, shadow, reflection } : look;
}

/**
 * Converters of printed pages name the style behind a comma, as in "Arial,BoldItalic". Others
 * give a face's inner name, as in "Arial-BoldItalicMT", where a stand-in is bold by itself.
 */
function readFace(name = ""): {
  readonly family: string | undefined;
  readonly bold: boolean;
  readonly italic: boolean;
} {
  // The part behind the comma has to consist of style words alone. `Arial,BoldItalic` gives the
  // family `Arial` with both styles, but `Arial, Bold Script` doesn't match and stays whole as a
  // list of faces. An empty name gives no family.
  const [, family, bold, italic] = /^([^,]+), *(?:(bold) *)?(italic|oblique)?$/i.exec(name) ?? [];
  return {
    family: family ?? (name || undefined),
    bold: Boolean(bold),
    italic: Boolean(italic) || /-\w*(?:italic|oblique)(?:mt)?$/i.test(name),
  };
}

function readUnderline(properties: XmlElement, context: DrawingContext): TextLook {
  // `none` is recorded as `underline: false`, which ends an inherited underline, whereas a missing
  // attribute says nothing.
  const style = attribute(properties, "u");
  const fill = readFill(child(properties, "a:uFill"), context);
  const lineElement = child(properties, "a:uLn");
  const line = lineElement && readLine([{ element: lineElement, context }]);
  // A line that has just a plain colour is turned into a solid fill, so `underlineLine` describes
  // both cases in the same way.
  const lineFill: Fill | undefined =
    line?.fill ??
    (line?.color === undefined ? undefined : { fillType: "solid", color: line.color });
  // A solid `a:uFill` is reduced to its colour, and other fills are kept whole. Undefined members
  // are dropped by `readTextLook`, which spreads this result into its own.
  return {
    underline: style === undefined ? undefined : style !== "none",
    underlineStyle: style === "none" ? undefined : style,
    ...(fill?.fillType === "solid" ? { underlineColor: fill.color } : { underlineFill: fill }),
    underlineLine: line && { width: line.width, fill: lineFill },
    underlineLineNoFill: lineElement && child(lineElement, "a:noFill") ? true : undefined,
  };
}

/**
 * `noStrike` sets both members to false and so ends an inherited line, also a double one.
 */
function readStrike(strike: string | undefined): TextLook {
  if (strike === undefined) return {};
  return { strikethrough: strike !== "noStrike", strikeDouble: strike === "dblStrike" };
}

type FillMembers = Pick<SlideTextRun, FillMember>;

/** The fill of letters as a run's record has it. */
export function glyphFillMembers(fill: Fill | undefined): FillMembers {
  // No fill stated and a stated `none` differ: the first gives no member and lets an inherited
  // fill stay, the second sets `noFill`. Kinds not named here, such as gradients, go whole into
  // `glyphFill`.
  switch (fill?.fillType) {
    case undefined:
      return {};
    case "none":
      return { noFill: true };
    case "solid":
      return { color: fill.color };
    case "pattern":
      return { patternFill: fill };
    default:
      return { glyphFill: fill };
  }
}
