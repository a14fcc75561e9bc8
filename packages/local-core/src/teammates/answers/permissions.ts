// What a teammate asks before it does it.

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
export const setupAnswer: Answer = ({ content }) => ({
  text: "Then let's connect it. You decide what I may touch, and can take it back any time.",
  blocks: [
    {
      type: "notice",
      key: "setup_request",
      request: { kind: /\b(?:browser|tabs?)\b/i.test(content) ? "browser" : "computer" },
    },
  ],
});

export const testsAnswer: Answer = () => ({
  text: "I'd need your yes for that, since it happens on your computer. This is a rehearsal: whatever you press, nothing runs.",
  wish: {
    kind: "computer",
    tool: "exec",
    summary: "Runs the project's tests and reads their result. It changes no files.",
    input: { argv: ["npm", "test"], cwd: "~/projects/launch-page" },
    afterwards:
      "Thank you for trusting me with that. As I said, **nothing ran**; this is how it looks when it does. A no is a perfectly good answer, too.",
  },
});
