import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from "react";
import { usePreloadQueries } from "../hooks.ts";
import { Workbench, type WorkbenchState } from "./workbench.ts";

const WorkbenchContext = createContext<Workbench | null>(null);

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
  useLayoutEffect(() => workbench.preloadWith(preload), [workbench, preload]);
  // Drawn with each new place. The effect runs after those of all views below, which by
  // then hold their queries.
  useSyncExternalStore(workbench.subscribe, workbench.getArrivals);
  useEffect(() => workbench.afterCommit());
  return <WorkbenchContext value={workbench}>{children}</WorkbenchContext>;
}

/** What can be done. It never changes, so nothing is drawn again for it. */
export function useWorkbenchActions(): Workbench {
  const workbench = useContext(WorkbenchContext);
  if (!workbench)
    throw new Error("useWorkbenchActions must be used inside <WorkbenchStoreProvider>");
  return workbench;
}

/** One value of the state. The component is drawn again when that value changes. */
export function useWorkbenchState<T>(select: (state: WorkbenchState) => T): T {
  const { subscribe, getState } = useWorkbenchActions();
  return useSyncExternalStore(subscribe, () => select(getState()));
}

/** The workspace that is shown. */
export function useWorkspaceId(): string {
  return useWorkbenchState(({ activeWorkspaceId }) => activeWorkspaceId);
}
