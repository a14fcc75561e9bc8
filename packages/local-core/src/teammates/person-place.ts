// An application tells where its person is, whenever they come to it. Reminders go by the clocks
// there, at this core and at the services that the person visits, and messages are read there.

import { isValidTimeZone } from "@orvane/protocol/time-zones";
import { noteWhereabouts, type WhereaboutsNeeds } from "../account/whereabouts.ts";
import type { Command } from "../call.ts";
import { fail } from "../failure.ts";
import { text } from "../input.ts";
import type { Services } from "../visited-services/services.ts";
import type { ScheduledTasks } from "./scheduled-tasks.ts";

export interface PlaceNeeds extends WhereaboutsNeeds {
  readonly tasks: ScheduledTasks;
  readonly services: Services | undefined;
}

export const setTimeZone: Command<"settings.setTimeZone", PlaceNeeds> = (call, args, changes) => {
  const { tasks, services } = call.core;
  const timeZone = text(args, "timeZone");
  if (!isValidTimeZone(timeZone)) fail("validation", "invalid_argument", "There is no such zone");
  if (call.caller.isHere) {
    tasks.moveComputer(timeZone, changes);
    changes.afterwards(() => services?.moveTo(timeZone));
  } else {
    tasks.movePerson(call.account.id, timeZone, changes);
    noteWhereabouts(call.core, call.caller, changes);
  }
};
