// Text in the Rich Text Format: words that begin with a backslash set what holds from there to
// the end of their group. Fonts, sizes and distances are always stated there, so that nothing
// of the document around it shows through.

import { EMU_PER_TWIP, TWIPS_PER_PIXEL, TWIPS_PER_POINT } from "@orvane/core/drawingml/emu";
import { charsetLabel } from "@orvane/core/text/charset-labels";
import { letterDecoder } from "@orvane/core/text/letter-decoder";
import type { WrittenPicture } from "../../package/written-picture.ts";
import { codePageLabel } from "../../source/code-pages.ts";
import type { XmlElement } from "../../xml/xml-element.ts";
import { boxSign } from "../text/form-fields.ts";
import { RowFormat, RtfTable } from "./rtf-table.ts";
import {
  alignments,
  asides,
  knownGroups,
  leaders,
  lengths,
  letters,
  lineKinds,
  pictureTypes,
  sides,
  silent,
  strayBullets,
  switches,
  tabAlignments,
} from "./rtf-words.ts";
import type {
  LetterLook,
  ParagraphShape,
  TextWriter,
  WrittenLine,
  WrittenSides,
} from "./text-writer.ts";

/** Each paragraph tells them anew. */
const MOST_TAB_STOPS = 64;

const plainLine: WrittenLine = { kind: "single", widthPt: 0.5, color: undefined };

const plainTabStop: { readonly alignment: string; readonly leader?: string | undefined } = {
  alignment: "left",
};

const SYMBOLS = 2;
/** Nobody has clicked the box yet. */
const UNTOUCHED = 25;
const DEEPEST_TABLE = 16;

const plainShape: ParagraphShape = { before: 0, after: 0, line: 240, lineRule: "auto" };

interface Font {
  readonly family: string;
  readonly charset?: number;
}

interface Group {
  readonly isSilent: boolean;
  /** Its text is a value of a drawing, which may be a picture. */
  readonly isValue?: boolean;
  /** How many letters follow a sign for those who don't know it. */
  readonly copies: number;
  readonly look: LetterLook;
  readonly font?: Font;
  readonly picture?: Picture;
  /** The paragraph that its text stands beside, which goes on behind it. */
  readonly around?: { readonly shape: ParagraphShape; readonly depth: number };
  /** Rows of inner tables are described within the text of those around them. */
  readonly row?: RowFormat;
  /** What its text is for, where that isn't the page. */
  readonly table?: "fonts" | "colors" | "instruction" | undefined;
}

interface Picture {
  type?: string;
  writing: WrittenPicture["writing"];
  start: number;
  end: number;
  readonly numbers: Map<string, number>;
}

const token =
  /\\([a-z]{1,32})(-?\d{1,10})? ?|\\'([\da-f]{2})|\\([^a-z])|([{}])|([^\\{}\r\n]+)|[\r\n]+|\\/giy;

/** `text` has a letter for each byte. */
export function writeRtf(text: string, writer: TextWriter): void {
  new RtfReader(text, writer).read();
}

class RtfReader {
  readonly #text: string;
  readonly #writer: TextWriter;
  readonly #outer: Group[] = [];
  /** The one that reads the text around a note. */
  readonly #host: RtfReader | undefined;
  readonly #fonts: Map<number, Font> = new Map();
  readonly #colors: (string | undefined)[] = [];
  readonly #notes: (readonly XmlElement[])[] = [];
  #group: Group = { isSilent: false, copies: 1, look: {} };
  #shape = plainShape;
  /** The tab stop that is to follow. */
  #tabStop = plainTabStop;
  /** Changes the line that is being described. */
  #changeLine: (change: Partial<WrittenLine>) => void = () => {};
  #usualPage = 1252;
  #usualFont: number | undefined;
  #bytes: number[] = [];
  #toSkip = 0;
  /** Whether there was no text around the sign for unknown groups that has just been read. */
  #silenceAround: boolean | undefined;
  /** Of the field that was begun last. */
  #instruction = "";
  /** Whether its box is ticked, and whether it was to begin with. */
  #ticks: { ffres?: number | undefined; ffdefres?: number | undefined } = {};
  #fontNumber = 0;
  #color: Record<string, number> = {};

  /** Those that are being read, each within a cell of the one before. */
  readonly #tables: RtfTable[] = [];
  /** In how many tables the paragraph stands. */
  #depth = 0;
  #rowFormat = new RowFormat();

