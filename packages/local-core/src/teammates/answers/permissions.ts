// What a teammate asks before it does it. Nothing of this is ever carried out: the
// words afterwards say so.

import type { Answer } from "./reply.ts";

export const postAnswer: Answer = () => ({
  text: "Here's what I'd post. It leaves this workspace, so you have the last word.",
  wish: {
    kind: "connector",
    connector: "team-chat",
    title: "Team chat",
    tool: "send_message",
    input: {
      channel: "#launch",
      text: "The page is live for the first ten teams. Tell us what's odd.",
    },
    afterwards: "No team chat is connected, so **nothing was sent**.",
  },
});

export const calendarAnswer: Answer = () => ({
  text: "Gladly. I'd have to see your calendar for that, and nobody has connected one yet.",
  wish: { kind: "request", connector: "calendar", title: "Calendar" },
});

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
  text: "I can do that. It happens on your computer, so I need your yes first.",
  wish: {
    kind: "computer",
    tool: "exec",
    summary: "Runs the project's tests and reads their result. It changes no files.",
    input: { argv: ["npm", "test"], cwd: "~/projects/launch-page" },
    afterwards:
      "Thank you for trusting me with that. No computer is linked to this workspace yet, so **nothing ran**; this is how it looks when it does. A no is a perfectly good answer, too.",
  },
});
