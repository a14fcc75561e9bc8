// An account is closed: by its person, or by whoever runs the service, who need not ask. What
// it owned together with others goes on under one of these.

import type { Connectors } from "@orvane/connectors";
import type { ModelServers } from "@orvane/model-servers";
import type { Changes } from "../changes.ts";
import type { CoreWith } from "../core-base.ts";
import type { Store } from "../store/store.ts";
import type { ScheduledTasks } from "../teammates/scheduled-tasks.ts";
import { type StopNeeds, stopUnwanted } from "../teammates/stop-unwanted.ts";
import { workspaceIdsOf } from "../workspace/access.ts";
import { revokeInvites } from "../workspace/invites.ts";
import { withdrawOrphans } from "../workspace/orphans.ts";
import { removeAccount } from "./removal.ts";

export interface ClosingNeeds extends StopNeeds {
  readonly connectors: Connectors;
  readonly models: ModelServers;
  readonly tasks: ScheduledTasks;
}

export function closeAccount(core: CoreWith<ClosingNeeds>, id: string, changes: Changes): void {
  for (const workspaceId of closeInStore(core.store, id)) {
    changes.members(workspaceId);
    changes.inbox(workspaceId);
    changes.lists(`/api/app/workspaces/${workspaceId}/invites`);
  }
  // A damaged store goes as well, and with it the notice that tells of it.
  if (!core.config.isShared) core.setState("store_loss", null);
  changes.deletesForGood = true;
  core.tasks.pauseOrphans();
  const isLast = !core.store.has("SELECT 1 FROM accounts WHERE gone_at IS NULL");
  changes.afterwards(() => {
    core.leaveEnded();
    withdrawOrphans(core);
    stopUnwanted(core);
    // At a service, they are lent by whoever runs it.
    if (core.config.isShared) return;
    core.attempt(() => (isLast ? core.models.forgetAll() : core.models.forgetThoseOf(id)));
  });
}

/** Gives the workspaces that it belonged to and that are still there. */
export function closeInStore(store: Store, id: string): readonly string[] {
  store.run("DELETE FROM sign_ins WHERE account_id = ?", id);
  // One that was never used would let them in again, as the owner of a new workspace.
  store.run("DELETE FROM entry_codes WHERE email = (SELECT email FROM accounts WHERE id = ?)", id);
  const owned = store.values<string>(
    "SELECT workspace_id FROM members WHERE account_id = ? AND role = 'owner'",
    id,
  );
  for (const workspaceId of owned) {
    const heirs = store.run(
      `UPDATE members SET role = 'owner' WHERE workspace_id = @workspaceId AND account_id = (
         SELECT account_id FROM members WHERE workspace_id = @workspaceId AND account_id <> @id
         ORDER BY role = 'admin' DESC, created_at LIMIT 1)`,
      { workspaceId, id },
    );
    if (heirs === 0) store.run("DELETE FROM workspaces WHERE id = ?", workspaceId);
  }
  return removeAccount(store, id);
}

/** Whoever is shut out may know open invitations, and come by another address. */
export function shutOut(store: Store, id: string): void {
  for (const workspaceId of workspaceIdsOf(store, id))
    revokeInvites(store, "workspace_id", workspaceId);
}
