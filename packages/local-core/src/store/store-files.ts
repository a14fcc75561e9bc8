// The store's files. Whoever only wants to know how it is doing needn't open it.

import { existsSync } from "node:fs";
import { join } from "node:path";

export const STORE = "core.db";
/** This file stands beside the store as long as it waits for its repair, or has it. */
export const DAMAGED = "-damaged";
/** This file stands beside the store while it takes on a newer form. */
export const CHANGING = "-changing";

/** What people would have to wait for, if they opened it. */
export function workOn(folder: string): "repairing" | "changing" | undefined {
  const path = join(folder, STORE);
  if (existsSync(path + DAMAGED)) return "repairing";
  return existsSync(path + CHANGING) ? "changing" : undefined;
}
