// Where things are in the application, for those who ask a teammate.

import { setupCard } from "../bring-up.ts";
import { searching } from "../place-guide.ts";
import { say } from "../spoken/spoken.ts";
import type { Answer } from "./reply.ts";

/**
 * Only a plain true counts as being at a service. If it is left out, the text is the one for here.
 */
export const wayAnswer =
  (tell: (locale: string, atService: boolean) => string): Answer =>
  ({ locale, atService }) => ({ text: tell(locale, atService === true) });

export const searchAnswer = wayAnswer(searching.tell);

/**
 * The card for setting up a model goes along only here, not at a service.
 */
export const scriptedAnswer: Answer = ({ atService, locale }) =>
  atService
    ? { text: say(locale, "way.scripted_service") }
    : { text: say(locale, "way.scripted_here"), blocks: [setupCard("model")] };
