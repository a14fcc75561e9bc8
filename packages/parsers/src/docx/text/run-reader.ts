// Reads one run of a paragraph. Letters are gathered until something comes that has a
// record of its own: a break, a symbol, a picture, the end of the run.

import { entryOf } from "@orvane/core/entry-of";
import { isDeletion } from "@orvane/core/models/deleted-revision";
import type { Revision, Run, TextRun } from "@orvane/core/models/word-text";
import { oneOf } from "../../drawing/measures.ts";
import { attribute, booleanAttribute, child, type XmlElement } from "../../xml/xml-element.ts";
import { readDrawingRuns } from "../late-readers.ts";
import { numberPlaceOf, type ParagraphPlace } from "../lists/number-fields.ts";
import type { Story } from "../story.ts";
import { tabLeaders } from "../styles/paragraph-look.ts";
import { type RunLook, readRunLook } from "../styles/run-look.ts";
import { type LetterFormat, type Link, type OpenField, silentFields } from "./fields.ts";
import { readFormValue } from "./form-fields.ts";
import {
  instructionRuns,
  pageFormulaOf,
  readSymbolField,
  repeatedStyleOf,
} from "./instruction-text.ts";
import type { ParagraphContent } from "./paragraph-content.ts";
import { revisionIn } from "./revisions.ts";
// biome-ignore lint/suspicious/noImportCycles: a run can hold ruby text, which has runs
import { readRuby } from "./ruby.ts";

/** Where runs are read to. */
export interface RunPlace {
  readonly story: Story;
  /**
   * Ruby text swaps this for a content of its own, so that its letters don't land in the
   * paragraph.
   */
  readonly content: ParagraphContent;
  readonly paragraph: ParagraphPlace;
  /** What letters look like in the paragraph: its styles, a character style, and then `direct`. */
  readonly cascade: (direct: RunLook) => RunLook;
  /** Their first marks. Only few paragraphs are asked for them. */
  readonly endedFields: () => ReadonlySet<XmlElement>;
}

/** What holds for a run from outside it. */
export interface RunSetting {
  /**
   * Counts more than the link of an open field, for letters and for pictures alike.
   */
  readonly link?: Link;
  readonly revision?: Revision;
  readonly isRightToLeft?: boolean;
}

/**
 * Without a link or a revision the format of the look is handed back as it is. Otherwise its
 * properties are spread into a new object, so that the one from formats stays unchanged.
 */
function formatOf(
  look: RunLook,
  { story }: RunPlace,
  { link, revision }: RunSetting,
): LetterFormat {
  const format = story.document.formats.of(look);
  const { hyperlink, hyperlinkAnchor } = link ?? story.fieldLink ?? {};
  const isLink = hyperlink !== undefined || hyperlinkAnchor !== undefined;
  if (!isLink && !revision) return format;
  return { ...format, ...(isLink && { hyperlink, hyperlinkAnchor }), revision };
}

/** An empty run in the look of the paragraph's own letters. */
export function plainTextRun(place: RunPlace, setting: RunSetting): TextRun {
  return { type: "text", text: "", ...formatOf(place.cascade({}), place, setting) };
}

/** Entries of a table of contents look as their paragraphs do, though they name the style of links. */
function withoutLinkStyle(look: RunLook, story: Story): RunLook {
  if (look.styleId === undefined || !story.isInContents) return look;
  const { styleId, ...own } = look;
  // The name decides, not the id: a style with the id Link and the name Hyperlink is left out as
  // well. Direct looks of the run, such as italics, stay.
  return story.document.styles.nameOf(styleId)?.toLowerCase() === "hyperlink" ? own : look;
}

/**
 * A reader lives for one run. What must outlast it, such as open fields and their marks, is kept
 * in the story and in the content.
 */
export function readRun(run: XmlElement, place: RunPlace, outer: RunSetting): void {
  const properties = child(run, "w:rPr");
  // A change around the run, such as w:ins, hides a change of its looks, because a run has room
  // for one revision.
  const revision = outer.revision ?? revisionIn(properties, "w:rPrChange");
  const setting = revision ? { ...outer, revision } : outer;
  const direct = withoutLinkStyle(readRunLook(properties, place.story.part.drawing), place.story);
  const look = place.cascade(setting.isRightToLeft ? { ...direct, rtl: true } : direct);
  const reader = new RunReader(place, setting, look);
  for (const element of run.children) reader.read(element);
  // Letters behind the last break are still gathered at this point and would be lost otherwise.
  reader.flush();
}

