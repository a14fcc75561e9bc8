import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from "react";
import { usePreloadQueries } from "../hooks.ts";
import { type OverlayState, Workbench, type WorkbenchState } from "./workbench.ts";

/** The actions keep one identity for as long as the window shows this account. */
type WorkbenchActions = Omit<
  Workbench,
  "getState" | "getOverlays" | "subscribe" | "afterCommit" | "preloadWith"
>;

export type WorkbenchStore = WorkbenchState & WorkbenchActions;
export type WorkbenchOverlays = OverlayState;

const StoreContext = createContext<WorkbenchStore | null>(null);
const OverlaysContext = createContext<WorkbenchOverlays | null>(null);

interface ProviderProps {
  readonly initialWorkspaceId?: string;
  readonly initialConvStreamId?: ConvStreamId | null;
  readonly children: ReactNode;
}

export function WorkbenchStoreProvider({
  initialWorkspaceId = "",
  initialConvStreamId = null,
  children,
}: ProviderProps) {
  const preload = usePreloadQueries();
  const [workbench] = useState(
    () => new Workbench(initialWorkspaceId, initialConvStreamId, preload),
  );
  const state = useSyncExternalStore(workbench.subscribe, workbench.getState);
  const overlays = useSyncExternalStore(workbench.subscribe, workbench.getOverlays);
  const store = useMemo(() => ({ ...workbench, ...state }) as WorkbenchStore, [workbench, state]);
  useLayoutEffect(() => workbench.preloadWith(preload), [workbench, preload]);
  // Runs after the effects of all views below, which by then hold their queries.
  useEffect(() => workbench.afterCommit());
  return (
    <StoreContext value={store}>
      <OverlaysContext value={overlays}>{children}</OverlaysContext>
    </StoreContext>
  );
}

export function useWorkbenchStore(): WorkbenchStore {
  const store = useContext(StoreContext);
  if (!store) throw new Error("useWorkbenchStore must be used inside <WorkbenchStoreProvider>");
  return store;
}

export function useWorkbenchOverlays(): WorkbenchOverlays {
  const overlays = useContext(OverlaysContext);
  if (!overlays)
    throw new Error("useWorkbenchOverlays must be used inside <WorkbenchStoreProvider>");
  return overlays;
}
