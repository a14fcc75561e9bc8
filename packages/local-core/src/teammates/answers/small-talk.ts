// Hellos and thanks, when nothing else is said.

import { withoutCardMark } from "@orvane/protocol/card-answer";
import { saidIn, say } from "../spoken/spoken.ts";
import { otherAnswer } from "./offers.ts";
import type { Question, Reply } from "./reply.ts";

const kinds = ["hello", "thanks"] as const;

export function smallTalk(question: Question): Reply | undefined {
  const { content, script, firstName: name } = question;
  const find = (words: string) => saidIn(words, kinds, (kind) => `${kind}.words`, question.locale);
  // A name may follow. One space is looked for: in long runs of them, "+" begins anew at each.
  const found = find(content) ?? find(content.replace(/\s\S+$/, ""));
  if (!found) return undefined;
  const { said, locale } = found;
  if (said === "thanks") return { text: say(locale, `thanks.${script}`) };
  return otherAnswer({ ...question, locale }, `${say(locale, `hello.${script}`, { name })}\n\n`);
}

/** What somebody chose on the card of sample prices comes back as its label, and a line for the field. */
export function chosenPrice({ content, card, locale }: Question): Reply | undefined {
  if (card?.initial.samplePrice === undefined) return undefined;
  const [choice = "", ...fields] = withoutCardMark(content).split("\n");
  const chosen = fields.map((field) => `- ${field}`).join("\n");
  return { text: `${say(locale, "other.decided", { choice })}\n\n${chosen}` };
}
