// What is inside a card, asked without drawing it.

import { cutText } from "../../cut-text.ts";
import { isRecord } from "../../raw-record.ts";
import { fillTemplate, uiCondition } from "../expression/evaluate.ts";
import type { UiState } from "../expression/values.ts";
import {
  childLists,
  UI_LIMITS,
  type UiFieldsOf,
  type UiNode,
  type UiNodeKind,
  type UiNodeOf,
  type UiSpec,
} from "./nodes.ts";

const isBlank = (text: string | undefined) => !text?.trim();

/** Conditions aren't looked at: a card may hide everything and still be there. */
export function hasVisibleUiContent({ children }: Pick<UiSpec, "children">): boolean {
  return children.some(showsSomething);
}

function showsSomething(node: UiNode): boolean {
  const anyChild = () => childLists(node).some((children) => children.some(showsSomething));
  switch (node.type) {
    case "stack":
    case "row":
    case "grid":
    case "tabs":
      return anyChild();
    case "card":
      return !isBlank(node.title) || !isBlank(node.subtitle) || anyChild();
    case "divider":
      return false;
    case "text":
    case "heading":
    case "badge":
      return !isBlank(node.text);
    case "callout":
      return !isBlank(node.text) || !isBlank(node.title);
    case "list":
      return node.items.some((item) => !isBlank(item));
    case "checklist":
    case "timeline":
      return node.items.length > 0;
    case "table":
      return node.rows.length > 0;
    case "stat":
    case "progress":
    case "chart":
    case "slider":
    case "number":
    case "input":
    case "select":
    case "choice":
    case "toggle":
    case "button":
    case "html":
    case "route":
      return true;
  }
}

/** What somebody says to its agent by pressing something in it. */
export function answersOnCard(nodes: readonly UiNode[]): readonly string[] {
  return nodes.flatMap((node) => {
    if (node.type === "button") return node.action === "send" ? [node.label] : [];
    if (node.type === "checklist") return node.send ? node.items.map(({ label }) => label) : [];
    return childLists(node).flatMap(answersOnCard);
  });
}

/** Asked of what the agent sent: a card with a route shows its own map. */
export function specHasRoute(value: unknown): boolean {
  if (Array.isArray(value)) return value.some(specHasRoute);
  if (!isRecord(value)) return false;
  if (value.type === "route" && Array.isArray(value.routes)) return true;
  return Object.values(value).some(
    (inner) => typeof inner === "object" && inner !== null && specHasRoute(inner),
  );
}

/** The first heading or card title; tabs aren't looked into. */
export function firstUiTitle(nodes: readonly UiNode[]): string | undefined {
  for (const node of nodes) {
    if (node.type === "heading") return node.text;
    if (node.type === "card" && node.title) return node.title;
    const inner = "children" in node ? firstUiTitle(node.children) : undefined;
    if (inner) return inner;
  }
  return undefined;
}

/** Where each kind has the words that people see. Nobody finds or hears any others. */
const wordsOf: { readonly [Kind in UiNodeKind]: readonly (keyof UiFieldsOf<Kind>)[] } = {
  stack: ["children"],
  row: ["children"],
  grid: ["children"],
  card: ["title", "subtitle", "children"],
  tabs: ["tabs"],
  divider: [],
  text: ["text"],
  heading: ["text"],
  badge: ["text"],
  stat: ["label", "value", "hint"],
  callout: ["title", "text"],
  list: ["items"],
  checklist: ["title", "items"],
  table: ["columns", "rows"],
  timeline: ["items"],
  // How far a bar goes is an expression.
  progress: ["label"],
  chart: ["title"],
  slider: ["label"],
  number: ["label"],
  input: ["label"],
  select: ["label", "options"],
  choice: ["label", "options"],
  toggle: ["label"],
  button: ["label"],
  html: ["title"],
  route: ["origin", "destination"],
};
/** Of the card itself, and of what stands in the lists of a node. */
const wordsOfPart = ["title", "label", "time", "detail", "children"];
/** Tabs lie deepest: each takes four steps, from the node to those within. */
const DEEPEST = 4 * UI_LIMITS.depth;

interface Shown {
  readonly state: UiState;
  /** Also what may show later, as people use the card. */
  readonly hasLater: boolean;
}

/** A card may name a long text thousands of times, and nobody has looked at it yet. */
const LONGEST_VALUE = 100;

