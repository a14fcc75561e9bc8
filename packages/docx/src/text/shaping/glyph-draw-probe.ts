// Whether the families that a font list names draw a text themselves, or leave it to
// some font that the machine falls back to. Two fonts of known, different widths stand
// behind the list in turn: where they change nothing, no fallback was needed.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { cssString } from "@orvane/core/fonts/css-family";
import { parseFontFamilyList } from "@orvane/core/fonts/family-list";
import { MEASURING_SIZE_PX } from "@orvane/core/fonts/measuring-size";
import { type CanvasFactory, createProbeContext } from "@orvane/core/fonts/probe-context";
import { measureRouteSentinels, ROUTE_SENTINELS } from "@orvane/core/fonts/route-sentinels";
import { withFewerMarks } from "@orvane/core/text/fewer-marks";
import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import type { TextMeasurer } from "./shaping-records.ts";

/** Machines draw these with a font of their own, whatever the list says. */
const pictures = /\p{Extended_Pictographic}|\p{Regional_Indicator}|[\u20e3\ufe00-\ufe0f]/u;

type Drawn = Parameters<TextMeasurer["namedFamiliesDraw"]>[0];

interface KnownList extends Omit<Drawn, "text"> {
  readonly format: string;
  readonly families: string;
  /** Whether they draw a character themselves. */
  readonly answers: Map<string, boolean>;
}

/** Always false until the two fonts are loaded; see `probeNativeRouteSentinels`. */
export function createGlyphDrawProbe(
  owner: Pick<Partial<Context2d>, "canvas">,
  createCanvas?: CanvasFactory,
): TextMeasurer["namedFamiliesDraw"] {
  const contexts = ROUTE_SENTINELS.map(() => createProbeContext(owner, createCanvas, 1));
  const [first, second] = contexts;
  const lists = new Map<string, KnownList>();
  let last: KnownList | undefined;
  const fonts = ["", ""];
  let hasSentinels: boolean | undefined;

  function draws(grapheme: string, format: string, families: string): boolean {
    if (!first || !second || pictures.test(grapheme)) return false;
    const [one, other] = [first, second].map((context, index) => {
      const font = `${format} ${families}${cssString(ROUTE_SENTINELS[index]!.family)}`;
      if (fonts[index] !== font) context.font = font;
      fonts[index] = font;
      return context.measureText(withFewerMarks(grapheme));
    });
    return (
      one?.width === other?.width && one?.actualBoundingBoxAscent === other?.actualBoundingBoxAscent
    );
  }

  /** Most words are set in the font of the word before them. */
  function listOf({ fontRoute, weight, style }: Drawn): KnownList {
    if (last?.fontRoute === fontRoute && last.weight === weight && last.style === style)
      return last;
    const { familyList } = fontRoute;
    const format = `${style} ${weight} ${MEASURING_SIZE_PX}px`;
    const key = `${format} ${familyList}`;
    const { families, answers } = lists.get(key) ?? {
      families: namedFamilies(familyList),
      answers: new Map<string, boolean>(),
    };
    last = { fontRoute, weight, style, format, families, answers };
    lists.set(key, last);
    return last;
  }

  return (drawn) => {
    const { text } = drawn;
    hasSentinels ??= contexts.every((context) => context && measureRouteSentinels(context));
    if (!hasSentinels || text === "") return false;
    const { format, families, answers } = listOf(drawn);
    if (families === "") return false;
    let start = 0;
    for (const end of [...graphemeClusterOffsets(text), text.length]) {
      const grapheme = text.slice(start, end);
      let answer = answers.get(grapheme);
      if (answer === undefined) {
        answer = draws(grapheme, format, families);
        answers.set(grapheme, answer);
      }
      if (!answer) return false;
      start = end;
    }
    return true;
  };
}

/** Those before the first generic one, each with a comma behind it. */
function namedFamilies(familyList: string): string {
  const items = parseFontFamilyList(familyList) ?? [];
  const generic = items.findIndex((item) => item.generic);
  const named = generic < 0 ? items : items.slice(0, generic);
  return named.map((item) => `${item.text}, `).join("");
}
