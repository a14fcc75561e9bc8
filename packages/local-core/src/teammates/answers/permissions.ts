// What a teammate asks before it does it. Nothing of this is ever carried out: the
// words afterwards say so.

import type { Answer } from "./reply.ts";

export const postAnswer: Answer = () => ({
  text: "Here's what I'd post. It would leave this workspace, so you have the last word. No team chat is connected yet, so this is a rehearsal: whatever you press, nothing goes out.",
  wish: {
    kind: "connector",
    connector: "team-chat",
    title: "Team chat",
    tool: "send_message",
    input: {
      channel: "#launch",
      text: "The page is live for the first ten teams. Tell us what's odd.",
    },
    afterwards:
      "That's how it goes. As I said, **nothing was sent**: connect a team chat, and next time it's real.",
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
