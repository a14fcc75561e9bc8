// Work that a model hands on: to colleagues, each in a conversation of their own with the
// same person, or to itself at a later time.

import { clockText, timeZoneOf } from "../../account/time-zone.ts";
import type { CoreBase, CoreWith } from "../../core-base.ts";
import { requireRoomForJobs } from "../../house-rules.ts";
import type { AgentRow } from "../../store/rows.ts";
import { mayTalkTo } from "../../workspace/agents.ts";
import { isAskedByPerson, keeperOf } from "../asker.ts";
import { plainName } from "../names.ts";
import { comesOftenADay, isFrequent, momentOf, nextTime } from "../schedule.ts";
import type { ScheduledTasks } from "../scheduled-tasks.ts";
import { personLocale } from "../spoken/spoken.ts";
import type { When } from "../task-times.ts";
import { jobTimes, type Reader, whenText } from "../when-text.ts";
import type { PlannedTask } from "../wish.ts";
import { filesToHandOn } from "./attachments.ts";
import { colleaguesOf } from "./colleagues.ts";
import type { MadeThings } from "./made-things.ts";
import type { Task } from "./mind.ts";
import { type Beyond, done, list, listOf, type OwnTool, record, text } from "./tool-schema.ts";

/**
 * Compared with the colleagues found, not with the names written. The error where it is checked
 * says "five" in words, so the two have to change together.
 */
const MOST_COLLEAGUES = 5;
const MOST_TASKS = 10;
/** Each time costs an answer: so many are as good as no end. */
const MOST_FREQUENT_TIMES = 100;

export function handingOn(core: CoreBase, task: Task, made: MadeThings, beyond: Beyond): OwnTool[] {
  // Nobody hands on what a colleague handed to them: it would never end.
  return isAskedByPerson(core.store, task) ? [asking(core, task, made, beyond)] : [];
}

/** How a model writes a time. */
export const scheduleGuide =
  'For once, the schedule is the moment, as in "2027-03-05T08:00". For again and again it has five fields: minute, hour, day of the month, month, weekday, as in "0 9 * * 1" or "*/30 * * * *"; "0 9 L * *" is the last day of each month.';

/** What was planned is shown in the person's words for times, whatever the model says of it. */
export const plannedFor = (job: PlannedTask, reader: Reader): string =>
  `${job.title} · ${jobTimes(job, reader, Date.now())}`;

/**
 * Keeper, time zone and locale are read once, when the tool is built, so that its description, the
 * checks and the planned job go by the same clock. A run refuses bad times first, then too many
 * jobs, then looks for a twin, and only then passes the job to `beyond`.
 */
