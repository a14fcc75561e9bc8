/*
 * Searches messages from a dialog whose open flag lives in the workbench store. The typed term
 * goes into useLocalSearch, which gives back hits and whether they are current; the listbox hook
 * tracks the chosen row, and statusKey picks the line shown in place of hits. Click and
 * Enter-style choice both end in `choose`, which closes the dialog and navigates to the message.
 * Hits can lag behind the term, so choosing by keyboard waits until they are current.
 */
import { type KeyboardEvent, useEffect } from "react";
import { coreErrorText } from "../../data/errors.ts";
import { type LocalSearch, useLocalSearch } from "../../data/local-search.ts";
import {
  useGoTo,
  useWorkbenchActions,
  useWorkbenchState,
  useWorkspaceId,
} from "../../data/store/workbench-store.tsx";
import { Dialog, DialogContent, DialogTitle } from "../../design/dialog.tsx";
import { SearchHitText } from "../../design/hit-text.tsx";
import { useListboxNavigation } from "../../design/listbox.ts";
import { SearchField } from "../../design/search-field.tsx";
import type { PlainTextKey } from "../../i18n/catalogs/en.ts";
import { useI18n } from "../../i18n/provider.tsx";

interface MessageSearchDialogProps {
  readonly seed?: { readonly term: string } | undefined;
}

/**
 * Null means that hits are on show and no line is needed. For the term "abc": an empty, current
 * result gives no_results; a result that isn't current gives searching, or the prompt while
 * composing.
 */
function statusKey({ term, hits, current, composing }: LocalSearch): PlainTextKey | null {
  const isBlank = term.trim() === "";
  // Doesn't ask for `current`, so earlier hits stay on screen while a new term is searched,
  // instead of flickering to a status line.
  if (!isBlank && hits?.length) return null;
  if (isBlank || (composing && !current)) return "desktop.search.prompt";
  // Current without hits still counts as searching. The dialog puts an error's text in place of
  // this line, but only if the error is current.
  return current && hits ? "desktop.search.no_results" : "desktop.search.searching";
}

export function MessageSearchDialog({ seed }: MessageSearchDialogProps) {
  const { t, isAtHome, formatDateTime } = useI18n();
  const open = useWorkbenchState((state) => state.globalSearchOpen);
  const activeWorkspaceId = useWorkspaceId();
  const goTo = useGoTo();
  const { setGlobalSearchOpen } = useWorkbenchActions();
  // `open` is passed along so that the hook knows whether the dialog is showing. The limit of 30
  // is why a cut result gets its own line with the number of hits shown.
  const search = useLocalSearch({ workspaceId: activeWorkspaceId, limit: 30 }, open);
  const { term, current, error, inputProps } = search;
  // A blank term hides hits that the hook may still hold. This matches statusKey, which shows the
  // prompt for a blank term even if there are hits.
  const hits = term.trim() ? (search.hits ?? []) : [];
  const list = useListboxNavigation(hits.length, search.hits);
  const status = statusKey(search);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a term is handed over once
  useEffect(() => {
    // Runs when the seed object changes, not when its text does: a new object with the same term
    // sets it again, while a re-render with the same object leaves the user's typing alone.
    if (seed) search.setTerm(seed.term);
  }, [seed]);
  const choose = (index: number) => {
    // The index may point at nothing, for example when the list is empty. The dialog then stays
    // open.
    const hit = hits[index];
    if (!hit) return;
    setGlobalSearchOpen(false);
    goTo({ convStreamId: hit.conv_stream_id, messageId: hit.message_id, words: search.query });
  };
  // The list sees the key first. If it doesn't report a choice, or the hits aren't current, the
  // key goes on to the search input's own handler. In the JSX this handler must come after both
  // spreads, or one of theirs would replace it.
  const onKeyDown = (event: KeyboardEvent) => {
    if (list.onKeyDown(event) && current) choose(list.index);
    else inputProps.onKeyDown(event);
  };
  return (
    <Dialog open={open} onOpenChange={setGlobalSearchOpen}>
      <DialogContent className="top-[18%] max-h-[calc(82vh-1rem)] translate-y-0 gap-3 sm:max-w-xl">
        <DialogTitle>{t("desktop.chat.search")}</DialogTitle>
        <SearchField
          autoFocus
          size="md"
          aria-label={t("desktop.chat.search")}
          value={term}
          onValueChange={search.setTerm}
          busy={status === "desktop.search.searching"}
          onFocus={(event) => event.target.select()}
          {...list.inputProps}
          {...inputProps}
          onKeyDown={onKeyDown}
        />
        <div {...list.listProps} className="max-h-72 min-h-0 overflow-y-auto empty:hidden">
          {hits.map((hit, index) => (
            <button
              type="button"
              key={`${hit.conv_stream_id}-${hit.message_id}`}
              {...list.itemProps(index)}
              onClick={() => choose(index)}
              className="flex w-full flex-col gap-0.5 rounded-lg px-3 py-2 text-left data-chosen:bg-accent"
            >
              <span className="flex items-baseline justify-between gap-3">
                <b className="truncate font-semibold">{hit.conversation_title}</b>
                <time className="shrink-0 text-faint-foreground text-xs">
                  {formatDateTime(hit.created_at, { dateStyle: "medium", timeStyle: "short" })}
                </time>
              </span>
              <span className="truncate text-muted-foreground">
                <SearchHitText hit={hit} query={search.query} />
              </span>
            </button>
          ))}
        </div>
        {hits.length > 0 && search.isCut && (
          <p role="status" className="shrink-0 text-muted-foreground">
            {t("desktop.search.more", { count: hits.length })}
          </p>
        )}
        {status && (
          <p role="status" className="py-6 text-center text-muted-foreground">
            {error && current ? coreErrorText(t, error) : t(status)}
          </p>
        )}
        {isAtHome && (
          <p className="shrink-0 text-faint-foreground text-xs">{t("desktop.search.hint")}</p>
        )}
      </DialogContent>
    </Dialog>
  );
}
