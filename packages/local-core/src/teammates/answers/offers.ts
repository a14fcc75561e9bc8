// What teammates can do without a model. Cards, profiles and empty conversations offer it, and each
// offer is found by the words on it. Whoever writes anything else is shown what there is.

import { type Ask, offersOf, personas, type Script } from "../personas.ts";
import { ways } from "../place-guide.ts";
import { saidIn, say } from "../spoken/spoken.ts";
import { codeAnswer, pageAnswer } from "./code.ts";
import { priceAnswer, spreadsheetAnswer, weekAnswer } from "./numbers.ts";
import { folderAnswer, modelAnswer, newTeammateAnswer, setupAnswer } from "./permissions.ts";
import { reminderAnswer } from "./reminder.ts";
import type { Answer, Question, Reply } from "./reply.ts";
import { toolListAnswer } from "./tools.ts";
import { announcementAnswer, briefAnswer, planAnswer, slidesAnswer } from "./words.ts";

/** It is the same for everybody, and nobody is to take it for their own. */
const sample =
  (answer: Answer): Answer =>
  (question) => {
    const reply = answer(question);
    return { ...reply, text: `${reply.text}\n\n${say(question.locale, "other.sample")}` };
  };

const answers: Readonly<Record<Ask, Answer>> = {
  help: (question) => {
    const others = asks.filter((ask) => ask !== "help");
    return offering(say(question.locale, "help", { name: question.firstName }), others, question);
  },
  plan: sample(planAnswer),
  reminder: reminderAnswer,
  announcement: sample(announcementAnswer),
  brief: sample(briefAnswer),
  slides: sample(slidesAnswer),
  week: weekAnswer,
  spreadsheet: sample(spreadsheetAnswer),
  price: priceAnswer,
  page: sample(pageAnswer),
  code: codeAnswer,
  folder: folderAnswer,
  tools: toolListAnswer,
  computer: setupAnswer,
  teammate: newTeammateAnswer,
  ways: ({ locale, atService }) => ({ text: ways(locale, atService === true) }),
  model: modelAnswer,
};

const asks = Object.keys(answers) as readonly Ask[];

/** These need a yes, or a card. In groups they are answered by the way to a conversation alone. */
const alone: readonly Ask[] = ["reminder", "folder", "computer", "teammate", "model"];

/** The week that a new workspace shows asks for these in words of its own. */
const askedBefore = ["brief", "page", "spreadsheet"] as const satisfies readonly Ask[];

const askedIn = (content: string, personLocale: string, isForUs = true) =>
  saidIn(content, asks, (ask) => `ask.${ask}`, personLocale) ??
  (isForUs ? saidIn(content, askedBefore, (ask) => `first.ask_${ask}`, personLocale) : undefined);

export function offeredAnswer(question: Question): Reply | undefined {
  const found = askedIn(question.content, question.locale);
  return found && answers[found.said]({ ...question, locale: found.locale });
}

export const withoutMentions = (content: string): string =>
  content.replace(/(?<!\S)[@＠][^\s,.:!?]+[\s,.:]*/gu, "").trim();

/** Who offers exactly this. "Can I have that as a spreadsheet?" may be for whoever thinks. */
export function offererOf(content: string, isForUs = true): Script | undefined {
  const found = askedIn(withoutMentions(content), "en", isForUs);
  return found && personas.find(({ asks: own }) => own.includes(found.said))?.script;
}

/** Nobody is to think that something else was understood, or done. */
export function otherAnswer(question: Question, before = ""): Reply {
  const offered = new Set<Ask>([...offersOf(question.script), "help", "model"]);
  return offering(before + say(question.locale, "other.again"), [...offered], question);
}

/** Pressed, each is said as it stands. In a group, nobody can press what is on a card. */
function offering(text: string, offered: readonly Ask[], question: Question): Reply {
  const { locale, inGroup, agentId = "" } = question;
  const possible = inGroup ? offered.filter((ask) => !alone.includes(ask)) : offered;
  const labels = possible.map((ask) => say(locale, `ask.${ask}`));
  if (!inGroup) {
    const button = { type: "button", action: "send", variant: "secondary" };
    const children = labels.map((label) => ({ ...button, label }));
    return { text, card: { children: [{ type: "row", children }] } };
  }
  const list = labels.map((label) => `- ${label}`).join("\n");
  const link = `/app/members/${encodeURIComponent(agentId)}`;
  return { text: [text, list, say(locale, "other.in_group", { link })].join("\n\n") };
}
