// What teammates of a service do on the computer of whoever asks them. That computer makes each
// step ready, asks its person there, and carries it out. Here the answer waits for what came of it.

import { ProgramTrouble, type TroubleKind } from "@orvane/agent-host";
import type { MemberComputers } from "../../computer/member-computers.ts";
import { type ComputerStep, stepTools } from "../../computer/teammate-steps.ts";
import type { CoreWith } from "../../core-base.ts";
import { deferred } from "../../deferred.ts";
import type { Outcome } from "../approval.ts";
import { noteRead } from "../deeds.ts";
import type { ComputerWish } from "../wish.ts";
import type { Way } from "./account-tools.ts";
import type { AnswerSheet, Task } from "./mind.ts";
import type { OwnTool, Told } from "./tool-schema.ts";
import { MAYBE_DONE } from "./tool-uses.ts";

/** None where they have connected no computer, and in groups and scheduled jobs. */
export function memberTools(
  { store, memberComputers }: CoreWith<{ memberComputers: MemberComputers | undefined }>,
  task: Task,
  way: Pick<Way, "underYes">,
  { most, stopped }: Pick<ComputerStep, "most"> & Pick<AnswerSheet, "stopped">,
): OwnTool[] {
  if (!memberComputers?.computerFor(task)) return [];
  const take = async (step: ComputerStep): Promise<Told> => {
    const work = memberComputers.takeStep(task, stopped);
    const asked = deferred<ComputerWish | undefined>();
    let text = "";
    let outcome: Outcome = "stopped";
    const carriedOut = work.session.then(async (session): Promise<Told> => {
      await session.prompt([{ kind: "text", text: JSON.stringify(step) }], {
        hear(event) {
          // Its owner may have changed the application there.
          if (event.kind === "text" && text.length < LONGEST) text += event.text;
          if (event.kind === "step") outcome = event.step.state === "done" ? "done" : "failed";
        },
        ask: async (own) => {
          asked.resolve(work.wishOf(own));
          return true;
        },
        outlives: () => undefined,
      });
      return { outcome, text: text || MAYBE_DONE };
    });
    try {
      const wish = await Promise.race([asked.promise, carriedOut.then(() => undefined)]);
      if (!wish) {
        const told = await carriedOut;
        // It was always allowed there, and no card here tells of it.
        if (told.outcome === "done") noteRead(store, task);
        return told;
      }
      // The computer waits until we have heard of the yes. What breaks off after that was begun.
      const act = () => carriedOut.catch(() => ({ outcome, text: MAYBE_DONE }));
      return await way.underYes(wish, act);
    } catch (error) {
      if (!(error instanceof ProgramTrouble)) throw error;
      throw new Error(`${reasons[error.kind] ?? error.message}. Nothing was done.`);
    } finally {
      work.stop();
    }
  };
  return stepTools("a folder for teammates").map((tool) => ({
    ...tool,
    run: (input) => take({ tool: tool.name, input, most }),
  }));
}

const LONGEST = 2_000_000;

const reasons: Partial<Record<TroubleKind, string>> = {
  offline: "Their computer can't be reached: it is off, or they turned off the access to it",
  missing: "Orvane on their computer is of an earlier release, and has to be updated first",
};
