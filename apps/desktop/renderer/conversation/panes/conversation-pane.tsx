/*
 * Chooses which pane shows a conversation, and what stands there when none is open. The parsed
 * stream id decides between the group pane, which also takes threads, and the agent pane. An error
 * boundary around both offers another try when rendering fails. Without an open conversation,
 * HomeRedirect picks one from the inbox and hands it to the workbench's redirect, or shows an
 * empty state.
 */
import {
  type ConvStreamId,
  containingConversation,
  parseConvStreamId,
} from "@orvane/protocol/conv-stream-id";
import { useEffect, useState } from "react";
import { useWorkbenchActions, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useInbox } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import { EmptyState } from "../../design/states.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { ResettableErrorBoundary } from "../../prose/error-boundaries.tsx";
import { AgentConversationPane } from "./agent-pane.tsx";
import { NothingYet } from "./empty-states.tsx";
import { GroupConversationPane } from "./group-pane.tsx";
import { ConversationAhead } from "./skeleton.tsx";

interface ConversationPaneProps {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly standaloneWindow?: boolean;
}

export function ConversationPane({
  workspaceId,
  convStreamId,
  standaloneWindow = false,
}: ConversationPaneProps) {
  const { t } = useI18n();
  const [attempt, setAttempt] = useState(0);
  // An id that can't be parsed gives no kind and falls through to the agent pane.
  const ref = parseConvStreamId(convStreamId);
  const common = { workspaceId, standaloneWindow };
  const tryAgain = async () => {
    // The next try gets other answers, if those of a service were to blame.
    await window.orvane?.command("system.forgetLastAnswers", {}).catch(() => undefined);
    // Counted up even if the command failed or there is no bridge. The number is part of the
    // boundary's resetKey, so a change of it is what renders the pane again.
    setAttempt(attempt + 1);
  };
  // The boundary resets for another conversation or another attempt. The group pane is keyed by
  // the containing conversation, so going from a group to one of its threads keeps the pane
  // mounted and changes just its thread prop.
  return (
    <ResettableErrorBoundary
      resetKey={`${convStreamId}\0${attempt}`}
      fallback={
        <div className="flex grow flex-col items-center justify-center gap-3">
          {t("desktop.conversation.render_failed")}
          <Button variant="outline" onClick={() => void tryAgain()}>
            {t("common.error_pages.error_retry")}
          </Button>
        </div>
      }
    >
      {ref?.kind === "group" || ref?.kind === "thread" ? (
        <GroupConversationPane
          key={containingConversation(convStreamId)}
          {...common}
          convStreamId={containingConversation(convStreamId)}
          {...(ref.kind === "thread" && { thread: ref.rootMessageId })}
        />
      ) : (
        <AgentConversationPane key={convStreamId} {...common} convStreamId={convStreamId} />
      )}
    </ResettableErrorBoundary>
  );
}

/** The first conversation of a list opens, if none is open and nobody is on the way to one. */
export function HomeRedirect() {
  const { t } = useI18n();
  const workspaceId = useWorkspaceId();
  const { redirect, firstOf } = useWorkbenchActions();
  const rows = useInbox(workspaceId).data?.rows;
  // Null stands both for rows that haven't come and for rows of which firstOf chooses none; the
  // returns below tell the two apart by rows.
  const convStreamId = rows ? firstOf(rows) : null;
  useEffect(() => {
    if (convStreamId) redirect({ workspaceId, convStreamId });
  }, [workspaceId, convStreamId, redirect]);
  // Also shown while the redirect is on its way, so that no empty state flashes up before the
  // conversation.
  if (!rows || convStreamId) return <ConversationAhead />;
  if (rows.length === 0) return <NothingYet />;
  return (
    <EmptyState kind="empty" title={t("desktop.conversation.select")} className="min-h-0 grow" />
  );
}
