// The cards that a model can put below its answer when it lacks something.

import { messageById } from "../../conversation/messages.ts";
import type { CoreBase } from "../../core-base.ts";
import { askerOf } from "../asker.ts";
import { allBroughtUp } from "../bring-up.ts";
import { situationOf } from "../situation.ts";
import { personLocale } from "../spoken/spoken.ts";
import { wordsOf } from "./earlier-messages.ts";
import type { MadeThings } from "./made-things.ts";
import type { Task } from "./mind.ts";
import type { OwnTool } from "./tool-schema.ts";

export function bringingUp(core: CoreBase, task: Task, made: MadeThings): OwnTool[] {
  const { store } = core;
  const personId = askerOf(store, task);
  // Nobody is there who could press a button.
  if (personId === undefined) return [];
  const question = messageById(store, task.answersId);
  // Used twice: to decide which tools the model gets, and later to fill the card that it asks for.
  const situation = {
    ...situationOf(core, task.place.conversation, personId),
    content: question ? wordsOf(question) : "",
    locale: personLocale(core, personId),
  };
  // The choice falls when the tools are built, not when one is called: a card that isn't possible
  // in this situation is never offered to the model.
  return allBroughtUp
    .filter((one) => one.isPossible(situation))
    .map(({ name, description, parameters, card }) => ({
      name,
      description,
      parameters,
      run: async ({ what }) => {
        // `personId` comes last in the object, so it holds the asker even if the card brought a
        // field of that name.
        made.bringUp({ ...card(what, situation), personId });
        // Goes to the model and not to the person, to keep it from answering for them.
        return "The card is shown below your answer. Say in one sentence what it is for, and end there: what comes next is up to the person.";
      },
    }));
}
