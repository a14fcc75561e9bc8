// Marks text in the layers over the units that are on the page, with the browser's own
// selection: it has the system's colours, and menus and screen readers know of it.

import { withFewerMarks } from "../../text/fewer-marks.ts";
import type { TextRun } from "../text-matcher.ts";
import type { TextPlace } from "./text-place.ts";

/** The text layer of a unit. Its spans name the first run that they hold. */
export interface MarkedLayer {
  readonly element: HTMLElement;
  readonly runs: readonly TextRun[];
}

interface DomPlace {
  readonly node: Node;
  readonly offset: number;
}

const RUN = "[data-run-index]";
const ASIDE = "[data-aside]";

export class LayerMarks {
  readonly #document: Document;
  #marked: readonly [start: DomPlace, end: DomPlace] | undefined;

  constructor(document: Document) {
    this.#document = document;
  }

  /** Nothing is marked if there are no layers. */
  mark(
    first: (MarkedLayer & { readonly from: TextPlace | undefined }) | undefined,
    last: (MarkedLayer & { readonly to: TextPlace | undefined }) | undefined,
  ): void {
    const selection = this.#document.getSelection();
    const start = first && (first.from ? placeIn(first, first.from) : edgeOf(first, "first"));
    const end = last && (last.to ? placeIn(last, last.to) : edgeOf(last, "last"));
    if (start && end) {
      this.#marked = [start, end];
      selection?.setBaseAndExtent(start.node, start.offset, end.node, end.offset);
    } else {
      if (this.#marked) selection?.removeAllRanges();
      this.#marked = undefined;
    }
  }

  /** Whether the browser has selected something else since. */
  get isReplaced(): boolean {
    const selection = this.#document.getSelection();
    if (!this.#marked) return selection !== null && !selection.isCollapsed;
    const [start, end] = this.#marked;
    return (
      selection?.anchorNode !== start.node ||
      selection.anchorOffset !== start.offset ||
      selection.focusNode !== end.node ||
      selection.focusOffset !== end.offset
    );
  }

  /** What stands in the way of the marked text, like a page's footer, can be left out. */
  leaveOut(layer: HTMLElement, isLeftOut: (aside: string) => boolean): void {
    for (const { dataset, style } of layer.querySelectorAll<HTMLElement>(ASIDE)) {
      const wanted = isLeftOut(dataset.aside!) ? "none" : "";
      if (style.userSelect !== wanted) style.userSelect = wanted;
    }
  }
}

export function runElement(layer: HTMLElement, run: number): HTMLElement | undefined {
  let found: HTMLElement | undefined;
  for (const element of layer.querySelectorAll<HTMLElement>(RUN)) {
    if (Number(element.dataset.runIndex) > run) break;
    found = element;
  }
  return found;
}

function placeIn({ element, runs }: MarkedLayer, { run, letter }: TextPlace): DomPlace | undefined {
  const span = runElement(element, run);
  if (!span) return undefined;
  const before = runs.slice(Number(span.dataset.runIndex), run).map(({ text }) => text);
  // A place behind all text may have been told before the text was known.
  before.push(runs[run]?.text.slice(0, letter) ?? "");
  // The layer spares the browser some of the text.
  const { length } = withFewerMarks(before.join(""));
  const node = span.firstChild ?? span;
  return { node, offset: Math.min(length, node.textContent?.length ?? 0) };
}

function edgeOf({ element }: MarkedLayer, edge: "first" | "last"): DomPlace | undefined {
  const spans = element.querySelectorAll(RUN);
  const node = spans[edge === "first" ? 0 : spans.length - 1]?.firstChild;
  return node
    ? { node, offset: edge === "first" ? 0 : (node.textContent?.length ?? 0) }
    : undefined;
}
