// What stands before a paragraph: a text in a font of its own, or a picture.

import { colorToCss } from "@orvane/core/drawingml/colours";
import { familyOfSigns, symbolFamily } from "@orvane/core/fonts/stand-in-fonts";
import { isSymbolFont } from "@orvane/core/fonts/symbol-font";
import type { DrawableImage } from "@orvane/core/image/content-frame";
import type { BulletLook, SlideParagraph } from "@orvane/core/models/slide";
import {
  type AutonumberCounters,
  hasParagraphContent,
} from "@orvane/core/numerals/autonumber-count";
import { authoredFamilyOf } from "../fonts/face-routing.ts";
import { resolveFontFamily } from "../fonts/font-family.ts";
import { runFontString } from "../fonts/font-string.ts";
import { segmentSymbolText } from "../fonts/symbol-text.ts";
import { paragraphBulletLabel } from "./autonumber.ts";
import { defaultTextSize, type TextSetting, textPixels } from "./text-setting.ts";

/**
 * Labels carry a finished canvas font string, while pictures carry a box to draw into. `sizePx` is
 * the nominal size in both, even where the font string of a label asks for less.
 */
export type ResolvedBullet =
  | {
      readonly kind: "label";
      readonly text: string;
      /** What it shows, in signs that other fonts have as well. */
      readonly plainText: string;
      readonly font: string;
      readonly family: string;
      readonly sizePx: number;
      readonly color: string;
      /** Takes the fill of the text, be it a gradient, a picture or a pattern. */
      readonly followsText: boolean;
    }
  | {
      readonly kind: "picture";
      /** Absent as long as it isn't there. */
      readonly image: DrawableImage | undefined;
      readonly sizePx: number;
      readonly widthPx: number;
    };

type BulletLabel = Extract<ResolvedBullet, { readonly kind: "label" }>;

/** Nothing for paragraphs without a bullet and without content. Counts in `counters`. */
export function resolveBullet(
  paragraph: SlideParagraph,
  color: string,
  setting: TextSetting,
  counters: AutonumberCounters,
): ResolvedBullet | undefined {
  const { bullet } = paragraph;
  // This runs ahead of every early return, so that `counters` also sees paragraphs that end up
  // showing no bullet. Moving it below them could change the numbers that follow.
  const label = paragraphBulletLabel(paragraph, counters);
  const firstRun = paragraph.runs.find((run) => run.type === "text");
  if (bullet.type === "none" || bullet.type === "inherit") return undefined;

  const sizePx = textPixels(bulletPoints(bullet, paragraph), setting);
  if (bullet.type === "blip") {
    if (!hasParagraphContent(paragraph)) return undefined;
    const image = setting.bulletImage?.(bullet.imagePath);
    // The picture is `sizePx` high and keeps its proportions: 40 by 20 at a size of 10 becomes 20
    // wide. An absent image, or one without height, gets a square, which also avoids a division by
    // zero.
    const widthPx = image?.height ? (sizePx * image.width) / image.height : sizePx;
    return { kind: "picture", image, sizePx, widthPx };
  }
  if (label === "") return undefined;

  // The bullet's own font wins, then that of the first text run, then the paragraph's default. The
  // colour below falls back in the same way, ending with the caller's `color`.
  const authored = bullet.fontFamily ?? firstRun?.fontFamily ?? paragraph.defFontFamily;
  const textColor = firstRun?.color ? colorToCss(firstRun.color) : color;
  return {
    kind: "label",
    ...labelFace(label, authored, sizePx, setting),
    sizePx,
    color: bullet.color ? colorToCss(bullet.color) : textColor,
    followsText: bullet.color === undefined,
  };
}

/**
 * In points, not pixels. `sizePts` wins outright; otherwise the percentage applies to the first
 * text run, so 75 of a 20 point run gives 15. Without a text run the paragraph's default size
 * counts.
 */
export function bulletPoints(
  { sizePts, sizePct = 100 }: Pick<BulletLook, "sizePts" | "sizePct">,
  paragraph: SlideParagraph,
): number {
  const firstRun = paragraph.runs.find((run) => run.type === "text");
  const textSize = firstRun?.fontSize ?? defaultTextSize(paragraph);
  return sizePts ?? (textSize * sizePct) / 100;
}

/** In symbol fonts, discs and squares are larger than in text fonts, and smaller than in this one. */
const discsAndSquares = { signs: /^[●■○□]$/u, family: symbolFamily, share: 0.8 };

function labelFace(
  label: string,
  authored: string | undefined,
  sizePx: number,
  { paint }: TextSetting,
): Pick<BulletLabel, "text" | "plainText" | "family" | "font"> {
  const family = resolveFontFamily(authored, paint);
  const fontOf = (name: string, text: string, share = 1) => {
    const options = { text, officeRoutes: Boolean(authored) };
    return runFontString(false, false, share * sizePx, name, paint, options);
  };
  const font = fontOf(family, label);
  // Characters of an ordinary font already mean what they show, so the label needs no mapping.
  if (!isSymbolFont(authoredFamilyOf(family, paint)))
    return { text: label, plainText: label, family, font };

  // `Array.from` splits by code point, so surrogate pairs stay whole. Each call gets a single
  // character, which is why its first segment is the one taken.
  const signs = Array.from(label, (character) => ({
    character,
    form: segmentSymbolText(character, family, false, false, paint, font)[0]!,
  }));
  const isMapped = signs.some(({ form }) => form.mapped);
  const isDrawn = signs.some(({ character }) => paint.symbolFaces?.draws(character, font));
  const plainText = signs.map(({ form }) => form.text).join("");
  // Mapped signs give way to their plain forms only if the face draws none of the label's
  // characters. A single drawn one keeps the whole label in its font.
  if (isMapped && !isDrawn) {
    // The pattern is anchored, so only a label of exactly one such sign is scaled. At a `sizePx`
    // of 20 its font is 16 pixels, while the returned `sizePx` stays 20.
    if (discsAndSquares.signs.test(plainText)) {
      const { family, share } = discsAndSquares;
      return { text: plainText, plainText, family, font: fontOf(family, plainText, share) };
    }
    const family = familyOfSigns(plainText) ?? "sans-serif";
    return { text: plainText, plainText, family, font: fontOf(family, plainText) };
  }
  // The symbol font stays in use here, so mapped characters keep their own codes for it and the
  // others take the segment's text. `plainText` holds the mapped forms in either case.
  const text = signs.map(({ character, form }) => (form.mapped ? character : form.text)).join("");
  return { text, plainText, family, font };
}
