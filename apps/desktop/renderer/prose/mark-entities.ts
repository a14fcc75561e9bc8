// Wraps the mentions of a message while the tree of one of its blocks is built.
// This runs before raw HTML is parsed. Whoever writes the element into a message
// by hand can't know the page's nonce, and the last step removes what lacks it.

import { ENTITY_TAG } from "@orvane/protocol/prose-tags";
import type { Element, ElementContent, Root, RootContent } from "hast";
import { alignSourceToText } from "./align-source.ts";
import type { MentionRange } from "./mentions/ranges.ts";

type Parent = Root | Element;
type Child = RootContent | ElementContent;
interface RawHtml {
  readonly type: "raw";
  readonly value: string;
}
/**
 * Offsets into the block's own markdown; the end is the first one behind the text.
 */
interface SourceRange {
  readonly start: number;
  readonly end: number;
}

/**
 * Asked of elements in the tree and of tags in raw HTML alike: what these hold is left unmarked.
 */
const skipped = new Set("a code pre kbd samp img svg math script style textarea".split(" "));
/**
 * These have no closing tag. One counted as open would leave the siblings behind it unmarked.
 */
const voidElements = new Set(
  "area base br col embed hr img input link meta source track wbr".split(" "),
);

interface WrapOptions {
  /** Relative to the block's own markdown. */
  readonly entities: readonly MentionRange[];
  /**
   * stripEntityNonce must get the same value, or it takes these marks for handwritten ones and
   * keeps only their words.
   */
  readonly nonce: string;
}

/**
 * Changes the tree in place. The file must hold the very text that the ranges and the tree's
 * offsets count from; without mentions, or with an empty text, the tree is left alone.
 */
export function wrapMentionEntities({ entities, nonce }: WrapOptions) {
  return (tree: Root, file: { toString(): string }): void => {
    const source = String(file);
    if (entities.length > 0 && source !== "") markInside(tree, { entities, nonce, source });
  };
}

interface Marking extends WrapOptions {
  readonly source: string;
}

/**
 * Goes down the tree and puts the pieces from markText where a text node was. A raw tag and what
 * it encloses are still siblings here, so openTags carries from one to the next whether a tag is
 * open. A closing tag without a partner can't bring it below zero.
 */
function markInside(parent: Parent, marking: Marking): void {
  if (parent.type === "element" && skipped.has(parent.tagName)) return;
  // Directly in the root or a quote, a raw "<div>" doesn't hold back the mentions behind it, only
  // a tag of the skipped set does. Elsewhere, as in a paragraph, any tag left open does.
  const seesOnlySkipped = parent.type === "root" || parent.tagName === "blockquote";
  let openTags = 0;
  let isMarked = false;
  const children = parent.children.flatMap((child: Child, index): Child[] => {
    if (isRaw(child)) {
      openTags = Math.max(0, openTags + netOpenedTags(child.value, seesOnlySkipped));
      return [child];
    }
    if (openTags > 0) return [child];
    if (child.type === "text") {
      const range = textNodeSourceRange(parent, index, marking.source);
      const marked = range && markText(child.value, range, marking);
      if (marked) isMarked = true;
      return marked ?? [child];
    }
    if (child.type === "element") markInside(child, marking);
    return [child];
  });
  // Replaced only after the loop, because textNodeSourceRange finds neighbours by their index in
  // the old list.
  if (isMarked) parent.children = children as ElementContent[];
}

function isRaw(node: unknown): node is RawHtml {
  return (node as { type: string }).type === "raw";
}

const tags = /<(\/?)([A-Za-z][\w-]*)([^>]*)>/g;

/**
 * "<b>x<br>" gives 1, "<b>x</b>" gives 0 and "</b>" gives -1. Where only skipped tags are seen,
 * all three give 0.
 */
function netOpenedTags(html: string, seesOnlySkipped: boolean): number {
  let net = 0;
  for (const [, closing, name = "", rest = ""] of html.matchAll(tags)) {
    const tag = name.toLowerCase();
    if (seesOnlySkipped && !skipped.has(tag)) continue;
    if (closing) net -= 1;
    else if (!rest.endsWith("/") && !voidElements.has(tag)) net += 1;
  }
  return net;
}

