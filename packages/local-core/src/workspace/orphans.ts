// Accounts of servers go with their person: out of a workspace, or out of this computer.

import type { Connectors } from "@orvane/connectors";
import type { CoreWith } from "../core-base.ts";
import { roleIn } from "./access.ts";
import { readOwnerKey } from "./owner-key.ts";

export function withdrawOrphans({ connectors, store }: CoreWith<{ connectors: Connectors }>): void {
  for (const owner of connectors.owners()) {
    const { workspaceId, personId } = readOwnerKey(owner);
    if (roleIn(store, workspaceId, personId)) continue;
    // Whether their servers hear of it is told in the log.
    for (const { id } of connectors.accounts(owner)) void connectors.disconnect(id);
  }
}
