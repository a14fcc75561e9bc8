// How wide texts are, roughly: in digits of the font that they are written in. That is the
// unit of a sheet's columns, too.

/** These signs take the room of two digits. */
const wide =
  /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe6f\uff00-\uff60\uffe0-\uffe6\u{1f300}-\u{1faff}\u{20000}-\u{3fffd}]/u;

export function textWidth(text: string): number {
  let width = 0;
  for (const sign of text) {
    if (sign >= "\u1100" && wide.test(sign)) width += 2;
    else if (/[mwMW%@—…]/.test(sign)) width += 1.5;
    else if (/[\p{Lu}&]/u.test(sign)) width += 1.25;
    else if (/[iljtfrI.,:;'|! ()]/.test(sign)) width += 0.6;
    else if (!/\p{M}/u.test(sign)) width += 1;
  }
  return width;
}

/** A line ends only between words, or between signs that need none; short texts stay whole. */
function widestWord(text: string): number {
  let widest = 0;
  for (const word of text.split(/(?:\s|[\u2010-\u2014/-](?!\d))+/)) {
    const width = textWidth(word);
    // Some programs leave a gap between such signs and numbers.
    widest = Math.max(widest, wide.test(word) ? Math.min(16, width * 1.15) : width);
  }
  return widest;
}

const widestLine = (text: string): number =>
  text.split("\n").reduce((widest, line) => Math.max(widest, textWidth(line)), 0);

/** Words that are longer than this may be broken, as addresses are. */
const MOST_FOR_A_WORD = 22;
/** Whatever is longer reads well on several lines. */
const MOST_FOR_A_LINE = 70;

export interface ColumnNeed {
  /** The width at which no word breaks. */
  readonly least: number;
  /** The width at which no line breaks. */
  readonly most: number;
}

/** Bold letters are wider. */
const BOLD = 1.12;

/** The first row is a bold header. */
export function columnNeeds(rows: readonly (readonly string[])[]): readonly ColumnNeed[] {
  const needs: { least: number; most: number }[] = [];
  for (const [row, cells] of rows.entries()) {
    const share = row === 0 ? BOLD : 1;
    for (const [column, text] of cells.entries()) {
      needs[column] ??= { least: 1, most: 1 };
      const need = needs[column];
      need.least = Math.max(need.least, Math.min(MOST_FOR_A_WORD, widestWord(text) * share));
      need.most = Math.max(need.most, Math.min(MOST_FOR_A_LINE, widestLine(text) * share));
    }
  }
  return needs.map(({ least, most }) => ({ least, most: Math.max(least, most) }));
}

/** Shares a room among columns: what is left after all words goes to the long lines. */
export function shareWidth(needs: readonly ColumnNeed[], room: number): readonly number[] {
  const sum = (pick: (need: ColumnNeed) => number) =>
    needs.reduce((total, need) => total + pick(need), 0);
  const least = sum((need) => need.least);
  const most = sum((need) => need.most);
  if (least >= room) return needs.map((need) => (need.least / least) * room);
  if (most <= room) return needs.map((need) => (need.most / most) * room);
  const share = (room - least) / (most - least);
  return needs.map((need) => need.least + (need.most - need.least) * share);
}
