// Where people are, as their applications tell. Who never told is where the core runs.

import { localTimeZone } from "@orvane/protocol/time-zones";
import type { Store } from "../store/store.ts";

export function timeZoneOf(store: Store, accountId: string): string {
  const told = store.value<string | null>("SELECT time_zone FROM accounts WHERE id = ?", accountId);
  return told ?? localTimeZone();
}

/** The time where somebody is, for those who reckon with it. */
export function clockText(at: number, timeZone: string): string {
  const time = new Date(at).toLocaleString("en-GB", {
    timeZone,
    dateStyle: "full",
    timeStyle: "long",
  });
  return `${time} (${timeZone})`;
}
