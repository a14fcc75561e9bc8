// The link between this computer and a workspace, as the program behind it reports.

import type { HostStatus } from "@orvane/protocol/records/computers";
import { type QueryResult, useCoreQuery, useCoreSelection, useRefetchOnFocus } from "./hooks.ts";

export function useHostStatus(
  workspaceId: string,
  enabled: boolean,
  withPermissions = true,
): QueryResult<HostStatus> {
  const query = useCoreQuery(
    ["host"],
    "host.getStatus",
    { workspaceId, withPermissions },
    { enabled },
  );
  // Permissions are given in the system's settings, while this window has no focus.
  useRefetchOnFocus([query], enabled);
  return query;
}

/** What this computer is called among those of the workspace. */
export function useHostComputerId(workspaceId: string): string | null {
  return useCoreSelection(
    ["host"],
    "host.getStatus",
    { workspaceId, withPermissions: false },
    ({ data }) => data?.workspace_link.computer_id ?? data?.machine_id ?? null,
  );
}
