// Gives a page its transport and the account whose data it shows.

import { createContext, type ReactNode, useContext, useState } from "react";
import {
  CoreBridgeClient,
  type CoreTransport,
  onePerTransport,
  transportFor,
} from "./transport.ts";

const TransportContext = createContext<CoreTransport | null>(null);
/** Live queries of one account are never shared with another's. */
const ScopeKeyContext = createContext("");

interface CoreProviderProps {
  readonly transport?: CoreTransport | undefined;
  readonly scopeKey?: string;
  readonly children: ReactNode;
}

export function CoreProvider({ transport, scopeKey, children }: CoreProviderProps) {
  const [own] = useState(() => transport ?? new CoreBridgeClient());
  const used = transport ?? own;
  const outerScope = useScopeKey();

  return (
    <TransportContext value={used}>
      <ScopeKeyContext value={scopeKey ?? outerScope}>{children}</ScopeKeyContext>
    </TransportContext>
  );
}

export function ScopeKeyProvider(props: {
  readonly scopeKey: string;
  readonly children: ReactNode;
}) {
  return <ScopeKeyContext value={props.scopeKey}>{props.children}</ScopeKeyContext>;
}

export function useCoreTransport(): CoreTransport {
  const transport = useContext(TransportContext);
  if (!transport) throw new Error("useCoreTransport must be used within <CoreProvider>.");
  return transport;
}

export function useScopeKey(): string {
  return useContext(ScopeKeyContext);
}

const writersOf = onePerTransport(() => new Map<string, CoreTransport>());

/** For all that the account of the page does and writes, and whatever holds it on its way. */
export function useWriterTransport(): CoreTransport {
  const transport = useCoreTransport();
  const account = useScopeKey();
  if (account === "") return transport;
  const writers = writersOf(transport);
  const writer = writers.get(account) ?? transportFor(account, transport);
  writers.set(account, writer);
  return writer;
}
