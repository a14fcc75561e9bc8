// Where things are in the application, for those who ask a teammate.

import type { MessageBlock } from "@orvane/protocol/records/messages";
import type { Answer } from "./reply.ts";

export const inviteAnswer: Answer = ({ atService }) => ({
  text: `Press **Invite** below the list of chats and copy the link. ${
    atService
      ? "Whoever has it can join."
      : "This workspace is kept on this computer, so the link works on this computer only."
  }`,
});

export const looksAnswer: Answer = () => ({
  text: "I can't change that, but you can: theme and language are under [Preferences](/app?settings=preferences), and **Zoom In** in the View menu makes everything larger.",
});

export const searchAnswer: Answer = () => ({
  text: "The search above the list of chats is quicker than I am: it finds chats and pages by name, and messages by their words.",
});

export const scriptedAnswer: Answer = ({ atService }) =>
  atService ? { text: scriptedAtService } : { text: scriptedHere, blocks: [modelCard] };

/** Shows how this computer's teammates get a model, and whether they have one. */
export const modelCard: MessageBlock = {
  type: "notice",
  key: "setup_request",
  request: { kind: "model" },
};

const scriptedHere =
  "We are scripted: we show you how working here feels, without any service behind it. Lend us a model, and we think for ourselves. All you write stays on this computer, unless you connect a service and have us use it.";
const scriptedAtService =
  "We are scripted: we show you how working here feels. Whoever runs this workspace's service can lend us a model, and we think for ourselves.";
