// Searches the messages that are kept on this computer.

import type { SearchHit } from "@orvane/protocol/records/inbox";
import {
  type ChangeEvent,
  type CompositionEvent,
  type KeyboardEvent,
  useEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { useCoreQuery } from "./hooks.ts";
import { createSearchInputDebouncer } from "./search-debouncer.ts";

export interface SearchScope {
  readonly workspaceId: string;
  readonly convStreamId?: string;
  readonly limit: number;
}

interface Shown {
  readonly scope: string;
  readonly query: string;
  readonly hits: readonly SearchHit[] | undefined;
}

const none: readonly SearchHit[] = [];

export function useLocalSearch(scope: SearchScope, enabled: boolean) {
  const [term, setTermState] = useState("");
  const [query, setQuery] = useState("");
  const [composing, setComposing] = useState(false);
  const [debouncer] = useState(() => createSearchInputDebouncer((text) => setQuery(text.trim())));
  useEffect(() => debouncer.cancel, [debouncer]);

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
  const shown = useRef<Shown>({ scope: scopeKey, query: "", hits: undefined });
  if (query === "") shown.current = { scope: scopeKey, query, hits: undefined };
  else if (search.isError) shown.current = { scope: scopeKey, query, hits: none };
  else if (search.data) shown.current = { scope: scopeKey, query, hits: search.data };
  const { hits, query: answered } =
    shown.current.scope === scopeKey ? shown.current : { hits: undefined, query: "" };

  const setTerm = (text: string) => {
    setTermState(text);
    debouncer.change(text);
  };
  const inputProps = useMemo(
    () => ({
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
    }),
    [debouncer],
  );
  return {
    term,
    setTerm,
    onChange: (event: ChangeEvent<HTMLInputElement>) => setTerm(event.target.value),
    hits,
    query: answered,
    /** Whether the hits answer what is typed now. */
    current: answered === term.trim(),
    composing,
    inputProps,
  };
}

export type LocalSearch = ReturnType<typeof useLocalSearch>;
