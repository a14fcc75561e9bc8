// The lists of a document as its numbering part defines them. A list takes its levels
// from a definition that several lists may share, and may replace some of them.

import type { DrawingContext, StoredPicture } from "../../drawing/drawing-context.ts";
import { oneOf } from "../../drawing/measures.ts";
import { lengthOf, readStyleText } from "../../vml/style-text.ts";
import {
  attribute,
  child,
  childrenOf,
  descendant,
  type XmlElement,
} from "../../xml/xml-element.ts";
import { type ParagraphLook, readParagraphLook } from "../styles/paragraph-look.ts";
import { type RunLook, readRunLook } from "../styles/run-look.ts";
import type { StyleSheet } from "../styles/style-sheet.ts";
import { isOn, propertyValue, wholeAttribute } from "../word-values.ts";

export interface ListLevel {
  readonly start: number;
  readonly format: string;
  /** Only the format "custom" has it. */
  readonly customFormat?: string;
  /** The label, with "%1" and its like where the numbers stand. */
  readonly text: string;
  /** The level starts again behind this one. Levels count from 1, and 0 is never. */
  readonly restartsAfter?: number;
  /** All numbers of the label are decimal. */
  readonly isLegal: boolean;
  readonly suffix: "tab" | "space" | "nothing";
  readonly alignment: "left" | "center" | "right";
  readonly paragraphStyle?: string;
  readonly paragraph: ParagraphLook;
  readonly run: RunLook;
  readonly picture?: BulletPicture;
}

export interface BulletPicture extends StoredPicture {
  readonly widthPt?: number;
  readonly heightPt?: number;
}

export interface List {
  readonly id: number;
  /** Lists with the same definition count on together. */
  readonly definitionId: string;
  /** In small letters. Lists that were copied along with their text may share one. */
  readonly name?: string;
  readonly levels: ReadonlyMap<number, ListLevel>;
  readonly startOverrides: ReadonlyMap<number, number>;
}

const MOST_LINKS = 8;

export class Numberings {
  readonly #definitions: ReadonlyMap<string, XmlElement>;
  readonly #elements: ReadonlyMap<number, XmlElement>;
  /** By the names of their definitions, in small letters. */
  readonly #named = new Map<string, number>();
  readonly #pictures: ReadonlyMap<string, BulletPicture>;
  readonly #lists = new Map<number, List | undefined>();

  readonly #styles: StyleSheet;
  readonly #drawing: DrawingContext;

