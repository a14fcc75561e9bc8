// What text is part of, for those who hear it: headings, lists and tables. These elements have
// neither place nor height, so that the text in them is laid where it was painted.

import type { Rect } from "../drawingml/drawing-records.ts";
import { getOrMake } from "../get-or-make.ts";
import { placeElement } from "./layer-measures.ts";

export interface ReadingPart {
  readonly role:
    | "table"
    | "row"
    | "cell"
    | "columnheader"
    | "list"
    | "listitem"
    | "heading"
    | "paragraph";
  /** Tells it from those before and after it in the same place. */
  readonly key: string | number;
  /** Headings have a level, and so have list items within others. It counts from 1. */
  readonly level?: number;
  /** The place of a row in its table, or of a cell in its row. It counts from 0. */
  readonly index?: number;
  /** How many columns a cell covers, if it is more than one. */
  readonly columns?: number | undefined;
}

/** Text comes in reading order, each piece with its parts from the outside in. */
export class ReadingTree {
  readonly #root: HTMLElement;
  /** Large tables have thousands of cells, and copies are made several times faster. */
  readonly #originals = new Map<ReadingPart["role"], HTMLElement>();
  #open: readonly { readonly part: ReadingPart; readonly element: HTMLElement }[] = [];

  constructor(root: HTMLElement) {
    this.#root = root;
  }

  /** The element that the next piece of text belongs in. */
  enter(parts: readonly ReadingPart[]): HTMLElement {
    const goesOn = parts.findIndex((part, depth) => {
      const open = this.#open[depth]?.part;
      return open?.key !== part.key || open.role !== part.role;
    });
    const open = this.#open.slice(0, goesOn < 0 ? parts.length : goesOn);
    for (const part of parts.slice(open.length)) {
      const element = this.#add(open.at(-1)?.element ?? this.#root, part);
      open.push({ part, element });
    }
    this.#open = open;
    return open.at(-1)?.element ?? this.#root;
  }

  /** What a picture shows. It has no part in what the pointer marks. */
  addPicture(
    parts: readonly ReadingPart[],
    description: string,
    { x, y, w: width, h: height }: Rect,
    whole: Pick<Rect, "w" | "h">,
  ): HTMLElement {
    const picture = this.#root.ownerDocument.createElement("div");
    Object.assign(picture, { role: "img", ariaLabel: description });
    picture.style.cssText = "position:absolute;user-select:none";
    placeElement(picture, { x, y, width, height }, whole.w, whole.h);
    this.enter(parts).append(picture);
    return picture;
  }

  #add(parent: HTMLElement, { role, level, index }: ReadingPart): HTMLElement {
    const isCell = role === "cell" || role === "columnheader";
    // Empty cells have no text that would bring them here, and yet are counted.
    while (isCell && parent.childElementCount < (index ?? 0)) this.#append(parent, "cell");
    const element = this.#append(parent, role);
    if (level !== undefined) element.ariaLevel = String(level);
    if (role === "row" && index !== undefined) element.ariaRowIndex = String(index + 1);
    return element;
  }

  #append(parent: HTMLElement, role: ReadingPart["role"]): HTMLElement {
    const original = getOrMake(this.#originals, role, () =>
      Object.assign(this.#root.ownerDocument.createElement("div"), { role }),
    );
    return parent.appendChild(original.cloneNode() as HTMLElement);
  }
}