export function scheduling(
  core: CoreWith<{ tasks: ScheduledTasks }>,
  task: Task,
  beyond: Beyond,
): OwnTool {
  const { store } = core;
  const keeperId = keeperOf(store, task);
  const timeZone = timeZoneOf(store, keeperId);
  const locale = personLocale(core, keeperId);
  // Lives as long as this tool object. What is refused or already planned does not raise it.
  let count = 0;
  return {
    name: "schedule_task",
    description: `Has you do something later, once or again and again, by the person's clock (${timeZone}). ${scheduleGuide} Where the person left open which time they mean, ask them first. Then, you reach this person alone: no group, and no colleague, so plan nothing that needs them. To move or end what is planned, use change_task.`,
    parameters: record(
      {
        title: text(),
        prompt: text("What you are told to do then"),
        schedule: text(),
        times: { type: "integer", minimum: 1, description: "How often in all" },
      },
      "title",
      "prompt",
      "schedule",
    ),
    run: async ({ title, prompt, schedule, times }) => {
      const { when, next } = timeFrom(schedule, timeZone);
      const repeat = times === undefined ? undefined : Number(times);
      // With `times` of 1, a schedule that comes again is kept as a single moment: "0 9 * * 1"
      // becomes kind "once", at the next Monday, 9:00.
      const isOnce = when.kind === "once" || repeat === 1;
      // Gets the schedule as it was written, even where `times` makes it a single moment, so one
      // that nobody could read is refused then too.
      requireEnd(when, repeat ?? null, { locale, timeZone });
      if (count >= MOST_TASKS) throw new Error("You have planned enough for one answer");
      requireRoomForJobs(core, keeperId);
      const planned: PlannedTask = {
        title: String(title),
        prompt: String(prompt),
        locale,
        ...(isOnce ? { kind: "once", at: next } : { ...when, ...(repeat && { repeat }) }),
      };
      // Whoever forgot it would have it done twice from then on.
      const isKnown = core.tasks
        .plannedBy(task.agent.id, keeperId)
        .some(
          (known) =>
            known.enabled === 1 &&
            known.prompt === planned.prompt &&
            known.repeat === (isOnce ? 1 : (repeat ?? null)) &&
            (planned.kind === "once"
              ? known.run_at === planned.at
              : known.run_at === null && known.schedule === planned.schedule),
        );
      // Title and locale are not compared: a new title alone makes no second job. A paused job is
      // no twin, since only enabled ones count. This is an answer and not an error, for what the
      // model wanted is already so.
      if (isKnown) return "That is planned already.";
      const first = isOnce ? "" : "first ";
      const told = done(
        `It is planned, ${first}for ${clockText(next, timeZone)}. ${heardBy} They can pause or delete it under [Your scheduled jobs](/app/scheduled).`,
        `${plannedFor(planned, { locale, timeZone })}: ${planned.prompt}`,
      );
      // Counted before `beyond` is called, so that the job uses up its place whatever comes of it
      // there.
      count += 1;
      return beyond({ kind: "job", job: planned }, told);
    },
  };
}

/**
 * Stands below the function that uses it, which works because it is read only when the tool runs,
 * after the module has loaded.
 */
const heardBy =
  "You will tell this person alone, in a conversation of your own: if a group was to hear it, or a colleague to work on it, say that you can't do that.";

/** Nobody has an eye on what goes on all night. */
export function requireEnd(when: When, times: number | null, reader: Reader): void {
  const now = Date.now();
  const { timeZone } = reader;
  // A single moment, or a schedule that comes seldom in a day, needs neither an end nor a check of
  // its wording.
  if (when.kind === "once" || !comesOftenADay(when.schedule, now, timeZone)) return;
  // A number that is too high counts like none at all: 100 times is an end, 101 is not.
  const isEndless = times === null || times > MOST_FREQUENT_TIMES;
  if (isEndless && isFrequent(when.schedule, now, timeZone))
    throw new Error(
      `What comes more often than every 15 minutes needs an end: plan it with "times", up to ${MOST_FREQUENT_TIMES}`,
    );
  // Getting the schedule back unchanged means that no words were found for it, and the person
  // would see the bare five fields.
  if (whenText(when, reader, now) === when.schedule)
    throw new Error(
      'Nobody could read how often that is. Write it as in "0 9,18 * * *" or "*/30 * * * *"',
    );
}

/** What a model wrote as a time, and when it first comes. */
export function timeFrom(
  schedule: unknown,
  timeZone: string,
): { readonly when: When; readonly next: number } {
  const written = String(schedule).trim();
  const now = Date.now();
  const moment = momentFrom(written, timeZone);
  // Whatever does not have the shape of a date is read as a repeating schedule, so `moment` also
  // decides the kind below.
  const next = moment ?? nextTime(written, now, timeZone);
  if (next === null) throw new Error("That schedule never comes round");
  // A moment equal to now has passed too. The error tells the time on the person's clock, so that
  // the model can reckon anew.
  if (next <= now) throw new Error(`That has passed: it is ${clockText(now, timeZone)}`);
  const when: When =
    moment === undefined ? { kind: "often", schedule: written } : { kind: "once", at: moment };
  return { when, next };
}

