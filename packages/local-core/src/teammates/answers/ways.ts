// Where things are in the application, for those who ask a teammate.

import { setupCard } from "../bring-up.ts";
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
    : { text: say(locale, "way.scripted_here"), blocks: [setupCard("model")] };
