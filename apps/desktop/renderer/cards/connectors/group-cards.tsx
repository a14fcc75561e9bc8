/*
 * Lists what agents in a group are waiting for: approvals on computers, approvals of connector
 * calls, and connector requests. All three come from one resource, which is bound to the
 * connectors topic, and nothing is drawn while they are empty or not loaded. Computer cards come
 * first and stand above the line that says that the rest is for the reader alone. OfAgent puts the
 * agent's name over a card, and under it who asked, where that is known.
 */
import { type ReactNode, useId } from "react";
import { useI18n } from "../../i18n/provider.tsx";
import { useApiResource } from "../actions/api-resource.ts";
import { AskedBy, ComputerApprovalCard } from "../computer/approval-card.tsx";
import { showControls } from "../visible-controls.ts";
import { ConnectorApprovalCard } from "./approval-card.tsx";
import type { OpenFile } from "./arguments-view.tsx";
import { CONNECTORS_TOPIC } from "./error-text.ts";
import { ConnectorRequestCard } from "./request-card.tsx";

interface GroupConnectorCardsProps {
  readonly groupId: string;
  readonly groupName: string;
  readonly workspaceId: string;
  readonly onOpenFile?: OpenFile | undefined;
}

/**
 * In a group, what concerns somebody's account is asked of them alone. That an agent waits for
 * its owner is seen by all.
 */
export function GroupConnectorCards({
  groupId,
  groupName,
  workspaceId,
  onOpenFile,
}: GroupConnectorCardsProps) {
  const { t } = useI18n();
  const { data } = useApiResource(
    "GET /api/app/groups/{id}/connector-cards",
    { id: groupId, workspaceId },
    { topics: [CONNECTORS_TOPIC] },
  );
  const { approvals = [], requests = [], computers = [] } = data ?? {};
  // Counted without the computers, which others see too: the line about the reader alone appears
  // only when this isn't 0.
  const own = approvals.length + requests.length;
  if (own + computers.length === 0) return null;
  return (
    <div className="max-h-[45%] shrink-0 overflow-y-auto border-t py-3">
      <div className="mx-auto flex w-full max-w-[800px] flex-col gap-2 px-5">
        {computers.map((approval) => (
          <OfAgent key={approval.id} agent_name={approval.agent_name}>
            <ComputerApprovalCard approval={approval} workspaceId={workspaceId} />
          </OfAgent>
        ))}
        {own > 0 && (
          <p className="text-muted-foreground text-xs">{t("settings.connectors.only_you")}</p>
        )}
        {approvals.map((approval) => (
          <OfAgent key={approval.id} {...approval} group={groupName}>
            <ConnectorApprovalCard
              approval={approval}
              workspaceId={workspaceId}
              onOpenFile={onOpenFile}
            />
          </OfAgent>
        ))}
        {requests.map((request) => (
          <OfAgent key={request.id} {...request} group={groupName}>
            <ConnectorRequestCard
              request={request}
              groupName={groupName}
              workspaceId={workspaceId}
            />
          </OfAgent>
        ))}
      </div>
    </div>
  );
}

interface OfAgentProps {
  readonly agent_name?: string | undefined;
  /**
   * Not passed for computer cards, which therefore get no line from OfAgent on who asked.
   */
  readonly asked_by?: string;
  readonly group?: string;
  readonly children: ReactNode;
}

/** These cards stand apart from the messages, which say whose they are. */
function OfAgent({ agent_name: agent, asked_by: person, group, children }: OfAgentProps) {
  // Called before the early return, since React wants the same hooks in each render. The id ties
  // the section to its visible name.
  const id = useId();
  // Without an agent's name the card stands bare, and who asked is left out with it.
  if (!agent) return children;
  return (
    <section aria-labelledby={id} className="flex flex-col gap-1">
      <p id={id} className="truncate font-medium text-ui">
        {showControls(agent)}
      </p>
      {person && (
        <div className="text-xs">
          <AskedBy asked_by={person} asked_in={group} />
        </div>
      )}
      {children}
    </section>
  );
}
