/*
 * Sends a request about one group and reduces the outcome to a boolean, while pending passes
 * through from the underlying service. The code foreign_member gets a message of its own.
 */
import type { ApiRequest } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { useServiceRequest } from "../service-request.ts";

/** Changes to one group; each caller has a pending state of its own. */
export function useGroupRequest(groupId: string) {
  const { t } = useI18n();
  const workspaceId = useWorkspaceId();
  const service = useServiceRequest("settings.chat.action_failed", ({ code }) =>
    code === "foreign_member" ? t("settings.chat.group_member_unavailable") : undefined,
  );
  const request = async (
    method: ApiRequest["method"],
    path: string,
    body?: ApiRequest["body"],
  ): Promise<boolean> => {
    // The id is encoded here, but path is appended as it stands, so it must bring its own slash
    // and encoding.
    const answer = await service.request({
      method,
      path: `/api/app/groups/${encodeURIComponent(groupId)}${path}`,
      workspaceId,
      ...(body && { body }),
    });
    return answer !== undefined;
  };
  return { request, pending: service.pending };
}
