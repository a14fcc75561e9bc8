import { CoreCallError, useErrorText } from "../../data/errors.ts";
import { type ApiRequest, useApiRequest } from "../../data/hooks.ts";
import { useWorkbenchStore } from "../../data/store/workbench-store.tsx";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";

/** Changes to one group. Each kind has a state of its own; a refusal is told to the user. */
export function useGroupRequest(groupId: string) {
  const { t } = useI18n();
  const toast = useToast();
  const errorText = useErrorText();
  const { activeWorkspaceId: workspaceId } = useWorkbenchStore();
  const { execute, pending } = useApiRequest();
  const request = async (
    method: ApiRequest["method"],
    path: string,
    body?: ApiRequest["body"],
  ): Promise<boolean> => {
    const result = await execute({
      method,
      path: `/api/app/groups/${encodeURIComponent(groupId)}${path}`,
      workspaceId,
      ...(body && { body }),
    });
    if (result.ok) return true;
    const { error } = result;
    toast.error(
      error.code === "foreign_member"
        ? t("settings.chat.group_member_unavailable")
        : errorText(new CoreCallError(error), t("settings.chat.action_failed")),
    );
    return false;
  };
  return { request, pending };
}