function shortState(state: unknown): UiState {
  if (!isRecord(state)) return {};
  const values = Object.entries(state).map(([name, value]) => [
    name,
    typeof value === "string" ? cutText(value, LONGEST_VALUE) : value,
  ]);
  return Object.fromEntries(
    values.filter(([, value]) => value === null || typeof value !== "object"),
  );
}

/** What a card shows in words with the state that it has, or also what it may show later. */
export function textOfCard(card: unknown, hasLater = false): string {
  const state = shortState(isRecord(card) && card.state);
  return textOfPart(card, { state, hasLater }, DEEPEST);
}

function textOfPart(part: unknown, shown: Shown, depth: number): string {
  if (typeof part === "string") return fillTemplate(part, shown.state);
  if (depth === 0) return "";
  return shownParts(part, shown)
    .map((inner) => textOfPart(inner, shown, depth - 1))
    .filter(Boolean)
    .join(isRecord(part) && part.type === "stat" ? " " : "\n");
}

function shownParts(part: unknown, { state, hasLater }: Shown): readonly unknown[] {
  if (Array.isArray(part)) return part.map((one) => (typeof one === "number" ? String(one) : one));
  if (!isRecord(part)) return [];
  const { type, when } = part;
  if (!hasLater && typeof when === "string" && !uiCondition(when, state)) return [];
  // Its options show only while somebody chooses.
  if (!hasLater && type === "select") return [part.label];
  const names =
    typeof type === "string" && Object.hasOwn(wordsOf, type)
      ? wordsOf[type as UiNodeKind]
      : wordsOfPart;
  return names.map((name) => part[name]);
}

export function collectUiHtmlNodes(nodes: readonly UiNode[]): UiNodeOf<"html">[] {
  return nodes.flatMap((node) =>
    node.type === "html" ? [node] : childLists(node).flatMap(collectUiHtmlNodes),
  );
}

/** Every html text of a card as the agent sent it, also of nodes that aren't drawn. */
export function collectRawUiHtml(value: unknown): string[] {
  if (!isRecord(value)) return [];
  const own = value.type === "html" && typeof value.html === "string" ? [value.html] : [];
  const childrenOf = (parent: unknown): string[] =>
    isRecord(parent) && Array.isArray(parent.children)
      ? parent.children.flatMap(collectRawUiHtml)
      : [];
  const tabs = Array.isArray(value.tabs) ? value.tabs.flatMap(childrenOf) : [];
  return [...own, ...childrenOf(value), ...tabs];
}

export function countHtmlNodes(spec: unknown): number {
  return collectRawUiHtml(spec).length;
}

/**
 * The numbers by which the shell knows the pages of a card. It counts what the agent
 * sent; the first node that can't be found there ends the numbering.
 */
export function numberHtmlNodes(
  raw: unknown,
  nodes: readonly UiNode[],
): ReadonlyMap<UiNode, number> {
  const texts = collectRawUiHtml(raw);
  const numbers = new Map<UiNode, number>();
  let from = 0;
  for (const node of collectUiHtmlNodes(nodes)) {
    const found = texts.indexOf(node.html, from);
    if (found < 0) break;
    numbers.set(node, found);
    from = found + 1;
  }
  return numbers;
}

const longest: Readonly<Record<string, number>> = {
  items: UI_LIMITS.listItems,
  options: UI_LIMITS.options,
  tabs: UI_LIMITS.tabs,
  series: UI_LIMITS.series,
  labels: UI_LIMITS.seriesValues,
  lines: UI_LIMITS.plotLines,
  routes: UI_LIMITS.routes,
  notes: UI_LIMITS.routeNotes,
};

/** A card shows only the start of these lists. Its reader can't know, so its writer has to. */
export function listsCutShort(value: unknown, path = "ui"): string[] {
  if (typeof value !== "object" || value === null) return [];
  return Object.entries(value).flatMap(([key, inner]) => {
    const place = Array.isArray(value) ? `${path}[${key}]` : `${path}.${key}`;
    const most = Object.hasOwn(longest, key) ? longest[key] : undefined;
    const isCut = most !== undefined && Array.isArray(inner) && inner.length > most;
    return [...(isCut ? [`${place}: at most ${most}`] : []), ...listsCutShort(inner, place)];
  });
}