/** Some steps make text without saying where it came from; its neighbours tell. */
function textNodeSourceRange(
  parent: Parent,
  index: number,
  source: string,
): SourceRange | undefined {
  const node = parent.children[index];
  if (node?.type !== "text" || node.value === "") return undefined;
  const [start, end] = [startOf(node), endOf(node)];
  if (start !== undefined && end !== undefined) return { start, end };

  // A guess counts only if the source reads exactly like the node there. For "hi" before a node
  // that starts at 12, the source from 10 to 12 must be "hi"; if not, the text is looked for where
  // the previous node ends.
  const { length } = node.value;
  const next = parent.children[index + 1];
  const endGuess = next ? startOf(next) : endOf(parent);
  if (
    endGuess !== undefined &&
    source.slice(Math.max(0, endGuess - length), endGuess) === node.value
  )
    return { start: endGuess - length, end: endGuess };
  const previous = parent.children[index - 1];
  const startGuess = previous ? endOf(previous) : startOf(parent);
  return startGuess !== undefined && source.startsWith(node.value, startGuess)
    ? { start: startGuess, end: startGuess + length }
    : undefined;
}

const startOf = (node: Parent | Child) => node.position?.start.offset;
const endOf = (node: Parent | Child) => node.position?.end.offset;

function markText(
  text: string,
  { start, end }: SourceRange,
  { entities, nonce, source }: Marking,
): ElementContent[] | undefined {
  const inside = entities.filter((entity) => entity.start >= start && entity.end <= end);
  if (inside.length === 0) return undefined;
  const alignment = alignSourceToText(source.slice(start, end), text);
  if (!alignment) return undefined;

  const nodes: ElementContent[] = [];
  let done = 0;
  for (const { start: from, end: to, index } of inside) {
    // The alignment is read by offset in the source and gives positions in the text. If the node
    // starts at 10, a mention from 14 to 18 takes entries 4 to 7; if these are 3, 4, 5 and 6, it
    // shows the text from 3 to 7.
    const produced = alignment.slice(from - start, to - start);
    const first = produced[0] ?? -1;
    const shown = text.slice(first, first + produced.length);
    // A mention without any position gets -1, which is below done, and so is the start of one that
    // overlaps the mention before it. Positions with gaps fail too. Such a mention stays in the
    // plain text, since done doesn't move.
    const isWhole = first >= done && produced.every((at, offset) => at === first + offset);
    if (!isWhole || shown.toLowerCase() !== source.slice(from, to).toLowerCase()) continue;
    if (first > done) nodes.push({ type: "text", value: text.slice(done, first) });
    nodes.push({
      type: "element",
      tagName: ENTITY_TAG,
      properties: { dataEntity: `${nonce}:${index}` },
      children: [{ type: "text", value: shown }],
    });
    done = first + produced.length;
  }
  if (nodes.length === 0) return undefined;
  if (done < text.length) nodes.push({ type: "text", value: text.slice(done) });
  return nodes;
}

/**
 * Has to run once raw HTML is parsed, when handwritten elements stand in the tree as well. With
 * the nonce "n", "n:2" becomes "2", the one property that is kept. An element without the nonce
 * gives way to its children, so its words stay.
 */
export function stripEntityNonce({ nonce }: { readonly nonce: string }) {
  const strip = (parent: Parent): void => {
    parent.children = parent.children.flatMap((child: Child): Child[] => {
      if (child.type !== "element") return [child];
      // Comes first, since the children of an unwrapped element move up into this list and aren't
      // visited again.
      strip(child);
      if (child.tagName !== ENTITY_TAG) return [child];
      const value = String(child.properties.dataEntity ?? "");
      if (!value.startsWith(`${nonce}:`)) return child.children;
      child.properties = { dataEntity: value.slice(nonce.length + 1) };
      return [child];
    }) as ElementContent[];
  };
  return strip;
}
