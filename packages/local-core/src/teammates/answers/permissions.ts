// What a teammate asks before it does it.

import { homedir } from "node:os";
import type { Answer, Question, Reply } from "./reply.ts";
import { exampleOf, toolFor } from "./tools.ts";

/** Whoever connected such a service has a tool for it; the others are asked to connect one. */
function withService({ tools }: Question, purpose: RegExp, title: string, intro: string): Reply {
  const found = toolFor(tools, purpose);
  if (found)
    return {
      text: `${found.account.title} can do that. Tell me what to write:\n\n${exampleOf(found)}`,
    };
  return { text: intro, wish: { kind: "request", ask: "connect", connector: "", title } };
}

export const postAnswer: Answer = (question) =>
  withService(
    question,
    /\b(?:send|post|create) (?:a )?(?:chat )?message\b/i,
    "Team chat",
    "Gladly. I'd have to reach your team chat for that, and nobody has connected one yet.",
  );

export const calendarAnswer: Answer = (question) =>
  withService(
    question,
    /\b(?:create|insert|add) (?:calendar )?event\b/i,
    "Calendar",
    "Gladly. I'd have to see your calendar for that, and nobody has connected one yet.",
  );

/** The card itself knows how this computer stands. */
export const setupAnswer: Answer = ({ content, hasComputer, atService }) => {
  if (atService)
    return {
      text: "This workspace is kept by a service, and I work there. Agent programs that you have on your computer can join us, though: connect it under *Settings*, at *Space computers*.",
    };
  const kind = /\b(?:browser|tabs?)\b/i.test(content) ? "browser" : "computer";
  if (hasComputer && kind === "computer")
    return {
      text: "This computer is connected. Agent programs that you have on it can join us: look under *Explore agents*, at *Local agents*.",
    };
  return {
    text: "Then let's connect it. You decide what I may touch, and can take it back any time.",
    blocks: [{ type: "notice", key: "setup_request", request: { kind } }],
  };
};

export const folderAnswer: Answer = (question) => {
  const path = homedir();
  if (question.atService) return setupAnswer(question);
  if (!question.hasComputer && !question.inGroup)
    return { ...setupAnswer(question), text: "I'd have to reach your computer for that." };
  return {
    text: "That happens on your computer, so I need your yes. I look at the names in your home folder, and open nothing.",
    wish: { kind: "computer", tool: "list_dir", summary: "", input: { path }, isScripted: true },
  };
};
