// The store's files. Whoever only wants to know how it is doing needn't open it.

import { existsSync } from "node:fs";
import { join } from "node:path";

export const STORE = "core.db";
/** Beside the store as long as it waits for its repair, or has it. */
export const DAMAGED = "-damaged";

export function isUnderRepair(folder: string): boolean {
  return existsSync(join(folder, STORE + DAMAGED));
}
