// All emoji in one scrolling grid, of which only the lines in sight are drawn. Every
// line has the same height, so where things are follows from their number.

import {
  type KeyboardEvent,
  type RefObject,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { flushSync } from "react-dom";
import type { EmojiEntry } from "./emoji-data.ts";

const COLUMNS = 10;
const LINE = 32;
const TITLE = 24;
/** Lines drawn beyond each edge, so that none is missing while it scrolls. */
const SPARE = 3;

export interface EmojiSection {
  readonly id: string;
  readonly title?: string;
  readonly emojis: readonly EmojiEntry[];
}

interface PlacedSection extends EmojiSection {
  readonly top: number;
  readonly firstLineTop: number;
  readonly lines: number;
}

function place(sections: readonly EmojiSection[]): readonly PlacedSection[] {
  let top = 0;
  return sections.map((section) => {
    const firstLineTop = top + (section.title ? TITLE : 0);
    const lines = Math.ceil(section.emojis.length / COLUMNS);
    const placed = { ...section, top, firstLineTop, lines };
    top = firstLineTop + lines * LINE;
    return placed;
  });
}

/** One emoji on: beside it, or in the line above or below, across the sections. */
function neighbour(
  sections: readonly PlacedSection[],
  [at, index]: readonly [section: number, index: number],
  key: string,
): readonly [section: number, index: number] | undefined {
  const count = (section: number) => sections[section]?.emojis.length ?? 0;
  const column = index % COLUMNS;
  const lastLine = (section: number) => Math.floor((count(section) - 1) / COLUMNS) * COLUMNS;
  switch (key) {
    case "ArrowLeft":
      return index > 0 ? [at, index - 1] : at > 0 ? [at - 1, count(at - 1) - 1] : undefined;
    case "ArrowRight":
      return index + 1 < count(at) ? [at, index + 1] : sections[at + 1] && [at + 1, 0];
    case "ArrowUp":
      if (index >= COLUMNS) return [at, index - COLUMNS];
      return at > 0 ? [at - 1, Math.min(lastLine(at - 1) + column, count(at - 1) - 1)] : undefined;
    case "ArrowDown":
      if (index < lastLine(at)) return [at, Math.min(index + COLUMNS, count(at) - 1)];
      return sections[at + 1] && [at + 1, Math.min(column, count(at + 1) - 1)];
    default:
      return undefined;
  }
}

export interface EmojiGridHandle {
  readonly showSection: (id: string) => void;
  readonly focusFirst: () => void;
}

interface EmojiGridProps {
  readonly label: string;
  readonly sections: readonly EmojiSection[];
  readonly value: string;
  readonly onPick: (emoji: string) => void;
  readonly onSection?: (id: string) => void;
  readonly handle: RefObject<EmojiGridHandle | null>;
}

export function EmojiGrid({ label, sections, value, onPick, onSection, handle }: EmojiGridProps) {
  const frame = useRef<HTMLDivElement>(null);
  const placed = useMemo(() => place(sections), [sections]);
  const [{ top, height }, setSight] = useState({ top: 0, height: 0 });
  const look = () => {
    const { scrollTop = 0, clientHeight = 0 } = frame.current ?? {};
    const line = Math.floor(scrollTop / LINE) * LINE;
    setSight((sight) =>
      sight.top === line && sight.height === clientHeight
        ? sight
        : { top: line, height: clientHeight },
    );
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: other sections begin at their top
  useLayoutEffect(() => {
    frame.current?.scrollTo({ top: 0 });
    look();
  }, [placed]);

  const focus = (section: number, index: number) => {
    const { current: grid } = frame;
    const of = placed[section];
    if (!grid || !of?.emojis[index]) return;
    const lineTop = of.firstLineTop + Math.floor(index / COLUMNS) * LINE;
    const covered = of.title ? TITLE : 0;
    if (lineTop < grid.scrollTop + covered) grid.scrollTop = lineTop - covered;
    else if (lineTop + LINE > grid.scrollTop + grid.clientHeight)
      grid.scrollTop = lineTop + LINE - grid.clientHeight;
    flushSync(look);
    grid.querySelector<HTMLElement>(`[data-at="${section}:${index}"]`)?.focus();
  };
  handle.current = {
    showSection(id) {
      const section = placed.find((each) => each.id === id);
      if (section) frame.current?.scrollTo({ top: section.top });
    },
    focusFirst: () => focus(0, 0),
  };
  const onScroll = () => {
    const hadFocus = frame.current?.contains(document.activeElement);
    flushSync(look);
    // The emoji with the focus may have left: the keys stay here.
    if (hadFocus && !frame.current?.contains(document.activeElement)) frame.current?.focus();
    const { scrollTop = 0 } = frame.current ?? {};
    const current = placed.findLast((section) => section.top <= scrollTop + 8) ?? placed[0];
    if (current) onSection?.(current.id);
  };
  const linesInSight = ({ firstLineTop, lines }: PlacedSection, spare = 0) => {
    const within = (line: number) => Math.min(lines, Math.max(0, line));
    return [
      within(Math.floor((top - firstLineTop) / LINE) - spare),
      within(Math.ceil((top + height - firstLineTop) / LINE) + spare),
    ] as const;
  };
  const stop = tabStop(placed, value, linesInSight);
  const onKeyDown = (event: KeyboardEvent) => {
    const at = (document.activeElement as HTMLElement | null)?.dataset.at ?? stop;
    const [section = 0, index = 0] = at.split(":").map(Number);
    const next = neighbour(placed, [section, index], event.key);
    if (!next) return;
    event.preventDefault();
    focus(...next);
  };
  return (
    <div
      ref={frame}
      role="radiogroup"
      aria-label={label}
      tabIndex={-1}
      onScroll={onScroll}
      onKeyDown={onKeyDown}
      className="relative h-52 overflow-y-auto outline-none"
    >
      {placed.map((section, at) => {
        const [first, after] = linesInSight(section, SPARE);
        return (
          <section key={section.id}>
            {section.title && (
              <h4 className="sticky top-0 z-10 truncate bg-popover py-1 text-muted-foreground text-xs">
                {section.title}
              </h4>
            )}
            <div style={{ height: section.lines * LINE, paddingTop: first * LINE }}>
              <div className="grid grid-cols-10">
                {section.emojis.slice(first * COLUMNS, after * COLUMNS).map(({ emoji }, shown) => {
                  const place = `${at}:${first * COLUMNS + shown}`;
                  return (
                    // biome-ignore lint/a11y/useSemanticElements: a grid of buttons, one of which is chosen
                    <button
                      key={emoji}
                      type="button"
                      role="radio"
                      aria-checked={emoji === value}
                      data-at={place}
                      tabIndex={place === stop ? 0 : -1}
                      onClick={() => onPick(emoji)}
                      className="flex h-8 items-center justify-center rounded-md text-lg hover:bg-accent aria-checked:bg-primary-soft"
                    >
                      {emoji}
                    </button>
                  );
                })}
              </div>
            </div>
          </section>
        );
      })}
    </div>
  );
}

/** Tab leads to the chosen emoji if it is in sight, else to the first one there. */
function tabStop(
  sections: readonly PlacedSection[],
  value: string,
  linesInSight: (section: PlacedSection) => readonly [first: number, after: number],
): string {
  let stop: string | undefined;
  for (const [at, section] of sections.entries()) {
    const [first, after] = linesInSight(section);
    const seen = section.emojis.slice(first * COLUMNS, after * COLUMNS);
    const chosen = seen.findIndex(({ emoji }) => emoji === value);
    if (chosen >= 0) return `${at}:${first * COLUMNS + chosen}`;
    if (seen.length > 0) stop ??= `${at}:${first * COLUMNS}`;
  }
  return stop ?? "0:0";
}
