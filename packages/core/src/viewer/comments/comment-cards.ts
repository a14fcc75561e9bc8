// The cards of a unit's comments, in the margin beside it. Each stands where its thread
// is anchored, or below the card before it where there is no room. All is laid out in one
// size, and then magnified.

import { canonicalTag } from "../../regional-format.ts";
import { withFewerMarks } from "../../text/fewer-marks.ts";
import { authorAccentColour } from "./comment-styles.ts";
import type { CommentMessage, CommentThread } from "./comment-threads.ts";

export interface CardThread extends CommentThread<CommentMessage> {
  readonly occurrenceKey: string;
  /** Where the comment's anchor lies, in CSS pixels from the unit's top. */
  readonly preferredTop: number;
}

export interface CommentCardOptions {
  readonly activeId: string | undefined;
  /** The width holds before the cards are magnified. */
  readonly cardSize: { readonly zoom: number; readonly width: number };
  readonly onSetActive: (id: string, active: boolean) => void;
  /** Called when the margin is scrolled. */
  readonly onScroll?: (() => void) | undefined;
}

const CARD_GAP = 8;

/** The cards by the keys of their threads. */
export function buildCommentCards(
  margin: HTMLElement,
  threads: readonly CardThread[],
  { activeId, cardSize: { zoom, width }, onSetActive, onScroll }: CommentCardOptions,
): Map<string, HTMLElement> {
  const stack = margin.ownerDocument.createElement("div");
  stack.className = "ooxml-comment-cards";
  stack.style.zoom = String(zoom);
  stack.style.width = `${width}px`;
  const cards = new Map<string, HTMLElement>();
  for (const thread of threads) {
    const isActive = thread.occurrenceKey === activeId;
    cards.set(thread.occurrenceKey, createCard(stack, thread, isActive, onSetActive));
  }
  const { scrollTop } = margin;
  margin.replaceChildren(stack);
  margin.onscroll = onScroll ?? null;

  const placed = inOrder(threads).map(({ occurrenceKey, preferredTop }) => {
    const card = cards.get(occurrenceKey)!;
    return { card, preferredTop, height: card.offsetHeight };
  });
  let bottom = 0;
  // If cards were measured between these, each would have all of them laid out again.
  for (const { card, preferredTop, height } of placed) {
    const top = Math.max(preferredTop / zoom, bottom);
    card.style.top = `${top}px`;
    bottom = top + height + CARD_GAP;
  }
  stack.style.height = `${bottom}px`;
  // The reader stays where they were among the cards.
  margin.scrollTop = scrollTop;
  return cards;
}

function inOrder(threads: readonly CardThread[]): CardThread[] {
  return [...threads].sort((one, other) => one.preferredTop - other.preferredTop);
}

function createCard(
  stack: HTMLElement,
  { occurrenceKey, root, replies }: CardThread,
  isActive: boolean,
  onSetActive: CommentCardOptions["onSetActive"],
): HTMLElement {
  const card = stack.ownerDocument.createElement("div");
  card.className = "ooxml-comment-card";
  card.id = `ooxml-comment-${crypto.randomUUID()}`;
  card.dataset.ooxmlCommentId = occurrenceKey;
  card.role = "button";
  card.tabIndex = 0;
  card.ariaPressed = String(isActive);
  card.style.setProperty("--ooxml-comment-author-accent", authorAccentColour(root.author));
  card.append(
    ...[root, ...replies].map((message) => buildCommentMessage(stack.ownerDocument, message)),
  );
  const toggle = () => onSetActive(occurrenceKey, !isActive);
  card.addEventListener("click", toggle);
  card.addEventListener("keydown", (event) => {
    if (event.key !== "Enter" && event.key !== " ") return;
    event.preventDefault();
    toggle();
  });
  stack.append(card);
  return card;
}

export function buildCommentMessage(
  document: Document,
  { author, date, text }: CommentMessage,
): HTMLElement {
  const part = (className: string, content: string) => {
    const element = document.createElement("div");
    element.className = `ooxml-comment-${className}`;
    element.append(content);
    return element;
  };
  const message = part("message", "");
  const byline = part("byline", "");
  const written = date === undefined ? Number.NaN : Date.parse(date);
  if (author) {
    const name = document.createElement("span");
    name.className = "ooxml-comment-author";
    name.append(author);
    byline.append(name);
  }
  if (!Number.isNaN(written)) {
    const language = canonicalTag(document.documentElement.lang);
    byline.append(new Intl.DateTimeFormat(language, { dateStyle: "medium" }).format(written));
  }
  message.append(byline, part("text", withFewerMarks(text)));
  return message;
}

/** Magnifies the cards until they are built anew. */
export function previewReadOnlyCommentMargin(margin: HTMLElement, zoom: number): void {
  const stack = margin.querySelector<HTMLElement>(".ooxml-comment-cards");
  if (stack) stack.style.zoom = String(zoom);
}
