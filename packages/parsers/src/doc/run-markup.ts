// What a row of modifiers says about letters, as a `w:rPr`, and what it says about the
// letters' meaning: a sign may stand for a picture, a note or the end of a field.

import { languageTagOfId } from "@orvane/core/number-symbols/language-ids";
import type { StreamBytes } from "../compound/stream-bytes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { readModifiers } from "./modifiers.ts";
import { attribute, type PartStatement, StatedMarkup, type Statement } from "./stated-markup.ts";
import {
  borderMarkup,
  formerLookMarkup,
  isOn,
  namedBy,
  numberedColor,
  olderShadingMarkup,
  readColor,
  readDate,
  shadingMarkup,
  signedWordOf,
  wordOf,
} from "./word-markup.ts";

/**
 * What readRun makes of one row of modifiers. StoredDocument keeps it under the paragraph's style
 * and the stored bytes and hands the same object out again, so nobody may change it, and nothing
 * in it may depend on where in the text the letters stand.
 */
export interface RunFacts {
  /** A `w:rPr`. */
  readonly look: XmlElement;
  /** Its signs stand for something else. */
  readonly isSpecial: boolean;
  /** What a sign stands for lies here, in the stream of data. */
  readonly data?: number;
  /** That data belongs to a field and shows nothing. */
  readonly isFieldData: boolean;
  /** The run belongs to an embedded object, and its data is the number of that. */
  readonly isObject: boolean;
  /** A `w:sym`. */
  readonly symbol?: XmlElement;
  /** The attributes of a `w:ins` and a `w:del`. */
  readonly insertion?: ReadonlyMap<string, string>;
  readonly deletion?: ReadonlyMap<string, string>;
}

/** Names that a file keeps in lists. */
export interface NameLists {
  /**
   * StoredDocument answers with undefined for an index that its list lacks, so whoever reads a
   * name must cope with none.
   */
  readonly font: (index: number) => string | undefined;
  readonly author: (index: number) => string | undefined;
  /**
   * The index itself as text if it belongs to a character style, otherwise undefined.
   */
  readonly characterStyle: (index: number) => string | undefined;
}

/** Whether the styles below have a switch on; letters may have a style of their own. */
type SwitchBelow = (code: number, characterStyle?: number) => boolean;

/**
 * A value of these codes may refer to the styles below, so it can't be settled by itself.
 * RunReader looks here first and such a code never reaches the tables further down; a code listed
 * here would be ignored there.
 */
const switches: ReadonlyMap<number, string> = new Map([
  [0x0835, "b"],
  [0x0836, "i"],
  [0x0837, "strike"],
  [0x0838, "outline"],
  [0x0839, "shadow"],
  [0x083a, "smallCaps"],
  [0x083b, "caps"],
  [0x083c, "vanish"],
  [0x0854, "imprint"],
  [0x0858, "emboss"],
  [0x085c, "bCs"],
  [0x085d, "iCs"],
  [0x2a53, "dstrike"],
]);

/** What a switch may say besides on and off. */
const AS_BELOW = 0x80;
/**
 * The opposite of what the styles below say, so it has to be worked out against them.
 */
const NOT_AS_BELOW = 0x81;

/**
 * Numbers without an entry, such as 0 and 5, become "none" where 0x2a3e is read.
 */
const underlines: Readonly<Record<number, string>> = {
  1: "single",
  2: "words",
  3: "double",
  4: "dotted",
  6: "thick",
  7: "dash",
  9: "dotDash",
  10: "dotDotDash",
  11: "wave",
  20: "dottedHeavy",
  23: "dashedHeavy",
  25: "dashDotHeavy",
  26: "dashDotDotHeavy",
  27: "wavyHeavy",
  39: "dashLong",
  43: "wavyDouble",
  55: "dashLongHeavy",
};

const highlights = [
  ...["none", "black", "blue", "cyan", "green", "magenta", "red", "yellow", "white", "darkBlue"],
  ...["darkCyan", "darkGreen", "darkMagenta", "darkRed", "darkYellow", "darkGray", "lightGray"],
];
const heights = ["baseline", "superscript", "subscript"];
const emphases = ["none", "dot", "comma", "circle", "underDot"];

/**
 * Two codes may lead to one element, as 0x2a42 and 0x6870 do to color, or 0x4866 and 0xca71 to
 * shd. They share its name in StatedMarkup, so the one that comes later in the row wins, whichever
 * form it has.
 */
