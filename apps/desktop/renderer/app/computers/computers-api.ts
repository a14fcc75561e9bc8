// The workspace's computers as the service keeps them. One shared list tells every
// screen what changed; no call changes it by itself.

import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { useCallback, useEffect, useMemo, useRef } from "react";
import { useErrorText } from "../../data/errors.ts";
import { type QueryResult, useApiQuery } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { useServiceCall } from "../service-request.ts";

const COMPUTERS = "/api/app/computers";

export function useComputersList(
  enabled = true,
): QueryResult<{ readonly computers: readonly ComputerRecord[] }> {
  const workspaceId = useWorkspaceId();
  return useApiQuery({ path: COMPUTERS, workspaceId }, { enabled: enabled && workspaceId !== "" });
}

/** What a computer needs to connect; the code works once. */
export interface PairingDetails {
  readonly server_url: string;
  readonly code: string;
}

export interface Registration extends PairingDetails {
  readonly computer_id: string;
}

interface HostUpdateAnswer {
  readonly started?: boolean;
  readonly updated?: boolean;
  readonly latest?: string;
  readonly current?: string;
}

interface ComputerProfile {
  readonly name: string;
  readonly description: string;
  readonly logo_url: string | null;
}

/** Refusals are thrown as `CoreCallError`. */
export function useComputersApi() {
  const call = useServiceCall();
  return useMemo(() => {
    const pathOf = (id: string) => `${COMPUTERS}/${encodeURIComponent(id)}`;
    return {
      registerComputer: () => call<Registration>("POST", COMPUTERS),
      reconnectComputer: (id: string) => call<PairingDetails>("POST", `${pathOf(id)}/reconnect`),
      refreshComputer: (id: string) =>
        call<{ readonly computer: ComputerRecord }>("POST", `${pathOf(id)}/refresh`),
      updateComputerVyn: (id: string, force = false) =>
        call<HostUpdateAnswer>("POST", `${pathOf(id)}/update`, { force }),
      updateComputer: (id: string, profile: ComputerProfile) =>
        call("PATCH", pathOf(id), { ...profile }),
      setComputerAutoAllow: (id: string, enabled: boolean) =>
        call("PUT", `${pathOf(id)}/auto-allow`, { enabled }),
      removeComputer: (id: string) => call("DELETE", pathOf(id)),
      addComputerAgent: (id: string, executable: string) =>
        call("POST", `${pathOf(id)}/agents`, { executable }),
      removeComputerAgent: (id: string, programId: string) =>
        call("DELETE", `${pathOf(id)}/agents/${encodeURIComponent(programId)}`),
    };
  }, [call]);
}

/** Runs an action and answers whether it went well; a failure is told. */
export function useAttempt() {
  const { t } = useI18n();
  const { error: showError } = useToast();
  const errorText = useErrorText();
  return useCallback(
    async (action: () => Promise<unknown>, failure: string): Promise<boolean> => {
      try {
        await action();
        return true;
      } catch (error) {
        showError(errorText(error, t(failure)));
        return false;
      }
    },
    [t, showError, errorText],
  );
}

export function usePolling(
  refetch: () => unknown,
  everyMs: number,
  { whileHidden = false }: { readonly whileHidden?: boolean } = {},
): void {
  const latest = useRef(refetch);
  latest.current = refetch;
  useEffect(() => {
    const timer = setInterval(() => {
      if (whileHidden || !document.hidden) void latest.current();
    }, everyMs);
    return () => clearInterval(timer);
  }, [everyMs, whileHidden]);
}
