// Which answer a message gets: the first line that fits. Who is asked for something
// that a colleague does better says so, and does it anyway.

import { personas, type Script } from "../personas.ts";
import { codeAnswer, pageAnswer, reviewAnswer, sqlAnswer } from "./code.ts";
import { priceAnswer, spreadsheetAnswer, weekAnswer } from "./numbers.ts";
import { calendarAnswer, folderAnswer, postAnswer, setupAnswer } from "./permissions.ts";
import { helpAnswer, newTeammateAnswer, planAnswer } from "./plans.ts";
import { isReminder, reminderAnswer } from "./reminder.ts";
import type { Answer, Question, Reply } from "./reply.ts";
import { choiceAnswer, fileAnswer, helloAnswer, otherAnswer, thanksAnswer } from "./small-talk.ts";
import { newServerAnswer, toolAnswer, toolListAnswer } from "./tools.ts";
import { trophyAnswer } from "./trophy.ts";
import { inviteAnswer, looksAnswer, scriptedAnswer, searchAnswer } from "./ways.ts";
import { announcementAnswer, briefAnswer, shorterAnswer, slidesAnswer } from "./words.ts";

const brokenTurn: Answer = () => ({ text: "", error: "internal" });

type Pattern = Pick<RegExp, "test">;

const lines: readonly (readonly [Pattern, Answer, Script?])[] = [
  // Also the one that somebody chose on a card.
  [{ test: isReminder }, reminderAnswer, "guide"],
  [/^\[ui-submit\b/, choiceAnswer],
  [/\bfail(?:ed)? (?:this |on )?(?:turn|purpose)\b/i, brokenTurn],
  [/\b(?:what|which|list|show)\b.*\btools\b/i, toolListAnswer],
  [/\bwhat can (?:you|i|we)\b|^help\b|who are you/i, helpAnswer],
  [/\binvit(?:e|ing|ation)\b/i, inviteAnswer],
  [
    /\b(?:theme|(?:dark|light) mode|(?:text|font) size|(?:larger|smaller|bigger) text)\b/i,
    looksAnswer,
  ],
  [/\b(?:set ?up|choose|change|use|connect|which)\b.*\bmodel\b/i, scriptedAnswer],
  [/\b(?:new|another|more) (?:teammate|agent|colleague)s?\b|\bhire\b/i, newTeammateAnswer],
  [/\bmy (?:home )?folder\b|\bon my computer\b/i, folderAnswer, "engineer"],
  [/\bconnect (?:my|this|the) (?:computer|mac|pc|laptop|browser)\b/i, setupAnswer, "engineer"],
  [/\b(?:calendar|meeting room|appointment)\b/i, calendarAnswer, "guide"],
  [/\b(?:post|send) (?:it|this|that) (?:to|in) (?:the )?(?:team|chat|channel|#)/i, postAnswer],
  [/\b(?:slides?|presentation|deck|pptx)\b/i, slidesAnswer, "writer"],
  [/\b(?:spreadsheet|excel|xlsx|workbook)\b/i, spreadsheetAnswer, "analyst"],
  [/\bpric(?:e|es|ing)\b|\bwhat if\b/i, priceAnswer, "analyst"],
  [/\b(?:one page|one-page|brief|document|docx|memo)\b/i, briefAnswer, "writer"],
  [/\b(?:announce\w*|press|newsletter|post|e-?mail)\b/i, announcementAnswer, "writer"],
  [/\b(?:shorter|rewrite|edit|proofread|draft)\b/i, shorterAnswer, "writer"],
  [/\b(?:3-?d|trophy)\b/i, trophyAnswer, "engineer"],
  [/\b(?:web ?page|page|website|site|html)\b/i, pageAnswer, "engineer"],
  [/\b(?:bug|fix|review|diff|wrong)\b/i, reviewAnswer, "engineer"],
  [/\b(?:sql|query|database)\b/i, sqlAnswer, "engineer"],
  [/\b(?:code|function|helper|typescript|javascript|script|retry)\b/i, codeAnswer, "engineer"],
  [/\b(?:plan|steps?|to-?dos?|schedule|organi[sz]e)\b/i, planAnswer, "guide"],
  [/\b(?:numbers?|chart|report|metrics?|sign-?ups?|how did|week)\b/i, weekAnswer, "analyst"],
  [/^(?:please )?(?:find|search|look for)\b|\bwhere (?:is|are|did)\b/i, searchAnswer],
  [/^(?:hi|hello|hey|good (?:morning|afternoon|evening))\b/i, helloAnswer],
  [/\b(?:thanks?|thank you|great|perfect|nice)\b/i, thanksAnswer],
];

/** They hold the same whatever was asked for. */
const ofLaunchWeek: ReadonlySet<Answer> = new Set([
  announcementAnswer,
  briefAnswer,
  pageAnswer,
  planAnswer,
  slidesAnswer,
  spreadsheetAnswer,
]);
const sampleNote =
  "(This one is about our launch week: my answers were written beforehand. It shows how I'd go about yours.)";

/** Whoever pastes a long text says first what they want; some patterns cost its length squared. */
const MOST_LOOKED_AT = 2000;

const lineFor = (content: string) => {
  const beginning = content.slice(0, MOST_LOOKED_AT);
  return lines.find(([pattern]) => pattern.test(beginning));
};

export function replyTo(question: Question): Reply {
  const content = question.content.replace(/[@＠][^\s,.:!?]+[\s,.:]*/gu, "").trim();
  if (content === "" && question.files.length > 0) return fileAnswer(question);
  const tool = toolAnswer({ ...question, content }) ?? newServerAnswer({ ...question, content });
  if (tool) return tool;
  const found = lineFor(content);
  if (!found) return (question.files.length > 0 ? fileAnswer : otherAnswer)(question);
  const [, answer, expert] = found;
  const written = answer({ ...question, content });
  const isElsewhere = ofLaunchWeek.has(answer) && !/\b(?:launch|week|monday)\b/i.test(content);
  const reply = isElsewhere ? { ...written, text: `${written.text}\n\n${sampleNote}` } : written;
  const better = expert !== question.script && personas.find(({ script }) => script === expert);
  // A question back is no start.
  const isQuestion = reply.wish || reply.blocks?.some(({ type }) => type === "notice");
  const isStart = reply.text !== "" && !isQuestion;
  // Anybody can look at the clock.
  return better && isStart && question.script !== "general" && answer !== reminderAnswer
    ? {
        ...reply,
        text: `${better.callsign} does this better than I do, but here's a start.\n\n${reply.text}`,
      }
    : reply;
}

/** Who would know best, when anybody does. */
export function expertFor(content: string): Script | undefined {
  return lineFor(content)?.[2];
}
