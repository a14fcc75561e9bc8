// Somebody has left one of the accounts at this computer. Whoever has another one goes on with that.

import type { KnownAccount } from "@orvane/protocol/records/workspace";
import type { Changes } from "../changes.ts";
import type { CoreBase } from "../core-base.ts";

interface OtherAccounts {
  readonly records: readonly KnownAccount[];
  show(): void;
}

export function chooseNext(
  core: CoreBase,
  services: OtherAccounts | undefined,
  left: string,
  changes: Changes,
): void {
  const active = core.state("active_account");
  const next =
    (active === left ? undefined : active) ??
    core.store.value<string>("SELECT account_id FROM sign_ins ORDER BY seen_at DESC LIMIT 1") ??
    services?.records[0]?.account_key;
  core.useAccount(next ?? null);
  changes.afterwards(() => services?.show());
  changes.tell("auth", "auth_state_changed", { state: next ? "signed_in" : "signed_out" });
}