/** No-break spaces, en spaces and others are text: they are the blanks of forms. */
function withoutOuterBlanks(text: string): string {
  // Greedy from the first letter to the last, across line ends because of the s flag. Text of
  // nothing but blanks has no match and gives an empty string. trim() would take no-break and en
  // spaces too.
  return text.match(/[^ \t](?:.*[^ \t])?/s)?.[0] ?? "";
}

/** Drawn like any other, but no line ends behind it. */
const hyphen = "-";

/** How each shows its part of the current date. */
const dateBlocks: Readonly<Record<string, string>> = {
  "w:dayLong": "dddd",
  "w:dayShort": "dd",
  "w:monthLong": "MMMM",
  "w:monthShort": "MM",
  "w:yearLong": "yyyy",
  "w:yearShort": "yy",
};

/**
 * Takes the children of one run in order and keeps that order in the content: letters are gathered
 * in #text, and whatever gets a record of its own flushes them first.
 */
class RunReader {
  readonly #story: Story;
  readonly #content: ParagraphContent;
  readonly #format: LetterFormat;
  #text = "";
  /**
   * Offsets into #text, counted behind the hyphen: for "a-b" it is 2. They belong to the text
   * gathered so far and leave with it.
   */
  #noBreakHyphens: number[] = [];

  readonly #place: RunPlace;
  readonly #setting: RunSetting;
  readonly #look: RunLook;

  constructor(place: RunPlace, setting: RunSetting, look: RunLook) {
    this.#place = place;
    this.#setting = setting;
    this.#look = look;
    this.#story = place.story;
    this.#content = place.content;
    this.#format = formatOf(look, place, setting);
  }

