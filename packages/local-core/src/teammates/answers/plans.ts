import { colleague } from "../bring-up.ts";
import { say } from "../spoken/spoken.ts";
import type { Answer } from "./reply.ts";
import { scriptedAnswer } from "./ways.ts";

export const planAnswer: Answer = ({ locale }) => ({ text: say(locale, "plan") });

export const helpAnswer: Answer = (question) => {
  const { locale, firstName: name } = question;
  const examples = {
    slides: say(locale, "ask.slides"),
    price: say(locale, "ask.price"),
    page: say(locale, "ask.page"),
    reminder: say(locale, "ask.reminder"),
  };
  const scripted = scriptedAnswer(question);
  return {
    ...scripted,
    text: `${say(locale, "help", { name, ...examples })}\n\n${scripted.text}`,
  };
};

export const newTeammateAnswer: Answer = (question) => ({
  text: say(question.locale, "teammate"),
  ...colleague.card("researcher", question),
});