const elements = new Map<number, Statement<NameLists>>([
  [0x2a42, ["color", (value) => numberedColor(value.byte(0))]],
  [0x6870, ["color", (value) => readColor(value)]],
  [0x2a0c, ["highlight", namedBy(highlights)]],
  [0x4a43, ["sz", wordOf]],
  [0x4a61, ["szCs", wordOf]],
  [0x4845, ["position", signedWordOf]],
  [0x484b, ["kern", wordOf]],
  [0x4852, ["w", wordOf]],
  [0x8840, ["spacing", signedWordOf]],
  [0x2a48, ["vertAlign", namedBy(heights)]],
  [0x2a34, ["em", namedBy(emphases)]],
  [0x085a, ["rtl", isOn]],
  [0x0882, ["cs", isOn]],
  [0x0868, ["snapToGrid", isOn]],
  [0x6865, ["bdr", (value) => borderMarkup("bdr", value)]],
  [0xca72, ["bdr", (value) => borderMarkup("bdr", value, 0, true)]],
  [0x4866, ["shd", (value) => olderShadingMarkup(value.word(0))]],
  [0xca71, ["shd", (value) => shadingMarkup(value)]],
  [0xca76, ["fitText", readFitText]],
  [0xca78, ["eastAsianLayout", readEastAsianLayout]],
]);

/**
 * StatedMarkup needs an object for each of these names, because attributes are assigned onto it:
 * 0x4a4f and then 0x4a51 leave one rFonts with both w:ascii and w:hAnsi.
 */
type Part = "rFonts" | "lang" | "u";

const languageOf = (value: StreamBytes) => languageTagOfId(value.word(0));
/**
 * The function is taken out of its object before the call, so a NameLists must hold functions that
 * do without "this".
 */
const fontOf = (value: StreamBytes, { font }: NameLists) => font(value.word(0));

/** What states an attribute of an element that several of them make up. */
const attributes = new Map<number, PartStatement<Part, NameLists>>([
  [0x4a4f, ["rFonts", attribute("w:ascii", fontOf)]],
  [0x4a50, ["rFonts", attribute("w:eastAsia", fontOf)]],
  [0x4a51, ["rFonts", attribute("w:hAnsi", fontOf)]],
  [0x4a5e, ["rFonts", attribute("w:cs", fontOf)]],
  [0x286f, ["rFonts", attribute("w:hint", namedBy(["default", "eastAsia", "cs"]))]],
  [0x486d, ["lang", attribute("w:val", languageOf)]],
  [0x4873, ["lang", attribute("w:val", languageOf)]],
  [0x486e, ["lang", attribute("w:eastAsia", languageOf)]],
  [0x4874, ["lang", attribute("w:eastAsia", languageOf)]],
  [0x485f, ["lang", attribute("w:bidi", languageOf)]],
  [0x2a3e, ["u", attribute("w:val", (value) => underlines[value.byte(0)] ?? "none")]],
  [0x6877, ["u", attribute("w:color", (value) => readColor(value))]],
]);

export function isSwitch(code: number): boolean {
  return switches.has(code);
}

/**
 * Modifiers are taken strictly in the order of the row, since later ones replace, clear or build
 * on earlier ones. The paragraph's style must already be bound into isOnBelow, which is asked with
 * just a code and the character style named so far.
 */
export function readRun(bytes: Uint8Array, names: NameLists, isOnBelow: SwitchBelow): RunFacts {
  const reader = new RunReader(names, isOnBelow);
  for (const { code, value } of readModifiers(bytes)) reader.take(code, value);
  return reader.facts();
}

/**
 * Holds the state of a single row: feed it with take, then ask for facts at the end. What shapes
 * the w:rPr gathers in StatedMarkup, while what the signs mean stays in fields here, out of reach
 * of 0x2a33.
 */
class RunReader {
  readonly #stated: StatedMarkup<Part, NameLists>;
  readonly #inserted = new Revision();
  readonly #deleted = new Revision();
  #isSpecial = false;
  #isFieldData = false;
  #isObject = false;
  #data: number | undefined;
  #symbol: XmlElement | undefined;
  /**
   * Kept as a number beside rStyle, because a switch with the value 0x81 is compared with this
   * style too. It counts for switches that follow it in the row; earlier ones are not worked out
   * again.
   */
  #characterStyle: number | undefined;

  readonly #names: NameLists;
  readonly #isOnBelow: SwitchBelow;

  constructor(names: NameLists, isOnBelow: SwitchBelow) {
    this.#names = names;
    // The empty objects must be new for each reader: StatedMarkup writes into them, and shared
    // ones would carry fonts and languages from one run to the next. Those that stay empty make no
    // element.
    this.#stated = new StatedMarkup(names, elements, { rFonts: {}, lang: {}, u: {} }, attributes);
    this.#isOnBelow = isOnBelow;
  }

