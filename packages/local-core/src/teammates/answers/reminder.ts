// Reminders. One that comes at the wrong time costs people more than none at all: so whoever asks
// for one gets a card, and what is booked is what they saw there.

import { lineBeginning } from "@orvane/protocol/cut-text";
import { mostOfOne } from "../../house-rules.ts";
import { say, together } from "../spoken/spoken.ts";
import { whenText } from "../when-text.ts";
import { reminderCard, timeChosen } from "./reminder-card.ts";
import { languageOfRequest, readRequest } from "./reminder-request.ts";
import type { Answer, Question, Reply } from "./reply.ts";

const nothingChosen = { soon: "", day: "", hour: "", minute: "0" };

/** The word for it also tells the language in which its time is written. */
export function askedReminder(question: Question): Reply | undefined {
  const locale = languageOfRequest(question.content, question.locale);
  return locale === undefined ? undefined : reminderAnswer({ ...question, locale });
}

export const reminderAnswer: Answer = ({ content, locale, timeZone, inGroup }) => {
  if (inGroup) return { text: say(locale, "other.alone") };
  const [reader, now] = [{ locale, timeZone }, Date.now()];
  const fields = readRequest(content, reader, now);
  return { text: say(locale, "reminder.ask"), card: reminderCard(fields, reader, now) };
};

/** The answer to a card of reminders. */
export function chosenReminder({ card, timeZone, ...question }: Question): Reply | undefined {
  const locale = card?.initial.reminderLocale;
  if (!card || typeof locale !== "string") return undefined;
  const { messageId, initial, chosen, isBooked } = card;
  const what = String(chosen.what ?? initial.what ?? "").trim();
  const told = { what: plainly(what) };
  if (chosen.soon === "off")
    return { text: say(locale, "reminder.off", told), corrects: { toldIn: messageId, to: "off" } };
  const [reader, now] = [{ locale, timeZone }, Date.now()];
  const when = what === "" ? undefined : timeChosen(chosen, timeZone, now);
  if (!when) {
    return {
      text: say(locale, "reminder.not_ahead"),
      card: reminderCard({ ...nothingChosen, what }, reader, now, { isBooked, isOpen: true }),
      ...(isBooked && { corrects: { toldIn: messageId, to: "same" } }),
    };
  }
  if (!isBooked && question.isBookFull)
    return { text: say(locale, "reminder.is_full", { count: String(mostOfOne.jobs) }) };
  const words = whenText(when, reader, now);
  const values = { ...told, when: words.charAt(0).toLocaleUpperCase(locale) + words.slice(1) };
  const more = {
    card: reminderCard({ ...nothingChosen, what }, reader, now, { isBooked: true }),
  };
  if (isBooked)
    return {
      text: say(locale, "reminder.moved", values),
      corrects: { toldIn: messageId, to: when },
      ...more,
    };
  // A service's workspace is never closed.
  const rest = question.atService ? [] : [say(locale, "reminder.only_open")];
  const text = together(say(locale, "reminder.booked", values), ...rest);
  const task = { title: lineBeginning(what), prompt: what, locale, isReminder: true as const };
  return { text, tasks: [{ ...task, ...when }], ...more };
}

/** The text reads as it was written, and never as markup. */
export const plainly = (text: string) => text.replace(/[*_`[\]\\<>]/g, "\\$&");
