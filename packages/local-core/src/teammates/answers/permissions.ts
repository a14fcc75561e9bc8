// What a teammate asks before it does it.

import { homedir } from "node:os";
import { colleague, setupCard } from "../bring-up.ts";
import { say } from "../spoken/spoken.ts";
import type { Answer } from "./reply.ts";

/**
 * The first check that holds decides: a service, then a group, then a connected computer. The
 * setup card therefore appears only in a conversation outside groups, away from the service, while
 * no computer is connected. folderAnswer relies on this order, too.
 */
export const setupAnswer: Answer = ({ hasComputer, atService, inGroup, locale }) => {
  if (atService) return { text: say(locale, "computer.at_service") };
  if (inGroup) return { text: say(locale, "other.alone") };
  if (hasComputer) return { text: say(locale, "computer.connected") };
  return { text: say(locale, "computer.connect"), blocks: [setupCard("computer")] };
};

/**
 * With a computer, this returns a wish to list the home directory of the account that runs this
 * process. Without one, setupAnswer supplies the card, and the text behind the spread replaces
 * only its words.
 */
export const folderAnswer: Answer = (question) => {
  const { locale, atService, inGroup, hasComputer } = question;
  const path = homedir();
  if (atService || inGroup) return setupAnswer(question);
  if (!hasComputer) return { ...setupAnswer(question), text: say(locale, "computer.missing") };
  return {
    text: say(locale, "computer.folder"),
    wish: { kind: "computer", tool: "list_dir", summary: "", input: { path }, isScripted: true },
  };
};

export const newTeammateAnswer: Answer = (question) =>
  question.inGroup
    ? { text: say(question.locale, "other.alone") }
    : { text: say(question.locale, "teammate"), ...colleague.card("researcher", question) };

/**
 * In a group at the service, the text for the service wins, because that check comes first.
 */
export const modelAnswer: Answer = ({ atService, inGroup, locale }) => {
  if (atService) return { text: say(locale, "way.scripted_service") };
  if (inGroup) return { text: say(locale, "other.alone") };
  return { text: say(locale, "way.scripted_here"), blocks: [setupCard("model")] };
};
