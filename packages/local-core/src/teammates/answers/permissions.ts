// What a teammate asks before it does it.

import { homedir } from "node:os";
import { knownServers } from "@orvane/connectors";
import { account, setupCard } from "../bring-up.ts";
import { say } from "../spoken/spoken.ts";
import type { Answer, Question, Reply } from "./reply.ts";
import { exampleOf, toolFor } from "./tools.ts";

/** Whoever connected such a service has a tool for it; the others are asked to connect one. */
function withService(
  question: Question,
  purpose: RegExp,
  missing: "tool.post" | "tool.calendar",
): Reply {
  const { tools, locale } = question;
  const found = toolFor(tools, purpose);
  if (found) {
    const { title } = found.account;
    return { text: say(locale, "tool.can", { title, example: exampleOf(found) }) };
  }
  const names = knownServers.map(({ title }) => title);
  const known = new Intl.ListFormat(locale, { type: "disjunction" }).format(names);
  return { text: say(locale, missing, { known }), ...account.card("other", question) };
}

export const postAnswer: Answer = (question) =>
  withService(question, /\b(?:send|post|create) (?:a )?(?:chat )?message\b/i, "tool.post");

export const calendarAnswer: Answer = (question) =>
  withService(question, /\b(?:create|insert|add) (?:calendar )?event\b/i, "tool.calendar");

export const setupAnswer: Answer = ({ content, hasComputer, atService, locale }) => {
  if (atService) return { text: say(locale, "computer.at_service") };
  const isBrowser =
    /\b(?:browser|tabs?|navegador)\b|浏览器|瀏覽器|ブラウザ|브라우저|เบราว์เซอร์/i.test(content);
  const kind = isBrowser ? "browser" : "computer";
  if (hasComputer && kind === "computer") return { text: say(locale, "computer.connected") };
  return {
    text: say(locale, "computer.connect"),
    blocks: [setupCard(kind)],
  };
};

export const folderAnswer: Answer = (question) => {
  const { locale } = question;
  const path = homedir();
  if (question.atService) return setupAnswer(question);
  if (!question.hasComputer && !question.inGroup)
    return { ...setupAnswer(question), text: say(locale, "computer.missing") };
  return {
    text: say(locale, "computer.folder"),
    wish: { kind: "computer", tool: "list_dir", summary: "", input: { path }, isScripted: true },
  };
};
