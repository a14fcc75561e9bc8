import { useI18n } from "../../i18n/provider.tsx";
import { useApiResource } from "../actions/api-resource.ts";
import { ComputerApprovalCard } from "../computer/approval-card.tsx";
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
  const own = approvals.length + requests.length;
  if (own + computers.length === 0) return null;
  return (
    <div className="max-h-[45%] shrink-0 overflow-y-auto border-t py-3">
      <div className="mx-auto flex w-full max-w-[800px] flex-col gap-2 px-5">
        {computers.map((approval) => (
          <ComputerApprovalCard key={approval.id} approval={approval} workspaceId={workspaceId} />
        ))}
        {own > 0 && (
          <p className="text-muted-foreground text-xs">{t("settings.connectors.only_you")}</p>
        )}
        {approvals.map((approval) => (
          <ConnectorApprovalCard
            key={approval.id}
            approval={approval}
            workspaceId={workspaceId}
            onOpenFile={onOpenFile}
          />
        ))}
        {requests.map((request) => (
          <ConnectorRequestCard
            key={request.id}
            request={request}
            groupName={groupName}
            workspaceId={workspaceId}
          />
        ))}
      </div>
    </div>
  );
}
