// What a row of modifiers says about a section, as the content of a `w:sectPr`.

import type { StreamBytes } from "../compound/stream-bytes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { readModifiers } from "./modifiers.ts";
import {
  type Attributes,
  borderMarkup,
  isOn,
  namedBy,
  numberFormat,
  type ReadValue,
  setting,
  signedWordOf,
  wordOf,
} from "./word-markup.ts";

const starts = ["continuous", "nextColumn", "nextPage", "evenPage", "oddPage"];
const verticalPlaces = ["top", "center", "both", "bottom"];
const restarts = ["continuous", "eachSect", "eachPage"];
const lineRestarts = ["newPage", "newSection", "continuous"];
const chapterSeparators = ["hyphen", "period", "colon", "emDash", "enDash"];
const grids = ["default", "linesAndChars", "lines", "snapToChars"];
const flows = ["lrTb", "tbRl", "lrTb", "btLr", "lrTbV", "tbRlV"];
const notePlaces = ["sectEnd", "pageBottom", "beneathText"];
const borderPages = ["allPages", "firstPage", "notFirstPage"];

const sides: ReadonlyMap<number, string> = new Map([
  [0x702b, "top"],
  [0x702c, "left"],
  [0x702d, "bottom"],
  [0x702e, "right"],
  [0xd234, "top"],
  [0xd235, "left"],
  [0xd236, "bottom"],
  [0xd237, "right"],
]);
const FIRST_NEW_SIDE = 0xd234;

const numberFormatOf: ReadValue = (value) => numberFormat(value.word(0));

/** What states one value, by where it belongs. */
const settings = new Map<
  number,
  readonly ["section" | "footnotes" | "endnotes", string, ReadValue]
>([
  [0x3009, ["section", "type", namedBy(starts)]],
  [0x300a, ["section", "titlePg", isOn]],
  [0x301a, ["section", "vAlign", namedBy(verticalPlaces)]],
  [0x5033, ["section", "textDirection", (value) => textFlow(value.word(0))]],
  [0x3228, ["section", "bidi", isOn]],
  [0x322a, ["section", "rtlGutter", isOn]],
  [0x303b, ["footnotes", "pos", namedBy(notePlaces)]],
  [0x303c, ["footnotes", "numRestart", namedBy(restarts)]],
  [0x503f, ["footnotes", "numStart", wordOf]],
  [0x5040, ["footnotes", "numFmt", numberFormatOf]],
  [0x303e, ["endnotes", "numRestart", namedBy(restarts)]],
  [0x5041, ["endnotes", "numStart", wordOf]],
  [0x5042, ["endnotes", "numFmt", numberFormatOf]],
]);

type Part = "pgSz" | "pgMar" | "cols" | "pgNumType" | "lnNumType" | "docGrid" | "pgBorders";

/** What states an attribute of one of the section's elements. */
const attributes = new Map<number, readonly [Part, string, ReadValue]>([
  [0xb01f, ["pgSz", "w:w", wordOf]],
  [0xb020, ["pgSz", "w:h", wordOf]],
  [0x301d, ["pgSz", "w:orient", (value) => (value.byte(0) === 2 ? "landscape" : "portrait")]],
  [0xb021, ["pgMar", "w:left", wordOf]],
  [0xb022, ["pgMar", "w:right", wordOf]],
  [0x9023, ["pgMar", "w:top", signedWordOf]],
  [0x9024, ["pgMar", "w:bottom", signedWordOf]],
  [0xb017, ["pgMar", "w:header", wordOf]],
  [0xb018, ["pgMar", "w:footer", wordOf]],
  [0xb025, ["pgMar", "w:gutter", wordOf]],
  [0x500b, ["cols", "w:num", (value) => value.word(0) + 1]],
  [0x900c, ["cols", "w:space", wordOf]],
  [0x3005, ["cols", "w:equalWidth", isOn]],
  [0x3019, ["cols", "w:sep", isOn]],
  [0x3000, ["pgNumType", "w:chapSep", namedBy(chapterSeparators)]],
  [0x3001, ["pgNumType", "w:chapStyle", (value) => value.byte(0) || undefined]],
  [0x300e, ["pgNumType", "w:fmt", (value) => numberFormat(value.byte(0))]],
  [0x501c, ["pgNumType", "w:start", wordOf]],
  [0x7044, ["pgNumType", "w:start", (value) => value.long(0)]],
  [0x5015, ["lnNumType", "w:countBy", wordOf]],
  [0x501b, ["lnNumType", "w:start", wordOf]],
  [0x9016, ["lnNumType", "w:distance", (value) => value.word(0) || undefined]],
  [0x3013, ["lnNumType", "w:restart", namedBy(lineRestarts)]],
  [0x5032, ["docGrid", "w:type", (value) => grids[value.word(0)]]],
  [0x9031, ["docGrid", "w:linePitch", signedWordOf]],
  [0x7030, ["docGrid", "w:charSpace", (value) => value.signedLong(0)]],
]);

