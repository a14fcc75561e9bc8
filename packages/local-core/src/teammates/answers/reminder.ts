// Reminders. What isn't plain is asked about: one that comes at the wrong time costs people
// more than none at all.

import { withoutCardMark } from "@orvane/protocol/card-answer";
import { lineBeginning } from "@orvane/protocol/cut-text";
import { mostOfOne } from "../../house-rules.ts";
import { together } from "../spoken/spoken.ts";
import { readCorrection } from "../when/correction.ts";
import { reckon, type When } from "../when/reckon.ts";
import { type ReminderRequest, readRequest, timesMeant } from "../when/request.ts";
import { type Reader, requestText, whenText } from "../when/wording.ts";
import { choiceCard } from "./choice-card.ts";
import { reminderText } from "./reminder-texts.ts";
import type { Answer, Question, Reply } from "./reply.ts";

const MOST_CHOICES = 4;

const requestIn = (content: string) => readRequest(withoutCardMark(content));

export const isReminder = (content: string): boolean => requestIn(content) !== undefined;

export const reminderAnswer: Answer = (question) => {
  const request = requestIn(question.content);
  if (!request) return { text: "" };
  const now = Date.now();
  const { locale, what } = request;
  if (request.isRefusal) return { text: reminderText(locale, "where") };
  const reader = { locale, timeZone: question.timeZone };
  if (request.isSeveral) {
    const example = requestText(tomorrow(now, reader), reminderText(locale, "sample"), reader, now);
    return { text: reminderText(locale, "ask_each", { example: plainly(example) }) };
  }
  const found = timesMeant(request, now, question.timeZone);
  const [when] = found;
  if (what === "") {
    const said = when ?? tomorrow(now, reader);
    const example = requestText(said, reminderText(locale, "sample"), reader, now);
    return { text: reminderText(locale, "ask_what", { example: plainly(example) }) };
  }
  if (!when) return askWhen(request, reader, now, question);
  const isAlone = question.inGroup || request.isForOthers;
  const alone = isAlone ? [reminderText(locale, "alone")] : [];
  if (found.length > 1 || !request.isSure) {
    const whether = when.kind === "often" ? "ask_whether" : "ask_then";
    const asked = request.isSure || found.length > 1 ? "ask_which" : whether;
    return {
      text: together(...alone, reminderText(locale, asked)),
      ...choices(found, what, reader, now, question),
    };
  }
  if (question.isBookFull)
    return { text: reminderText(locale, "is_full", { count: String(mostOfOne.jobs) }) };
  const words = whenText(when, reader, now);
  const booked = reminderText(locale, "booked", {
    when: words.charAt(0).toLocaleUpperCase(locale) + words.slice(1),
    what: plainly(what),
  });
  // A service's workspace is never closed.
  const rest = question.atService ? [] : [reminderText(locale, "only_open")];
  const text = together(booked, ...alone, ...rest);
  const task = { title: lineBeginning(what), prompt: what, locale, isReminder: true as const };
  return { text, tasks: [{ ...task, ...when }] };
};

/** "Forget it" and "make that at four", right after a reminder was booked. */
export function correctionAnswer({ content, booked, timeZone }: Question): Reply | undefined {
  const now = Date.now();
  const found = booked && readCorrection(content, booked.when, now, timeZone);
  if (!found) return undefined;
  const { locale, prompt } = booked;
  const what = plainly(prompt);
  if (found.kind === "off")
    return { text: reminderText(locale, "off", { what }), corrects: { ...booked, isOff: true } };
  const when = whenText(found.when ?? booked.when, { locale, timeZone }, now);
  const values = { when: when.charAt(0).toLocaleUpperCase(locale) + when.slice(1), what };
  return found.when
    ? {
        text: reminderText(locale, "moved", values),
        corrects: { ...booked, when: found.when, isOff: false },
      }
    : { text: reminderText(locale, "kept", values) };
}

function askWhen(
  { locale, what, hasTimes }: ReminderRequest,
  reader: Reader,
  now: number,
  question: Question,
): Reply {
  const examples: readonly When[] = [
    tomorrow(now, reader),
    { kind: "often", schedule: "0 9 * * 1" },
  ];
  const matter = hasTimes ? reminderText(locale, "sample") : what;
  const [example = ""] = examples.map((when) => requestText(when, matter, reader, now));
  return {
    text: reminderText(locale, "ask_when", { example: plainly(example) }),
    ...(hasTimes ? {} : choices(examples, what, reader, now, question)),
  };
}

const tomorrow = (now: number, { timeZone }: Reader): When =>
  reckon(
    [
      { kind: "day", days: 1 },
      { kind: "clock", hour: 9, minute: 0, of24: true },
    ],
    now,
    timeZone,
  )[0] ?? { kind: "often", schedule: "0 9 * * *" };

/** One press says it all again, with nothing left open. In a group, a card only shows. */
function choices(
  found: readonly When[],
  what: string,
  reader: Reader,
  now: number,
  { inGroup }: Question,
): Partial<Reply> {
  const labels = found.slice(0, MOST_CHOICES).map((when) => requestText(when, what, reader, now));
  return choiceCard(labels, inGroup);
}

/** The text reads as it was written, and never as markup. */
export const plainly = (text: string) => text.replace(/[*_`[\]\\<>]/g, "\\$&");
