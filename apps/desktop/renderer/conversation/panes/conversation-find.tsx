// Finds messages in the conversation that is shown.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { Search, X } from "lucide-react";
import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { coreErrorText } from "../../data/errors.ts";
import { useLocalSearch } from "../../data/local-search.ts";
import { composerNear } from "../../design/focus.ts";
import { SearchHitText } from "../../design/hit-text.tsx";
import { HintedButton } from "../../design/icon-button.tsx";
import { isComposingEvent } from "../../design/keys.ts";
import { useListboxNavigation } from "../../design/listbox.ts";
import { usePanelHotkey } from "../../design/panel-hotkey.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { useClockTime } from "../rows/days.ts";

interface ConversationFindProps {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  readonly onJump: (messageId: string, words: string) => void;
  /** Whether the shortcut means this conversation; several may be shown. */
  readonly claimFind?: () => boolean;
}

/** If two bars are open, the one on the focus's side steps. */
function isOnFocusSide(bar: Element | null): boolean {
  // With one bar there is nothing to choose between, so it steps wherever the focus is.
  if (document.querySelectorAll("[data-local-search-bar]").length < 2) return true;
  const inThread = (element: Element | null) => Boolean(element?.closest("[data-thread-panel]"));
  // Both sides are compared as "in a thread panel or not". With the bar in the main conversation
  // and the focus in the thread, false === true fails, and that bar leaves the step to the other
  // one.
  return inThread(bar) === inThread(document.activeElement);
}

/**
 * The bar stays mounted while it is closed and renders null then. Its hooks have to run before
 * that early return, since the shortcut that opens it is registered by one of them, and React
 * needs the same hooks on each render.
 */
export function ConversationFind({
  workspaceId,
  convStreamId,
  open,
  onOpenChange,
  onJump,
  claimFind,
}: ConversationFindProps) {
  const { t, isAtHome } = useI18n();
  const clockTime = useClockTime();
  const bar = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  // Remembers the id and not the index, because a new list of hits can put another message at the
  // same index. It is a ref, as nothing on screen depends on it.
  const lastJump = useRef<string>(undefined);
  const search = useLocalSearch({ workspaceId, convStreamId, limit: 20 }, open);
  const { term, setTerm, hits = [], current, query, inputProps } = search;
  // Gets the raw search.hits beside the count, since the defaulted hits is a new empty array on
  // each render while there is no answer.
  const list = useListboxNavigation(hits.length, search.hits);

  const focusField = () => {
    field.current?.focus();
    field.current?.select();
    // A menu that was used takes the focus once more as it closes.
    requestAnimationFrame(() => field.current?.focus());
  };
  const jump = (index: number) => {
    // An index outside the hits, as in an empty list, gives undefined and the jump is dropped.
    const id = hits[index]?.message_id;
    if (id === undefined) return;
    lastJump.current = id;
    onJump(id, query);
  };
  const step = (direction: 1 | -1) => () => {
    // The hotkeys are registered while the bar is closed, too, so the step itself checks that it
    // is open, that the hits are current and that this bar is the one meant.
    if (!open || !current || hits.length === 0 || !isOnFocusSide(bar.current)) return;
    // The first step goes to the chosen hit itself, the next ones move on. With hit 0 chosen and
    // no jump yet, "find next" jumps to 0; pressed again, lastJump equals hit 0 and list.step(1)
    // supplies the next index.
    const isThere = hits[list.index]?.message_id === lastJump.current;
    jump(isThere ? list.step(direction) : list.index);
  };
  usePanelHotkey("find", "findInConversation", () => {
    // A conversation that isn't meant leaves the shortcut alone before it changes anything.
    if (claimFind && !claimFind()) return;
    onOpenChange(true);
    // Serves the bar that is already open: the layout effect below runs just when open changes, so
    // a repeated shortcut would otherwise not select the term again. While the bar is closed the
    // field is null and this does nothing at once.
    focusField();
  });
  usePanelHotkey("find_next", "findNext", step(1));
  usePanelHotkey("find_previous", "findPrevious", step(-1));
  // biome-ignore lint/correctness/useExhaustiveDependencies: opening is what moves the focus
  useLayoutEffect(() => {
    if (open) focusField();
  }, [open]);

  if (!open) return null;
  const close = () => {
    // Looked up from the bar while the bar is still in the page; once closed, there is no element
    // left to start from.
    const composer = composerNear(bar.current);
    setTerm("");
    onOpenChange(false);
    composer?.focus();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Keys that belong to an input method's composition are left to it, so the Enter that accepts
    // a word doesn't jump to a hit.
    if (isComposingEvent(event.nativeEvent)) return;
    // The list gets the key first. If it takes the key but the hits aren't current, no jump is
    // made to an outdated hit, and the search's own handler gets the key instead.
    if (list.onKeyDown(event) && current) jump(list.index);
    else inputProps.onKeyDown(event);
  };
  // Reads search.hits and not the defaulted hits: undefined means that no answer has come yet, and
  // must not be shown as "no results".
  const isWithoutHits = term.trim() !== "" && search.hits?.length === 0;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape closes it from any of its parts
    <div
      ref={bar}
      data-local-search-bar=""
      onKeyDown={(event) => {
        if (event.key !== "Escape" || isComposingEvent(event.nativeEvent)) return;
        // Keeps the Escape from handlers further up, which might close something else along with
        // the bar.
        event.stopPropagation();
        close();
      }}
      className="animate-appear border-b px-3 py-2"
    >
      <div className="flex items-center gap-2">
        <Search className="size-4 text-muted-foreground" />
        <input
          ref={field}
          aria-label={t("desktop.conversation.search_placeholder")}
          placeholder={t("desktop.conversation.search_placeholder")}
          value={term}
          onChange={search.onChange}
          {...list.inputProps}
          {...inputProps}
          onKeyDown={onKeyDown}
          className="h-7 min-w-0 grow bg-transparent outline-none placeholder:text-faint-foreground"
        />
        <HintedButton
          label={t("desktop.search.close")}
          shortcut="esc"
          aria-keyshortcuts="Escape"
          onClick={close}
          className="flex size-7 items-center justify-center rounded-md text-muted-foreground hover:bg-accent"
        >
          <X className="size-4" />
        </HintedButton>
      </div>
      {hits.length > 0 && (
        <div {...list.listProps} className="mt-1 max-h-40 overflow-y-auto">
          {hits.map((hit, index) => (
            <button
              key={hit.message_id}
              type="button"
              {...list.itemProps(index)}
              onClick={() => jump(index)}
              className="flex h-8 w-full items-center gap-3 rounded-md px-2 text-left data-chosen:bg-accent"
            >
              <span className="min-w-0 grow truncate">
                <SearchHitText hit={hit} query={query} />
              </span>
              <time className="shrink-0 text-faint-foreground text-xs tabular-nums">
                {clockTime(hit.created_at)}
              </time>
            </button>
          ))}
        </div>
      )}
      <div role="status">
        {hits.length > 0 && search.isCut && (
          <p className="px-2 pt-1 text-muted-foreground text-xs">
            {t("desktop.search.more", { count: hits.length })}
          </p>
        )}
        {isWithoutHits && (
          <p className="px-2 py-2 text-muted-foreground">
            {search.error ? coreErrorText(t, search.error) : t("desktop.search.no_results")}
            {isAtHome && (
              <span className="block text-faint-foreground text-xs">
                {t("desktop.search.hint")}
              </span>
            )}
          </p>
        )}
      </div>
    </div>
  );
}
