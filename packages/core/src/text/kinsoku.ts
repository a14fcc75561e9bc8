// Characters that must not begin or end a line of East Asian text. A break between
// them moves back to the nearest place that the rules allow.

export interface KinsokuRules {
  readonly enabled: boolean;
  /** Code points, as are those of the next. */
  readonly lineStartForbidden: ReadonlySet<number>;
  readonly lineEndForbidden: ReadonlySet<number>;
}

const lineStartMarks =
  "!%),.:;?]}¢°’”‰′″℃、。々〉》」』】〕〗゛゜ゝゞ・ヽヾ！％），．：；？］｝｡｣､･ﾞﾟ￠";
const smallKana = "ぁぃぅぇぉっゃゅょゎァィゥェォッャュョヮヵヶーｧｨｩｪｫｯｬｭｮｰ";
const lineEnd = "$([\\{£¥‘“〈《「『【〔〖＄（［｛｢￡￥";

export const defaultKinsokuRules: KinsokuRules = Object.freeze({
  enabled: true,
  lineStartForbidden: codePointsOf(lineStartMarks + smallKana),
  lineEndForbidden: codePointsOf(lineEnd),
});

/** Two of them are one sign, twice as wide as others. */
const halfSigns = codePointsOf("…‥—―");
/** The pairs of a longer row may part. */
const LONGEST_ROW = 100;

function codePointsOf(characters: string): ReadonlySet<number> {
  return new Set(Array.from(characters, (character) => character.codePointAt(0)!));
}

/** Japanese lines may begin with small letters, unless the strict rules are asked for. */
export const lenientLineStartForbidden: ReadonlySet<number> = codePointsOf(lineStartMarks);

/** Chinese lines don't begin with what joins two words either. */
export const chineseLineStartForbidden: ReadonlySet<number> = new Set([
  ...defaultKinsokuRules.lineStartForbidden,
  ...codePointsOf("·～"),
]);

/**
 * The last place at or before `breakAt`, and not before `lowest`, where the rules allow
 * a line to end. Where there is none the wanted break stays.
 */
export function kinsokuBreakAdjust(
  characters: readonly (string | number)[],
  breakAt: number,
  { enabled, lineStartForbidden, lineEndForbidden }: KinsokuRules,
  lowest: number,
): number {
  if (!enabled) return breakAt;
  const isIn = (set: ReadonlySet<number>, index: number) => {
    const character = characters[index];
    const codePoint = typeof character === "string" ? character.codePointAt(0) : character;
    return codePoint !== undefined && set.has(codePoint);
  };
  const isInsideSign = (at: number) => {
    if (characters[at] !== characters[at - 1] || !isIn(halfSigns, at)) return false;
    let halves = 1;
    while (halves < LONGEST_ROW && characters[at - 1 - halves] === characters[at]) halves++;
    return halves % 2 === 1;
  };
  for (let at = breakAt; at >= lowest; at--) {
    if (isIn(lineStartForbidden, at) || isIn(lineEndForbidden, at - 1)) continue;
    if (!isInsideSign(at)) return at;
  }
  return breakAt;
}
