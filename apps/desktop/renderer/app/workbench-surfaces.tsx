// The windows with a workbench behind them: all of it, or one conversation taken out.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { ForwardAttachmentDialog } from "../conversation/files/forward-dialog.tsx";
import { MediaViewer } from "../conversation/files/media-viewer.tsx";
import { ConversationPane } from "../conversation/panes/conversation-pane.tsx";
import { screenNameForView, useScreenTracking } from "../data/screens.ts";
import { useWorkbenchState, WorkbenchStoreProvider } from "../data/store/workbench-store.tsx";
import { GroupSettingsDialog } from "./groups/group-settings.tsx";
import { MainWorkbench } from "./main-workbench.tsx";
import { CloseRequestChain } from "./shell/close-chain.ts";
import type { SurfaceProps } from "./surfaces.tsx";

export default function WorkbenchSurface({
  surface,
  initialWorkspaceId,
  initialConvStreamId,
}: SurfaceProps) {
  return (
    <WorkbenchStoreProvider
      initialWorkspaceId={initialWorkspaceId}
      initialConvStreamId={initialConvStreamId}
    >
      {surface === "detached" ? (
        <main className="flex h-screen overflow-hidden">
          <DetachedConversation
            workspaceId={initialWorkspaceId}
            initialConvStreamId={initialConvStreamId}
          />
          <CloseRequestChain />
          <MediaViewer standaloneWindow />
          <ForwardAttachmentDialog />
          <GroupSettingsDialog />
        </main>
      ) : (
        <MainWorkbench />
      )}
    </WorkbenchStoreProvider>
  );
}

interface DetachedProps {
  readonly workspaceId: string;
  readonly initialConvStreamId: ConvStreamId | null;
}

function DetachedConversation({ workspaceId, initialConvStreamId }: DetachedProps) {
  const activeConvStreamId = useWorkbenchState((state) => state.activeConvStreamId);
  const rightInspector = useWorkbenchState((state) => state.rightInspector);
  const convStreamId = activeConvStreamId ?? initialConvStreamId ?? "";
  useScreenTracking(screenNameForView(null, convStreamId, rightInspector));
  return (
    <ConversationPane workspaceId={workspaceId} convStreamId={convStreamId} standaloneWindow />
  );
}
