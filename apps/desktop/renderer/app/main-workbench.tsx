import type { ReactElement } from "react";
import { ForwardAttachmentDialog } from "../conversation/files/forward-dialog.tsx";
import { MediaViewer } from "../conversation/files/media-viewer.tsx";
import { ConversationPane, HomeRedirect } from "../conversation/panes/conversation-pane.tsx";
import { LeftInSight } from "../conversation/panes/left-in-sight.tsx";
import { ConversationAhead } from "../conversation/panes/skeleton.tsx";
import { LastPlaceKeeper } from "../data/last-place.ts";
import { ScreenTracker } from "../data/screens.ts";
import { useWorkbenchState, useWorkspaceId } from "../data/store/workbench-store.tsx";
import { AgentSettingsDialog } from "./agents/agent-settings.tsx";
import { CreateAgentDialog } from "./agents/create-agent.tsx";
import { CreateGroupDialog } from "./groups/create-group.tsx";
import { GroupSettingsDialog } from "./groups/group-settings.tsx";
import { InboxSidebar } from "./inbox/sidebar.tsx";
import { AgentMarketplace } from "./marketplace/marketplace.tsx";
import { MembersView } from "./members/members-view.tsx";
import { ScheduledTasksPage } from "./scheduled/scheduled-tasks-page.tsx";
import { SettingsDialog } from "./settings/settings-dialog.tsx";
import { CloseRequestChain } from "./workbench/close-chain.ts";
import { WorkbenchShell } from "./workbench/workbench-shell.tsx";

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
          <SettingsDialog />
          <CreateGroupDialog />
          <GroupSettingsDialog />
          <CreateAgentDialog />
          <AgentSettingsDialog />
          <MediaViewer />
          <ForwardAttachmentDialog />
        </>
      }
    />
  );
}

function MainArea(): ReactElement {
  const page = useWorkbenchState((state) => state.page);
  const workspaceId = useWorkspaceId();
  const convStreamId = useWorkbenchState((state) => state.activeConvStreamId);
  const isGoing = useWorkbenchState((state) => state.goingTo !== null);
  const content = () => {
    if (isGoing) return <ConversationAhead />;
    switch (page?.kind) {
      case "members":
      case "agent-detail":
      case "person-detail":
        return (
          <MembersView
            activeAgentId={page.kind === "agent-detail" ? page.agentId : undefined}
            atTexts={page.kind === "agent-detail" && page.atTexts}
            activePersonId={page.kind === "person-detail" ? page.userId : undefined}
          />
        );
      case "marketplace":
        return <AgentMarketplace />;
      case "scheduled":
        return <ScheduledTasksPage />;
      case undefined:
        return convStreamId ? (
          <ConversationPane workspaceId={workspaceId} convStreamId={convStreamId} />
        ) : (
          <HomeRedirect />
        );
    }
  };
  // One view for all members: the directory keeps its place, and what is looked for in it.
  const shown = page?.kind.endsWith("-detail") ? "members" : (page?.kind ?? convStreamId);
  return <LeftInSight key={isGoing ? "ahead" : shown}>{content()}</LeftInSight>;
}
