// The sixty table styles that every workbook has. Seven at a time are alike: the first is
// grey, the others have an accent of the theme.

import type { CellBorder, CellBorders, CellFill, TablePart } from "@orvane/core/models/workbook";
import { element } from "../xml/build-element.ts";
import type { CellColors } from "./cell-colors.ts";

/** These are colours of the theme. */
const [light, dark, beforeAccents] = [0, 1, 3];

/**
 * Splits the number in the name into a family and an accent, both counted from 0, and lets the
 * family lay out its parts in the colours of that accent. TableStyleMedium9 has place 8, so it
 * gets accent 1 and the family "Medium 1". A name of another form gives undefined, and so does a
 * number that leads to no family: TableStyleLight22 would need "Light 3".
 */
export function builtInTableStyle(name: string, colors: CellColors): TablePart[] | undefined {
  const [, group, digits] = /^TableStyle(Light|Medium|Dark)(\d{1,2})$/.exec(name) ?? [];
  if (!group) return undefined;
  // Names count from 1. A 0 gives place -1 and a family such as "Light -1", which has no entry
  // either.
  const place = Number(digits) - 1;
  const paint = new StylePaint(colors, place % 7);
  const family = `${group} ${Math.floor(place / 7)}`;
  // The second dark family takes two accents. One paint isn't enough for it, so it has no entry in
  // families.
  return family === "Dark 1" ? twoAccents(colors, place - 7) : families[family]?.(paint);
}

/** The usual one and its relatives are coloured; the headings and totals of all stand out. */
export function builtInPivotStyle(name: string, colors: CellColors): TablePart[] | undefined {
  // The number has no upper limit here, unlike for tables: a name of the right form gets at least
  // bold headings and totals.
  const [, group, digits] = /^PivotStyle(Light|Medium|Dark)(\d{1,2})$/.exec(name) ?? [];
  if (!group) return undefined;
  const place = Number(digits) - 1;
  const paint = new StylePaint(colors, place % 7);
  // PivotStyleLight15 to PivotStyleLight21 have places 14 to 20 and are the coloured ones; 16 has
  // accent 1. For the others the paint goes unused.
  const isUsual = group === "Light" && Math.floor(place / 7) === 2;
  const ground = isUsual ? { font: bold, fill: paint.pale } : { font: bold };
  const line = isUsual ? paint.line("thin", 0.4) : null;
  return [
    { kind: "headerRow", ...ground, ...(line && { borders: { bottom: line } }) },
    { kind: "totalRow", ...ground, ...(line && { borders: { top: line } }) },
    { kind: "firstRowSubheading", font: bold },
  ];
}

/** The last four pair accents: one for the cells, the next for their headings. */
function twoAccents(colors: CellColors, pair: number): TablePart[] | undefined {
  // TableStyleDark8 to TableStyleDark11 are pairs 0 to 3. Pair 4 would need accents 7 and 8, but a
  // theme has six.
  if (pair > 3) return undefined;
  // Pairs 1, 2 and 3 take accents 1 and 2, 3 and 4, 5 and 6. Pair 0 would come to -1 here; the
  // limit makes it 0, so both of its paints are grey.
  const cells = new StylePaint(colors, Math.max(0, pair * 2 - 1));
  const headings = new StylePaint(colors, pair * 2);
  return [
    { kind: "wholeTable", fill: cells.pale },
    { kind: "firstRowStripe", fill: cells.middle },
    { kind: "firstColumnStripe", fill: cells.middle },
    ...boldColumns,
    { kind: "headerRow", font: headings.bold, fill: headings.strong },
    { kind: "totalRow", font: bold, borders: { top: cells.darkLine("double") } },
  ];
}

/**
 * Keys are the group and which seven of it, as builtInTableStyle joins them. The entries are
 * functions, so they may use bold, around and StylePaint from further down: these are read only
 * when a style is asked for, after the module has loaded.
 */
