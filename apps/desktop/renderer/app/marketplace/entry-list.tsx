// The entries that a question finds, page by page as they come into view. A list
// belongs to one question: give it the question as its key.

import type { MarketplaceEntry } from "@orvane/protocol/records/marketplace";
import { useEffect, useRef } from "react";
import { useApiQuery, useCoreCommand } from "../../data/hooks.ts";
import { useListPages } from "../../data/list-pages.ts";
import { Avatar } from "../../design/avatar/avatar.tsx";
import { Badge } from "../../design/badge.tsx";
import { whenInSight } from "../../design/in-sight.ts";
import { SendingSpinner } from "../../design/message-status.tsx";
import { ModelBadge } from "../../design/model-badge.tsx";
import { useNamespacedT } from "../../i18n/provider.tsx";
import { CardGridSkeleton, NothingToShow, NotLoaded, Tile, TileGrid } from "./tiles.tsx";

/** How far below the visible part the next page is asked for. */
const AHEAD = "240px";
/** A service that fails is not asked again at once, though the end stays in view. */
const RETRY_MS = 2000;

/**
 * The question is turned into JSON to tell one list from another, so its fields must be plain
 * values and stand in the same order each time.
 */
export interface Question {
  readonly locale: string;
  readonly filter: string;
  readonly q: string;
}

/**
 * Joins two ways of asking the same route. The first page is a query whose data and state the list
 * shows, and each later page is a command sent with a cursor. `problem` is that of the later
 * pages; a failure of the first one is found in `first`.
 */
function useMarketplacePages(question: Question) {
  const first = useApiQuery("GET /api/app/agent-marketplace", { query: question });
  // It is tried again and again: one line at the list's end tells of it.
  const { execute, problem } = useCoreCommand("GET /api/app/agent-marketplace", {
    shownHere: true,
  });
  // The text of the question identifies the list, so a new object with the same fields does not
  // count as another question.
  const pages = useListPages(JSON.stringify(question), first.data, async (cursor) => {
    const result = await execute({ query: { ...question, cursor } });
    if (result.ok) return result.data;
    // The promise stays open during the pause, and the next try can start only after it. With 2000
    // ms, a page that failed is still not asked for again after 1500 ms.
    await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    return undefined;
  });
  return { ...pages, first, problem };
}

interface EntryListProps {
  readonly question: Question;
  readonly searched: boolean;
  readonly onChoose: (entry: MarketplaceEntry) => void;
}

export function EntryList({ question, searched, onChoose }: EntryListProps) {
  const pages = useMarketplacePages(question);
  const { first, items: entries = [], hasMore, loading, problem, loadMore } = pages;
  // Data comes before state in both checks: once a first page is there, neither a reload nor its
  // failure takes the tiles away.
  if (first.isLoading && !first.data) return <CardGridSkeleton />;
  if (!first.data) return <NotLoaded query={first} />;
  return (
    <>
      {entries.length === 0 ? (
        <NothingToShow searched={searched} />
      ) : (
        <TileGrid>
          {entries.map((entry) => (
            <EntryTile key={entry.id} entry={entry} onChoose={() => onChoose(entry)} />
          ))}
        </TileGrid>
      )}
      {hasMore && <ListEnd busy={loading} problem={problem} onReached={loadMore} />}
    </>
  );
}

interface ListEndProps {
  readonly busy: boolean;
  readonly problem: string | null;
  readonly onReached: () => void;
}

function ListEnd({ busy, problem, onReached }: ListEndProps) {
  const text = useNamespacedT("agent-marketplace");
  const row = useRef<HTMLDivElement>(null);
  // Nothing watches the row while a page is on its way. When `busy` falls, the effect runs again
  // and watches anew, so a row that is still in view asks for the next page without any scrolling.
  useEffect(() => {
    if (busy || !row.current) return undefined;
    // The margin has to be measured from the box that scrolls. `closest` gives null where no
    // ancestor carries the attribute.
    const root = row.current.closest("[data-scroll-area]");
    return whenInSight(row.current, onReached, { root, rootMargin: AHEAD });
  }, [busy, onReached]);
  return (
    <div ref={row} className="flex h-12 items-center justify-center gap-2">
      {busy && <SendingSpinner label={text("loading")} />}
      {problem && <span className="text-muted-foreground text-xs">{problem}</span>}
    </div>
  );
}

interface EntryTileProps {
  readonly entry: MarketplaceEntry;
  readonly onChoose: () => void;
}

function EntryTile({ entry, onChoose }: EntryTileProps) {
  const text = useNamespacedT("agent-marketplace");
  const { kind, name, description, featured, members } = entry;
  // The notes are `false` for an agent that is not featured, so the tile gets no empty fragment. A
  // featured group has both the badge and the number of its members.
  return (
    <Tile
      face={<EntryFace entry={entry} />}
      name={name}
      notes={
        (featured || kind === "group") && (
          <>
            {featured && <Badge tone="stamp">{text("featured")}</Badge>}
            {kind === "group" && (
              <span className="text-faint-foreground text-xs leading-4">
                {text("group_count", { count: members.length })}
              </span>
            )}
          </>
        )
      }
      description={description}
      onOpen={onChoose}
    />
  );
}

/**
 * Narrower than an entry, so that a member of a group can be drawn as well. Members are passed
 * without a kind and then get the fallback picture of an agent.
 */
type Face = Pick<MarketplaceEntry, "name" | "avatar" | "model"> & {
  readonly kind?: MarketplaceEntry["kind"];
};

export function EntryFace({ entry }: { readonly entry: Face }) {
  const { kind, name, avatar, model } = entry;
  // The badge is placed absolutely, so the outer span must stay `relative` to hold it at the
  // avatar's corner. A caller that shows the model elsewhere passes null and gets no badge.
  return (
    <span className="relative inline-flex shrink-0">
      <Avatar
        name={name}
        avatar={avatar}
        size="md"
        fallback={kind === "group" ? "room" : "agent"}
      />
      {model && (
        <ModelBadge
          modelId={model}
          size="xs"
          className="absolute -right-1 -bottom-1 rounded ring-2 ring-card"
        />
      )}
    </span>
  );
}