  constructor(text: string, writer: TextWriter, host?: RtfReader) {
    this.#text = text;
    this.#writer = writer;
    this.#host = host;
    if (!host) return;
    this.#fonts = host.#fonts;
    this.#colors = host.#colors;
    this.#usualPage = host.#usualPage;
    this.#usualFont = host.#usualFont;
  }

  read(): void {
    token.lastIndex = 0;
    this.#readGroup();
    // They have no page of their own here.
    for (const note of this.#notes) for (const block of note) this.#writer.blocks.push(block);
  }

  /** Up to its end, or that of the text. */
  #readGroup(): void {
    for (let found = token.exec(this.#text); found; found = token.exec(this.#text)) {
      const [whole, word, value, byte, sign, brace, plain] = found;
      const number = value === undefined ? undefined : Number(value);
      if (plain !== undefined) this.#addPlain(plain, found.index);
      else if (byte !== undefined) {
        if (this.#toSkip > 0) this.#toSkip -= 1;
        else this.#bytes.push(Number.parseInt(byte, 16));
      } else if (whole.trim() !== "") {
        this.#flush();
        if (brace === "}" && this.#host && this.#outer.length === 0) break;
        if (brace === "{") this.#outer.push(this.#group);
        else if (brace === "}") this.#endGroup();
        else if (sign === "*" && this.#beginsGroup(found.index)) {
          this.#silenceAround = this.#group.isSilent;
          // Fonts tell more there than their names.
          this.#group = { ...this.#group, isSilent: true, table: undefined };
        } else if (sign === "\r" || sign === "\n") this.#endParagraph();
        else if (sign !== undefined) this.#add(letters.get(sign) ?? "");
        else if (word !== undefined) this.#obey(word, number);
      }
    }
    this.#flush();
    // A group that hides its text and never ends has swallowed the rest.
    if (!this.#host && this.#group.isSilent) this.#writer.isCutShort = true;
    // Whatever silenced the rest, what was written before it is text.
    this.#group = { ...this.#group, isSilent: false };
    if (this.#writer.isInParagraph) this.#endParagraph();
    this.#enterTables(0);
  }

  /** Elsewhere, the sign for unknown groups means nothing. */
  #beginsGroup(at: number): boolean {
    return this.#text
      .slice(Math.max(0, at - 3), at)
      .trimEnd()
      .endsWith("{");
  }

  #addPlain(plain: string, at: number): void {
    const { picture, isSilent } = this.#group;
    if (picture) {
      // Groups within tell other things about it.
      if (isSilent) return;
      if (picture.end === 0) picture.start = at;
      picture.end = at + plain.length;
      return;
    }
    this.#flush();
    this.#add(plain.slice(this.#toSkip));
    this.#toSkip = Math.max(0, this.#toSkip - plain.length);
  }

  #flush(): void {
    if (this.#bytes.length === 0) return;
    const bytes = Uint8Array.from(this.#bytes);
    this.#bytes = [];
    const { charset = 0 } = this.#group.font ?? {};
    if (charset === SYMBOLS)
      this.#add(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""));
    else this.#add(this.#decoderOf(charsetLabel(charset) ?? codePageLabel(this.#usualPage))(bytes));
  }

  readonly #decoders = new Map<string, ReturnType<typeof letterDecoder>>();
  #decoderOf(label: string) {
    const decoder = this.#decoders.get(label) ?? letterDecoder(label);
    this.#decoders.set(label, decoder);
    return decoder;
  }

  #add(text: string): void {
    const { table, isSilent, look, font } = this.#group;
    if (table === "fonts") this.#nameFont(text);
    else if (table === "colors") this.#addColor(text);
    else if (table === "instruction") this.#instruction += text;
    else if (!isSilent && !this.#group.picture) {
      const isSymbol = font?.charset === SYMBOLS;
      const signs = isSymbol ? text.replace(/[ -\xff]/g, asSymbol) : strayBullets.get(text);
      this.#writer.write(signs ?? text, look);
    }
  }

  #nameFont(text: string): void {
    const family = text.split(";", 1)[0]!.trim();
    const known = this.#fonts.get(this.#fontNumber);
    if (family !== "" && !known?.family) this.#fonts.set(this.#fontNumber, { ...known, family });
  }

  #addColor(text: string): void {
    if (!text.includes(";")) return;
    const { red, green, blue } = this.#color;
    const parts = [red, green, blue].map((part = 0) => (part & 0xff).toString(16).padStart(2, "0"));
    this.#colors.push(red === undefined ? undefined : parts.join("").toUpperCase());
    this.#color = {};
  }

