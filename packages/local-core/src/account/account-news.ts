// Workspaces, rights and unread marks change with nearly everything. After each
// change they are compared with what the pages know, and only a difference is told.

import type { Changes } from "../changes.ts";
import { unreadByWorkspace } from "../conversation/read-marks.ts";
import type { AccountRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { shellOf } from "../workspace/shell.ts";

export class AccountNews {
  #toldShell = "";
  #toldCount: number | undefined;

  readonly #store: Store;
  readonly #isHere: boolean;

  constructor(store: Store, isHere: boolean) {
    this.#store = store;
    this.#isHere = isHere;
  }

  /** The pages show somebody else: all is told anew when this account comes back. */
  forget(): void {
    this.#toldShell = "";
    this.#toldCount = undefined;
  }

  add(account: AccountRow | undefined, changes: Changes): void {
    const unread = account ? unreadByWorkspace(this.#store, account.id) : new Map<string, number>();
    const shell = account && shellOf(this.#store, account, this.#isHere, unread);
    const shellText = JSON.stringify(shell ?? null);
    if (shell && shellText !== this.#toldShell)
      changes.tellPerson(shell.identity.user_id, "shell", "shell_updated", shell);
    this.#toldShell = shellText;
    const count = [...unread.values()].reduce((sum, found) => sum + found, 0);
    if (count !== this.#toldCount) {
      if (account) changes.tellPerson(account.id, "badge", "badge_changed", { count });
      else changes.tell("badge", "badge_changed", { count });
    }
    this.#toldCount = count;
  }
}
