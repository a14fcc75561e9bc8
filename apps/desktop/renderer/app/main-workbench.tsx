import { type ReactElement, useEffect, useState } from "react";
import { flushSync } from "react-dom";
import { LeftInSight } from "../conversation/panes/left-in-sight.tsx";
import { ConversationAhead } from "../conversation/panes/skeleton.tsx";
import { useAllDrawn } from "../data/hooks.ts";
import { LastPlaceKeeper } from "../data/last-place.ts";
import { ScreenTracker } from "../data/screens.ts";
import type { Page } from "../data/store/place.ts";
import {
  useWorkbenchActions,
  useWorkbenchState,
  useWorkspaceId,
} from "../data/store/workbench-store.tsx";
import { InboxSidebar } from "./inbox/sidebar.tsx";
import { late } from "./late.ts";
import type { DialogsProps } from "./late-screens.tsx";
import { CloseRequestChain } from "./workbench/close-chain.ts";
import { WorkbenchShell } from "./workbench/workbench-shell.tsx";

/** They load once the first picture stands, so that nobody waits for them, or with them. */
const useScreens = late(async () => {
  await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 500 }));
  return import("./late-screens.tsx");
});

const usePanes = late(() => import("../conversation/panes/conversation-pane.tsx"));

/** Whoever starts can read the list of conversations before the open one has come. */
export function useConversation(): ReturnType<typeof usePanes> {
  const loaded = usePanes();
  const [panes, setPanes] = useState(loaded);
  const { getJourney } = useWorkbenchActions();
  useEffect(() => {
    // The box that takes letters until then goes in the same step: a word could begin in it meanwhile.
    void Promise.resolve(getJourney().composed).then(() => flushSync(() => setPanes(loaded)));
  }, [loaded, getJourney]);
  useAllDrawn(panes !== undefined);
  return panes;
}

export function LateDialogs(props: DialogsProps) {
  const screens = useScreens();
  return screens && <screens.Dialogs {...props} />;
}

export function MainWorkbench() {
  return (
    <WorkbenchShell
      inboxSlot={<InboxSidebar />}
      mainSlot={<MainArea />}
      modalsSlot={
        <>
          <ScreenTracker />
          <LastPlaceKeeper />
          <CloseRequestChain />
          <LateDialogs />
        </>
      }
    />
  );
}

function MainArea(): ReactElement {
  const page = useWorkbenchState((state) => state.page);
  const workspaceId = useWorkspaceId();
  const convStreamId = useWorkbenchState((state) => state.activeConvStreamId);
  const panes = useConversation();
  const isAhead = useWorkbenchState((state) => state.goingTo !== null) || !panes;
  const content = () => {
    if (isAhead) return <ConversationAhead />;
    if (page) return <LatePage page={page} />;
    return convStreamId ? (
      <panes.ConversationPane workspaceId={workspaceId} convStreamId={convStreamId} />
    ) : (
      <panes.HomeRedirect />
    );
  };
  // One view for all members: the directory keeps its place, and what is looked for in it.
  const shown = page?.kind.endsWith("-detail") ? "members" : (page?.kind ?? convStreamId);
  return <LeftInSight key={isAhead ? "ahead" : shown}>{content()}</LeftInSight>;
}

function LatePage({ page }: { readonly page: Page }) {
  const screens = useScreens();
  return screens && <screens.ShownPage page={page} />;
}
