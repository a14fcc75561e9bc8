// Text bodies whose characters stand upright below each other. Every line is a column;
// the core finds out where the columns are, and here they are filled.

import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import type { SlideParagraph, TextBody } from "@orvane/core/models/slide";
import {
  type AutonumberCounters,
  hasParagraphContent,
} from "@orvane/core/numerals/autonumber-count";
import { type TextSpacing, textBodyRect } from "@orvane/core/text/body/body-geometry";
import {
  placeTextBodyLines,
  type StackedLayout,
  type StackedParagraph,
} from "@orvane/core/text/body/stacked-columns";
import { storedFontScale } from "./autofit.ts";
import { type ResolvedBullet, resolveBullet } from "./bullet.ts";
import { buildRunLayoutInput } from "./run-layout.ts";
import { markStyle } from "./run-style.ts";
import type { EquationBox } from "./slide-equations.ts";
import { type GlyphSource, type StackedTextGlyph, stackedGlyphSource } from "./stacked-glyphs.ts";
import { paragraphLook, type TextSetting } from "./text-setting.ts";
import { sameTextStyle, type TextStyle } from "./text-style.ts";

/** One paragraph, with what is painted beside its glyphs. */
interface PreparedParagraph extends StackedParagraph<TextStyle, EquationBox> {
  /**
   * The same object as `firstLinePrefix`, kept under a name of its own for painting.
   */
  readonly marker: StackedMarker | undefined;
}

export interface StackedMarker {
  readonly glyphs: readonly StackedTextGlyph[];
  /** A picture that stands in place of glyphs. */
  readonly picture?: Extract<ResolvedBullet, { readonly kind: "picture" }>;
  /**
   * The room that the marker takes down the column, with `thickness` across it.
   */
  readonly advance: number;
  readonly thickness: number;
}

export interface StackedBody extends StackedLayout<StackedTextGlyph> {
  readonly paragraphs: readonly PreparedParagraph[];
}

/**
 * Prepares the paragraphs, lets the core place their columns, and returns both, since the markers
 * are found on the paragraphs and not in the layout.
 */
export function layOutStackedText(
  body: TextBody,
  box: Rect,
  color: string,
  common: Omit<TextSetting, "fontScale">,
): StackedBody {
  // The font scale is the one stored with the body; nothing is tried out here to make the text
  // fit.
  const setting: TextSetting = { ...common, fontScale: storedFontScale(body) };
  const { scale, ruler } = setting;
  const glyphs = stackedGlyphSource(ruler);
  // One map for the whole body, handed from paragraph to paragraph in their order. With a new one
  // for each, automatic numbers could not go on from the paragraph before.
  const counters: AutonumberCounters = new Map();
  const paragraphs = body.paragraphs.map((paragraph) =>
    prepareParagraph(paragraph, color, setting, counters, glyphs),
  );
  const { left, top, width, height } = textBodyRect(box.w, box.h, body, scale);
  // `textBodyRect` knows only the size of the box, so the position of the box is added here. The
  // reduction of line spacing counts only where the text is set to shrink.
  const layout = placeTextBodyLines(paragraphs, {
    direction: body.vert ?? "",
    rect: { left: box.x + left, top: box.y + top, width, height },
    anchor: body.verticalAnchor,
    anchorCtr: body.anchorCtr,
    wrap: body.wrap !== "none",
    spcFirstLastPara: body.spcFirstLastPara,
    lnSpcReduction: body.autoFit === "norm" ? body.lnSpcReduction : 0,
    pxPerPt: scale * EMU_PER_POINT,
    glyphs,
    sameStyle: sameTextStyle,
    objectGlyph: ({ style, payload }) => equationGlyph(style, payload),
  });
  return { ...layout, paragraphs };
}