const families: Readonly<Record<string, (paint: StylePaint) => TablePart[]>> = {
  "Light 0": (paint) => {
    const line = paint.line("thin");
    return [
      { kind: "wholeTable", font: { color: paint.text }, borders: { top: line, bottom: line } },
      { kind: "firstRowStripe", fill: paint.pale },
      { kind: "firstColumnStripe", fill: paint.pale },
      ...boldColumns,
      { kind: "headerRow", font: bold, borders: { bottom: line } },
      { kind: "totalRow", font: bold, borders: { top: line } },
    ];
  },
  "Light 1": (paint) => {
    // Lines mark the stripes of this family, where its neighbours use fills.
    const line = paint.line("thin");
    return [
      { kind: "wholeTable", borders: around(line) },
      { kind: "firstRowStripe", borders: { top: line, bottom: line } },
      { kind: "firstColumnStripe", borders: { left: line, right: line } },
      ...boldColumns,
      { kind: "headerRow", font: paint.bold, fill: paint.strong },
      { kind: "totalRow", font: bold, borders: { top: paint.line("double") } },
    ];
  },
  "Light 2": (paint) => {
    const line = paint.line("thin");
    return [
      { kind: "wholeTable", borders: around(line), horizontal: line, vertical: line },
      { kind: "firstRowStripe", fill: paint.pale },
      { kind: "firstColumnStripe", fill: paint.pale },
      ...boldColumns,
      { kind: "headerRow", font: bold, borders: { bottom: paint.line("medium") } },
      { kind: "totalRow", font: bold, borders: { top: paint.line("double") } },
    ];
  },
  "Medium 0": (paint) => {
    // The tint softens accents only. StylePaint.line drops it for the grey style, whose lines stay
    // as dark as the theme's dark colour.
    const line = paint.line("thin", 0.4);
    return [
      { kind: "wholeTable", borders: around(line), horizontal: line },
      { kind: "firstRowStripe", fill: paint.pale },
      { kind: "firstColumnStripe", fill: paint.pale },
      ...boldColumns,
      { kind: "headerRow", font: paint.bold, fill: paint.strong },
      { kind: "totalRow", font: bold, borders: { top: paint.line("double") } },
    ];
  },
  "Medium 1": (paint) => {
    const [thin, thick] = [paint.lightLine("thin"), paint.lightLine("thick")];
    const strong = { font: paint.bold, fill: paint.strong };
    return [
      { kind: "wholeTable", fill: paint.pale, horizontal: thin, vertical: thin },
      { kind: "firstRowStripe", fill: paint.middle },
      { kind: "firstColumnStripe", fill: paint.middle },
      { kind: "lastColumn", ...strong },
      { kind: "firstColumn", ...strong },
      { kind: "headerRow", ...strong, borders: { bottom: thick } },
      { kind: "totalRow", ...strong, borders: { top: thick } },
    ];
  },
  "Medium 2": (paint) => {
    // Lines and stripes are the same for all seven styles; the accent shows only in the headings
    // and the outer columns.
    const line = paint.darkLine("medium");
    const strong = { font: paint.bold, fill: paint.strong };
    return [
      { kind: "wholeTable", borders: { top: line, bottom: line } },
      { kind: "firstRowStripe", fill: paint.grey },
      { kind: "firstColumnStripe", fill: paint.grey },
      { kind: "lastColumn", ...strong },
      { kind: "firstColumn", ...strong },
      { kind: "headerRow", ...strong, borders: { bottom: line } },
      { kind: "totalRow", font: bold, borders: { top: paint.darkLine("double") } },
    ];
  },
  "Medium 3": (paint) => {
    const line = paint.line("thin", 0.4);
    return [
      {
        kind: "wholeTable",
        fill: paint.pale,
        borders: around(line),
        horizontal: line,
        vertical: line,
      },
      { kind: "firstRowStripe", fill: paint.middle },
      { kind: "firstColumnStripe", fill: paint.middle },
      ...boldColumns,
      { kind: "headerRow", font: bold },
      { kind: "totalRow", font: bold, borders: { top: paint.line("medium") } },
    ];
  },
  "Dark 0": (paint) => {
    // Each shade below has one tint for the grey style and one for accents. From black, 0.45, 0.25
    // and 0.15 give that much lightness; an accent keeps all, three quarters or half of its own.
    // Either way the stripes are darker than the table, and the totals darker still.
    const line = paint.lightLine("medium");
    const column = { font: paint.bold, fill: paint.shade(0.25, -0.25) };
    return [
      { kind: "wholeTable", font: { color: paint.light }, fill: paint.shade(0.45, 0) },
      { kind: "firstRowStripe", fill: paint.shade(0.25, -0.25) },
      { kind: "firstColumnStripe", fill: paint.shade(0.25, -0.25) },
      { kind: "lastColumn", ...column, borders: { left: line } },
      { kind: "firstColumn", ...column, borders: { right: line } },
      { kind: "headerRow", font: paint.bold, fill: paint.black, borders: { bottom: line } },
      {
        kind: "totalRow",
        font: paint.bold,
        fill: paint.shade(0.15, -0.5),
        borders: { top: line },
      },
    ];
  },
};