  /**
   * Field marks and comment references come before the questions of hidden text and field code,
   * since fields have to be opened and closed in hidden runs too.
   */
  read(element: XmlElement): void {
    switch (element.name) {
      case "w:fldChar":
        this.flush();
        this.#readFieldMark(element);
        return;
      case "w:commentReference":
        this.flush();
        this.#content.markComment(this.#story.document.idOf(element), "reference");
        return;
    }
    const field = this.#story.fieldInCode;
    if (!field) {
      if (!this.#look.hidden) this.#readVisible(element);
    } else if (element.name === "w:t" && this.#story.leavesOpen(field)) {
      // Judged anew, by what the story has in code after leavesOpen. The recursion needs that call
      // to change the answer of fieldInCode.
      this.read(element);
    } else if (element.name === "w:instrText" || element.name === "w:t") {
      // The look goes along with the letters, so that an instruction shown in place of a result
      // can keep the looks of its parts.
      field.write(element.text, this.#format);
      if (element.name === "w:instrText") field.isMarkedAsCode = true;
    } else if (element.name !== "w:rPr") {
      // A tab or a picture inside an instruction is not shown. Every open field is told of it, the
      // outer ones too, as it stands within them as well.
      for (const open of this.#story.openFields) open.holdsObjects = true;
    }
  }

  #readVisible(element: XmlElement): void {
    const { revision } = this.#setting;
    switch (element.name) {
      case "w:t":
      case "w:delText":
        this.#addText(element);
        return;
      case "w:tab":
        this.#text += "\t";
        return;
      case "w:noBreakHyphen":
        this.#text += hyphen;
        // Taken after the hyphen was added, so the offset points behind it.
        this.#noBreakHyphens.push(this.#text.length);
        return;
      case "w:softHyphen":
        this.#addSpecial({ __optionalHyphen: true });
        return;
      case "w:br": {
        // A missing type, or one other than these two, gives a line break.
        const breakType = oneOf(attribute(element, "w:type"), ["page", "column"]) ?? "line";
        const clear = oneOf(attribute(element, "w:clear"), ["left", "right", "all"]);
        // At a page or column break w:clear is left out of the record, as is a value other than
        // the three.
        const clearsObjects = breakType === "line" && clear !== undefined;
        this.#add({ type: "break", breakType, ...(clearsObjects && { clearsObjects }), revision });
        return;
      }
      case "w:cr":
        this.#add({ type: "break", breakType: "line", revision });
        return;
      case "w:ptab":
        this.#add({
          type: "ptab",
          alignment: oneOf(attribute(element, "w:alignment"), ["center", "right"]) ?? "left",
          relativeTo: attribute(element, "w:relativeTo") === "indent" ? "indent" : "margin",
          leader: oneOf(attribute(element, "w:leader"), tabLeaders),
          fontSize: this.#look.fontSize,
          revision,
        });
        return;
      case "w:sym":
        this.#readSymbol(element);
        return;
      case "w:pgNum":
        this.#addField("page", "PAGE");
        return;
      case "w:footnoteReference":
      case "w:endnoteReference":
        this.#addNoteReference(element);
        return;
      case "w:footnoteRef":
        this.#addSpecial({ noteRef: { kind: "footnote", id: "" } });
        return;
      case "w:endnoteRef":
        this.#addSpecial({ noteRef: { kind: "endnote", id: "" } });
        return;
      case "w:separator":
      case "w:continuationSeparator":
        this.#addSpecial({ __noteSeparatorMarker: true });
        return;
      case "w:ruby":
        // content.add doesn't know of the gathered letters, so they have to go in before it.
        this.flush();
        this.#content.add(readRuby(element, this.#place, this.#setting));
        return;
      case "w:drawing":
      case "w:pict":
      case "w:object":
        this.flush();
        this.#content.add(
          this.#linked(readDrawingRuns(element, this.#story, this.#look, revision)),
        );
        return;
      default: {
        const date = entryOf(dateBlocks, element.name);
        if (date) this.#addField("date", `DATE \\@ "${date}"`);
      }
    }
  }

  #addField(fieldType: string, instruction: string): void {
    this.#add({ ...this.#format, type: "field", fieldType, instruction, fallbackText: "" });
  }

  /** A picture's own link counts more than that of the text around it. */
  #linked(runs: readonly Run[]): readonly Run[] {
    const around = this.#setting.link ?? this.#story.fieldLink;
    if (!around) return runs;
    return runs.map((run) => {
      // Runs other than pictures stay as they are, and so does a picture with either kind of link.
      const isOpen = run.type === "image" && !run.hyperlink && !run.hyperlinkAnchor;
      return isOpen ? { ...run, ...around } : run;
    });
  }

  #add(run: Run): void {
    this.flush();
    this.#content.runs.push(run);
  }

  #addSpecial(special: Partial<TextRun>, text = ""): void {
    // type and text stand last, so that nothing in special can replace them. The run is pushed
    // even if its text is empty, which flush alone would not do.
    this.#add({ ...this.#format, ...special, type: "text", text });
  }

  #addText(element: XmlElement): void {
    const isPreserved = attribute(element, "xml:space") === "preserve";
    // Line ends become a space before the outer blanks are cut, so those at either end go too,
    // unless the text is preserved.
    const text = element.text.replace(/[\r\n]+/g, " ");
    // A soft hyphen among the letters parts them as w:softHyphen does: "ab", the hyphen and "cd"
    // give a run ab and an empty run with the mark, while cd stays gathered.
    const [first = "", ...rest] = (isPreserved ? text : withoutOuterBlanks(text)).split("\u00ad");
    this.#text += first;
    for (const part of rest) {
      this.#addSpecial({ __optionalHyphen: true });
      this.#text += part;
    }
  }

  flush(): void {
    const text = this.#text;
    const noBreakHyphens = this.#noBreakHyphens;
    if (text === "") return;
    this.#text = "";
    // A new array, because the pushed run keeps the old one.
    this.#noBreakHyphens = [];
    this.#content.runs.push({
      type: "text",
      text,
      ...this.#format,
      ...(noBreakHyphens.length > 0 && { __noBreakHyphenOffsets: noBreakHyphens }),
    });
  }

  /**
   * Called when a field ends without a result. Symbols and counted numbers become letters here;
   * other instructions are left to instructionRuns.
   */
  #showInstruction(field: OpenField): void {
    const symbol = field.type === "symbol" ? readSymbolField(field.instruction) : undefined;
    const { lists, document } = this.#story;
    const number = numberPlaceOf(field, this.#place.paragraph, document.numberings);
    if (symbol) this.#addLetter(symbol.text, symbol.font, symbol.fontSize);
    else if (number) {
      const isCounted = !isDeletion(this.#setting.revision);
      const label = lists.nextLabel(number.list, number.index, isCounted, this.#look.lang);
      this.#addSpecial({}, label.text);
    } else this.#content.add(instructionRuns(field));
  }

  #readSymbol(element: XmlElement): void {
    const code = Number.parseInt(attribute(element, "w:char") ?? "", 16);
    // Put this way round, the test also drops the NaN of a missing or unreadable code. The upper
    // limit is one UTF-16 unit: F04A is 61514 and passes.
    if (!(code > 0 && code <= 0xffff)) return;
    this.#addLetter(String.fromCharCode(code), attribute(element, "w:font"));
  }

  /** The letter may belong to a symbol font, which the run's own fonts need not have. */
  #addLetter(text: string, name: string | undefined, fontSize = this.#look.fontSize): void {
    const font = name === undefined ? undefined : { name };
    // The font is set for all four scripts, so that it holds whichever of them the letter counts
    // as.
    const fonts = font && { ascii: font, highAnsi: font, eastAsia: font, complexScript: font };
    const look = { ...this.#look, ...fonts, fontSize };
    this.#add({ type: "text", text, ...formatOf(look, this.#place, this.#setting) });
  }

  #addNoteReference(element: XmlElement): void {
    const kind = element.name === "w:footnoteReference" ? "footnote" : "endnote";
    const id = this.#story.document.idOf(element);
    // nextNumber isn't asked for a mark of the author's own, so it uses up no number and the next
    // reference goes on counting without a gap.
    if (booleanAttribute(element, "w:customMarkFollows")) {
      this.#addSpecial({ noteRef: { kind, id, customMarkFollows: true } });
    } else this.#addSpecial({ noteRef: { kind, id } }, String(this.#story.nextNumber(kind)));
  }

  #readFieldMark(element: XmlElement): void {
    const story = this.#story;
    const content = this.#content;
    const type = attribute(element, "w:fldCharType");
    const isLocked = booleanAttribute(element, "w:fldLock") ?? false;
    if (type === "begin") {
      // Handed on as a function, so the set is asked for only when the story tries a field that
      // has a begin mark.
      const ended = this.#place.endedFields;
      const unnamed = story.leavesUnnamed(({ begin }) => !!begin && ended().has(begin));
      if (unnamed) content.forgetField(unnamed);
      const field = story.beginField();
      field.begin = element;
      field.isLocked = isLocked;
      field.formValue = readFormValue(child(element, "w:ffData"));
      content.markField(field, "begin");
      return;
    }
    // The innermost open field owns the mark. A mark without an open field is ignored.
    const field = story.openFields.at(-1);
    if (!field) return;
    // The lock may stand at a later mark than the first, and a mark without it doesn't unlock the
    // field.
    if (isLocked) field.isLocked = true;
    if (type === "separate") {
      if (silentFields.has(field.type)) return;
      field.beginResult();
      // Read after beginResult, so that fieldInCode is a field around this one, if there is one.
      // The result goes into its instruction, from this length on.
      field.resultStart = story.fieldInCode?.instruction.length;
      content.markField(field, "separate");
    } else if (type === "end") {
      // Popped first, so that fieldInCode below can't be the field that ends here.
      story.openFields.pop();
      if (story.fieldInCode || this.#look.hidden) {
        story.fieldInCode?.holdField(field);
        content.forgetField(field);
        return;
      }
      field.repeatedStyle = repeatedStyleOf(field, story);
      field.pageFormula = pageFormulaOf(field, story);
      // A form value goes first, even an empty one. The instruction is shown only if the field has
      // neither that nor a result.
      if (field.formValue !== undefined) this.#addSpecial({}, field.formValue);
      else if (!content.hasResult(field)) this.#showInstruction(field);
      // Comes last, because the runs added just above still belong to the field.
      content.endField(field, { type: "text", text: "", ...this.#format });
    }
  }
}
