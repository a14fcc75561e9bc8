// The windows with a workbench behind them: all of it, or one conversation taken out.

import { type ConvStreamId, parseConvStreamId } from "@orvane/protocol/conv-stream-id";
import { type PropsWithChildren, useEffect } from "react";
import { refuseStrayFiles } from "../conversation/composer/drop-zone.ts";
import { OpeningBox, useOpeningWindow } from "../conversation/composer/opening-box.tsx";
import { LeftInSight } from "../conversation/panes/left-in-sight.tsx";
import { ConversationAhead } from "../conversation/panes/skeleton.tsx";
import { useWriterTransport } from "../data/core-provider.tsx";
import { useCoreEvents } from "../data/hooks.ts";
import { ScreenTracker } from "../data/screens.ts";
import {
  useGoTo,
  useWorkbenchActions,
  useWorkbenchState,
  useWorkspaceId,
  WorkbenchStoreProvider,
} from "../data/store/workbench-store.tsx";
import { unsavedOf } from "../data/unsaved.ts";
import { useWorkspaceIdentity, useWorkspaceShell } from "../data/workspace.ts";
import { keepFocus } from "../design/focus.ts";
import { platformName } from "../design/keys.ts";
import { usePanelHotkey } from "../design/panel-hotkey.ts";
import { catchStrayKeys } from "../design/stray-keys.ts";
import { useTypingForMain } from "../design/typed-for-main.ts";
import { HomeTexts, useI18n } from "../i18n/provider.tsx";
import { LateDialogs, MainWorkbench, useConversation } from "./main-workbench.tsx";
import { useBanners } from "./workbench/banners.tsx";
import { CloseRequestChain } from "./workbench/close-chain.ts";

export interface SurfaceProps {
  /**
   * "detached" gives the window of one conversation; any other value gives the whole workbench.
   */
  readonly surface: string;
  readonly initialWorkspaceId: string;
  readonly initialConvStreamId: ConvStreamId | null;
}

export default function WorkbenchSurface({
  surface,
  initialWorkspaceId,
  initialConvStreamId,
}: SurfaceProps) {
  // React takes what each of these functions returns as its cleanup. The empty lists make them run
  // once for the life of the window, not at each render.
  useEffect(keepFocus, []);
  useEffect(refuseStrayFiles, []);
  useEffect(catchStrayKeys, []);
  // The effect below does its work only in the cleanup, which still holds the old writer. When the
  // writer changes or the window's content goes, unsaved text is thus saved through the one it was
  // written with.
  const writer = useWriterTransport();
  // Another account may have taken the page without a word.
  useEffect(() => () => void unsavedOf(writer).save(), [writer]);
  return (
    <WorkbenchStoreProvider
      initialWorkspaceId={initialWorkspaceId}
      initialConvStreamId={initialConvStreamId}
    >
      <WindowOpening />
      <TextsOfWorkspace>
        {surface === "detached" ? (
          <main className="flex h-screen flex-col overflow-hidden">
            <Banners />
            <div className="relative flex min-h-0 grow">
              <DetachedConversation />
            </div>
            <ScreenTracker />
            <CloseRequestChain />
            <LateDialogs isDetached />
          </main>
        ) : (
          <MainWorkbench />
        )}
      </TextsOfWorkspace>
    </WorkbenchStoreProvider>
  );
}

function TextsOfWorkspace({ children }: PropsWithChildren) {
  // While the identity isn't known yet, the workspace counts as being at home.
  const isAtHome = useWorkspaceIdentity()?.at_service !== true;
  return <HomeTexts isAtHome={isAtHome}>{children}</HomeTexts>;
}

/**
 * Draws nothing until there is an opening. The key gives each conversation a box of its own, so
 * nothing carries over from the one before. The box can't be seen or clicked, but it is in the
 * page and can hold the focus.
 */
function WindowOpening() {
  const { t } = useI18n();
  const { opening, forget } = useOpeningWindow();
  return (
    opening && (
      <OpeningBox
        key={opening.convStreamId}
        opening={opening}
        onEnd={forget}
        aria-label={t("settings.agents.profile_start_thread")}
        className="pointer-events-none fixed bottom-0 left-1/2 h-12 w-60 resize-none opacity-0"
      />
    )
  );
}

/** Whoever works here may not see the main window. A Mac draws its buttons over the first one. */
function Banners() {
  const banners = useBanners(useWorkspaceShell(useWorkspaceId()));
  return (
    <div className={platformName === "macos" ? "*:first:pl-[84px]" : undefined}>{banners}</div>
  );
}

/**
 * Follows the store's active conversation and the core's requests to go elsewhere. The window can
 * thus change its conversation, and step back and forward through those it has shown.
 */
function DetachedConversation() {
  const workspaceId = useWorkspaceId();
  const convStreamId = useWorkbenchState((state) => state.activeConvStreamId);
  const goTo = useGoTo();
  const panes = useConversation();
  // The placeholder stands both while the store is on its way to another conversation and while
  // the panes aren't loaded. The second part also assures TypeScript that `panes` is there when
  // the pane is drawn.
  const isAhead = useWorkbenchState((state) => state.goingTo !== null) || !panes;
  const { getState, openThread, stepHistory, turnBack } = useWorkbenchActions();
  useCoreEvents(["navigation"], ({ kind, payload }) => {
    // Events other than `navigate_to` leave this undefined, and then nothing below happens.
    const wanted = kind === "navigate_to" ? payload.convStreamId : undefined;
    const ref = wanted === undefined ? undefined : parseConvStreamId(wanted);
    // The one before is still the open one while the next is made, or can't be.
    if (wanted !== undefined && getState().goingTo) turnBack();
    // A thread opens by its root message; any other conversation becomes the active one, unless it
    // is that already. If A is open, B is on its way and A is asked for, the move to B is called
    // off above and no new one starts here.
    if (ref?.kind === "thread") openThread(ref.rootMessageId);
    else if (wanted !== undefined && wanted !== convStreamId) goTo({ convStreamId: wanted });
  });
  useTypingForMain();
  usePanelHotkey("back", "back", () => stepHistory(-1), { navigation: true });
  usePanelHotkey("forward", "forward", () => stepHistory(1), { navigation: true });
  // The key changes when the placeholder gives way and when another conversation becomes active,
  // so React builds `LeftInSight` anew each time and no state passes from one conversation to the
  // next.
  return (
    convStreamId && (
      <LeftInSight key={isAhead ? "ahead" : convStreamId}>
        {isAhead ? (
          <ConversationAhead />
        ) : (
          <panes.ConversationPane
            workspaceId={workspaceId}
            convStreamId={convStreamId}
            standaloneWindow
          />
        )}
      </LeftInSight>
    )
  );
}
