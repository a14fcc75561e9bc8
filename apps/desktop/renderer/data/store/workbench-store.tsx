import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from "react";
import { useCoreCalls, usePreloadQueries } from "../hooks.ts";
import type { Page, Spot } from "./place.ts";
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
  const calls = useCoreCalls();
  const preload = usePreloadQueries();
  const core = useMemo(
    () => ({
      preload,
      activate: async (workspaceId: string) =>
        (await calls.command("workspace.activate", { workspaceId })).ok,
    }),
    [calls, preload],
  );
  const [workbench] = useState(() => new Workbench(initialWorkspaceId, initialConvStreamId, core));
  useLayoutEffect(() => workbench.connect(core), [workbench, core]);
  // The provider is drawn with each new place, so that its effect runs after those of all
  // views below. By then they hold their queries.
  useSyncExternalStore(workbench.subscribe, workbench.getArrivals);
  useEffect(() => workbench.afterCommit());
  return <WorkbenchContext value={workbench}>{children}</WorkbenchContext>;
}

/**
 * Gives what can be done with the workbench. It never changes, so that nothing is drawn
 * again for it.
 */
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

/**
 * Every workspace has these pages. Whoever chooses one on the way to another workspace means
 * the page there.
 */
const pagesOfEveryWorkspace: readonly Page["kind"][] = ["members", "marketplace", "scheduled"];

/**
 * Leads to something in the workspace that the component shows. Whoever went to another
 * one before an answer came stays there.
 */
export function useGoTo(): (spot: Spot) => void {
  const workspaceId = useWorkspaceId();
  const { goTo, getState } = useWorkbenchActions();
  return useCallback(
    (spot) => {
      const { activeWorkspaceId, goingTo } = getState();
      if (activeWorkspaceId !== workspaceId) return;
      const isEverywhere =
        "page" in spot && pagesOfEveryWorkspace.some((k) => k === spot.page?.kind);
      goTo({ ...spot, workspaceId: (isEverywhere && goingTo?.workspaceId) || workspaceId });
    },
    [workspaceId, goTo, getState],
  );
}
