// Whether a canvas draws the characters of a symbol font with that very font, or
// quietly with another one. Answers hold for as long as the font set stays the same;
// until the sentinels are loaded there are none.

import type { Context2d } from "../canvas/context-2d.ts";
import { cssString } from "./css-family.ts";
import { parseFontFamilyList } from "./family-list.ts";
import { createMonochromeProbe } from "./monochrome-probe.ts";
import type { CanvasFactory } from "./probe-context.ts";
import { measureRouteSentinels, ROUTE_SENTINELS } from "./route-sentinels.ts";
import { mapSymbolFontRuns, type SymbolProbes, type SymbolRun } from "./symbol-font.ts";

export interface NativeRouteProbeOptions {
  /** The context whose document the trial canvases belong to; else the measuring one. */
  readonly probeOwner?: { readonly canvas?: unknown } | undefined;
  readonly createCanvas?: CanvasFactory | undefined;
}

export interface NativeRouteProbe {
  draws(character: string, font: string): boolean | undefined;
  monochrome(text: string, font: string): boolean | undefined;
  segments(
    text: string,
    family: string,
    font: string,
    monochromeFontFor?: (text: string) => string | undefined,
    keepsShifted?: SymbolProbes["keepsShifted"],
  ): SymbolRun[];
}

const probingSize = "64px";
const ANSWERS_KEPT = 4096;
const asText = "\ufe0e";

/** Without a context every question stays unanswered. */
export function createNativeRouteProbe(
  context: Context2d | undefined,
  { probeOwner, createCanvas }: NativeRouteProbeOptions = {},
): NativeRouteProbe {
  const measure = context && createMeasure(context);
  const testMonochrome = context
    ? createMonochromeProbe(probeOwner ?? context, undefined, createCanvas)
    : () => undefined;
  const answers = new Map<string, boolean>();

  function draws(character: string, font: string): boolean | undefined {
    const code = character.length === 1 ? symbolCode(character.charCodeAt(0)) : undefined;
    if (code === undefined) return false;
    const parts = /^(.*?)\d+(?:\.\d+)?px\s+(.+)$/s.exec(font);
    if (!parts || !context || !measure) return undefined;
    const [, prefix = "", families = ""] = parts;
    const key = `${prefix}\0${families}\0${character}`;
    const known = answers.get(key);
    if (known !== undefined) return known;
    const answer = isolated(context, measure, () =>
      measureRouteSentinels(context)
        ? isDrawnNatively(measure, `${prefix}${probingSize} `, families, character, code)
        : undefined,
    );
    if (answer === undefined) return undefined;
    if (answers.size >= ANSWERS_KEPT) answers.clear();
    answers.set(key, answer);
    return answer;
  }

  const monochrome = (text: string, font?: string) => testMonochrome(text, font);

  return Object.freeze({
    draws,
    monochrome,
    segments: (text, family, font, monochromeFontFor, keepsShifted) =>
      mapSymbolFontRuns(text, family, {
        native: (character) => draws(character, font),
        keepsShifted,
        monochrome(candidate) {
          const answer = monochrome(candidate, monochromeFontFor?.(candidate));
          if (!answer || !candidate.includes(asText)) return answer;
          // The selector may be what keeps the colour out; the bare text must do without.
          const bare = candidate.replaceAll(asText, "");
          return monochrome(bare, monochromeFontFor?.(bare));
        },
      }),
  } satisfies NativeRouteProbe);
}

/** The byte code of a character, shifted into the private-use area or not. */
function symbolCode(unit: number): number | undefined {
  const code = unit >= 0xf020 && unit <= 0xf0ff ? unit - 0xf000 : unit;
  return code >= 0x20 && code <= 0xff ? code : undefined;
}

/** Advance width and the four edges of the ink. */
type Vector = readonly number[];

interface Measure {
  (text: string, font: string): Vector;
  /** The context's font was changed by somebody else. */
  forgetFont(): void;
}

function createMeasure(context: Context2d): Measure {
  let currentFont: string | undefined;
  const measure = (text: string, font: string): Vector => {
    if (font !== currentFont) {
      context.font = font;
      currentFont = font;
    }
    const measured = context.measureText(text);
    return [
      measured.width,
      measured.actualBoundingBoxLeft,
      measured.actualBoundingBoxRight,
      measured.actualBoundingBoxAscent,
      measured.actualBoundingBoxDescent,
    ];
  };
  return Object.assign(measure, {
    forgetFont() {
      currentFont = undefined;
    },
  });
}

function areEqual(left: Vector, right: Vector): boolean {
  return left.every((value, index) => Number.isFinite(value) && value === right[index]);
}

/** Runs a test with plain text settings and puts the caller's back. */
function isolated<Answer>(
  context: Context2d,
  measure: Measure,
  test: () => Answer | undefined,
): Answer | undefined {
  const { font, direction, letterSpacing } = context;
  try {
    context.direction = "ltr";
    context.letterSpacing = "0px";
    measure.forgetFont();
    return test();
  } catch {
    return undefined;
  } finally {
    try {
      context.font = font;
      context.direction = direction;
      context.letterSpacing = letterSpacing;
    } catch {
      // A context that refuses its own settings has nothing left to protect.
    }
    measure.forgetFont();
  }
}

function isDrawnNatively(
  measure: Measure,
  baseFont: string,
  families: string,
  character: string,
  code: number,
): boolean | undefined {
  const items = parseFontFamilyList(families);
  if (!items) return undefined;
  const generic = items.findIndex((item) => item.generic);
  const candidates = items
    .slice(0, generic < 0 ? undefined : generic)
    .map((item) => `${item.text}, `)
    .join("");
  const [first, second] = ROUTE_SENTINELS.map(({ family }) => cssString(family));

  /** The measures when the candidates draw the text themselves. */
  const nativeVector = (text: string): Vector | undefined => {
    const isTelling = !areEqual(
      measure(text, `${baseFont}${first}`),
      measure(text, `${baseFont}${second}`),
    );
    const vector = measure(text, `${baseFont}${candidates}${first}`);
    const isNative = areEqual(vector, measure(text, `${baseFont}${candidates}${second}`));
    return isTelling && isNative ? vector : undefined;
  };

  const shifted = String.fromCharCode(0xf000 + code);
  const shiftedVector = nativeVector(shifted);
  if (!shiftedVector) return false;
  if (character === shifted) return true;
  const vector = nativeVector(character);
  return vector !== undefined && areEqual(vector, shiftedVector);
}
