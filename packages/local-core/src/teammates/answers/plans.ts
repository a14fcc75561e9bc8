/*
 * Answers from fixed texts in the locale of the question, with no model involved. The plan is text
 * alone, whoever asks. The other two add a card, but in groups they give only text.
 */
import { colleague, setupCard } from "../bring-up.ts";
import { say } from "../spoken/spoken.ts";
import type { Answer } from "./reply.ts";

export const planAnswer: Answer = ({ locale }) => ({ text: say(locale, "plan") });

export const newTeammateAnswer: Answer = (question) =>
  question.inGroup
    ? { text: say(question.locale, "other.alone") }
    : { text: say(question.locale, "teammate"), ...colleague.card("researcher", question) };

/**
 * Only the last case carries the setup card.
 */
export const modelAnswer: Answer = ({ atService, inGroup, locale }) => {
  if (atService) return { text: say(locale, "way.scripted_service") };
  if (inGroup) return { text: say(locale, "other.alone") };
  return { text: say(locale, "way.scripted_here"), blocks: [setupCard("model")] };
};
