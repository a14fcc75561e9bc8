// Reads what stands in a paragraph, in its order: runs, and whatever wraps them. Markup
// inside a field's instruction is not shown, hidden text is left out.

import { splitEquation } from "@orvane/core/equations/split-equation";
import { isDeletion } from "@orvane/core/models/deleted-revision";
import type { MathRun, PositionTabRun } from "@orvane/core/models/word-text";
import { oneOf } from "../../drawing/measures.ts";
import { equationsOf, linesOf } from "../../equation/aligned-equations.ts";
import { numberedEquation } from "../../equation/equation-number.ts";
import { readEquationWithLook } from "../../equation/read-equation.ts";
import { element as makeElement } from "../../xml/build-element.ts";
import { attribute, booleanAttribute, child, type XmlElement } from "../../xml/xml-element.ts";
import type { Story } from "../story.ts";
import { readRunLook } from "../styles/run-look.ts";
import { contentOf } from "./bound-controls.ts";
import type { Link } from "./fields.ts";
import { repeatedStyleOf } from "./instruction-text.ts";
import type { ParagraphContent } from "./paragraph-content.ts";
import { readRevision } from "./revisions.ts";
import { plainTextRun, type RunPlace, type RunSetting, readRun } from "./run-reader.ts";

/**
 * One reader serves one paragraph and appends to the content that its place brings. Wrappers are
 * read by recursion, and what they say of their contents travels down in the setting.
 */
export class ParagraphReader {
  readonly #story: Story;
  readonly #content: ParagraphContent;

  /**
   * Handed on whole to the run reader, so that runs land in the same content and story as the
   * marks written here.
   */
  readonly #place: RunPlace;

  constructor(place: RunPlace) {
    this.#place = place;
    this.#story = place.story;
    this.#content = place.content;
  }

  /**
   * The setting is never changed in place. A wrapper passes an altered copy to its children, so
   * what follows the wrapper is read with the old one again.
   */
  read(elements: readonly XmlElement[], setting: RunSetting = {}): void {
    for (const element of elements) this.#readElement(element, setting);
  }

