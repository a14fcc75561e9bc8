// Nothing but a name tells who writes in a notice, or for whom an agent asks, and people choose
// theirs as they like.

import { glanceOf, posesAsUs } from "@orvane/protocol/lookalikes";
import type { Store } from "../store/store.ts";

/** With the person's address, where the name looks like another one in the workspace. */
export function clearName(
  store: Store,
  { id, name }: { readonly id: string | null; readonly name: string },
  workspaceId: string,
): string {
  const author = store.get<{ email: string }>("SELECT email FROM accounts WHERE id = ?", id);
  if (!author) return name;
  const others = store.all<{ name: string }>(
    `SELECT callsign AS name FROM agents WHERE workspace_id = @workspaceId
     UNION SELECT a.name FROM members m JOIN accounts a ON a.id = m.account_id
     WHERE m.workspace_id = @workspaceId AND a.id <> @id`,
    { workspaceId, id },
  );
  const seen = glanceOf(name);
  const isUnclear = posesAsUs(name) || others.some((other) => glanceOf(other.name) === seen);
  return isUnclear ? `${name} (${author.email})` : name;
}
