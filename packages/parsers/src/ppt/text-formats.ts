// How paragraphs and letters look, as runs and list levels store it: a mask says which
// members follow, in a fixed order. Lengths are 576ths of an inch.

import { definedOnly } from "@orvane/core/defined-only";
import { languageTagOfId } from "@orvane/core/number-symbols/language-ids";
import type { StreamBytes } from "../compound/stream-bytes.ts";

export interface ParagraphFormat {
  readonly hasBullet?: boolean;
  readonly bulletChar?: number;
  /** Undefined members of these three are those of the text. */
  readonly bulletHasFont?: boolean;
  readonly bulletFont?: number;
  readonly bulletHasColor?: boolean;
  readonly bulletColor?: number;
  readonly bulletHasSize?: boolean;
  /** The size in per cent of the letters, or in points when negative. */
  readonly bulletSize?: number;
  readonly alignment?: number;
  /** The distance in per cent of a line, or a length when negative. The next two count alike. */
  readonly lineSpacing?: number;
  readonly spaceBefore?: number;
  readonly spaceAfter?: number;
  readonly left?: number;
  /** Where the first line starts; it counts from the same edge. */
  readonly first?: number;
  readonly defaultTab?: number;
  readonly tabs?: readonly { readonly place: number; readonly kind: number }[];
  readonly fontAlignment?: number;
  readonly isRightToLeft?: boolean;
}

export interface LetterFormat {
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly underline?: boolean;
  readonly shadow?: boolean;
  readonly font?: number;
  readonly eastAsianFont?: number;
  readonly symbolFont?: number;
  readonly size?: number;
  readonly color?: number;
  /** How far the letters stand above the line, in per cent of their size. */
  readonly raised?: number;
  /** Which of the bullets added to the text its paragraph has. */
  readonly addedBullet?: number;
  readonly language?: string | undefined;
}

/** Reads one after the other. */
export class FormatReader {
  at = 0;

  readonly bytes: StreamBytes;

  constructor(bytes: StreamBytes) {
    this.bytes = bytes;
  }

  get isAtEnd(): boolean {
    return this.at >= this.bytes.length;
  }

  word(): number {
    this.at += 2;
    return this.bytes.word(this.at - 2);
  }

  signedWord(): number {
    this.at += 2;
    return this.bytes.signedWord(this.at - 2);
  }

  long(): number {
    this.at += 4;
    return this.bytes.long(this.at - 4);
  }

  paragraph(): ParagraphFormat {
    const mask = this.long();
    const has = (bit: number) => (mask & (1 << bit)) !== 0;
    const flags = mask & 0xf ? this.word() : 0;
    const flag = (bit: number) => (has(bit) ? (flags & (1 << bit)) !== 0 : undefined);
    const word = (bit: number) => (has(bit) ? this.signedWord() : undefined);
    return definedOnly<ParagraphFormat>({
      hasBullet: flag(0),
      bulletHasFont: flag(1),
      bulletHasColor: flag(2),
      bulletHasSize: flag(3),
      bulletChar: has(7) ? this.word() : undefined,
      bulletFont: word(4),
      bulletSize: word(6),
      bulletColor: has(5) ? this.long() : undefined,
      alignment: word(11),
      lineSpacing: word(12),
      spaceBefore: word(13),
      spaceAfter: word(14),
      left: word(8),
      first: word(10),
      defaultTab: word(15),
      tabs: has(20) ? this.tabs() : undefined,
      fontAlignment: word(16),
      ...(mask & 0xe0000 && { wraps: this.word() }),
      isRightToLeft: has(21) ? this.word() === 1 : undefined,
    });
  }

  tabs(): ParagraphFormat["tabs"] {
    const count = Math.min(this.word(), (this.bytes.length - this.at) / 4);
    const tabs: { place: number; kind: number }[] = [];
    for (let index = 0; index < count; index += 1)
      tabs.push({ place: this.signedWord(), kind: this.word() });
    return tabs;
  }

  letters(): LetterFormat {
    const mask = this.long();
    const has = (bit: number) => (mask & (1 << bit)) !== 0;
    const flags = mask & 0xffff ? this.word() : 0;
    const flag = (bit: number) => (has(bit) ? (flags & (1 << bit)) !== 0 : undefined);
    const word = (bit: number) => (has(bit) ? this.signedWord() : undefined);
    const font = word(16);
    const eastAsianFont = word(21);
    // The next word names the font of letters beyond ASCII, which the first font serves as well.
    word(22);
    return definedOnly<LetterFormat>({
      bold: flag(0),
      italic: flag(1),
      underline: flag(2),
      // Embossed letters may be as light as the slide: their shade is what people read.
      shadow: flag(9) || flag(4),
      font,
      eastAsianFont,
      symbolFont: word(23),
      size: word(17),
      color: has(18) ? this.long() : undefined,
      raised: word(19),
      // Four bits would do, but some programs count on into those behind them.
      addedBullet: mask & 0xfc00 ? flags >> 10 : undefined,
    });
  }

  /**
   * It lies among what the spelling check has found. Undefined for letters in the usual
   * language of the deck.
   */
  language(): string | undefined {
    const mask = this.long();
    const has = (bit: number) => (mask & (1 << bit)) !== 0;
    if (has(0)) this.word();
    const language = has(1) ? languageTagOfId(this.word()) : undefined;
    if (has(2)) this.word();
    if (has(6)) this.word();
    if (has(5)) this.long();
    const marks = has(9) ? this.long() : 0;
    this.at += 4 * marks;
    return language;
  }
}