  constructor(root: XmlElement | undefined, styles: StyleSheet, drawing: DrawingContext) {
    this.#styles = styles;
    this.#drawing = drawing;
    this.#definitions = new Map(
      childrenOf(root, "w:abstractNum").map((definition) => [
        attribute(definition, "w:abstractNumId") ?? "",
        definition,
      ]),
    );
    this.#elements = new Map(
      childrenOf(root, "w:num").map((list) => [wholeAttribute(list, "w:numId") ?? 0, list]),
    );
    for (const [id, list] of this.#elements) {
      const definition = this.#definitions.get(propertyValue(list, "w:abstractNumId") ?? "");
      const name = propertyValue(definition, "w:name")?.toLowerCase();
      if (name && !this.#named.has(name)) this.#named.set(name, id);
    }
    this.#pictures = new Map(
      childrenOf(root, "w:numPicBullet").flatMap((bullet) => {
        const picture = readBulletPicture(bullet, drawing);
        return picture ? [[attribute(bullet, "w:numPicBulletId") ?? "", picture] as const] : [];
      }),
    );
  }

  /** Nothing for 0, which takes a paragraph out of its list, and for lists that are missing. */
  list(id: number | undefined): List | undefined {
    if (id === undefined || id === 0) return undefined;
    if (!this.#lists.has(id)) this.#lists.set(id, this.#readList(id));
    return this.#lists.get(id);
  }

  /** The first list whose definition has the name, which is in small letters. */
  listNamed(name: string): List | undefined {
    return this.list(this.#named.get(name));
  }

  /** The level whose paragraphs have the style, for styles that name only the list. */
  levelOfStyle(id: number | undefined, style: string | undefined): number | undefined {
    const levels = style === undefined ? undefined : this.list(id)?.levels;
    for (const [index, { paragraphStyle }] of levels ?? []) {
      if (paragraphStyle === style) return index;
    }
    return undefined;
  }

  #readList(id: number): List | undefined {
    const element = this.#elements.get(id);
    const definition = this.#findDefinition(element);
    if (!element || !definition) return undefined;
    const levels = new Map<number, ListLevel>();
    const startOverrides = new Map<number, number>();
    for (const level of childrenOf(definition, "w:lvl")) {
      const index = levelIndex(level);
      if (index !== undefined) levels.set(index, this.#readLevel(level));
    }
    for (const override of childrenOf(element, "w:lvlOverride")) {
      const index = levelIndex(override);
      if (index === undefined) continue;
      const level = child(override, "w:lvl");
      if (level) levels.set(index, this.#readLevel(level));
      const start = wholeAttribute(child(override, "w:startOverride"), "w:val");
      if (start !== undefined) startOverrides.set(index, start);
    }
    const definitionId = attribute(definition, "w:abstractNumId") ?? "";
    const name = propertyValue(definition, "w:name")?.toLowerCase();
    return { id, definitionId, name, levels, startOverrides };
  }

  /** A definition may stand for the list of a numbering style, and so on. */
  #findDefinition(list: XmlElement | undefined): XmlElement | undefined {
    let element = list;
    for (let links = 0; element && links < MOST_LINKS; links++) {
      const definition = this.#definitions.get(propertyValue(element, "w:abstractNumId") ?? "");
      const style = propertyValue(definition, "w:numStyleLink");
      if (style === undefined) return definition;
      element = this.#elements.get(this.#styles.numberingOfStyle(style) ?? 0);
    }
    return undefined;
  }

  #readLevel(level: XmlElement): ListLevel {
    const format = child(level, "w:numFmt");
    const side = propertyValue(level, "w:lvlJc");
    return {
      start: wholeAttribute(child(level, "w:start"), "w:val") ?? 0,
      format: attribute(format, "w:val") ?? "decimal",
      customFormat: attribute(format, "w:format"),
      text: propertyValue(level, "w:lvlText") ?? "",
      restartsAfter: wholeAttribute(child(level, "w:lvlRestart"), "w:val"),
      isLegal: isOn(child(level, "w:isLgl")) ?? false,
      suffix: oneOf(propertyValue(level, "w:suff"), ["space", "nothing"]) ?? "tab",
      alignment: oneOf(side === "end" ? "right" : side, ["center", "right"]) ?? "left",
      paragraphStyle: propertyValue(level, "w:pStyle"),
      paragraph: readParagraphLook(child(level, "w:pPr"), this.#drawing),
      run: readRunLook(child(level, "w:rPr"), this.#drawing),
      picture: this.#pictures.get(propertyValue(level, "w:lvlPicBulletId") ?? ""),
    };
  }
}

/** No paragraph can stand on a level that is damaged, or deeper than lists go. */
function levelIndex(level: XmlElement): number | undefined {
  const text = attribute(level, "w:ilvl") ?? "";
  return /^\d$/.test(text) ? Number(text) : undefined;
}

function readBulletPicture(
  bullet: XmlElement,
  { findPicture }: DrawingContext,
): BulletPicture | undefined {
  const shape = child(child(bullet, "w:pict"), "v:shape");
  const picture = findPicture(attribute(child(shape, "v:imagedata"), "r:id"));
  if (picture) {
    const style = readStyleText(attribute(shape, "style"));
    const [widthPt, heightPt] = [lengthOf(style.get("width")), lengthOf(style.get("height"))];
    return { ...picture, widthPt, heightPt };
  }
  const inline = descendant(bullet, "w:drawing", "wp:inline");
  const source = descendant(inline, "a:graphic", "a:graphicData", "pic:pic", "pic:blipFill");
  return findPicture(attribute(child(source, "a:blip"), "r:embed"));
}
