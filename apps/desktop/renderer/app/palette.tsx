// Everything by name: conversations, places and commands.

import { Search } from "lucide-react";
import type { KeyboardEvent } from "react";
import { useEffect, useRef, useState } from "react";
import { useWorkbenchActions, useWorkbenchState } from "../data/store/workbench-store.tsx";
import { Dialog, DialogContent, DialogTitle } from "../design/dialog.tsx";
import { type HandOff, useDialogFocusReturn } from "../design/dialog-focus.ts";
import { Kbd } from "../design/kbd.tsx";
import { shortcutText } from "../design/keys.ts";
import { useLinesInSight } from "../design/lines-in-sight.ts";
import { useListboxNavigation } from "../design/listbox.ts";
import { say } from "../design/spoken.ts";
import { useI18n } from "../i18n/provider.tsx";
import {
  namedLike,
  type PaletteItem,
  type PaletteOpeners,
  usePaletteGroups,
} from "./palette-groups.tsx";

/**
 * In pixels, as the h-9 of a drawn line comes to at the usual root size of 16 (9 × 4 = 36). The
 * scroll arithmetic counts with this number and not with the drawn element, so the two have to
 * change together, or lines are drawn and revealed at the wrong place.
 */
const LINE_HEIGHT = 36;
/**
 * Belongs to the h-6 of the group titles in the same way: 6 × 4 = 24.
 */
const TITLE_HEIGHT = 24;
/** Whoever types goes on by then. */
const TYPED_MS = 500;

interface CommandPaletteProps {
  readonly openers: PaletteOpeners;
  readonly handedOff: HandOff;
}

/**
 * Keeps the typed text here, outside the dialog's content, so that it outlives the content when
 * the palette closes. Reopened to jump, the palette still has the last words, and the field
 * selects them on focus, so the next letter replaces them.
 */
export function CommandPalette({ openers, handedOff }: CommandPaletteProps) {
  const open = useWorkbenchState((state) => state.commandPaletteOpen);
  const mode = useWorkbenchState((state) => state.paletteMode);
  const { setCommandPaletteOpen } = useWorkbenchActions();
  const [text, setText] = useState("");
  // What the last render saw. Comparing during the render instead of in an effect lets React start
  // over with the new text before the content is drawn, so the old words don't flash up in the new
  // mode.
  const [last, setLast] = useState({ open, mode });
  // Without this condition the render would set state each time and never come to an end.
  if (last.open !== open || last.mode !== mode) {
    setLast({ open, mode });
    // Whom somebody wrote to last time says nothing of the next.
    if (last.mode !== mode || (mode === "new" && open)) setText("");
  }
  const finalFocus = useDialogFocusReturn(open, handedOff);
  return (
    <Dialog open={open} onOpenChange={setCommandPaletteOpen}>
      <DialogContent
        showCloseButton={false}
        finalFocus={finalFocus}
        className="top-[14%] translate-y-0 gap-0 overflow-hidden p-0 sm:max-w-140"
      >
        <PaletteContent
          openers={openers}
          handedOff={handedOff}
          open={open}
          mode={mode}
          text={text}
          onText={setText}
        />
      </DialogContent>
    </Dialog>
  );
}

/**
 * The text is owned by the parent; the content only reports what is typed.
 */
interface PaletteContentProps extends CommandPaletteProps {
  readonly open: boolean;
  readonly mode: "jump" | "new";
  readonly text: string;
  readonly onText: (text: string) => void;
}

