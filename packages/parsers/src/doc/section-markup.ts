// What a row of modifiers says about a section, as the content of a `w:sectPr`.

import type { StreamBytes } from "../compound/stream-bytes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { readModifiers } from "./modifiers.ts";
import { borderMarkup, numberFormat, setting } from "./word-markup.ts";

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

type Attributes = Record<string, string | number | boolean | undefined>;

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
  readonly #settings = new Map<string, XmlElement>();
  readonly #size: Attributes = { "w:w": 12240, "w:h": 15840 };
  readonly #margins: Attributes = {
    "w:top": USUAL_MARGIN,
    "w:bottom": USUAL_MARGIN,
    "w:left": USUAL_SIDE_MARGIN,
    "w:right": USUAL_SIDE_MARGIN,
    "w:header": USUAL_DISTANCE,
    "w:footer": USUAL_DISTANCE,
  };
  readonly #columns: Attributes = { "w:space": USUAL_DISTANCE };
  readonly #widths = new Map<number, number>();
  readonly #spaces = new Map<number, number>();
  readonly #numbers: Attributes = {};
  #isNumberedAnew = false;
  readonly #lines: Attributes = {};
  readonly #grid: Attributes = {};
  readonly #borderFacts: Attributes = {};
  readonly #borders = new Map<string, XmlElement>();
  readonly #footnotes = new Map<string, XmlElement>();
  readonly #endnotes = new Map<string, XmlElement>();

  #set(name: string, value: string | number | boolean | undefined): void {
    this.#settings.set(name, setting(name, value));
  }

  take(code: number, value: StreamBytes): void {
    const side = sides.get(code);
    if (side !== undefined) {
      this.#borders.set(side, borderMarkup(side, value, 0, code >= FIRST_NEW_SIDE));
      return;
    }
    const [byte, word, signed] = [value.byte(0), value.word(0), value.signedWord(0)];
    switch (code) {
      case 0x3009:
        this.#set("type", starts[byte]);
        break;
      case 0x300a:
        this.#set("titlePg", byte !== 0);
        break;
      case 0x301a:
        this.#set("vAlign", verticalPlaces[byte]);
        break;
      case 0x5033:
        this.#set("textDirection", textFlow(word));
        break;
      case 0x3228:
        this.#set("bidi", byte !== 0);
        break;
      case 0x322a:
        this.#set("rtlGutter", byte !== 0);
        break;
      case 0xb01f:
        this.#size["w:w"] = word;
        break;
      case 0xb020:
        this.#size["w:h"] = word;
        break;
      case 0x301d:
        this.#size["w:orient"] = byte === 2 ? "landscape" : "portrait";
        break;
      case 0xb021:
        this.#margins["w:left"] = word;
        break;
      case 0xb022:
        this.#margins["w:right"] = word;
        break;
      case 0x9023:
        this.#margins["w:top"] = signed;
        break;
      case 0x9024:
        this.#margins["w:bottom"] = signed;
        break;
      case 0xb017:
        this.#margins["w:header"] = word;
        break;
      case 0xb018:
        this.#margins["w:footer"] = word;
        break;
      case 0xb025:
        this.#margins["w:gutter"] = word;
        break;
      case 0x500b:
        this.#columns["w:num"] = word + 1;
        break;
      case 0x900c:
        this.#columns["w:space"] = word;
        break;
      case 0x3005:
        this.#columns["w:equalWidth"] = byte !== 0;
        break;
      case 0x3019:
        this.#columns["w:sep"] = byte !== 0;
        break;
      case 0xf203:
        this.#widths.set(byte, value.word(1));
        break;
      case 0xf204:
        this.#spaces.set(byte, value.word(1));
        break;
      case 0x3000:
        this.#numbers["w:chapSep"] = chapterSeparators[byte];
        break;
      case 0x3001:
        this.#numbers["w:chapStyle"] = byte || undefined;
        break;
      case 0x300e:
        this.#numbers["w:fmt"] = numberFormat(byte);
        break;
      case 0x3011:
        this.#isNumberedAnew = byte !== 0;
        break;
      case 0x501c:
        this.#numbers["w:start"] = word;
        break;
      case 0x7044:
        this.#numbers["w:start"] = value.long(0);
        break;
      case 0x5015:
        this.#lines["w:countBy"] = word;
        break;
      case 0x501b:
        this.#lines["w:start"] = word;
        break;
      case 0x9016:
        this.#lines["w:distance"] = word || undefined;
        break;
      case 0x3013:
        this.#lines["w:restart"] = lineRestarts[byte];
        break;
      case 0x5032:
        this.#grid["w:type"] = grids[word];
        break;
      case 0x9031:
        this.#grid["w:linePitch"] = signed;
        break;
      case 0x7030:
        this.#grid["w:charSpace"] = value.signedLong(0);
        break;
      case 0x522f:
        this.#borderFacts["w:display"] = borderPages[word & 7];
        this.#borderFacts["w:zOrder"] = word & 0x18 ? "back" : "front";
        this.#borderFacts["w:offsetFrom"] = word & 0xe0 ? "page" : "text";
        break;
      default:
        this.#takeNotes(code, value);
    }
  }

  #takeNotes(code: number, value: StreamBytes): void {
    const set = (notes: Map<string, XmlElement>, name: string, stated?: string | number) => {
      notes.set(name, setting(name, stated));
    };
    switch (code) {
      case 0x303b:
        set(this.#footnotes, "pos", notePlaces[value.byte(0)]);
        break;
      case 0x303c:
        set(this.#footnotes, "numRestart", restarts[value.byte(0)]);
        break;
      case 0x503f:
        set(this.#footnotes, "numStart", value.word(0));
        break;
      case 0x5040:
        set(this.#footnotes, "numFmt", numberFormat(value.word(0)));
        break;
      case 0x303e:
        set(this.#endnotes, "numRestart", restarts[value.byte(0)]);
        break;
      case 0x5041:
        set(this.#endnotes, "numStart", value.word(0));
        break;
      case 0x5042:
        set(this.#endnotes, "numFmt", numberFormat(value.word(0)));
        break;
    }
  }

  markup(): readonly XmlElement[] {
    const numbers = this.#numbers;
    const isNumberedAnew = this.#isNumberedAnew;
    const borders = this.#borders;
    const footnotes = this.#footnotes;
    const endnotes = this.#endnotes;
    const { "w:start": start, ...format } = numbers;
    const pageNumbers = isNumberedAnew ? { ...format, "w:start": start ?? 1 } : format;
    const grouped = [
      ["w:pgNumType", pageNumbers],
      ["w:lnNumType", this.#lines["w:countBy"] ? this.#lines : {}],
      ["w:docGrid", this.#grid],
    ] as const;
    return [
      ...this.#settings.values(),
      element("w:pgSz", this.#size),
      element("w:pgMar", this.#margins),
      element("w:cols", this.#columns, this.#unequalColumns()),
      ...grouped.flatMap(([name, attributes]) =>
        Object.keys(attributes).length > 0 ? element(name, attributes) : [],
      ),
      ...(borders.size > 0
        ? [element("w:pgBorders", this.#borderFacts, [...borders.values()])]
        : []),
      ...(footnotes.size > 0 ? [element("w:footnotePr", {}, [...footnotes.values()])] : []),
      ...(endnotes.size > 0 ? [element("w:endnotePr", {}, [...endnotes.values()])] : []),
    ];
  }

  #unequalColumns(): XmlElement[] {
    if (this.#columns["w:equalWidth"] !== false) return [];
    return Array.from(this.#widths, ([index, width]) =>
      element("w:col", { "w:w": width, "w:space": this.#spaces.get(index) }),
    );
  }
}