  #endGroup(): void {
    const { picture, around } = this.#group;
    this.#group = this.#outer.pop() ?? this.#group;
    if (around && around !== this.#group.around) {
      this.#shape = around.shape;
      this.#depth = around.depth;
    }
    this.#toSkip = 0;
    if (picture && this.#group.picture !== picture) this.#addPicture(picture);
  }

  #addPicture({ type, writing, start, end, numbers }: Picture): void {
    if (type === undefined || end <= start || this.#group.look.isHidden) return;
    const lengthOf = (side: "w" | "h") => {
      const goal =
        numbers.get(`pic${side}goal`) || (numbers.get(`pic${side}`) ?? 0) * TWIPS_PER_PIXEL;
      const scale = numbers.get(side === "w" ? "picscalex" : "picscaley") || 100;
      return ((goal * scale) / 100) * EMU_PER_TWIP;
    };
    const size = { widthEmu: lengthOf("w"), heightEmu: lengthOf("h") };
    this.#writer.addPicture({ start, end, writing, type }, size);
  }

  #obey(word: string, value: number | undefined): void {
    const { table, picture, isSilent, isValue } = this.#group;
    const silenceAround = this.#silenceAround;
    this.#silenceAround = undefined;
    // Tables have no paragraphs: the brace that ends this one is missing.
    if (table !== undefined && word === "par") this.#writer.isCutShort = true;
    if (table === "fonts") this.#obeyInFonts(word, value);
    else if (table === "colors") this.#color[word] = value ?? 0;
    else if (word === "bin") this.#skipBinary(value ?? 0);
    else if (picture) {
      if (pictureTypes.has(word)) picture.type = pictureTypes.get(word);
      else picture.numbers.set(word, value ?? 0);
    } else if (word === "u") {
      this.#add(String.fromCharCode((value ?? 0) & 0xffff));
      this.#toSkip = this.#group.copies;
    } else if (word === "uc") this.#group = { ...this.#group, copies: value ?? 1 };
    else if (word === "ansicpg") this.#usualPage = value ?? this.#usualPage;
    else if (word === "deff") this.#usualFont = value;
    else if (word === "fonttbl") this.#group = { ...this.#group, isSilent: true, table: "fonts" };
    else if (word === "colortbl") this.#group = { ...this.#group, isSilent: true, table: "colors" };
    else if (word === "footnote" && !this.#host && !(silenceAround ?? isSilent)) this.#readNote();
    else if (word === "field") {
      this.#instruction = "";
      this.#ticks = {};
    } else if (word === "ffres" || word === "ffdefres") this.#ticks[word] = value;
    else if (word === "fldinst")
      this.#group = { ...this.#group, isSilent: true, table: "instruction" };
    else if (word === "fldrslt") this.#beginResult();
    else if (word === "pict") {
      if (isSilent && !isValue) return;
      const begun: Picture = { writing: "hex", start: 0, end: 0, numbers: new Map() };
      this.#group = { ...this.#group, picture: begun, isSilent: false };
    } else if (word === "sv") this.#group = { ...this.#group, isSilent: true, isValue: !isSilent };
    else if (silent.has(word)) this.#group = { ...this.#group, isSilent: true };
    else if (knownGroups.has(word) && silenceAround !== undefined) {
      const row = word === "nesttableprops" ? { row: new RowFormat() } : {};
      this.#group = { ...this.#group, ...row, isSilent: silenceAround };
    } else if (!this.#group.isSilent) this.#obeyInText(word, value);
  }

  #readNote(): void {
    const finish = this.#writer.beginAside();
    new RtfReader(this.#text, this.#writer, this).#readGroup();
    this.#notes.push(finish());
    // The search starts anew once it has come to the end of the text.
    token.lastIndex ||= this.#text.length;
    this.#endGroup();
  }

  /** The same before a note as within it. */
  get #noteNumber(): number {
    return (this.#host ?? this).#notes.length + 1;
  }

  #obeyInFonts(word: string, value: number | undefined): void {
    if (word === "f") this.#fontNumber = value ?? 0;
    if (word !== "fcharset") return;
    const known = this.#fonts.get(this.#fontNumber);
    this.#fonts.set(this.#fontNumber, { family: "", ...known, charset: value });
  }

