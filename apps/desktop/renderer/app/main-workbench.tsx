import { ForwardAttachmentDialog } from "../conversation/files/forward-dialog.tsx";
import { MediaViewer } from "../conversation/files/media-viewer.tsx";
import { ConversationPane, HomeRedirect } from "../conversation/panes/conversation-pane.tsx";
import { useWorkbenchStore } from "../data/store/workbench-store.tsx";
import { CreateAgentDialog } from "./agents/create-agent.tsx";
import { CreateGroupDialog } from "./groups/create-group.tsx";
import { InboxSidebar } from "./inbox/sidebar.tsx";
import { MembersView } from "./members/members-view.tsx";
import { SettingsDialog } from "./settings/settings-dialog.tsx";
import { useCloseRequestChain } from "./shell/close-chain.ts";
import { ScreenTracker } from "./shell/screens.ts";
import { WorkbenchShell } from "./shell/workbench-shell.tsx";
import { WebOnlyView } from "./web-only-view.tsx";

export function MainWorkbench() {
  useCloseRequestChain();
  return (
    <WorkbenchShell
      inboxSlot={<InboxSidebar />}
      mainSlot={<MainView />}
      modalsSlot={
        <>
          <ScreenTracker />
          <SettingsDialog />
          <CreateGroupDialog />
          <CreateAgentDialog />
          <MediaViewer />
          <ForwardAttachmentDialog />
        </>
      }
    />
  );
}

function MainView() {
  const { mainView, activeWorkspaceId, activeConvStreamId } = useWorkbenchStore();
  if (mainView.kind === "members") return <MembersView />;
  if (mainView.kind !== "conversation") return <WebOnlyView view={mainView} />;
  if (!activeConvStreamId) return <HomeRedirect />;
  return <ConversationPane workspaceId={activeWorkspaceId} convStreamId={activeConvStreamId} />;
}