const USUAL_MARGIN = 1440;
const USUAL_SIDE_MARGIN = 1800;
const USUAL_DISTANCE = 720;

export function textFlow(index: number): string {
  return flows[index] ?? "lrTb";
}

export function readSection(bytes: Uint8Array): readonly XmlElement[] {
  const reader = new SectionReader();
  for (const { code, value } of readModifiers(bytes)) reader.take(code, value);
  return reader.markup();
}

class SectionReader {
  readonly #settings = {
    section: new Map<string, XmlElement>(),
    footnotes: new Map<string, XmlElement>(),
    endnotes: new Map<string, XmlElement>(),
  };
  readonly #parts: Readonly<Record<Part, Attributes>> = {
    pgSz: { "w:w": 12240, "w:h": 15840 },
    pgMar: {
      "w:top": USUAL_MARGIN,
      "w:bottom": USUAL_MARGIN,
      "w:left": USUAL_SIDE_MARGIN,
      "w:right": USUAL_SIDE_MARGIN,
      "w:header": USUAL_DISTANCE,
      "w:footer": USUAL_DISTANCE,
    },
    cols: { "w:space": USUAL_DISTANCE },
    pgNumType: {},
    lnNumType: {},
    docGrid: {},
    pgBorders: {},
  };
  readonly #widths = new Map<number, number>();
  readonly #spaces = new Map<number, number>();
  #isNumberedAnew = false;
  readonly #borders = new Map<string, XmlElement>();

  take(code: number, value: StreamBytes): void {
    const side = sides.get(code);
    if (side !== undefined)
      this.#borders.set(side, borderMarkup(side, value, 0, code >= FIRST_NEW_SIDE));
    const [place, name = "", read] = settings.get(code) ?? [];
    if (place) this.#settings[place].set(name, setting(name, read?.(value)));
    const [part, attribute = "", readAttribute] = attributes.get(code) ?? [];
    if (part) this.#parts[part][attribute] = readAttribute?.(value);
    switch (code) {
      case 0xf203:
        this.#widths.set(value.byte(0), value.word(1));
        break;
      case 0xf204:
        this.#spaces.set(value.byte(0), value.word(1));
        break;
      case 0x3011:
        this.#isNumberedAnew = isOn(value);
        break;
      case 0x522f: {
        const stated = value.word(0);
        Object.assign(this.#parts.pgBorders, {
          "w:display": borderPages[stated & 7],
          "w:zOrder": stated & 0x18 ? "back" : "front",
          "w:offsetFrom": stated & 0xe0 ? "page" : "text",
        });
      }
    }
  }

  markup(): readonly XmlElement[] {
    const borders = this.#borders;
    const { section, footnotes, endnotes } = this.#settings;
    const { pgSz, pgMar, cols, pgNumType, lnNumType, docGrid, pgBorders } = this.#parts;
    const { "w:start": start, ...format } = pgNumType;
    const pageNumbers = this.#isNumberedAnew ? { ...format, "w:start": start ?? 1 } : format;
    const grouped = [
      ["w:pgNumType", pageNumbers],
      ["w:lnNumType", lnNumType["w:countBy"] ? lnNumType : {}],
      ["w:docGrid", docGrid],
    ] as const;
    return [
      ...section.values(),
      element("w:pgSz", pgSz),
      element("w:pgMar", pgMar),
      element("w:cols", cols, this.#unequalColumns()),
      ...grouped.flatMap(([name, attributes]) =>
        Object.keys(attributes).length > 0 ? element(name, attributes) : [],
      ),
      ...(borders.size > 0 ? [element("w:pgBorders", pgBorders, [...borders.values()])] : []),
      ...(footnotes.size > 0 ? [element("w:footnotePr", {}, [...footnotes.values()])] : []),
      ...(endnotes.size > 0 ? [element("w:endnotePr", {}, [...endnotes.values()])] : []),
    ];
  }

  #unequalColumns(): XmlElement[] {
    if (this.#parts.cols["w:equalWidth"] !== false) return [];
    return Array.from(this.#widths, ([index, width]) =>
      element("w:col", { "w:w": width, "w:space": this.#spaces.get(index) }),
    );
  }
}
