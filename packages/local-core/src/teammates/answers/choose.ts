// Which answer a message gets. Who is asked for something that a colleague does better says
// so, and does it anyway.

import type { Script } from "../personas.ts";
import { languageOf } from "../spoken/language-of.ts";
import { say } from "../spoken/spoken.ts";
import { pageAnswer } from "./code.ts";
import { spreadsheetAnswer } from "./numbers.ts";
import { planAnswer } from "./plans.ts";
import { chosenReminder, reminderAnswer } from "./reminder.ts";
import type { Answer, Question, Reply } from "./reply.ts";
import { otherAnswer } from "./small-talk.ts";
import { newServerAnswer, toolAnswer } from "./tools.ts";
import { nameOfExpert, topicOf } from "./topics.ts";
import { announcementAnswer, briefAnswer, slidesAnswer } from "./words.ts";

/** They hold the same whatever was asked for, and so answer only what is about that launch. */
const ofLaunchWeek: ReadonlySet<Answer> = new Set([
  announcementAnswer,
  briefAnswer,
  pageAnswer,
  planAnswer,
  slidesAnswer,
  spreadsheetAnswer,
]);

/** People name the matter in several ways: the launch, its week, and the meeting on Monday. */
const isOfLaunch =
  /\b(?:launch|week|monday)\b|lanzamiento|lan[cç]amento|semana|lunes|segunda|发布|發佈|[周週]|ローンチ|月曜|출시|월요일|주간|เปิดตัว|สัปดาห์|วันจันทร์/i;

export function replyTo(asked: Question): Reply {
  const content = asked.content.replace(/[@＠][^\s,.:!?]+[\s,.:]*/gu, "").trim();
  const chosen = chosenReminder(asked);
  if (chosen) return chosen;
  const found = topicOf(content, asked.locale);
  const locale = found?.locale ?? languageOf(content, asked.locale);
  const question = { ...asked, locale };
  const tool = toolAnswer({ ...question, content }) ?? newServerAnswer({ ...question, content });
  if (tool) return tool;
  if (!found) return otherAnswer(question);
  const { answer, expert } = found.topic;
  const isElsewhere = ofLaunchWeek.has(answer) && !found.ask && !isOfLaunch.test(content);
  if (isElsewhere) return otherAnswer({ ...question, isStuck: true });
  const reply = answer({ ...question, content });
  const name = expert !== question.script && nameOfExpert(found.topic);
  // A question back is no start.
  const isQuestion = reply.wish || reply.blocks?.some(({ type }) => type === "notice");
  const isStart = reply.text !== "" && !isQuestion;
  // Anybody can look at the clock.
  return name && isStart && question.script !== "general" && answer !== reminderAnswer
    ? { ...reply, text: `${say(locale, "other.better", { name })}\n\n${reply.text}` }
    : reply;
}

/** Who would know best, when anybody does. */
export function expertFor(content: string): Script | undefined {
  return topicOf(content, "en")?.topic.expert;
}
