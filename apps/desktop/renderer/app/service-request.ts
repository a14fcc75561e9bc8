// Requests to the service, whose refusals are told to the user or thrown.

import type { CoreError } from "@orvane/protocol/core-protocol";
import { useCallback } from "react";
import { CoreCallError, coreErrorText } from "../data/errors.ts";
import { type ApiRequest, type Params, useApiRequest } from "../data/hooks.ts";
import { useWorkspaceId } from "../data/store/workbench-store.tsx";
import { useToast } from "../design/toast.tsx";
import { useI18n } from "../i18n/provider.tsx";

export interface ServiceAnswer {
  readonly data: unknown;
}

/**
 * `failure` is the key of the text for errors that have none of their own; `textOf` may
 * know better. Answers undefined when the service refused.
 */
export function useServiceRequest(
  failure: string,
  textOf?: (error: CoreError) => string | undefined,
) {
  const { t } = useI18n();
  const { error: showError } = useToast();
  const { execute, pending } = useApiRequest();
  const request = useCallback(
    async (call: ApiRequest): Promise<ServiceAnswer | undefined> => {
      const result = await execute(call);
      if (result.ok) return { data: result.data };
      showError(textOf?.(result.error) ?? coreErrorText(t, result.error, t(failure)));
      return undefined;
    },
    [execute, showError, t, failure, textOf],
  );
  return { request, pending };
}

/** Asks about the workspace that is shown. Refusals are thrown as `CoreCallError`. */
export function useServiceCall() {
  const workspaceId = useWorkspaceId();
  const { execute } = useApiRequest();
  return useCallback(
    async <Answer = unknown>(
      method: ApiRequest["method"],
      path: string,
      body?: Params,
    ): Promise<Answer> => {
      const result = await execute({ method, path, workspaceId, ...(body && { body }) });
      if (!result.ok) throw new CoreCallError(result.error);
      return result.data as Answer;
    },
    [execute, workspaceId],
  );
}
