// The windows with a workbench behind them: all of it, or one conversation taken out.

import { type ConvStreamId, parseConvStreamId } from "@orvane/protocol/conv-stream-id";
import { type PropsWithChildren, useEffect } from "react";
import { refuseStrayFiles } from "../conversation/composer/drop-zone.ts";
import { type TypingWindow, useTypingAhead } from "../conversation/composer/typed-ahead.ts";
import { ForwardAttachmentDialog } from "../conversation/files/forward-dialog.tsx";
import { MediaViewer } from "../conversation/files/media-viewer.tsx";
import { ConversationPane } from "../conversation/panes/conversation-pane.tsx";
import { useCoreEvents } from "../data/hooks.ts";
import { ScreenTracker } from "../data/screens.ts";
import {
  useGoTo,
  useWorkbenchActions,
  useWorkbenchState,
  useWorkspaceId,
  WorkbenchStoreProvider,
} from "../data/store/workbench-store.tsx";
import { useWorkspaceIdentity, useWorkspaceShell } from "../data/workspace.ts";
import { keepFocus } from "../design/focus.ts";
import { platformName } from "../design/keys.ts";
import { usePanelHotkey } from "../design/panel-hotkey.ts";
import { useTypingForMain } from "../design/typed-for-main.ts";
import { HomeTexts } from "../i18n/provider.tsx";
import { GroupSettingsDialog } from "./groups/group-settings.tsx";
import { MainWorkbench } from "./main-workbench.tsx";
import { useBanners } from "./workbench/banners.tsx";
import { CloseRequestChain } from "./workbench/close-chain.ts";

export interface SurfaceProps {
  readonly surface: string;
  readonly initialWorkspaceId: string;
  readonly initialConvStreamId: ConvStreamId | null;
}

export default function WorkbenchSurface({
  surface,
  initialWorkspaceId,
  initialConvStreamId,
}: SurfaceProps) {
  useEffect(keepFocus, []);
  useEffect(refuseStrayFiles, []);
  return (
    <WorkbenchStoreProvider
      initialWorkspaceId={initialWorkspaceId}
      initialConvStreamId={initialConvStreamId}
    >
      <TypingAhead openedFor={surface === "detached" ? initialConvStreamId : undefined} />
      <TextsOfWorkspace>
        {surface === "detached" ? (
          <main className="flex h-screen flex-col overflow-hidden">
            <Banners />
            <div className="flex min-h-0 grow">
              <DetachedConversation />
            </div>
            <ScreenTracker />
            <CloseRequestChain />
            <MediaViewer standaloneWindow />
            <ForwardAttachmentDialog />
            <GroupSettingsDialog />
          </main>
        ) : (
          <MainWorkbench />
        )}
      </TextsOfWorkspace>
    </WorkbenchStoreProvider>
  );
}

function TextsOfWorkspace({ children }: PropsWithChildren) {
  const isAtHome = useWorkspaceIdentity()?.at_service !== true;
  return <HomeTexts isAtHome={isAtHome}>{children}</HomeTexts>;
}

/** Draws nothing. */
function TypingAhead(window: TypingWindow) {
  useTypingAhead(window);
  return null;
}

/** Whoever works here may not see the main window. A Mac draws its buttons over the first one. */
function Banners() {
  const banners = useBanners(useWorkspaceShell(useWorkspaceId()));
  return (
    <div className={platformName === "macos" ? "*:first:pl-[84px]" : undefined}>{banners}</div>
  );
}

function DetachedConversation() {
  const workspaceId = useWorkspaceId();
  const convStreamId = useWorkbenchState((state) => state.activeConvStreamId);
  const goTo = useGoTo();
  const { openThread, stepHistory } = useWorkbenchActions();
  useCoreEvents(["navigation"], ({ kind, payload }) => {
    const wanted = kind === "navigate_to" ? payload.convStreamId : undefined;
    const ref = wanted === undefined ? undefined : parseConvStreamId(wanted);
    if (ref?.kind === "thread") openThread(ref.rootMessageId);
    else if (wanted !== undefined && wanted !== convStreamId) goTo({ convStreamId: wanted });
  });
  useTypingForMain();
  usePanelHotkey("back", "back", () => stepHistory(-1), { navigation: true });
  usePanelHotkey("forward", "forward", () => stepHistory(1), { navigation: true });
  return (
    convStreamId && (
      <ConversationPane workspaceId={workspaceId} convStreamId={convStreamId} standaloneWindow />
    )
  );
}
