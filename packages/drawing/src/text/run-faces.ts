// A run names one face for Latin text and may name others for East Asian text, complex
// scripts and symbols. Here each of its characters gets the face that it is drawn with.

import { cjkLanguageOfFamily, regionOfLanguage } from "@orvane/core/fonts/cjk-language";
import { isSymbolFont } from "@orvane/core/fonts/symbol-font";
import type { SlideParagraph, SlideTextRun } from "@orvane/core/models/slide";
import {
  hasEastAsianText,
  isComplexScriptCodePoint,
  isEastAsianCodePoint,
} from "@orvane/core/text/script-slots";
import { authoredFamilyOf, lineMetricFor } from "../fonts/face-routing.ts";
import {
  complexScriptFace,
  complexScriptFaces,
  eastAsianFaceIn,
  eastAsianFallbackFaces,
  prefersEastAsianFace,
} from "../fonts/fallback-faces.ts";
import { resolveFontFamily } from "../fonts/font-family.ts";
import { type FontStringOptions, runFontString } from "../fonts/font-string.ts";
import type { SlideFaceMetrics } from "../fonts/slide-face-metrics.ts";
import { segmentSymbolText } from "../fonts/symbol-text.ts";
import type { SlidePaintContext } from "../slide-paint-context.ts";

/**
 * How one piece of a run is drawn: the font string for the canvas, the family behind it and the
 * metrics for the height of its line.
 */
export interface PieceFace {
  readonly font: string;
  readonly faceFamily: string;
  /**
   * Undefined for characters that are drawn as symbols, so users have to do without it.
   */
  readonly lineMetric: SlideFaceMetrics | undefined;
}

export interface FacePiece {
  readonly text: string;
  readonly face: PieceFace;
}

/**
 * The same for a whole run. The cache of `RunFaces` leaves it out of its keys, so another look
 * needs another object.
 */
export interface FaceLook {
  readonly bold: boolean;
  readonly italic: boolean;
  readonly sizePx: number;
}

/** Letters and signs that every run draws with its own face. */
const ordinaryText = /^[\0-\xa6\xc0-\xd6\xd8-\xf6\xf8-\u058f]*$/;

/**
 * Serves one run. `faceOfAll` is the short way for a whole text; where it gives nothing, the text
 * has to be cut into clusters and each handed to `pieceOf`.
 */
export class RunFaces {
  /** The run's own face. */
  readonly latin: PieceFace;
  readonly #isSymbolRun: boolean;
  readonly #faces = new Map<string, PieceFace>();
  /**
   * Found when first needed and then kept, so all East Asian characters of the run share one face.
   */
  #eastAsian: PieceFace | undefined;

  readonly #run: SlideTextRun;
  readonly #paragraph: SlideParagraph;
  readonly #look: FaceLook;
  readonly #context: SlidePaintContext;

  constructor(
    run: SlideTextRun,
    paragraph: SlideParagraph,
    look: FaceLook,
    context: SlidePaintContext,
  ) {
    // These fields come first because `#face` reads the look and the context, and the symbol check
    // needs the resolved family.
    this.#run = run;
    this.#paragraph = paragraph;
    this.#look = look;
    this.#context = context;
    const authored = run.fontFamily ?? paragraph.defFontFamily;
    const family = resolveFontFamily(authored, context);
    this.latin = this.#face(family, { officeRoutes: Boolean(authored) });
    this.#isSymbolRun = isSymbolFont(authoredFamilyOf(family, context));
  }

  /** The face of a whole text; nothing when its characters must be looked at. */
  faceOfAll(text: string): PieceFace | undefined {
    // The pattern leaves out signs such as the section sign, × and ÷, and everything after
    // Armenian, since those may belong to another face. Runs in a symbol font are never short-cut,
    // as even their plain letters can stand for symbols.
    return !this.#isSymbolRun && ordinaryText.test(text) ? this.latin : undefined;
  }

  /**
   * The cluster must not be empty. Its first code point decides for the marks that follow it, and
   * a symbol family goes before the face that the script would get.
   */
  pieceOf(cluster: string): FacePiece {
    const codePoint = cluster.codePointAt(0)!;
    const face = this.#faceOf(cluster, codePoint);
    const family = this.#symbolFamily(codePoint);
    return family === undefined ? { text: cluster, face } : this.#symbol(cluster, family, face);
  }

