// The styles of a document, as the markup of a styles part. Paragraphs and runs go by the
// places of their styles in the list; the markup calls them by these numbers too.

import type { StreamBytes } from "../compound/stream-bytes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { joinModifiers, readModifiers } from "./modifiers.ts";
import { RIGHT_TO_LEFT, readParagraph } from "./paragraph-markup.ts";
import { isSwitch, type NameLists, readRun } from "./run-markup.ts";
import { tableConditions } from "./table-conditions.ts";
import { setting } from "./word-markup.ts";

/**
 * The low four bits of a style's second word choose one of these. A style with another number
 * leaves its place empty.
 */
const kinds = { 1: "paragraph", 2: "character", 3: "table", 4: "numbering" } as const;

interface StoredStyle {
  readonly kind: (typeof kinds)[keyof typeof kinds];
  readonly name: string;
  /** What the author's program calls it, and may call it otherwise, with commas between. */
  readonly aliases: string;
  /**
   * The place of the style it rests on, or `NO_STYLE`.
   */
  readonly basis: number;
  /**
   * This and `run` are modifiers still as stored; they are read anew for the markup and for the
   * switches.
   */
  readonly paragraph?: Uint8Array;
  readonly run?: Uint8Array;
}

const NO_STYLE = 0xfff;
const NORMAL_STYLE = 0;
/**
 * Styles that rest on each other in a circle would otherwise be followed without end.
 */
const DEEPEST_CHAIN = 64;
const plain = new Uint8Array();
/** Half points. */
const DEFAULT_SIZE = 20;

/**
 * Reads the whole list once, then answers questions about single styles and makes the markup from
 * the same bytes. The styles don't change after the constructor, so what `#switchesOf` has found
 * for one can be kept.
 */
export class StoredStyles {
  readonly #styles: readonly (StoredStyle | undefined)[];
  readonly #defaultFonts: readonly number[];
  readonly #defaults: Defaults;
  /**
   * By a style's place: its switches, with those it takes over from the styles below it.
   */
  readonly #switches = new Map<number, ReadonlyMap<number, boolean>>();

  /**
   * The stored bytes are a length, facts of that length, and then styles that each have their own
   * length in front.
   */
  constructor(stored: StreamBytes) {
    const facts = stored.part(2, stored.word(0));
    this.#defaultFonts = [12, 14, 16].map((at) => facts.word(at));
    const count = facts.word(0);
    const baseBytes = facts.word(2);
    this.#defaults = readDefaults(facts);
    const styles: (StoredStyle | undefined)[] = [];
    // A list that ends early gives fewer styles than it promised.
    for (let at = 2 + facts.length; styles.length < count && at < stored.length; ) {
      const size = stored.word(at);
      // An empty or unreadable style still takes its place. Without that, the numbers of all later
      // styles would shift.
      styles.push(size === 0 ? undefined : readStyle(stored.part(at + 2, size), baseBytes));
      at += 2 + size;
    }
    this.#styles = styles;
  }

  has(kind: StoredStyle["kind"], index: number): boolean {
    return this.#styles[index]?.kind === kind;
  }

  /**
   * Whether a paragraph style, or one that it rests on, switches something on. A style of the
   * letters turns that over where it has the same switch.
   */
  isOn(index: number, code: number, characterStyle?: number): boolean {
    const isOn = this.#switchesOf(index, 0).get(code) ?? false;
    const isTurned =
      characterStyle !== undefined && this.#switchesOf(characterStyle, 0).get(code) === true;
    // Two switches that are both on cancel each other, so bold letters within a bold paragraph
    // style come out plain.
    return isOn !== isTurned;
  }

  #switchesOf(index: number, depth: number): ReadonlyMap<number, boolean> {
    const known = this.#switches.get(index);
    if (known) return known;
    const style = this.#styles[index];
    if (!style || depth > DEEPEST_CHAIN) return new Map();
    // A copy, because the map of the style below is kept for others and must not take on this
    // style's changes.
    const found = new Map(this.#switchesOf(style.basis, depth + 1));
    for (const { code, value } of readModifiers(joinModifiers(style.paragraph, style.run))) {
      if (!isSwitch(code) && code !== RIGHT_TO_LEFT) continue;
      // 0 and 1 state the switch outright. An odd value above them, such as 0x81, turns over what
      // was found so far, and an even one, such as 0x80, leaves what came from below.
      const stated = value.byte(0);
      if (stated < 2) found.set(code, stated === 1);
      else if (stated & 1) found.set(code, !found.get(code));
    }
    this.#switches.set(index, found);
    return found;
  }

