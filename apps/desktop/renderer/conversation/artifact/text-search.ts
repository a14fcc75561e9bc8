// The search in a text that is drawn in rows, be they lines of code or those of a table.

import { useMemo, useRef, useState } from "react";
import { useLatest } from "../../data/latest.ts";
import { useSearched } from "./file-frame.tsx";
import { type FoundText, PlaceSearch } from "./place-search.ts";
import type { TextReader } from "./text-reader.ts";
import { lastAtMost } from "./text-rows.ts";

/** Rows are known by where they start in the text. Without these, the text is still being read. */
export function useTextSearch(text: TextReader, starts: Uint32Array | undefined) {
  const [found, setFound] = useState<FoundText>();
  const firstRow = useRef(0);
  const firstInSight = useLatest(() => starts?.[firstRow.current] ?? 0);
  const search = useMemo(
    () => new PlaceSearch({ find: (words) => text.find(words), firstInSight, onChange: setFound }),
    [text, firstInSight],
  );
  useSearched(starts ? search : "coming");
  const place = found?.places.starts[found.current];
  const shown = useMemo(
    () =>
      starts && found && place !== undefined
        ? { row: lastAtMost(starts, place), place }
        : undefined,
    [starts, found, place],
  );
  const sawRow = (row: number) => {
    firstRow.current = row;
  };
  return { found, shown, sawRow };
}