  /**
   * Names that have no case here, such as the paragraph's own properties, add nothing.
   */
  #readElement(element: XmlElement, setting: RunSetting): void {
    switch (element.name) {
      case "w:r":
        readRun(element, this.#place, setting);
        return;
      case "w:hyperlink":
        // An inner link replaces an outer one, while revision and direction stay as they were.
        this.read(element.children, { ...setting, link: this.#readLink(element) });
        return;
      case "w:ins":
      case "w:del":
      case "w:moveFrom":
      case "w:moveTo":
        // The outermost deletion wins: an insertion inside a deletion keeps the deletion, whereas
        // a deletion inside an insertion takes the place of the insertion.
        this.read(element.children, {
          ...setting,
          // What was inserted before it was deleted is gone.
          revision: isDeletion(setting.revision) ? setting.revision : readRevision(element),
        });
        return;
      case "w:dir":
      case "w:bdo":
        // Any value but "rtl" gives false, not undefined, so an inner left-to-right wrapper ends
        // the direction of an outer one.
        this.read(element.children, {
          ...setting,
          isRightToLeft: attribute(element, "w:val") === "rtl",
        });
        return;
      case "w:sdt":
        this.read(contentOf(element, this.#story.document), setting);
        return;
      case "w:sdtContent":
      case "w:smartTag":
      case "w:customXml":
        this.read(element.children, setting);
        return;
      case "w:fldSimple":
        this.#readSimpleField(element, setting);
        return;
      case "m:oMath":
        // Equations within a line of text pass false for display, so they are never looked through
        // for a number.
        this.#addEquations(linesOf(element), false, setting);
        return;
      case "m:oMathPara": {
        const jc = attribute(child(child(element, "m:oMathParaPr"), "m:jc"), "m:val");
        const lines = equationsOf(element).flatMap(linesOf);
        // Most equations end with a break. The next one has a line of its own anyway.
        const own = lines.filter(({ children }, at) => children.length > 0 || !lines[at + 1]);
        this.#addEquations(own, true, setting, jc);
        return;
      }
      case "w:bookmarkStart": {
        const name = attribute(element, "w:name");
        // The name goes through placeOf, as do the anchors of links within the document, so that
        // both meet under the same name.
        if (name) this.#content.markBookmark(this.#story.document.placeOf(name));
        return;
      }
      case "w:commentRangeStart":
        this.#content.markComment(this.#story.document.idOf(element), "rangeStart");
        return;
      case "w:commentRangeEnd":
        this.#content.markComment(this.#story.document.idOf(element), "rangeEnd");
        return;
    }
  }

  /**
   * An outside address comes first, with the anchor behind it: "page" and "top" give "page#top".
   * Without one the link leads to a place in this document, or nowhere if the anchor is missing or
   * empty.
   */
  #readLink(element: XmlElement): Link {
    const target = this.#story.part.relationships.get(attribute(element, "r:id"));
    const anchor = attribute(element, "w:anchor") || undefined;
    const address = target?.external;
    if (address === undefined)
      return { hyperlinkAnchor: anchor && this.#story.document.placeOf(anchor) };
    return { hyperlink: anchor === undefined ? address : `${address}#${anchor}` };
  }

  #readSimpleField(element: XmlElement, setting: RunSetting): void {
    // With nothing inside, the field is rewritten as a run with a beginning, an instruction and an
    // end, so the run reader deals with it like a field written out in marks.
    if (element.children.length === 0) {
      readRun(fieldWithoutResult(attribute(element, "w:instr") ?? ""), this.#place, setting);
      return;
    }
    // The steps follow those of a field written out in marks: instruction, beginning, result, end.
    // The instruction must be complete before the result begins, and the children are read while
    // the field is open.
    const field = this.#story.beginField();
    field.write(attribute(element, "w:instr") ?? "");
    field.isLocked = booleanAttribute(element, "w:fldLock") ?? false;
    this.#content.markField(field, "begin");
    field.beginResult();
    // If this field lies within another one's instruction, this is the length of that instruction
    // before the children are read, and thus where the result starts in it.
    field.resultStart = this.#story.fieldInCode?.instruction.length;
    this.#content.markField(field, "separate");
    this.read(element.children, setting);
    // Must come before the next question, which is about the field around this one.
    this.#story.openFields.pop();
    // Its result is a part of what the outer one is told.
    if (this.#story.fieldInCode) {
      this.#story.fieldInCode.holdField(field);
      // Cuts the list of marks back to where this field began, since an instruction shows no
      // fields.
      this.#content.forgetField(field);
      return;
    }
    // Must be set before endField, which reads it to decide whether the field becomes one run that
    // is worked out anew.
    field.repeatedStyle = repeatedStyleOf(field, this.#story);
    this.#content.endField(field, plainTextRun(this.#place, setting));
  }

  /** One below the other. */
  #addEquations(
    lines: readonly XmlElement[],
    display: boolean,
    setting: RunSetting,
    justification?: string,
  ): void {
    if (this.#story.fieldInCode) return;
    const { revision } = setting;
    for (const [index, line] of lines.entries()) {
      // The break carries the revision too, so that lines which were deleted take their breaks
      // with them.
      if (index > 0) this.#content.runs.push({ type: "break", breakType: "line", revision });
      this.#addEquation(line, display, setting, justification);
    }
  }

  #addEquation(
    element: XmlElement,
    display: boolean,
    { revision }: RunSetting,
    justification?: string,
  ): void {
    // The letters' own look is laid over the paragraph's styles, as for the text around the
    // equation.
    const { nodes, look, color } = readEquationWithLook(element, (letters) =>
      this.#place.cascade(readRunLook(child(letters, "w:rPr"), this.#story.part.drawing)),
    );
    // An empty line adds no equation, though the break before it already stands.
    if (nodes.length === 0) return;
    const { highlight, background } = this.#story.document.formats.of(look);
    // All parts of a split equation, and its number, share this look and differ only in their
    // nodes.
    const equation: Omit<MathRun, "nodes"> = {
      type: "math",
      display,
      fontSize: look.fontSize,
      color,
      background: highlight ?? background ?? undefined,
      jc: oneOf(justification, ["left", "right", "center", "centerGroup"]),
      revision,
    };
    const numbered = display ? numberedEquation(element, nodes) : undefined;
    const tabTo = (alignment: PositionTabRun["alignment"]) => {
      const { fontSize } = look;
      this.#content.runs.push({
        type: "ptab",
        alignment,
        relativeTo: "indent",
        fontSize,
        revision,
      });
    };
    // A numbered equation becomes a tab to the centre, the equation's parts, a tab to the right
    // and the number, in this order. Both tabs count from the indent.
    if (numbered) tabTo("center");
    for (const part of splitEquation(numbered?.equation ?? nodes)) {
      this.#content.runs.push({ ...equation, nodes: part });
    }
    if (!numbered) return;
    tabTo("right");
    this.#content.runs.push({ ...equation, nodes: numbered.number });
  }
}

/**
 * There is no separating mark between beginning and end, which is how a field says that it stores
 * no result.
 */
function fieldWithoutResult(instruction: string): XmlElement {
  return makeElement("w:r", {}, [
    makeElement("w:fldChar", { "w:fldCharType": "begin" }),
    makeElement("w:instrText", {}, instruction),
    makeElement("w:fldChar", { "w:fldCharType": "end" }),
  ]);
}
