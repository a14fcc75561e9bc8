// Hellos, thanks, and all that matches nothing else.

import { withoutCardMark } from "@orvane/protocol/card-answer";
import { personas } from "../personas.ts";
import { isSaid, say, together } from "../spoken/spoken.ts";
import { choiceCard } from "./choice-card.ts";
import type { Answer, Question } from "./reply.ts";

export const helloAnswer: Answer = ({ firstName: name, script, locale }) => ({
  text: say(locale, `hello.${script}`, { name, help: say(locale, "ask.help") }),
});

export const agreement: Answer = ({ script, locale }) => ({
  text: say(locale, `agree.${script}`),
});

export const thanksAnswer: Answer = ({ script, locale }) => ({
  text: say(locale, `thanks.${script}`),
});

/** What somebody chose on a card comes back as its label and a line for each field. */
export const choiceAnswer: Answer = ({ content, locale }) => {
  const [choice = "", ...fields] = withoutCardMark(content).split("\n");
  const chosen = fields.map((field) => `- ${field}`).join("\n");
  return { text: say(locale, "other.decided", { choice }) + (chosen && `\n\n${chosen}`) };
};

/** Nobody is to think that it was understood, or done. */
export function otherAnswer({ content, script, locale, files, isStuck, inGroup }: Question) {
  if (isStuck || files.length > 0) {
    const own = personas.find((persona) => persona.script === script) ?? personas[0];
    const asks = [...(own?.asks ?? []), "model" as const];
    const labels = asks.map((ask) => say(locale, `ask.${ask}`));
    return { text: say(locale, "other.again"), ...choiceCard(labels, inGroup) };
  }
  const isForAnybody = inGroup && !content.includes("@");
  if (isForAnybody) return { text: say(locale, "other.who") };
  const examples = { help: say(locale, "ask.help"), price: say(locale, "ask.price") };
  const way = say(locale, `other.${script}`, examples);
  return { text: together(say(locale, "other.unknown"), way) };
}

export const isOtherAnswer = (text: string): boolean =>
  isSaid(text, "other.unknown") || isSaid(text, "other.again");