  /** A `w:styles`. */
  markup(names: NameLists): XmlElement {
    const [ascii = 0, eastAsia = 0, other = 0] = this.#defaultFonts;
    const fonts = element("w:rFonts", {
      "w:ascii": names.font(ascii),
      "w:eastAsia": names.font(eastAsia),
      "w:hAnsi": names.font(other),
    });
    // Nothing lies below the defaults, so no switch is on there that they could turn over.
    const stated = readRun(this.#defaults.run, names, () => false).look.children;
    const run = element("w:rPr", {}, [fonts, setting("sz", DEFAULT_SIZE), ...stated]);
    const paragraph = element("w:pPr", {}, readParagraph(this.#defaults.paragraph).properties);
    // Empty places give no style, but they count in `index`, so the numbers in `w:styleId` stay
    // those that paragraphs and runs use.
    return element("w:styles", {}, [
      element("w:docDefaults", {}, [
        element("w:rPrDefault", {}, [run]),
        element("w:pPrDefault", {}, [paragraph]),
      ]),
      ...this.#styles.map((style, index) => style && this.#styleMarkup(style, index, names)),
    ]);
  }

  #styleMarkup(style: StoredStyle, index: number, names: NameLists): XmlElement {
    const { kind, name, aliases, basis, paragraph, run } = style;
    // Asks the basis and not the style itself: a switch that turns over needs the state from
    // before this style had its say.
    const isOnBelow = (code: number) => this.isOn(basis, code);
    return element(
      "w:style",
      {
        "w:type": kind,
        "w:styleId": index,
        ...(index === NORMAL_STYLE && { "w:default": true }),
      },
      [
        setting("name", name),
        setting("aliases", aliases),
        ...(basis === NO_STYLE ? [] : [setting("basedOn", basis)]),
        ...(paragraph
          ? [element("w:pPr", {}, readParagraph(paragraph, isOnBelow(RIGHT_TO_LEFT)).properties)]
          : []),
        ...(run ? [readRun(run, names, isOnBelow).look] : []),
        ...(kind === "table" ? tableConditions(paragraph, run, names) : []),
      ],
    );
  }
}

/**
 * Modifiers without the lengths that stand before them; both are empty where the file states none.
 */
interface Defaults {
  readonly run: Uint8Array;
  readonly paragraph: Uint8Array;
}

const FACT_BYTES = 20;
const HINT_BYTES = 4;

/** Later programs state what lies below all styles, behind hints for their menus. */
function readDefaults(facts: StreamBytes): Defaults {
  // The word at 6 counts the hints. With one hint the run's defaults begin at 20 + 2 + 4 = 26.
  const runAt = FACT_BYTES + 2 + facts.word(6) * HINT_BYTES;
  const paragraphAt = runAt + 4 + facts.long(runAt);
  // The two lengths must lead exactly to the end of the facts, or neither part is used. With four
  // bytes in each, the paragraph's part begins at 26 + 4 + 4 = 34, and the facts must be 34 + 4 +
  // 4 = 42 bytes long.
  const isWhole = paragraphAt + 4 + facts.long(paragraphAt) === facts.length;
  if (!isWhole) return { run: plain, paragraph: plain };
  return {
    run: facts.part(runAt + 4, facts.long(runAt)).bytes,
    paragraph: facts.part(paragraphAt + 4, facts.long(paragraphAt)).bytes,
  };
}

/** What a style is for stands beside its name, which may be in any language. */
const PURPOSE_BITS = 0xfff;
const LAST_HEADING = 9;
const usualNames: Readonly<Record<number, string>> = { 62: "Title", 85: "Hyperlink" };

/**
 * Purpose 2 gives "heading 2". For 0 and for numbers without a usual name it gives undefined, and
 * the stored name is used.
 */
const usualName = (purpose: number) =>
  purpose > 0 && purpose <= LAST_HEADING ? `heading ${purpose}` : usualNames[purpose];

/** A name, and then what the style states of each kind, each at an even place. */
function readStyle(stored: StreamBytes, baseBytes: number): StoredStyle | undefined {
  // The low four bits are the kind and the other twelve the basis: 0xfff1 is a paragraph style
  // that rests on none.
  const kindAndBasis = stored.word(2);
  const kind = kinds[(kindAndBasis & 0xf) as keyof typeof kinds];
  if (!kind) return undefined;
  // The list itself states how long the fixed facts of a style are, so the name is looked for
  // there and not at a constant place.
  const letters = stored.word(baseBytes);
  const aliases = stored.text(baseBytes + 2, letters);
  const name = usualName(stored.word(0) & PURPOSE_BITS) ?? aliases;
  const parts: Uint8Array[] = [];
  // One more letter than counted, for the zero that ends the name. With ten bytes of facts and one
  // letter, the parts begin at 10 + 2 + 4 = 16.
  let at = baseBytes + 2 + (letters + 1) * 2;
  for (let left = stored.word(4) & 0xf; left > 0; left--) {
    // Counted from the style's own beginning. A part of three bytes at 16 ends at 21, so the next
    // is read from 22.
    at += at % 2;
    const size = stored.word(at);
    parts.push(stored.part(at + 2, size).bytes);
    at += 2 + size;
  }
  const style = { kind, name, aliases, basis: kindAndBasis >> 4 };
  const [first, second, third] = parts;
  // The kind decides what the parts mean by their order. A part that is absent stays undefined,
  // and the markup then leaves out its element.
  switch (kind) {
    case "paragraph":
      // The style's own number comes first.
      return { ...style, paragraph: first?.subarray(2), run: second };
    case "character":
      return { ...style, run: first };
    case "table":
      // The first part, about the table itself, is passed over. The second begins with the style's
      // number, as in a paragraph style.
      return { ...style, paragraph: second?.subarray(2), run: third };
    case "numbering":
      return { ...style, paragraph: first?.subarray(2) };
  }
}
