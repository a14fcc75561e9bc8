// Lists whose first page follows the core, while the pages after it are read once.

import { useState } from "react";
import { useLatest } from "./latest.ts";

interface Named {
  readonly id: string;
}

interface Items<Item> {
  readonly items: readonly Item[];
  /** Where the next page begins; null at the end. */
  readonly next_cursor: string | null;
}

/**
 * What is held, with the first page as it is by now. Items that later ones pushed off that page
 * are on none of the pages after it, and stay. Where nothing connects the two, only the first page
 * is sure.
 */
export function renewPages<Item extends Named>(held: Items<Item>, first: Items<Item>): Items<Item> {
  const lastId = first.items.at(-1)?.id;
  const end = held.items.findIndex(({ id }) => id === lastId) + 1;
  if (end === 0 || first.next_cursor === null) return first;
  return { ...held, items: withoutRepeats([...first.items, ...held.items.slice(end)]) };
}

/** What is new pushes others from one page to the next while these are read. */
function withoutRepeats<Item extends Named>(items: readonly Item[]): readonly Item[] {
  const byId = new Map<string, Item>();
  for (const item of items) if (!byId.has(item.id)) byId.set(item.id, item);
  return [...byId.values()];
}

/** `subject` names the list: what was read of one is no part of another. */
export function useListPages<Item extends Named>(
  subject: string,
  first: Items<Item> | undefined,
  read: (cursor: string) => Promise<Items<Item> | undefined>,
) {
  const [held, setHeld] = useState<{
    readonly subject: string;
    readonly first: readonly Item[];
    readonly all: Items<Item>;
  }>();
  const [loading, setLoading] = useState(false);
  let all = first;
  if (first && held?.subject === subject) {
    all = held.first === first.items ? held.all : renewPages(held.all, first);
    if (all !== held.all) setHeld({ subject, first: first.items, all });
  }
  const loadMore = useLatest(async () => {
    if (loading || !first || !all || all.next_cursor === null) return;
    setLoading(true);
    const page = await read(all.next_cursor);
    if (page) {
      const items = withoutRepeats([...all.items, ...page.items]);
      setHeld({ subject, first: first.items, all: { ...page, items } });
    }
    setLoading(false);
  });
  return {
    items: all?.items,
    hasMore: all !== undefined && all.next_cursor !== null,
    loadMore,
    loading,
  };
}
