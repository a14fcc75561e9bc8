import type { HostStatus } from "@orvane/protocol/records/computers";
import type { CoreWith } from "../core-base.ts";
import { installId, isPaused } from "./installation.ts";
import type { KeepAwake } from "./keep-awake.ts";
import type { LinkRow } from "./linked-computers.ts";

/** How this computer stands to a workspace, which may be here or at a service. */
export function hostStatusIn(
  core: CoreWith<{ awake: KeepAwake }>,
  workspaceId: string,
  link: Pick<LinkRow, "id"> | undefined,
): HostStatus {
  return {
    workspace_link: {
      workspace_id: workspaceId,
      state: link ? "linked" : "off",
      computer_id: link?.id ?? null,
      computer_use_enabled: link !== undefined,
      active_computer_use: null,
    },
    // Nobody reaches it while access is off, whatever it is connected to.
    install_state: isPaused(core) ? "stopped" : "running",
    machine_id: installId(core),
    keep_awake_on_ac: core.awake.isOn,
    permissions: {},
  };
}
