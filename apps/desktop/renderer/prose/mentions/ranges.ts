// Mentions are character ranges beside a message's text, in UTF-16 units. The
// service writes them one way and the composer another; readers take both.

import { withMarksEscaped } from "@orvane/protocol/own-marks";
import { answerAsRead } from "@orvane/protocol/prose-tags";
import { foldForSearch } from "@orvane/protocol/search-text";

export type MentionKind = "user" | "agent" | "all";

interface MentionEntity {
  readonly start: number;
  readonly end: number;
  readonly kind: MentionKind;
  readonly id: string;
  readonly name: string;
  /** A composer wrote the mention. Its ranges may name everyone in other words. */
  readonly desktopShape: boolean;
}

export interface MentionRange {
  readonly type: "mention";
  readonly start: number;
  readonly end: number;
  readonly data: { readonly kind: MentionKind; readonly id: string; readonly name: string };
  /** Where the entity stands in the message's list. */
  readonly index: number;
  readonly pill: boolean;
}

export interface MentionViewer {
  readonly viewerUserId?: string | undefined;
  readonly isOwnMessage?: boolean;
}

type Fields = Readonly<Record<string, unknown>>;

function isFields(value: unknown): value is Fields {
  return typeof value === "object" && value !== null;
}

function readMentionEntity(value: unknown): MentionEntity | undefined {
  if (!isFields(value) || value.type !== "mention") return undefined;
  return isFields(value.data) ? storedEntity(value, value.data) : composedEntity(value);
}

function storedEntity({ start, end }: Fields, { kind, id, name }: Fields) {
  if (!Number.isInteger(start) || !Number.isInteger(end)) return undefined;
  if (typeof id !== "string" || !id || typeof name !== "string" || !name) return undefined;
  if (kind !== "user" && kind !== "agent" && kind !== "all") return undefined;
  return {
    start: start as number,
    end: end as number,
    kind,
    id,
    name,
    desktopShape: false,
  } as const;
}

function composedEntity({ offset, length, kind, id, name }: Fields): MentionEntity | undefined {
  if (!Number.isInteger(offset) || !Number.isInteger(length) || typeof name !== "string")
    return undefined;
  if (kind !== "member" && kind !== "user" && kind !== "agent" && kind !== "all") return undefined;
  const start = offset as number;
  return {
    start,
    end: start + (length as number),
    kind: kind === "member" ? "user" : kind,
    id: (typeof id === "string" && id) || (kind === "all" ? "all" : ""),
    name,
    desktopShape: true,
  };
}

export function isMentionText(
  slice: string,
  kind: MentionKind,
  name: string,
  desktopShape: boolean,
): boolean {
  if (slice.length <= 1 || !/^[@＠﹫]/.test(slice)) return false;
  const shown = slice.slice(1);
  const expected = foldForSearch(name.replace(/^[@＠]/, ""));
  // Some keyboards write letters in two parts, wide ones, or none with accents.
  if (expected && foldForSearch(shown) === expected) return true;
  return (
    desktopShape && kind === "all" && (shown === "所有人" || /^(?:all|everyone)$/i.test(shown))
  );
}

function isPillMention(
  kind: MentionKind,
  id: string,
  { viewerUserId, isOwnMessage = false }: MentionViewer,
): boolean {
  if (isOwnMessage) return false;
  return kind === "all" || (kind === "user" && viewerUserId !== undefined && id === viewerUserId);
}

const MOST_MENTIONS = 1000;

export function collectMentionRanges(
  text: string,
  entities: readonly unknown[] | null | undefined,
  viewer: MentionViewer,
): MentionRange[] {
  const ranges: MentionRange[] = [];
  for (const [index, value] of text ? (entities ?? []).slice(0, MOST_MENTIONS).entries() : []) {
    const entity = readMentionEntity(value);
    if (!entity) continue;
    const { start, end, kind, id, name } = entity;
    if (start < 0 || end > text.length || start >= end) continue;
    const slice = text.slice(start, end);
    if (!isMentionText(slice, kind, name, entity.desktopShape)) continue;
    if (ranges.some((taken) => start < taken.end && taken.start < end)) continue;
    const data = { kind, id, name: name || slice.slice(1) };
    ranges.push({
      type: "mention",
      start,
      end,
      data,
      index,
      pill: isPillMention(kind, id, viewer),
    });
  }
  return ranges.sort((left, right) => left.start - right.start);
}

/**
 * Whoever quotes a text mentions nobody in it. Yet the names there are still no markdown. People
 * write neither tags nor names of characters, so that those of an agent would show.
 */
export function quotableText(
  text: string,
  entities: readonly unknown[] | undefined,
  isByAgent: boolean,
): string {
  const parts: string[] = [];
  let done = 0;
  for (const { start, end } of collectMentionRanges(text, entities, {})) {
    parts.push(text.slice(done, start), withMarksEscaped(text.slice(start, end)));
    done = end;
  }
  const quotable = parts.join("") + text.slice(done);
  return isByAgent ? answerAsRead(quotable) : quotable;
}

/** The same for a text as the page shows it, in which these are mentions. */
export function quotableSelection(text: string, mentions: Iterable<Element>): string {
  const names = new Set(Array.from(mentions, ({ textContent }) => textContent));
  return [...names].reduce(
    (quotable, name) => quotable.replaceAll(name, () => withMarksEscaped(name)),
    text,
  );
}