  take(code: number, value: StreamBytes): void {
    const name = switches.get(code);
    if (name !== undefined) {
      this.#takeSwitch(code, name, value.byte(0));
      return;
    }
    // None of the codes below stands in the tables, so for them this merely remembers the value.
    this.#stated.take(code, value);
    switch (code) {
      case 0x0800:
        this.#deleted.isMarked = isOn(value);
        break;
      case 0x0801:
        this.#inserted.isMarked = isOn(value);
        break;
      case 0x4804:
        this.#inserted.author = this.#names.author(value.word(0));
        break;
      case 0x6805:
        this.#inserted.date = readDate(value.long(0));
        break;
      case 0x4863:
        this.#deleted.author = this.#names.author(value.word(0));
        break;
      case 0x6864:
        this.#deleted.date = readDate(value.long(0));
        break;
      case 0x6a03:
        this.#data = value.long(0);
        // Data makes a sign special even without 0x0855. A 0x0855 later in the row still has the
        // last word.
        this.#isSpecial = true;
        break;
      case 0x0806:
        this.#isFieldData = isOn(value);
        break;
      case 0x080a:
        this.#isObject = isOn(value);
        break;
      case 0x0855:
        this.#isSpecial = isOn(value);
        break;
      case 0x6a09: {
        const font = this.#names.font(value.word(0));
        // The font fills the first two bytes and the sign the next two, written with at least four
        // hexadecimal digits: 0x41 becomes 0041.
        const char = value.word(2).toString(16).padStart(4, "0");
        this.#symbol = element("w:sym", { "w:font": font, "w:char": char });
        this.#isSpecial = true;
        break;
      }
      case 0x4a30: {
        const style = this.#names.characterStyle(value.word(0));
        this.#characterStyle = style === undefined ? undefined : value.word(0);
        // An index that is no character style also takes away an rStyle stated earlier in the row.
        if (style === undefined) this.#stated.elements.delete("rStyle");
        else this.#stated.set("rStyle", style);
        break;
      }
      case 0x2a33:
        // Switches after this point must no longer be compared with a style that the next line
        // removes along with the other whole elements.
        this.#characterStyle = undefined;
        this.#stated.elements.clear();
        break;
      case 0xca57: {
        const change = formerLookMarkup("r", value, this.#names.author);
        // Without a result, an rPrChange stated before stays.
        if (change) this.#stated.set("rPrChange", change);
        break;
      }
    }
  }

  /**
   * With 0x80 the row takes back what it said and leaves the matter to the styles. With 0x81 the
   * opposite of the styles is written out: if they have 0x0835 on, b is stated as off. A plain 0
   * is stated as well, since it may have to overrule a style.
   */
  #takeSwitch(code: number, name: string, value: number): void {
    if (value === AS_BELOW) this.#stated.elements.delete(name);
    else if (value !== NOT_AS_BELOW) this.#stated.set(name, value !== 0);
    else this.#stated.set(name, !this.#isOnBelow(code, this.#characterStyle));
  }

  facts(): RunFacts {
    const data = this.#data;
    const symbol = this.#symbol;
    const isSpecial = this.#isSpecial;
    const isFieldData = this.#isFieldData;
    const isObject = this.#isObject;
    const [insertion, deletion] = [this.#inserted.markup(), this.#deleted.markup()];
    const look = element("w:rPr", {}, this.#stated.markup());
    // Optional facts are left out rather than set to undefined. Data is compared with undefined
    // because 0 is a number it may hold.
    return {
      look,
      isSpecial,
      isFieldData,
      isObject,
      ...(data !== undefined && { data }),
      ...(symbol && { symbol }),
      ...(insertion && { insertion }),
      ...(deletion && { deletion }),
    };
  }
}

/**
 * Mark, author and date come from separate modifiers in whatever order, so they are gathered here
 * and judged at the end. An author or date without a mark counts for nothing.
 */
class Revision {
  isMarked = false;
  author: string | undefined;
  date: string | undefined;

  markup(): ReadonlyMap<string, string> | undefined {
    if (!this.isMarked) return undefined;
    // Just the attributes leave this method, so the element's name doesn't matter and a deletion
    // can use it too.
    return element("w:ins", { "w:author": this.author, "w:date": this.date }).attributes;
  }
}

/**
 * This must stay a function declaration: the table of elements refers to it while the module
 * loads, before this point is reached.
 */
function readFitText(value: StreamBytes): XmlElement {
  return element("w:fitText", { "w:val": value.long(0), "w:id": value.signedLong(4) });
}

/** Signs that are turned, or set two in the room of one. */
function readEastAsianLayout(value: StreamBytes): XmlElement {
  const [kind, details] = [value.byte(0), value.byte(1)];
  // This bit goes first: if both are set, as in 3, the signs are combined and w:vert is not
  // stated.
  if (kind & 2) {
    // The low three bits choose the brackets: 2 gives square, while 0 and 5 to 7 give none.
    const brackets = [undefined, "round", "square", "angle", "curly"][details & 7];
    return element("w:eastAsianLayout", { "w:combine": true, "w:combineBrackets": brackets });
  }
  return element("w:eastAsianLayout", {
    ...(kind & 1 && { "w:vert": true }),
    ...(details !== 0 && { "w:vertCompress": true }),
  });
}
