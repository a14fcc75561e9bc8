// A request to the service whose refusal is told to the user.

import { useCallback } from "react";
import type { CoreError } from "../../shared/core-protocol.ts";
import { coreErrorText } from "../data/errors.ts";
import { type ApiRequest, useApiRequest } from "../data/hooks.ts";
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
