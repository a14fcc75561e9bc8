// Whoever ends a sign-in wants nothing of theirs to be left open on that computer. Its application may
// ask only much later, and is to tell that from a sign-in of which the service has lost all trace.

import type { Store } from "../store/store.ts";

export function endByPerson(store: Store, handles: readonly string[]): void {
  const these = "handle IN (SELECT value FROM json_each(?))";
  store.run(
    `INSERT INTO ended_sign_ins SELECT handle, secret, account_id FROM sign_ins
     WHERE secret IS NOT NULL AND ${these}`,
    JSON.stringify(handles),
  );
  store.run(`DELETE FROM sign_ins WHERE ${these}`, JSON.stringify(handles));
}

/** By its handle, or by the hash of what its application shows. The account may be gone with it. */
export const endOf = (store: Store, signIn: string) =>
  store.value<"ended" | "deleted">(
    `SELECT iif(account_id NOT IN (SELECT id FROM accounts WHERE gone_at IS NULL), 'deleted', 'ended')
     FROM ended_sign_ins WHERE handle = @signIn OR secret = @signIn`,
    { signIn },
  );
