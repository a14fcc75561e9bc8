// What no window begins with: its dialogs, and the pages that take the place of a conversation.

import { ForwardAttachmentDialog } from "../conversation/files/forward-dialog.tsx";
import { MediaViewer } from "../conversation/files/media-viewer.tsx";
import type { Page } from "../data/store/place.ts";
import { useTableExports } from "../prose/table-exports.ts";
import { AgentSettingsDialog } from "./agents/agent-settings.tsx";
import { CreateAgentDialog } from "./agents/create-agent.tsx";
import { CreateGroupDialog } from "./groups/create-group.tsx";
import { GroupSettingsDialog } from "./groups/group-settings.tsx";
import { AgentMarketplace } from "./marketplace/marketplace.tsx";
import { MembersView } from "./members/members-view.tsx";
import { ScheduledTasksPage } from "./scheduled/scheduled-tasks-page.tsx";
import { SettingsDialog } from "./settings/settings-dialog.tsx";

export interface DialogsProps {
  /** The window shows a single conversation, and leads to no other place. */
  readonly isDetached?: boolean;
}

/**
 * The dialogs get no open state from here. A detached window leaves out the settings and the
 * dialogs that create or set up agents and groups, but keeps the group settings, the media viewer
 * and forwarding. The hook stands outside that choice, so table exports are set up in both kinds
 * of window.
 */
export function Dialogs({ isDetached = false }: DialogsProps) {
  useTableExports();
  return (
    <>
      {!isDetached && (
        <>
          <SettingsDialog />
          <CreateGroupDialog />
          <CreateAgentDialog />
          <AgentSettingsDialog />
        </>
      )}
      <GroupSettingsDialog />
      <MediaViewer standaloneWindow={isDetached} />
      <ForwardAttachmentDialog />
    </>
  );
}

/**
 * The three kinds about people and agents share one MembersView in one place, so React keeps it
 * mounted, with its state, when the page moves between the list and a detail. The ids are read
 * only after the kind is checked, and at most one of them is set; for "members" both are
 * undefined.
 */
export function ShownPage({ page }: { readonly page: Page }) {
  switch (page.kind) {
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
  }
}
