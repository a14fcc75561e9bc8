// Accounts that whoever runs the service closes from its command line. While the service
// runs, only it may change its store: it finds the wish there, and carries it out.

import { setTimeout as pause } from "node:timers/promises";
import { closeAccount, closeInStore, shutOut } from "@orvane/local-core/account/closing";
import type { LocalCore } from "@orvane/local-core/core";
import { Store } from "@orvane/local-core/store/store";
import Database from "better-sqlite3";
import { WrongOptions } from "./options.ts";

const WISH = "close_account:";
const PATIENCE_MS = 60_000;
const LOOK_MS = 250;

/** Called by the running service every few seconds. */
export function closeWished(core: LocalCore): void {
  const { store } = core;
  // The star stands only at the end, so this finds each key that begins with the prefix. The
  // account's id is what follows it: `close_account:a1` gives `a1`.
  const wishes = store.values<string>("SELECT key FROM state WHERE key GLOB ?", `${WISH}*`);
  for (const wish of wishes)
    core.change((changes) => {
      const id = wish.slice(WISH.length);
      shutOut(store, id);
      closeAccount(core, id, changes);
      // Cleared in the same change as the closing. `closeByEmail` takes the missing row as the
      // sign that it is done, so it must not vanish earlier.
      core.setState(wish, null);
    });
}

/** What came of it, in a sentence. */
export async function closeByEmail(dataDir: string, path: string, email: string): Promise<string> {
  const database = new Database(path);
  try {
    const id = database
      .prepare("SELECT id FROM accounts WHERE email = ? AND gone_at IS NULL")
      .pluck()
      .get(email) as string | undefined;
    if (id === undefined) throw new WrongOptions(`Nobody has an account here as ${email}`);
    // Read before the closing, because afterwards these rows can't be relied on to say what the
    // account owned. The ids are needed for the news about heirs.
    const owned = database
      .prepare("SELECT workspace_id FROM members WHERE account_id = ? AND role = 'owner'")
      .pluck()
      .all(id) as string[];
    if (!closeAlone(dataDir, id)) {
      const wish = WISH + id;
      // Asking twice for the same account replaces the row, so a second run simply waits for the
      // same wish.
      database.prepare("INSERT OR REPLACE INTO state (key, value) VALUES (?, '')").run(wish);
      const isOpen = database.prepare("SELECT 1 FROM state WHERE key = ?");
      const end = Date.now() + PATIENCE_MS;
      while (isOpen.get(wish) !== undefined) {
        // Giving up leaves the wish in the store, which is why the message can promise that it is
        // carried out later.
        if (Date.now() > end)
          throw new Error(`The service doesn't answer. It closes ${email} as soon as it does.`);
        await pause(LOOK_MS);
      }
    }
    const heirs = database.prepare(
      `SELECT w.name || ' belongs to ' || a.name || ' now' FROM workspaces w
       JOIN members m ON m.workspace_id = w.id AND m.role = 'owner'
       JOIN accounts a ON a.id = m.account_id WHERE w.id = ?`,
    );
    // A workspace without an owner by now gives no row, and so no line.
    const news = owned.flatMap((workspaceId) => heirs.pluck().all(workspaceId));
    return [`${email} has no account here any more`, ...news].join("\n");
  } finally {
    database.close();
  }
}

/** False while a service runs in the folder. */
function closeAlone(dataDir: string, id: string): boolean {
  let store: Store;
  try {
    store = Store.open(dataDir);
  } catch (error) {
    // Only this code means that a service has the store. Any other failure to open it goes on to
    // the caller, since waiting for a service would then be in vain.
    if ((error as NodeJS.ErrnoException).code === "STORE_IN_USE") return false;
    throw error;
  }
  try {
    // Both steps share one transaction, so a failure in the second doesn't leave the account shut
    // out but still open.
    store.transaction(() => {
      shutOut(store, id);
      closeInStore(store, id);
    });
    return true;
  } finally {
    store.close();
  }
}
