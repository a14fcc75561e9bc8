// All emoji in one scrolling grid.

import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef } from "react";
import { flushSync } from "react-dom";
import { useLinesInSight } from "../../design/lines-in-sight.ts";
import type { EmojiEntry } from "./emoji-data.ts";

/**
 * The index arithmetic relies on this being the same number as in the `grid-cols-10` class below.
 */
const COLUMNS = 10;
/**
 * Height of a line in pixels, which has to agree with the `h-8` of the buttons.
 */
const LINE = 32;
const TITLE = 24;

export interface EmojiSection {
  readonly id: string;
  readonly title?: string;
  readonly emojis: readonly EmojiEntry[];
}

/** One emoji on: beside it, or in the line above or below, across the sections. */
function neighbour(
  sections: readonly EmojiSection[],
  [at, index]: readonly [section: number, index: number],
  key: string,
): readonly [section: number, index: number] | undefined {
  // A section that does not exist counts as empty.
  const count = (section: number) => sections[section]?.emojis.length ?? 0;
  const column = index % COLUMNS;
  // Index of the first emoji in the last line: 20 for 23 emoji, but 10 for 20, as the last line is
  // full then.
  const lastLine = (section: number) => Math.floor((count(section) - 1) / COLUMNS) * COLUMNS;
  switch (key) {
    case "ArrowLeft":
      return index > 0 ? [at, index - 1] : at > 0 ? [at - 1, count(at - 1) - 1] : undefined;
    case "ArrowRight":
      return index + 1 < count(at) ? [at, index + 1] : sections[at + 1] && [at + 1, 0];
    case "ArrowUp":
      if (index >= COLUMNS) return [at, index - COLUMNS];
      // Keeps the column where the line above is long enough. From column 7 into a section of 23,
      // 20 + 7 is cut to 22, its last emoji.
      return at > 0 ? [at - 1, Math.min(lastLine(at - 1) + column, count(at - 1) - 1)] : undefined;
    case "ArrowDown":
      // With 23 emoji, 17 leads to 22 because the last line is short. From 20 onwards this is the
      // last line, and the next section follows.
      if (index < lastLine(at)) return [at, Math.min(index + COLUMNS, count(at) - 1)];
      return sections[at + 1] && [at + 1, Math.min(column, count(at + 1) - 1)];
    default:
      return undefined;
  }
}

/**
 * Filled in by the grid, for the component that owns the ref to call.
 */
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
  // A section of 95 emoji takes 10 lines. One without a title adds no height for it.
  const lines = useLinesInSight(
    frame,
    sections.map(({ title, emojis }) => ({
      lines: Math.ceil(emojis.length / COLUMNS),
      titleHeight: title ? TITLE : 0,
    })),
    LINE,
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: other sections begin at their top
  useLayoutEffect(() => {
    // It is the array's identity that counts: a new array with the same emoji also scrolls back to
    // the top.
    frame.current?.scrollTo({ top: 0 });
  }, [sections]);

  // Only some lines are drawn, so the wanted button may not exist yet. `flushSync` has the
  // revealed line in the document before the query looks for it. The title sticks to the top and
  // would cover the line, so its height is passed along.
  const focus = (at: number, index: number) => {
    const covered = lines.sections[at]?.titleHeight;
    flushSync(() => lines.reveal(at, Math.floor(index / COLUMNS), covered));
    frame.current?.querySelector<HTMLElement>(`[data-at="${at}:${index}"]`)?.focus();
  };
  // Set anew on each render, so that both functions work with the current sections and lines. An
  // unknown id scrolls to the top.
  handle.current = {
    showSection(id) {
      const at = sections.findIndex((section) => section.id === id);
      frame.current?.scrollTo({ top: lines.sections[at]?.top ?? 0 });
    },
    focusFirst: () => focus(0, 0),
  };
  const onScroll = () => {
    // Has to be asked before the redraw, which may remove the focused button and the focus with
    // it.
    const hadFocus = frame.current?.contains(document.activeElement);
    flushSync(lines.look);
    // The emoji with the focus may have left: the keys stay here.
    if (hadFocus && !frame.current?.contains(document.activeElement)) frame.current?.focus();
    // A section counts as current 8 pixels early: one that begins at 200 does so from a scroll
    // position of 192.
    const scrolled = (frame.current?.scrollTop ?? 0) + 8;
    const current = sections[lines.sections.findLastIndex(({ top }) => top <= scrolled)];
    if (current) onSection?.(current.id);
  };
  const stop = tabStop(sections, value, lines.inSight);
  const onKeyDown = (event: KeyboardEvent) => {
    // The frame itself has no `data-at`, so when it holds the focus the keys start from the tab
    // stop. "1:23" becomes section 1, index 23.
    const place = (document.activeElement as HTMLElement | null)?.dataset.at ?? stop;
    const [at = 0, index = 0] = place.split(":").map(Number);
    const next = neighbour(sections, [at, index], event.key);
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
      {sections.map(({ id, title, emojis }, at) => {
        // The range counts lines, with `after` being the first one no longer drawn.
        const [first, after] = lines.toDraw(at);
        return (
          <section key={id}>
            {title && (
              <h4 className="sticky top-0 z-10 truncate bg-popover py-1 text-muted-foreground text-xs">
                {title}
              </h4>
            )}
            <div style={lines.holder(at)}>
              <div className="grid grid-cols-10">
                {emojis.slice(first * COLUMNS, after * COLUMNS).map(({ emoji }, shown) => {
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
  sections: readonly EmojiSection[],
  value: string,
  inSight: (at: number) => readonly [first: number, after: number],
): string {
  let stop: string | undefined;
  for (const [at, { emojis }] of sections.entries()) {
    const [first, after] = inSight(at);
    const seen = emojis.slice(first * COLUMNS, after * COLUMNS);
    const chosen = seen.findIndex(({ emoji }) => emoji === value);
    if (chosen >= 0) return `${at}:${first * COLUMNS + chosen}`;
    // Only the first section in sight sets this, but the loop goes on, as the chosen emoji may be
    // in a later one.
    if (seen.length > 0) stop ??= `${at}:${first * COLUMNS}`;
  }
  // With nothing in sight, the very first place stands in.
  return stop ?? "0:0";
}