/** Knows everything by name, and so is there only while the palette is. */
function PaletteContent({ openers, handedOff, open, mode, text, onText }: PaletteContentProps) {
  const { t } = useI18n();
  const { setCommandPaletteOpen } = useWorkbenchActions();
  // Only the trimmed term is looked for and offered to the search, so a field of mere spaces
  // counts as empty. The field itself shows the text untrimmed.
  const term = text.trim();
  const groups = usePaletteGroups(mode, term, openers, handedOff);
  // Made even where it isn't offered, because the announcement below falls back on it when no
  // choice stands at the chosen index.
  const searchItem: PaletteItem = {
    key: "search-messages",
    label: t("desktop.palette.search_messages_for", { query: term }),
    lead: <Search className="size-4" />,
    shortcut: "searchMessages",
    run: () => openers.search(term),
  };
  // Most of what people look for was said, and has no name.
  const offersSearch = mode === "jump" && term !== "";
  // One flat numbering for all groups: the index of a line here is what the keyboard, the drawn
  // lines and the announcement share. The search comes last, so its index is always items.length.
  const items = groups.flatMap((group) => group.items);
  const choices = offersSearch ? [...items, searchItem] : items;
  // The flat index at which each group begins. Groups of 3, 2 and 4 lines give 0, 3 and 5.
  const firstOf = groups.map((_, at) =>
    groups.slice(0, at).reduce((count, { items }) => count + items.length, 0),
  );
  const frame = useRef<HTMLDivElement>(null);
  const lines = useLinesInSight(
    frame,
    groups.map(({ items }) => ({ lines: items.length, titleHeight: TITLE_HEIGHT })),
    LINE_HEIGHT,
  );
  // Counts the search line too, as it can be chosen like the others.
  const count = choices.length;
  // Some are offered whatever is typed. What has the name comes before them.
  const start = Math.max(0, items.findIndex(namedLike(term)));
  const list = useListboxNavigation(count, `${mode} ${text}`, {
    reveal(index) {
      // The search line stands below the scrolling frame, so there is nothing to scroll to.
      if (index >= items.length) return;
      const at = firstOf.findLastIndex((first) => first <= index);
      const line = index - (firstOf[at] ?? 0);
      // The first line of a group brings its title into sight as well; otherwise going up would
      // leave the title hidden above the edge.
      lines.reveal(at, line, line === 0 ? lines.sections[at]?.titleHeight : 0);
    },
    start,
    isStartSaid: true,
    isLastFixed: offersSearch,
  });
  const input = useRef<HTMLInputElement>(null);
  // What was pressed to change the mode may be gone, and the focus with it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new mode begins with typing
  useEffect(() => input.current?.focus(), [mode]);

  const isNew = mode === "new";
  // The chosen line changes with each letter, too fast for some screen readers.
  const { label, tag = "" } = choices[list.index] ?? searchItem;
  // An empty tag is dropped, so no stray space is left in the name. The number counts from one:
  // index 0 of 7 is said as 1 and 7. The effect below says nothing while the field is empty in
  // jump mode, and hands what say returns to React as its cleanup.
  const hit = t("desktop.palette.hit", {
    name: [label, tag].filter(Boolean).join(" "),
    number: list.index + 1,
    count,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: arrow keys are heard without it
  useEffect(
    () => (open && (term || isNew) ? say(hit, TYPED_MS) : undefined),
    [open, term, isNew, count],
  );

  // Shared by Enter and by clicks. It takes undefined, since an empty list has nothing at the
  // chosen index.
  const run = (item: PaletteItem | undefined) => {
    if (!item) return;
    // Closing comes before the item runs. The other way round, an item that opens the palette
    // again would have that undone at once.
    setCommandPaletteOpen(false);
    item.run();
  };
  // Each key goes to the list first, and only a truthy answer from it runs the chosen line.
  const onKeyDown = (event: KeyboardEvent) => {
    if (!list.onKeyDown(event)) return;
    run(choices[list.index]);
  };
  // The index has to be the one in choices, since itemProps ties the line to the list by it. A
  // click runs its own item, whichever line is chosen at the time.
  const drawItem = (item: PaletteItem, index: number) => (
    <button
      type="button"
      key={item.key}
      {...list.itemProps(index)}
      onClick={() => run(item)}
      className="flex h-9 w-full items-center gap-2.5 rounded-lg px-2.5 text-left data-chosen:bg-accent [&>svg]:text-muted-foreground"
    >
      <span className="flex w-5 shrink-0 justify-center">{item.lead}</span>
      <span className="truncate">{item.label}</span>
      {item.tag && <span className="shrink-0 text-faint-foreground text-xs">{item.tag}</span>}
      {item.shortcut && <Kbd className="ml-auto">{shortcutText(item.shortcut)}</Kbd>}
    </button>
  );
  const placeholder = t(isNew ? "desktop.palette.new_placeholder" : "desktop.palette.placeholder");
  const title = isNew ? placeholder : t("desktop.palette.title");
  // With 5 items, index 5 is the search line, so the hint at Enter names the search. An empty list
  // gets the same hint, as 0 is not below 0.
  const enter = list.index >= items.length ? "key_search" : isNew ? "key_new" : "key_open";
  return (
    <>
      <DialogTitle className="sr-only">{title}</DialogTitle>
      <div className="flex h-12 items-center gap-2.5 border-b px-4">
        <Search className="size-4 shrink-0 text-muted-foreground" />
        {isNew && (
          <span className="rounded-md bg-primary-soft px-2 py-0.5 font-medium text-link text-xs">
            {t("desktop.shortcuts.new")}
          </span>
        )}
        <input
          ref={input}
          // biome-ignore lint/a11y/noAutofocus: the palette is there to be typed into
          autoFocus
          aria-label={title}
          placeholder={placeholder}
          value={text}
          onChange={(event) => onText(event.target.value)}
          onFocus={(event) => event.target.select()}
          onKeyDown={onKeyDown}
          {...list.inputProps}
          className="min-w-0 grow text-ellipsis bg-transparent text-sm outline-none placeholder:text-faint-foreground"
        />
        <Kbd>esc</Kbd>
      </div>
      <div className="flex h-110 max-h-[55vh] flex-col">
        {groups.length === 0 && (
          <div role="status" className="px-4 py-8 text-center">
            <p className="font-medium">{t("desktop.palette.no_results", { query: term })}</p>
            <p className="text-muted-foreground">{t("desktop.palette.no_results_hint")}</p>
          </div>
        )}
        <div {...list.listProps} className="flex min-h-0 flex-col">
          {groups.length > 0 && (
            <div ref={frame} onScroll={lines.look} className="relative overflow-y-auto px-2 pb-1.5">
              {groups.map((group, at) => {
                // Only the lines from first up to, but not including, after are drawn. Both count
                // within the group.
                const [first, after] = lines.toDraw(at);
                const shown = group.items
                  .slice(first, after)
                  .map((item, line) => drawItem(item, (firstOf[at] ?? 0) + first + line));
                return (
                  // biome-ignore lint/a11y/useSemanticElements: a group of options
                  <div key={group.key} role="group" aria-label={group.title}>
                    <div
                      aria-hidden="true"
                      className="flex h-6 items-end px-2.5 pb-0.5 text-muted-foreground text-xs"
                    >
                      {group.title}
                    </div>
                    <div style={lines.holder(at)}>{shown}</div>
                  </div>
                );
              })}
            </div>
          )}
          {offersSearch && (
            <div className="shrink-0 px-2 pb-1.5">{drawItem(searchItem, items.length)}</div>
          )}
        </div>
      </div>
      <div className="flex h-9 items-center gap-4 overflow-hidden border-t px-4 whitespace-nowrap text-muted-foreground text-xs [&>span]:flex [&>span]:items-center [&>span]:gap-1.5">
        <span>
          <Kbd>↑</Kbd>
          <Kbd>↓</Kbd> {t("desktop.palette.key_choose")}
        </span>
        <span>
          <Kbd>↵</Kbd> {t(`desktop.palette.${enter}`)}
        </span>
        <span>
          <Kbd>esc</Kbd> {t("common.components.close")}
        </span>
        <span className="ml-auto">
          <Kbd>{shortcutText("shortcuts")}</Kbd> {t("desktop.palette.all_shortcuts")}
        </span>
      </div>
    </>
  );
}
