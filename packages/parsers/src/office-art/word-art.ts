// Text that is stretched along an outline. It stands in the shape's properties, and fill and
// line of the shape are those of its letters.

import type { XmlElement } from "../xml/xml-element.ts";
import { type ArtProperties, artProperty, artSwitch } from "./art-properties.ts";
import type { ArtShape } from "./art-shapes.ts";
import { FULL_SHARE, presetMarkup, shareOf } from "./outline-markup.ts";
import { isTextKind, presetNameOf } from "./preset-names.ts";

export interface WordArt {
  readonly text: string;
  /** The shape that bends it, and how far, as newer files say it. */
  readonly preset: string;
  readonly adjust: readonly number[];
  readonly typeface: string | undefined;
  readonly size: number;
  readonly isBold: boolean | undefined;
  readonly isItalic: boolean | undefined;
  readonly alignment: "l" | "ctr" | "r";
}

const USUAL_SIZE = 36;
const alignments = new Map<number | undefined, WordArt["alignment"]>([
  [2, "l"],
  [3, "r"],
]);

/** Nothing for other shapes. */
export function readWordArt({ kind, properties }: ArtShape): WordArt | undefined {
  const text = properties.text(artProperty.wordArtText);
  const preset = presetNameOf(kind);
  if (!text || !preset || !isTextKind(kind)) return undefined;
  return {
    text,
    preset,
    adjust: adjustOf(preset, properties),
    typeface: properties.text(artProperty.wordArtFont),
    size: properties.fraction(artProperty.wordArtSize) ?? USUAL_SIZE,
    isBold: properties.isOn(artSwitch.isBold),
    isItalic: properties.isOn(artSwitch.isItalic),
    alignment: alignments.get(properties.number(artProperty.wordArtAlignment)) ?? "ctr",
  };
}

const HALF_TURN = 180 * 60_000;

/** These shapes have two values. A file may state the second one alone; the first is then this. */
const usualFirst: Readonly<Record<string, number>> = {
  textArchUpPour: HALF_TURN,
  textArchDownPour: 0,
  textCirclePour: HALF_TURN,
  textButtonPour: HALF_TURN,
  textWave1: 13_000,
  textWave2: 13_000,
  textDoubleWave1: 6_500,
  textWave4: 6_500,
};

/**
 * The first value is a length, or the angle at which text around a centre begins. The second
 * is how far a wave leans, or the radius inside.
 */
function adjustOf(preset: string, properties: ArtProperties): readonly number[] {
  const [stated, other] = [properties.adjustment(0), properties.adjustment(1)];
  const turn = (angle: number) => ((angle / 65_536 + 360) % 360) * 60_000;
  const isRound = /Arch|Circle|Button/.test(preset);
  const first = stated === undefined ? undefined : isRound ? turn(stated) : shareOf(stated);
  if (other === undefined) return first === undefined ? [] : [first];
  return [
    first ?? usualFirst[preset] ?? 0,
    isRound ? 2 * shareOf(other) : shareOf(other) - FULL_SHARE / 2,
  ];
}

/** An `a:prstTxWarp`. */
export function bendMarkup({ preset, adjust }: WordArt): XmlElement {
  const guides = adjust.map((value, index) => [`adj${index + 1}`, value] as const);
  return { ...presetMarkup(preset, guides), name: "a:prstTxWarp" };
}
