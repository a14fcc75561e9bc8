// An application tells where its person is, whenever they come to it. Reminders go by the clocks
// there, at this core and at the services that the person visits, and messages are read there.

import { isValidTimeZone } from "@orvane/protocol/time-zones";
import type { Call, Command } from "../call.ts";
import type { Changes } from "../changes.ts";
import type { ReadWhenSeen } from "../conversation/read-when-seen.ts";
import { fail } from "../failure.ts";
import { text } from "../input.ts";
import type { Services } from "../visited-services/services.ts";
import type { ScheduledTasks } from "./scheduled-tasks.ts";

export interface PlaceNeeds {
  readonly readWhenSeen: ReadWhenSeen;
  readonly tasks: ScheduledTasks;
  readonly services: Services | undefined;
}

export const setTimeZone: Command<"settings.setTimeZone", PlaceNeeds> = (call, args, changes) => {
  const { tasks, services } = call.core;
  const timeZone = text(args, "timeZone").trim();
  if (!isValidTimeZone(timeZone)) fail("validation", "invalid_argument", "There is no such zone");
  if (call.caller.isHere) {
    tasks.moveComputer(timeZone, changes);
    changes.afterwards(() => services?.moveTo(timeZone));
  } else {
    tasks.movePerson(call.account.id, timeZone, changes);
    noteComputer(call, changes);
  }
};

/** A window in front at another computer of theirs no longer means that they read along. */
function noteComputer({ core, store, account, caller }: Call<PlaceNeeds>, changes: Changes): void {
  const { signIn } = caller;
  if (account.last_sign_in === signIn) return;
  store.run("UPDATE accounts SET last_sign_in = ? WHERE id = ?", signIn, account.id);
  for (const other of core.callers)
    if (other.accountId === account.id) other.open.isLeft = other.signIn !== signIn;
  // Each of their computers tells when something is done there again.
  changes.tellPerson(account.id, "settings", "person_moved");
  changes.afterwards(() => core.readWhenSeen.now(caller));
}
