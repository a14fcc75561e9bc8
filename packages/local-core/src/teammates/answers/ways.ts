// Where things are in the application, for those who ask a teammate.

import type { MessageBlock } from "@orvane/protocol/records/messages";
import { say } from "../spoken/spoken.ts";
import type { Answer } from "./reply.ts";

export const inviteAnswer: Answer = ({ atService, locale }) => ({
  text: say(locale, atService ? "way.invite_service" : "way.invite_here"),
});

export const looksAnswer: Answer = ({ locale }) => ({ text: say(locale, "way.looks") });

export const searchAnswer: Answer = ({ locale }) => ({ text: say(locale, "way.search") });

export const scriptedAnswer: Answer = ({ atService, locale }) =>
  atService
    ? { text: say(locale, "way.scripted_service") }
    : { text: say(locale, "way.scripted_here"), blocks: [modelCard] };

/** Shows how this computer's teammates get a model, and whether they have one. */
export const modelCard: MessageBlock = {
  type: "notice",
  key: "setup_request",
  request: { kind: "model" },
};
