// A run's look as its record has it. What is off or plain is left out.

import type { Shadow } from "@orvane/core/drawingml/effect-records";
import { getOrMake } from "@orvane/core/get-or-make";
import type { FontFacts, LetterEdge, RunFormat, TextRun } from "@orvane/core/models/word-text";
import { fontFacts, type ThemeFonts } from "./font-facts.ts";
import { assignDefined, type RunLook } from "./run-look.ts";
import { plainColor } from "./word-colours.ts";

/**
 * Members are present only if they have an effect, so a reader takes a missing one as off or
 * plain.
 */
export type TextFormat = FontFacts &
  RunFormat &
  Pick<
    TextRun,
    | "fitTextVal"
    | "fitTextId"
    | "eastAsianVert"
    | "eastAsianVertId"
    | "eastAsianVertCompress"
    | "eastAsianCombine"
    | "__typographyAcquisition"
  >;

/** Letters may be outlined without a word on how. Their outline is this thick. */
const PLAIN_OUTLINE_PT = 0.5;
/** A shadow without a word on how looks like this. */
const plainShadow: Shadow = { color: "000000", alpha: 0.5, blur: 0, dist: 12_700, dir: 45 };

/** Remembers what it has made of a look; members without a value are dropped for good. */
export class TextFormats {
  /**
   * Keyed by the look object itself, not by its content: a look that is changed after its first
   * use still gets the old format. Entries don't keep their looks alive.
   */
  readonly #known = new WeakMap<RunLook, TextFormat>();

  /**
   * Not part of the key, so looks under another theme need their own `TextFormats`.
   */
  readonly #fonts: ThemeFonts;

  constructor(fonts: ThemeFonts) {
    this.#fonts = fonts;
  }

  /**
   * Gives the same object for the same look each time. Callers share it and must not change it.
   */
  of(look: RunLook): TextFormat {
    return getOrMake(this.#known, look, () => {
      const format: TextFormat = {};
      assignDefined(format, runFormat(look, this.#fonts));
      return format;
    });
  }
}

/**
 * Here the looks are already laid, so values such as "none", `false` or 0, which had to be kept to
 * cancel a weaker look, have done their work and become undefined. `of` then drops them.
 */
function runFormat(look: RunLook, fonts: ThemeFonts): TextFormat {
  const { underline, highlight, shading, border, fitText, eastAsianLayout, emphasisMark } = look;
  const isUnderlined = underline !== undefined && underline !== "none";
  const layout = eastAsianLayout === "none" ? undefined : eastAsianLayout;
  // Only upright text has `isUpright`, so the `in` test tells it from combined text.
  const upright = layout && "isUpright" in layout ? layout : undefined;
  // `snapToGrid` goes the other way from the rest: `false` is what departs from the plain case and
  // is kept. An underline colour without an underline is dropped, and so is a fitted width of 0.
  return {
    ...fontFacts(look, fonts),
    color: plainColor(look.color),
    colorAuto: look.color === "auto" || undefined,
    background: shading?.color,
    highlight: highlight === "none" ? undefined : highlight,
    ...(isUnderlined && {
      underline: true,
      underlineStyle: underline,
      underlineColor: look.underlineColor,
    }),
    strikethrough: look.strikethrough || undefined,
    doubleStrikethrough: look.doubleStrikethrough || undefined,
    allCaps: look.allCaps || undefined,
    smallCaps: look.smallCaps || undefined,
    vertAlign: look.vertAlign === "baseline" ? undefined : look.vertAlign,
    position: look.position || undefined,
    charSpacing: look.charSpacing || undefined,
    charScale: look.charScale === 1 ? undefined : look.charScale,
    snapToGrid: look.snapToGrid === false ? false : undefined,
    emphasisMark: emphasisMark === "none" ? undefined : emphasisMark,
    letterEdge: letterEdgeOf(look),
    border: border && border.style !== "none" && border.style !== "nil" ? border : undefined,
    ...(fitText &&
      fitText.widthTwips > 0 && {
        fitTextVal: fitText.widthTwips,
        fitTextId: fitText.id,
      }),
    ...(upright && { eastAsianVert: true, eastAsianVertId: upright.id }),
    ...(upright?.isCompressed && { eastAsianVertCompress: true }),
    ...(layout && !("isUpright" in layout) && { eastAsianCombine: layout }),
    ...(shading?.isAutomatic && { __typographyAcquisition: { autoFillShading: true } }),
  };
}

/**
 * Gives one edge at most, and the order decides: embossed, engraved, a detailed outline, a plain
 * outline, then a shadow alone. Embossed and engraved letters lose their outline and shadow; both
 * outlines carry the shadow along.
 */
function letterEdgeOf(look: RunLook): LetterEdge | undefined {
  const { embossed, engraved, outlined, shadowed, letterOutline, letterShadow, isUnfilled } = look;
  if (embossed) return { kind: "embossed" };
  if (engraved) return { kind: "engraved" };
  // `??` passes over undefined alone, so a `letterShadow` of "none" also switches off the plain
  // shadow that `shadowed` asks for. A `letterOutline` of "none", by contrast, still lets
  // `outlined` count below.
  const cast = letterShadow ?? (shadowed ? plainShadow : undefined);
  const shadow = cast && cast !== "none" ? { shadow: cast } : undefined;
  if (letterOutline && letterOutline !== "none")
    return { kind: "outline", ...letterOutline, ...(isUnfilled && { isHollow: true }), ...shadow };
  if (outlined) return { kind: "outline", widthPt: PLAIN_OUTLINE_PT, isHollow: true, ...shadow };
  return shadow && { kind: "plain", ...shadow };
}
