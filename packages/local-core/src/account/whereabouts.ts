// Of somebody's computers, they are at the one where they did something last. Only there does a
// window in front mean that they read along.

import type { Caller } from "../caller.ts";
import type { Changes } from "../changes.ts";
import type { ReadWhenSeen } from "../conversation/read-when-seen.ts";
import type { CoreWith } from "../core-base.ts";

export interface WhereaboutsNeeds {
  readonly readWhenSeen: ReadWhenSeen;
}

export function noteWhereabouts(
  core: CoreWith<WhereaboutsNeeds>,
  caller: Caller,
  changes: Changes,
): void {
  const { account, signIn } = caller;
  if (!account || account.last_sign_in === signIn) return;
  core.store.run("UPDATE accounts SET last_sign_in = ? WHERE id = ?", signIn, account.id);
  for (const other of core.callers)
    if (other.accountId === account.id) other.open.isLeft = other.signIn !== signIn;
  // Each of their computers tells when something is done there again.
  changes.tellPerson(account.id, "settings", "person_moved");
  changes.afterwards(() => core.readWhenSeen.now(caller));
}