function prepareParagraph(
  paragraph: SlideParagraph,
  color: string,
  setting: TextSetting,
  counters: AutonumberCounters,
  glyphs: GlyphSource,
): PreparedParagraph {
  const { scale, fontScale } = setting;
  const { marL = 0, marR = 0, indent = 0, spaceLine, endRunProperties } = paragraph;
  const look = paragraphLook(paragraph, color, setting);
  const { items } = buildRunLayoutInput(paragraph, look, setting);
  // The style of the first text item, past any breaks and equations. It stays undefined in a
  // paragraph without text.
  const first = items.find((item) => item.type === "text")?.style;
  // The bullet is resolved before the paragraph is checked for content, so `resolveBullet` sees
  // the paragraphs without any as well. Those just get no marker.
  const bullet = resolveBullet(paragraph, look.color, setting, counters);
  const marker =
    bullet && hasParagraphContent(paragraph) ? markerOf(bullet, first, glyphs) : undefined;
  // Sets how thick an empty column is: by the first text if there is one, else by the mark at the
  // paragraph's end.
  const mark = first ?? markStyle(endRunProperties ?? {}, paragraph, look, setting);
  // A percentage wins over points, even one of 0, and is passed on as it is. Points come in
  // hundredths and shrink with the text: 500 at a font scale of 0.5 gives 2.5.
  const spacing = (percent?: number, hundredths = 0): TextSpacing =>
    percent === undefined
      ? { type: "pts", val: (hundredths / 100) * fontScale }
      : { type: "pct", val: percent };
  // Margins and indent go from EMU to pixels by `scale`, whereas line spacing stays in points,
  // rounded to whole ones. The thickness of an empty column is that of a space in the mark's
  // style, so the source has to give at least one glyph for it.
  return {
    // Equations stand upright, so a column is as long as they are high.
    runs: items.map((item) =>
      item.type === "object"
        ? { ...item, width: item.payload.ascent + item.payload.descent }
        : item,
    ),
    alignment: paragraph.alignment,
    marginStart: marL * scale,
    marginEnd: marR * scale,
    firstLineIndent: indent * scale,
    firstLinePrefix: marker,
    lineSpacing:
      spaceLine?.type === "pts" ? { type: "pts", val: Math.round(spaceLine.val) } : spaceLine,
    spaceBefore: spacing(paragraph.spaceBeforePct, paragraph.spaceBefore),
    spaceAfter: spacing(paragraph.spaceAfterPct, paragraph.spaceAfter),
    emptyThickness: glyphs(" ", mark)[0]!.thickness,
    eastAsianLineBreak: paragraph.eaLnBrk,
    marker,
  };
}

function markerOf(
  bullet: ResolvedBullet,
  text: TextStyle | undefined,
  glyphs: GlyphSource,
): StackedMarker {
  if (bullet.kind === "picture") {
    const { sizePx } = bullet;
    // A picture takes a square of the bullet's size and has no glyphs to place.
    return { glyphs: [], picture: bullet, advance: sizePx, thickness: sizePx };
  }
  const { font, sizePx, color, family, followsText } = bullet;
  // Gradient, picture and pattern fills are taken from the first text, and only if the bullet
  // follows it. Without any text there is nothing to take, and `color` alone is left.
  const style: TextStyle = {
    font,
    sizePx,
    drawSizePx: sizePx,
    color,
    spreadFill: followsText ? text?.spreadFill : undefined,
    patternFill: followsText ? text?.patternFill : undefined,
    faceFamily: family,
    faceFamilyLatin: family,
  };
  const own = glyphs(bullet.text, style, true);
  // The glyphs stand below each other, so their advances add up, while the thickest one decides
  // across: two glyphs of 12 by 10 and 12 by 14 take 24 down and 14 across.
  return {
    glyphs: own,
    advance: own.reduce((sum, { advance }) => sum + advance, 0),
    thickness: Math.max(...own.map(({ thickness }) => thickness)),
  };
}

/**
 * Makes an equation pass for one upright glyph without text: its height is the way down the
 * column, its width the thickness. One 50 wide with an ascent of 30 and a descent of 10 advances
 * by 40 and is 50 thick. The glyph carries the equation along for painting.
 */
function equationGlyph(style: TextStyle, equation: EquationBox): StackedTextGlyph {
  const height = equation.ascent + equation.descent;
  const cell = { height, thickness: equation.width, box: { ascent: 0, descent: 0 } };
  return {
    text: "",
    kind: "upright",
    advance: height,
    thickness: equation.width,
    space: false,
    style,
    cell,
    equation,
  };
}
