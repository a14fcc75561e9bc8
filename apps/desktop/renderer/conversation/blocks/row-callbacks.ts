// What every message row of a conversation may do. The record is made once, and
// its functions never change, so that rows are drawn again only for their message.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import { useCallback, useMemo } from "react";
import { inAppCardUrl } from "../../cards/html/card-url.ts";
import { useCoreCommand } from "../../data/hooks.ts";
import { useHostComputerId } from "../../data/host-status.ts";
import { useLatest } from "../../data/latest.ts";
import { useSame } from "../../data/merge.ts";
import { useStartAgentSession } from "../../data/open-conversation.ts";
import { usePricingPageOpener } from "../../data/pricing.ts";
import { useGoTo, useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { useAgentsById, useWorkspaceIdentity, type WorkspaceAgent } from "../../data/workspace.ts";
import { fileNameWithExtension } from "../../design/files/names.ts";
import { shortcutText } from "../../design/keys.ts";
import { type PersonActions, usePersonActions } from "../../prose/people/person-actions.ts";
import type { LinkNavigation } from "../../prose/prose-context.ts";
import { useDownload } from "../files/download.ts";
import { useOpenAttachment } from "../files/open-attachment.ts";
import { useLinkOpener } from "../links/open-link.ts";
import type { ReactionSource } from "../reactions/reaction-button.tsx";

export interface MessageRowCallbacks {
  readonly viewerUserId: string;
  readonly currentWorkspaceId: string;
  readonly convStreamId: ConvStreamId;
  /**
   * Members that may be undefined are actions that some conversations or windows don't have, so a
   * caller must check before it offers them.
   */
  readonly onToggleReaction?:
    | ((messageId: string, emoji: string, source: ReactionSource) => void)
    | undefined;
  readonly onOpenFile: (file: AttachmentOpenRequest) => void;
  readonly onDownloadFile: (file: AttachmentOpenRequest) => void;
  readonly onRevealLocalFile: (file: AttachmentOpenRequest) => void;
  /** What this computer is called among those of the workspace. */
  readonly localMachineComputerId: string | null;
  readonly onNavigateLink: (link: LinkNavigation) => void;
  readonly onJumpToMessage: (messageId: string) => void;
  /**
   * Gives null when neither the id nor the name is known, so callers must be ready to draw without
   * an agent.
   */
  readonly lookupAgent: (id?: string | null, name?: string | null) => WorkspaceAgent | null;
  readonly onMessageAgent?: ((agentId: string) => void) | undefined;
  readonly onOpenAgentProfile?: ((agentId: string) => void) | undefined;
  readonly people: PersonActions;
  readonly onTopUp: () => void;
  /** Where the shell serves the nth page inside a message's cards. */
  readonly cardSrc: (messageId: string, number: number) => string;
  readonly copyShortcut: string;
}

/**
 * The last two stand apart from the record because they act on a message in the outbox. That one
 * goes by its localId, not by a messageId.
 */
interface RowProps {
  readonly rows: MessageRowCallbacks;
  readonly retry: (localId: string) => void;
  readonly discard: (localId: string) => void;
}

/**
 * Gathers what the rows need from many hooks. The handlers go through useLatest, so they can use
 * the current workspace and conversation without becoming new functions. A handler added as a bare
 * arrow function would differ on each draw, and the record with it.
 */
export function useMessageRowProps(
  workspaceId: string,
  convStreamId: ConvStreamId,
  standaloneWindow: boolean,
  agentId?: string,
): RowProps {
  const goTo = useGoTo();
  const { scrollToMessage } = useWorkbenchActions();
  // The identity may be missing, and the record's type asks for a string.
  const viewerUserId = useWorkspaceIdentity()?.user_id ?? "";
  const agents = useAgentsById();
  const startSession = useStartAgentSession();
  const openPricing = usePricingPageOpener();
  const openLink = useLinkOpener(workspaceId, standaloneWindow);
  const { execute: toggleReaction } = useCoreCommand("conv.toggleReaction");
  const download = useDownload();
  const { execute: reveal } = useCoreCommand("host.revealWorkspaceFile");
  const localMachineComputerId = useHostComputerId(workspaceId);
  const { execute: retryOutbox } = useCoreCommand("conv.retryOutbox");
  const { execute: deleteOutbox } = useCoreCommand("conv.deleteOutbox");
  // The kind of a conversation is read from the start of its id: "session:" here, "direct:" below.
  // Sessions lose the action to message an agent, and direct conversations ask for the direct
  // message action on people to be hidden.
  const isSession = convStreamId.startsWith("session:");
  const hideDirectMessageAction = convStreamId.startsWith("direct:");
  const people = usePersonActions(workspaceId, { standaloneWindow, hideDirectMessageAction });

  // Rows pass what they know of the message. The workspace and conversation are added here, so a
  // row can't name the wrong one.
  const onToggleReaction = useLatest((messageId: string, emoji: string, source: ReactionSource) => {
    void toggleReaction({ workspaceId, convStreamId, messageId, emoji, source });
  });
  const onOpenFile = useOpenAttachment(convStreamId);
  const onDownloadFile = useLatest((file: AttachmentOpenRequest) =>
    download(file.url, fileNameWithExtension(file)),
  );
  const onRevealLocalFile = useLatest((file: AttachmentOpenRequest) => {
    // A file that names no computer is taken to be on this one. The default fills in for undefined
    // alone, and this computer's own id may be null as well.
    const { localPath: filePath, computerId = localMachineComputerId } = file;
    // Without both a path and a computer there is nothing to show, and the press does nothing.
    if (filePath && computerId) void reveal({ computerId, filePath });
  });
  const onJumpToMessage = useLatest((messageId: string) =>
    scrollToMessage(convStreamId, messageId),
  );
  const onMessageAgent = useLatest((id: string) => startSession(id, ""));
  const onOpenAgentProfile = useLatest((id: string) =>
    goTo({ page: { kind: "agent-detail", agentId: id } }),
  );
  const onTopUp = useLatest(() => openPricing("chat_credits_stop"));
  const retry = useLatest((localId: string) => void retryOutbox({ workspaceId, localId }));
  const discard = useLatest((localId: string) => void deleteOutbox({ workspaceId, localId }));

  // Looks by id first, and a missing or empty id stands for the conversation's own agent. The name
  // is tried only when that finds nobody: with the id "x" unknown and the name "Ada", the first
  // agent called "Ada" is returned. Names may repeat, so the id is the better key. Unlike the
  // handlers, this function changes with the agents, which lets the record change when there is
  // something new to look up.
  const lookupAgent = useCallback(
    (id?: string | null, name?: string | null) =>
      agents.get(id || agentId || "") ??
      (name ? ([...agents.values()].find((agent) => agent.name === name) ?? null) : null),
    [agents, agentId],
  );
  // useSame can keep the old record only while the members stay equal, so each one has to be
  // steady. That is why cardSrc is remembered per conversation; its hook may stand inside the
  // literal because it is reached on each draw. A standalone window gets neither way to leave for
  // an agent's page or a new session.
  const rows = useSame<MessageRowCallbacks>({
    viewerUserId,
    currentWorkspaceId: workspaceId,
    convStreamId,
    onToggleReaction,
    onOpenFile,
    onDownloadFile,
    onRevealLocalFile,
    localMachineComputerId,
    onNavigateLink: openLink,
    onJumpToMessage,
    lookupAgent,
    onMessageAgent: standaloneWindow || isSession ? undefined : onMessageAgent,
    onOpenAgentProfile: standaloneWindow ? undefined : onOpenAgentProfile,
    people,
    onTopUp,
    cardSrc: useMemo(() => inAppCardUrl(convStreamId), [convStreamId]),
    copyShortcut: shortcutText("messageCopy"),
  });
  return { rows, retry, discard };
}
