// The styles of a document. A style rests on another one of its kind; each chain is laid
// into one look when it is first asked for. A paragraph style may number its paragraphs:
// then the list's own look comes between the styles below the one that says so and that
// style itself, which is why the two halves are kept apart.

import { getOrMake } from "@orvane/core/get-or-make";
import type { ColorContext } from "../../drawing/colours.ts";
import { ParserLimitError } from "../../package/parser-limits.ts";
import {
  attribute,
  booleanAttribute,
  child,
  childrenOf,
  descendant,
  type XmlElement,
} from "../../xml/xml-element.ts";
import { propertyValue } from "../word-values.ts";
import {
  layParagraphs,
  type ParagraphLook,
  plainParagraph,
  readParagraphLook,
} from "./paragraph-look.ts";
import { layRuns, plainRun, type RunLook, readRunLook } from "./run-look.ts";
import { layTableStyles, readTableStyle, type TableStyle } from "./table-style.ts";

export interface ParagraphStyle {
  /** Nothing where the document has no such style. */
  readonly id?: string;
  readonly run: RunLook;
  readonly belowNumbering: ParagraphLook;
  readonly fromNumbering: ParagraphLook;
}

type StyleKind = "paragraph" | "character" | "table" | "numbering";

const DEEPEST_CHAIN = 64;

/** Some programs leave it to the name of a style that its text is a heading. */
function headingLook(name = ""): ParagraphLook {
  const level = /^heading ?([1-9])$/i.exec(name)?.[1];
  return level ? { outlineLevel: Number(level) - 1 } : plainParagraph;
}

export class StyleSheet {
  readonly defaultRun: RunLook;
  readonly defaultParagraph: ParagraphLook;
  readonly #elements = new Map<string, XmlElement>();
  readonly #defaults = new Map<string, string>();
  readonly #paragraphStyles = new Map<string | undefined, ParagraphStyle>();
  readonly #characterStyles = new Map<string, RunLook>();
  readonly #tableStyles = new Map<string, TableStyle>();
  #namedStyles: ReadonlyMap<string, string> | undefined;

  readonly #part: string;
  readonly #colors: ColorContext;

  constructor(root: XmlElement | undefined, part: string, colors: ColorContext) {
    this.#part = part;
    this.#colors = colors;
    const defaults = child(root, "w:docDefaults");
    this.defaultRun = readRunLook(descendant(defaults, "w:rPrDefault", "w:rPr"), colors);
    this.defaultParagraph = readParagraphLook(
      descendant(defaults, "w:pPrDefault", "w:pPr"),
      colors,
    );
    for (const style of childrenOf(root, "w:style")) {
      const id = attribute(style, "w:styleId");
      if (id === undefined) continue;
      this.#elements.set(id, style);
      const isDefault = booleanAttribute(style, "w:default") === true;
      if (isDefault) this.#defaults.set(attribute(style, "w:type") ?? "paragraph", id);
    }
  }

  nameOf(id: string): string | undefined {
    return propertyValue(this.#elements.get(id), "w:name");
  }

  /**
   * Its identifier, by the name that people see. That of a usual style may be in another
   * language than the file's; then its letters still make up the identifier.
   */
  paragraphStyleNamed(name: string): string | undefined {
    this.#namedStyles ??= new Map(
      Array.from(this.#elements.keys()).flatMap((id): [string, string][] => {
        const names = [this.nameOf(id), propertyValue(this.#elements.get(id), "w:aliases")];
        const known = names.flatMap((list) => list?.toLowerCase().split(",") ?? []);
        return this.#has("paragraph", id) ? known.map((one) => [one.trim(), id]) : [];
      }),
    );
    const id = name.replace(/[^a-z\d]/gi, "");
    const named = this.#namedStyles.get(name.trim().toLowerCase());
    return named ?? (this.#has("paragraph", id) ? id : undefined);
  }

  /** The default style where a paragraph names none, or one that is missing. */
  paragraphStyle(id: string | undefined): ParagraphStyle {
    const effective = this.#has("paragraph", id) ? id : this.#defaults.get("paragraph");
    return getOrMake(this.#paragraphStyles, id, () => this.#readParagraphStyle(effective));
  }

  #readParagraphStyle(id: string | undefined): ParagraphStyle {
    const chain = this.#chainOf("paragraph", id);
    const looks = chain.map((style) => ({
      ...headingLook(propertyValue(style, "w:name") ?? attribute(style, "w:styleId")),
      ...readParagraphLook(child(style, "w:pPr"), this.#colors),
    }));
    const numbering = looks.findLastIndex(({ numberingId }) => numberingId !== undefined);
    const at = numbering < 0 ? looks.length : numbering;
    return {
      ...(chain.length > 0 && { id }),
      run: layRuns(...chain.map((style) => readRunLook(child(style, "w:rPr"), this.#colors))),
      belowNumbering: layParagraphs(...looks.slice(0, at)),
      fromNumbering: layParagraphs(...looks.slice(at)),
    };
  }

  characterStyle(id: string | undefined): RunLook {
    if (id === undefined) return plainRun;
    return getOrMake(this.#characterStyles, id, () => {
      const looks = this.#chainOf("character", id).map((style) => child(style, "w:rPr"));
      return layRuns(...looks.map((look) => readRunLook(look, this.#colors)));
    });
  }

  /** The default style where a table names none. */
  tableStyle(id: string | undefined): TableStyle {
    const effective = this.#has("table", id) ? id : this.#defaults.get("table");
    return getOrMake(this.#tableStyles, effective ?? "", () => {
      const chain = this.#chainOf("table", effective);
      return layTableStyles(chain.map((element) => readTableStyle(element, this.#colors)));
    });
  }

  /** The list that a numbering style stands for. */
  numberingOfStyle(id: string): number | undefined {
    const [style] = this.#chainOf("numbering", id).slice(-1);
    return readParagraphLook(child(style, "w:pPr"), this.#colors).numberingId;
  }

  #has(kind: StyleKind, id: string | undefined): id is string {
    const style = id === undefined ? undefined : this.#elements.get(id);
    return style !== undefined && (attribute(style, "w:type") ?? "paragraph") === kind;
  }

  /** The style and what it rests on, the lowest first. A chain that bites its tail ends there. */
  #chainOf(kind: StyleKind, id: string | undefined): XmlElement[] {
    const chain = new Set<XmlElement>();
    for (let next = id; this.#has(kind, next); ) {
      const style = this.#elements.get(next);
      if (!style || chain.has(style)) break;
      chain.add(style);
      if (chain.size > DEEPEST_CHAIN) {
        throw new ParserLimitError(
          "style-inheritance:depth",
          DEEPEST_CHAIN,
          chain.size,
          this.#part,
        );
      }
      next = propertyValue(style, "w:basedOn");
    }
    return [...chain].reverse();
  }
}
