// The link between this computer and a workspace, as the program behind it reports.

import type { HostStatus } from "@orvane/protocol/records/computers";
import { useEffect } from "react";
import { type QueryResult, useCoreQuery, useCoreSelection } from "./hooks.ts";
import type { LiveQueryDecision } from "./live-query.ts";

/** The host tells every page of every workspace's link; this one follows its own. */
export function useHostStatus(
  workspaceId: string,
  enabled: boolean,
  withPermissions = true,
): QueryResult<HostStatus> {
  const query = useCoreQuery(
    ["host"],
    "host.getStatus",
    { workspaceId, withPermissions },
    {
      enabled,
      applyEvent(_status, { kind, payload }): LiveQueryDecision<HostStatus> {
        const isOurs =
          kind === "host_status_changed" && payload.workspace_link?.workspace_id === workspaceId;
        return isOurs ? { kind: "patch", data: payload } : { kind: "ignore" };
      },
    },
  );
  const { refetch } = query;
  // Permissions are given in the system's settings, while this window has no focus.
  useEffect(() => {
    if (!enabled) return undefined;
    const update = () => void refetch();
    addEventListener("focus", update);
    return () => removeEventListener("focus", update);
  }, [enabled, refetch]);
  return query;
}

/** What this computer is called among those of the workspace. */
export function useHostComputerId(workspaceId: string): string | null {
  return useCoreSelection(
    ["host"],
    "host.getStatus",
    { workspaceId, withPermissions: false },
    ({ data }) => data?.workspace_link?.computer_id ?? data?.machine_id ?? null,
    { enabled: workspaceId !== "" },
  );
}