  #faceOf(cluster: string, codePoint: number): PieceFace {
    const { fontFamilyEa, fontFamilyCs, lang } = this.#run;
    // Some characters occur in both Latin and East Asian text. They take the East Asian face only
    // if the run names one.
    if (
      isEastAsianCodePoint(codePoint) ||
      (fontFamilyEa && prefersEastAsianFace(codePoint, lang))
    ) {
      this.#eastAsian ??= this.#eastAsianFace();
      return this.#eastAsian;
    }
    if (!isComplexScriptCodePoint(codePoint)) return this.latin;
    const family = fontFamilyCs
      ? resolveFontFamily(fontFamilyCs, this.#context)
      : complexScriptFace(cluster);
    return this.#face(family, { extraFamilies: complexScriptFaces, text: cluster });
  }

  #eastAsianFace(): PieceFace {
    const { fontFamilyEa, fontFamily, text, lang } = this.#run;
    const language = regionOfLanguage(lang);
    // The choice rests on all East Asian characters of the run, not on the one that asked. The
    // ideographic space stands in when there are none, as with a run of mere quotation marks.
    const characters = Array.from(text).filter(hasEastAsianText).join("") || "\u3000";
    if (fontFamilyEa) {
      const own = resolveFontFamily(fontFamilyEa, this.#context);
      // The language that the family itself is made for goes before that of the run.
      return this.#face(own, { text: characters, language: cjkLanguageOfFamily(own) ?? language });
    }
    const named = fontFamily ?? this.#paragraph.defFontFamily ?? this.#context.themeMinorFont;
    const latinFamily = named && resolveFontFamily(named, this.#context);
    const faceInLanguage = language && eastAsianFaceIn(language, latinFamily);
    if (faceInLanguage) return this.#face(faceInLanguage, { text: characters, language });
    const [family, ...extraFamilies] = eastAsianFallbackFaces(latinFamily, characters);
    return this.#face(family, { extraFamilies, text: characters });
  }

  #face(family: string, options: FontStringOptions): PieceFace {
    // Which family is drawn can hang on the very text only where some are substituted.
    const ownText = this.#context.fontSources?.substitutions ? options.text : "";
    const { officeRoutes, extraFamilies, language } = options;
    // The text is part of the key only when it can change the result; otherwise many clusters
    // share one entry.
    const key = [family, officeRoutes, extraFamilies?.length, language, ownText].join("|");
    let face = this.#faces.get(key);
    if (!face) {
      const { bold, italic, sizePx } = this.#look;
      face = {
        font: runFontString(bold, italic, sizePx, family, this.#context, options),
        faceFamily: family,
        lineMetric: lineMetricFor(family, bold, italic, this.#context),
      };
      this.#faces.set(key, face);
    }
    return face;
  }

  /** The family whose private code the character is. */
  #symbolFamily(codePoint: number): string | undefined {
    // Example: 0xf0b7 takes the run's symbol family if it names one, else its own family if that
    // is a symbol font. In an ordinary run without either there is none, and the character keeps
    // its face.
    const own = this.#isSymbolRun ? this.latin.faceFamily : undefined;
    if (isPrivateSymbol(codePoint)) {
      const { fontFamilySym } = this.#run;
      return fontFamilySym ? resolveFontFamily(fontFamilySym, this.#context) : own;
    }
    // In a symbol font the letter a, code 97, is a symbol as well. The space, code 32, is not.
    return codePoint >= 33 && codePoint <= 255 ? own : undefined;
  }

  #symbol(cluster: string, family: string, face: PieceFace): FacePiece {
    const { bold, italic } = this.#look;
    // Only the first character is looked up; marks that follow it in the cluster are put back
    // unchanged.
    const character = String.fromCodePoint(cluster.codePointAt(0)!);
    const font = this.#face(family, {}).font;
    const pieces = segmentSymbolText(character, family, bold, italic, this.#context, font);
    const text = pieces.map((piece) => piece.text).join("") + cluster.slice(character.length);
    const isMapped = pieces.some(({ mapped }) => mapped);
    // A plain character that has no counterpart remains ordinary text in the face found before.
    if (!isMapped && !isPrivateSymbol(character.codePointAt(0)!)) return { text, face };
    // Mapped symbols have become common characters that a general family can draw. Private ones
    // without a counterpart need the symbol font itself.
    const drawn = this.#face(isMapped ? "sans-serif" : family, {});
    // A copy, because the cached face is shared and must keep its metrics.
    return { text, face: { ...drawn, lineMetric: undefined } };
  }
}

/**
 * Symbol fonts have their one-byte codes here, moved up by 0xf000: 0xf0b7 is code 0xb7.
 */
function isPrivateSymbol(codePoint: number): boolean {
  return codePoint >= 0xf020 && codePoint <= 0xf0ff;
}