/** A time without an offset is what the person's clock shows. */
function momentFrom(written: string, timeZone: string): number | undefined {
  // Without a match, the empty list leaves all parts undefined, and `year` alone shows it. Seconds
  // are allowed but not captured: "2027-03-05T08:00:30" without an offset means 08:00.
  const [, year, month, day, hour, minute, offset] =
    /^(\d{4})-(\d\d)-(\d\d)[T ](\d\d):(\d\d)(?::\d\d(?:\.\d+)?)?(Z|[+-]\d\d:?\d\d)?$/.exec(
      written,
    ) ?? [];
  if (year === undefined) return undefined;
  // With an offset, the person's time zone plays no part: "2027-03-05 08:00+01:00" is 07:00 UTC.
  // An impossible date parses to NaN, which becomes undefined here, and `timeFrom` then tries the
  // text as a schedule.
  if (offset !== undefined) return Date.parse(written.replace(" ", "T")) || undefined;
  // The defaults only satisfy the types, since a match has all five parts. The month stays as
  // written, 3 for March, and not counted from zero as in a Date.
  const [y = 0, m = 0, d = 0, h = 0, min = 0] = [year, month, day, hour, minute].map(Number);
  const wall = { year: y, month: m, day: d, hour: h, minute: min };
  return momentOf(wall, timeZone);
}

function asking(core: CoreBase, task: Task, made: MadeThings, beyond: Beyond): OwnTool {
  return {
    name: "hand_to_teammates",
    description:
      "Gives colleagues a task of their own. Each answers the person in a new conversation; you hear of it only if they can't.",
    parameters: record(
      {
        names: listOf(text()),
        message: text("All that they need to know"),
        files: {
          ...listOf(text()),
          description:
            "Names of other files that they need, from this conversation or made just now. Those of the question go along by themselves.",
        },
      },
      "names",
      "message",
    ),
    run: async ({ names, message, files }) => {
      // The notices serve as the memory of having handed on. `made.clear()` empties them when a
      // new message begins, and this check passes again.
      if (made.notices.some(({ key }) => key === "sent_to_agents"))
        return "You have handed on enough for one answer.";
      const ownerId = task.place.conversation.owner_id ?? "";
      // Filtered before any name is compared, so that the errors below list only colleagues whom
      // this person may talk to.
      const colleagues = colleaguesOf(core.store, task).filter((one) => mayTalkTo(one, ownerId));
      const wanted = [...new Set(list(names).map(String))];
      const isCalled = ({ callsign }: AgentRow, name: string) =>
        plainName(callsign) === plainName(name);
      // One unknown name stops the whole errand before anything is passed on, which is what lets
      // the error say that nobody has it yet.
      const unknown = wanted.filter((name) => !colleagues.some((one) => isCalled(one, name)));
      const there = colleagues.map(({ callsign }) => callsign).join(", ");
      if (unknown.length > 0)
        throw new Error(
          `Nobody has it yet, since there is no ${unknown.join(", and no ")}. There are: ${there}. Tell the person whom you couldn't ask`,
        );
      // Goes through the colleagues and not the names, so two spellings of one callsign choose
      // that colleague once. Should two colleagues share a plain callsign, one name chooses both.
      const chosen = colleagues.filter((one) => wanted.some((name) => isCalled(one, name)));
      if (chosen.length === 0 || chosen.length > MOST_COLLEAGUES)
        throw new Error(`Name one to five of: ${there}`);
      const named = list(files).map(String);
      // What was made for this answer goes before older files: a name found here is not looked for
      // in the conversation.
      const brought = (made.reply.files ?? []).filter(({ name }) => named.includes(name));
      const others = named.filter((name) => !brought.some((file) => file.name === name));
      // Called even when `others` is empty, because the files of the question go along unnamed.
      // Files just made carry no key, only their name.
      const along = [
        ...filesToHandOn(core, task, others).map(({ name, key }) => ({ name, key })),
        ...brought.map(({ name }) => ({ name })),
      ];
      const to = chosen.map(({ id, callsign }) => ({ agentId: id, callsign }));
      const withFiles = along.map(({ name }) => name).join(", ");
      return beyond(
        { kind: "errand", to, message: String(message), files: along },
        done(
          `${to.map(({ callsign }) => callsign).join(", ")} got it, ${withFiles ? `with ${withFiles}` : "without any file"}.`,
        ),
      );
    },
  };
}
