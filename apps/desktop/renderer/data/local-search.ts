// Searches the messages of a workspace, where they are kept: on this computer, or at a service.

import type { CoreError } from "@orvane/protocol/core-protocol";
import type { SearchHit } from "@orvane/protocol/records/inbox";
import {
  type ChangeEvent,
  type CompositionEvent,
  type KeyboardEvent,
  useEffect,
  useRef,
  useState,
} from "react";
import { useCoreQuery } from "./hooks.ts";
import { createSearchInputDebouncer } from "./search-debouncer.ts";

/**
 * The whole scope is part of what identifies an answer, so a change of limit alone already makes
 * earlier hits count as foreign.
 */
export interface SearchScope {
  readonly workspaceId: string;
  readonly convStreamId?: string;
  readonly limit: number;
}

/**
 * The last settled outcome, with the scope and query it belongs to. Undefined hits mean that no
 * answer is there yet; an empty list means that nothing was found, or that the search failed.
 */
interface Shown {
  readonly scope: string;
  readonly query: string;
  readonly hits: readonly SearchHit[] | undefined;
  /** Why nobody knows what there is. */
  readonly error: CoreError | null;
}

const none: readonly SearchHit[] = [];

export function useLocalSearch(scope: SearchScope, enabled: boolean) {
  const [term, setTermState] = useState("");
  const [query, setQuery] = useState("");
  const [composing, setComposing] = useState(false);
  // Built once per mounted view, as it holds the pending input. Trimming turns blank input into
  // "", which disables the query below.
  const [debouncer] = useState(() => createSearchInputDebouncer((text) => setQuery(text.trim())));
  useEffect(() => debouncer.cancel, [debouncer]);

  // Callers may build the scope anew on each render, so it is compared by content.
  const scopeKey = JSON.stringify(scope);
  const search = useCoreQuery(
    [],
    "search.queryLocal",
    { ...scope, query },
    {
      enabled: enabled && query !== "",
    },
  );
  // What was found stays until the next answer is there.
  const nothing: Shown = { scope: scopeKey, query: "", hits: undefined, error: null };
  // While a new query is pending, none of the three branches applies and the former outcome stays,
  // still under its own query.
  const shown = useRef(nothing);
  if (query === "") shown.current = nothing;
  else if (search.isError) shown.current = { ...nothing, query, hits: none, error: search.error };
  else if (search.data) shown.current = { ...nothing, query, hits: search.data };
  // Hits of another scope are dropped at once, not held until the next answer.
  const {
    hits,
    query: answered,
    error,
  } = shown.current.scope === scopeKey ? shown.current : nothing;

  const setTerm = (text: string) => {
    setTermState(text);
    debouncer.change(text);
  };
  const inputProps = {
    onCompositionStart: () => {
      setComposing(true);
      debouncer.compositionStart();
    },
    onCompositionEnd: (event: CompositionEvent<HTMLInputElement>) => {
      setComposing(false);
      debouncer.compositionEnd(event.currentTarget.value);
    },
    onKeyDown: (event: KeyboardEvent) => {
      if (event.key === "Enter") debouncer.enter();
    },
  };
  return {
    term,
    setTerm,
    onChange: (event: ChangeEvent<HTMLInputElement>) => setTerm(event.target.value),
    hits,
    error,
    /** There may be more than are listed. */
    isCut: hits?.length === scope.limit,
    query: answered,
    /** Whether the hits answer what is typed now. */
    current: answered === term.trim(),
    composing,
    inputProps,
  };
}

export type LocalSearch = ReturnType<typeof useLocalSearch>;
