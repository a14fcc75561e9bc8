// What a person lets agents do on their computer without asking. The check before each step
// reads this record, and so does every page that shows or changes it.

import type { UserComputer } from "@orvane/protocol/records/computers";
import type { Store } from "../store/store.ts";

/** Nothing, reading, or everything. */
export type Access = "ask" | "read" | "all";

export function accessOf(store: Store, accountId: string): Access {
  const sql = "SELECT access FROM computer_access WHERE account_id = ?";
  return store.value<Access>(sql, accountId) ?? "ask";
}

export function setAccess(store: Store, accountId: string, access: Access): void {
  store.run("INSERT OR REPLACE INTO computer_access VALUES (?, ?)", accountId, access);
}

type Flags = Pick<UserComputer, "auto_allow_read" | "auto_allow_all">;

export const flagsOf = (access: Access): Flags => ({
  auto_allow_read: access !== "ask",
  auto_allow_all: access === "all",
});

export function accessFrom({ auto_allow_read: read, auto_allow_all: all }: Flags): Access {
  if (all) return "all";
  return read ? "read" : "ask";
}
