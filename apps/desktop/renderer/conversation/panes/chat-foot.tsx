// The composer, or what stands in its place where nobody can write.

import type { BillingStatus } from "@orvane/protocol/records/workspace";
import { type RefObject, useSyncExternalStore } from "react";
import { useWriterTransport } from "../../data/core-provider.tsx";
import { useStartAgentSession } from "../../data/open-conversation.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { type DraftPlace, emptyContent } from "../composer/draft-content.ts";
import { draftsOf } from "../composer/drafts.ts";
import { ComposerFrame } from "../composer/frame.tsx";
import { LeftText } from "../composer/left-text.tsx";
import type { Chat } from "./agent-pane-state.ts";
import { ArchivedNotice } from "./archived-notice.tsx";
import { ComposerDock } from "./composer-dock.tsx";
import type { Surface } from "./conversation-surface.tsx";
import { FetchingNote, LocalAgentIssueBanner, type useLocalAgentIssue } from "./local-agent.tsx";

interface ChatFootProps {
  readonly workspaceId: string;
  readonly chat: Chat;
  readonly surface: Surface;
  readonly billing: BillingStatus | undefined;
  /**
   * Asked for by the pane, which passes the result down, so the foot only reads it and calls its
   * refetch.
   */
  readonly localAgent: ReturnType<typeof useLocalAgentIssue>;
  /** Writes into the composer. */
  readonly setTextRef: RefObject<((text: string) => void) | null>;
  readonly standaloneWindow: boolean;
}

/**
 * Takes the whole chat and decides by canWrite first: either the composer with its notices, or the
 * leftover draft above one of two explanations. Neither branch is told why writing is barred; that
 * is read from `archived` and `isDirect`.
 */
export function ChatFoot({
  workspaceId,
  chat,
  surface,
  billing,
  localAgent,
  setTextRef,
  standaloneWindow,
}: ChatFootProps) {
  const { openSettings } = useWorkbenchActions();
  const { agent, peer, isDirect } = chat;
  const { onOpenAgentProfile } = surface.delivery.rows;
  // False while the record is not loaded, so no offer to edit or restore appears before the right
  // to do so is known.
  const canEditAgent = chat.record?.can.edit ?? false;
  // Archived is asked about before read only: in a session that is both, the user sees the
  // archived notice. A direct conversation has no agent, so it gets the read only one.
  if (!chat.canWrite)
    return (
      <>
        <LeftDraft workspaceId={workspaceId} convStreamId={surface.composer.convStreamId} />
        {chat.archived && agent ? (
          <ArchivedNotice workspaceId={workspaceId} agentId={agent.id} canEdit={canEditAgent} />
        ) : (
          <ReadOnlyNotice isDirect={isDirect} agentId={agent?.id} />
        )}
      </>
    );
  // A local issue stops sending but leaves the composer in place, so the user can go on writing. A
  // fetch in progress is only noted and does not stop sending. Without an agent or a profile
  // handler, the banner gets no way to edit.
  return (
    <ComposerDock
      {...surface.composer}
      surface={isDirect ? "direct" : "session"}
      billing={billing}
      setTextRef={setTextRef}
      agentName={agent?.name}
      peerName={peer?.name}
      sendDisabled={localAgent.issue !== null}
      notice={
        localAgent.issue ? (
          <LocalAgentIssueBanner
            issue={localAgent.issue}
            canEditAgent={canEditAgent}
            onEditAgent={onOpenAgentProfile && agent && (() => onOpenAgentProfile(agent.id))}
            onManageComputers={standaloneWindow ? undefined : () => openSettings("computers")}
            onRefreshed={() => void localAgent.refetch()}
          />
        ) : (
          localAgent.fetching && <FetchingNote name={localAgent.fetching} />
        )
      }
    />
  );
}

/** The agent was archived, or the other person has left, while somebody was writing to them. */
function LeftDraft(place: DraftPlace) {
  // The store belongs to the transport and not to this component, so words typed into the composer
  // are still found after the composer has gone.
  const drafts = draftsOf(useWriterTransport());
  // React compares what `read` returns by identity, so it must give the same object until the
  // draft changes, or the component would draw without end. Deleting writes the empty content to
  // the same place; the subscription reports it, and the frame disappears.
  const { text } = useSyncExternalStore(drafts.subscribe, () => drafts.read(place.convStreamId));
  return (
    text !== "" && (
      <ComposerFrame>
        <LeftText words={text} onDelete={() => drafts.write(place, emptyContent)} />
      </ComposerFrame>
    )
  );
}

interface ReadOnlyNoticeProps {
  readonly isDirect: boolean;
  readonly agentId: string | undefined;
}

/**
 * The agent's id is given only in a session, so the button to start one's own conversation never
 * shows under a direct one.
 */
function ReadOnlyNotice({ isDirect, agentId }: ReadOnlyNoticeProps) {
  const { t } = useI18n();
  const startSession = useStartAgentSession();
  return (
    <ComposerFrame>
      <div className="flex items-center justify-center gap-3 rounded-2xl border border-dashed px-4 py-3 text-muted-foreground">
        {t(isDirect ? "settings.threads.direct_peer_left" : "settings.threads.read_only_hint")}
        {agentId && (
          <Button size="sm" variant="outline" onClick={() => startSession(agentId, "")}>
            {t("settings.threads.read_only_start_own")}
          </Button>
        )}
      </div>
    </ComposerFrame>
  );
}