const bold = { bold: true } as const;
const boldColumns = [
  { kind: "lastColumn", font: bold },
  { kind: "firstColumn", font: bold },
] as const;

const around = (line: CellBorder): CellBorders => ({
  left: line,
  right: line,
  top: line,
  bottom: line,
});

/** The colours of one style. */
class StylePaint {
  readonly #colors: CellColors;
  /** Accents count from 1. 0 is none. */
  readonly #accent: number;

  /**
   * The accent must be from 0 to 6. A 7 would become number 10 of the theme, which CellColors
   * takes for the colour of links.
   */
  constructor(colors: CellColors, accent: number) {
    this.#colors = colors;
    this.#accent = accent;
  }

  get light(): string | null {
    // This is the number from the top of the file, not the getter itself.
    return this.#color(light);
  }
  get text(): string | null {
    return this.#accent === 0 ? this.#color(dark) : this.#own(-0.25);
  }
  get bold() {
    return { bold: true, color: this.light };
  }
  get strong(): CellFill {
    return solid(this.#own(0));
  }
  get black(): CellFill {
    return solid(this.#color(dark));
  }
  get grey(): CellFill {
    return solid(this.#color(light, -0.15));
  }
  get pale(): CellFill {
    // An accent of lightness 0.5 comes to 0.5 * 0.2 + 0.8 = 0.9 here, and to 0.8 in middle.
    return this.#accent === 0 ? this.grey : solid(this.#own(0.8));
  }
  get middle(): CellFill {
    // Grey is made by darkening the light colour, accents by lightening their own, so the signs
    // differ. Middle is the darker of the two fills in both cases: white goes to 0.65 here and to
    // 0.85 in grey.
    return solid(this.#accent === 0 ? this.#color(light, -0.35) : this.#own(0.6));
  }

  /** Lighter than black, or darker than the accent. */
  shade(lighter: number, darker: number): CellFill {
    return solid(this.#own(this.#accent === 0 ? lighter : darker));
  }
  line(style: string, tint = 0): CellBorder {
    return { style, color: this.#own(this.#accent === 0 ? 0 : tint) };
  }
  lightLine(style: string): CellBorder {
    return { style, color: this.light };
  }
  darkLine(style: string): CellBorder {
    return { style, color: this.#color(dark) };
  }

  #own(tint: number): string | null {
    return this.#color(this.#accent === 0 ? dark : beforeAccents + this.#accent, tint);
  }

  #color(theme: number, tint = 0): string | null {
    // The colour takes the form that it has in a file, so CellColors.read looks it up and applies
    // the tint. A tint of 0 changes nothing, and a colour that the theme lacks comes back as null.
    return this.#colors.read(element("x:color", { theme, tint }));
  }
}

const solid = (fgColor: string | null): CellFill => ({
  patternType: "solid",
  fgColor,
  bgColor: null,
});