  /** Bytes as they are, which may look like anything. */
  #skipBinary(length: number): void {
    const start = token.lastIndex;
    token.lastIndex = start + Math.max(0, length);
    const { picture } = this.#group;
    if (picture && length > 0)
      Object.assign(picture, { start, end: start + length, writing: "bytes" });
  }

  #beginResult(): void {
    const [, address] = /^\s*HYPERLINK\s+"([^"\\]+)"/i.exec(this.#instruction) ?? [];
    if (address !== undefined) this.#setLook({ link: address });
    if (/^\s*FORMCHECKBOX/.test(this.#instruction)) {
      const { ffres = UNTOUCHED, ffdefres } = this.#ticks;
      this.#add(boxSign((ffres === UNTOUCHED ? ffdefres : ffres) === 1));
    }
  }

  #setLook(look: LetterLook): void {
    this.#group = { ...this.#group, look: { ...this.#group.look, ...look } };
  }

  #obeyInText(word: string, value: number | undefined): void {
    const isOn = value !== 0;
    const name = switches.get(word);
    const length = lengths.get(word);
    const alignment = alignments.get(word);
    if (letters.has(word)) this.#add(letters.get(word)!);
    else if (name) this.#setLook({ [name]: isOn });
    else if (length) this.#shape = { ...this.#shape, [length]: value ?? 0 };
    else if (alignment) this.#shape = { ...this.#shape, alignment };
    else if (word === "tx") this.#addTabStop(value ?? 0);
    else if (tabAlignments.has(word))
      this.#tabStop = { ...this.#tabStop, alignment: tabAlignments.get(word)! };
    else if (leaders.has(word)) this.#tabStop = { ...this.#tabStop, leader: leaders.get(word) };
    else if (asides.has(word))
      this.#group = { ...this.#group, around: { shape: this.#shape, depth: this.#depth } };
    else if (word.startsWith("ul") && word !== "ulc")
      this.#setLook({ isUnderlined: isOn && word !== "ulnone" });
    else if (/^(?:cl)?brdr[tlbr]$|^box$/.test(word)) this.#beginLine(word);
    else if (word.startsWith("brdr")) this.#describeLine(word, value);
    else if (word === "trowd") this.#beginRow();
    else if (/^trbrdr[tlbr]$/.test(word)) this.#changeLine = this.#row.beginBorder();
    else if (/^(?:cl|tr|cellx|rtlrow)/.test(word))
      this.#row.obey(word, value ?? 0, this.#colors[value ?? 0]);
    else this.#obeyOther(word, value);
  }

  /** What it looks like is told by the words that follow. */
  #beginLine(word: string): void {
    const side = sides.get(word.at(-1)!);
    const lines = (known: WrittenSides<WrittenLine> = {}, change: Partial<WrittenLine>) => {
      const changed = side ? [side] : sides.values();
      const own = Array.from(changed, (at) => [at, { ...plainLine, ...known[at], ...change }]);
      return { ...known, ...Object.fromEntries(own) };
    };
    this.#changeLine = word.startsWith("cl")
      ? (change) => this.#row.changeLines((known) => lines(known, change))
      : (change) => {
          this.#shape = { ...this.#shape, lines: lines(this.#shape.lines, change) };
        };
    this.#changeLine({});
  }

  #describeLine(word: string, value = 0): void {
    // Lines between paragraphs, and beside them, aren't shown.
    if (word === "brdrbtw" || word === "brdrbar") this.#changeLine = () => {};
    else if (word === "brdrw") this.#changeLine({ widthPt: value / TWIPS_PER_POINT });
    else if (word === "brdrcf") this.#changeLine({ color: this.#colors[value] });
    else this.#changeLine({ kind: lineKinds.get(word) ?? "single" });
  }

  #obeyOther(word: string, value: number | undefined): void {
    switch (word) {
      case "par":
        this.#endParagraph();
        return;
      case "sect":
        this.#endParagraph();
        // A new section begins on the next page, unless it says otherwise.
        this.#writer.beginsPage = true;
        return;
      case "sbknone":
      case "sbkcol":
        this.#writer.beginsPage = false;
        return;
      case "chftn":
        this.#add(String(this.#noteNumber));
        return;
      case "page":
        this.#writer.breakPage();
        return;
      case "pard":
        this.#shape = plainShape;
        this.#depth = 0;
        return;
      case "plain": {
        const { link } = this.#group.look;
        this.#group = { ...this.#group, look: { link } };
        this.#setFont(this.#usualFont);
        return;
      }
      case "f":
        this.#setFont(value);
        return;
      case "fs":
        if (value) this.#setLook({ sizePt: value / 2 });
        return;
      case "cf":
        this.#setLook({ color: this.#colors[value ?? 0] });
        return;
      case "highlight":
      case "cb":
      case "chcbpat":
        this.#setLook({ ground: this.#colors[value ?? 0] });
        return;
      case "caps":
        this.#setLook({ capitals: value === 0 ? undefined : "caps" });
        return;
      case "scaps":
        this.#setLook({ capitals: value === 0 ? undefined : "smallCaps" });
        return;
      case "super":
        this.#setLook({ place: value === 0 ? undefined : "superscript" });
        return;
      case "sub":
        this.#setLook({ place: value === 0 ? undefined : "subscript" });
        return;
      case "nosupersub":
        this.#setLook({ place: undefined });
        return;
      case "rtlch":
        this.#setLook({ isRightToLeft: true });
        return;
      case "ltrch":
        this.#setLook({ isRightToLeft: undefined });
        return;
      case "cbpat":
        this.#shape = { ...this.#shape, ground: this.#colors[value ?? 0] };
        return;
      case "rtlpar":
        this.#shape = { ...this.#shape, isRightToLeft: true };
        return;
      case "pagebb":
        this.#shape = { ...this.#shape, beginsPage: true };
        return;
      case "outlinelevel":
        this.#shape = { ...this.#shape, outlineLevel: value };
        return;
      case "sl":
        if (value)
          this.#shape = {
            ...this.#shape,
            line: Math.abs(value),
            lineRule: value < 0 ? "exact" : "atLeast",
          };
        return;
      case "slmult":
        if (value === 1) this.#shape = { ...this.#shape, lineRule: "auto" };
        return;
      case "intbl":
        this.#depth = Math.max(1, this.#depth);
        return;
      case "itap":
        this.#depth = Math.max(0, Math.min(value ?? 0, DEEPEST_TABLE));
        return;
      case "cell":
        this.#endCell(1);
        return;
      case "nestcell":
        this.#endCell(Math.max(2, this.#depth));
        return;
      case "row":
      case "nestrow":
        this.#tables.at(-1)?.endRow(this.#row);
        return;
    }
  }

  #addTabStop(position: number): void {
    const { tabStops = [] } = this.#shape;
    const stop = { position, ...this.#tabStop };
    this.#tabStop = plainTabStop;
    if (tabStops.length < MOST_TAB_STOPS)
      this.#shape = { ...this.#shape, tabStops: [...tabStops, stop] };
  }

  #setFont(number: number | undefined): void {
    const font = number === undefined ? undefined : this.#fonts.get(number);
    this.#group = { ...this.#group, font };
    this.#setLook({ family: font?.family || undefined });
  }

  #endParagraph(): void {
    if (this.#group.isSilent) return;
    this.#enterTables(this.#depth);
    this.#writer.endParagraph(this.#shape);
  }

  #enterTables(depth: number): void {
    while (this.#tables.length > depth) this.#tables.pop()!.finish(this.#writer, this.#row);
    while (this.#tables.length < depth) this.#tables.push(new RtfTable(this.#writer));
  }

  #endCell(depth: number): void {
    this.#depth = depth;
    this.#endParagraph();
    this.#tables.at(-1)?.endCell(this.#writer);
  }

  get #row(): RowFormat {
    return this.#group.row ?? this.#rowFormat;
  }

  #beginRow(): void {
    const row = new RowFormat();
    if (this.#group.row) this.#group = { ...this.#group, row };
    else this.#rowFormat = row;
  }
}

/** Fonts of symbols have them where no letters are. */
function asSymbol(letter: string): string {
  return String.fromCharCode(0xf000 + letter.charCodeAt(0));
}
