// Which answer a message gets from a teammate without a model. It is found by what the person saw
// and pressed, or by the first word of a command. All else gets the same true answer.

import { offeredAnswer, otherAnswer, withoutMentions } from "./offers.ts";
import { askedReminder, chosenReminder } from "./reminder.ts";
import type { Question, Reply } from "./reply.ts";
import { chosenPrice, smallTalk } from "./small-talk.ts";
import { newServerAnswer, toolAnswer } from "./tools.ts";

export function replyTo(asked: Question): Reply {
  const content = withoutMentions(asked.content);
  const question = { ...asked, content };
  // Whoever sends a file along means that file.
  const withoutFile = asked.files.length === 0;
  return (
    chosenReminder(asked) ??
    chosenPrice(question) ??
    toolAnswer(question) ??
    newServerAnswer(question) ??
    (withoutFile ? (offeredAnswer(question) ?? smallTalk(question)) : undefined) ??
    askedReminder(question) ??
    otherAnswer(question)
  );
}
