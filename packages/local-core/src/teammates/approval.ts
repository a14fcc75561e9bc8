// One thing that needs a yes, from the wish to what came of it. Agent programs, models and
// connected tools all go this way, at home and on computers that are lent to a service: whoever
// wants to act asks, gets an approval, acts under it and ends it.

import type { ApprovalStatus } from "@orvane/protocol/records/approvals";
import type { MessageBlock } from "@orvane/protocol/records/messages";
import { deferred } from "../deferred.ts";
import type { Verdict } from "./open-questions.ts";

export type Outcome = "done" | "failed" | "stopped";

const followers: Partial<Record<ApprovalStatus, readonly ApprovalStatus[]>> = {
  pending: ["running", "rejected", "expired"],
  running: ["done", "failed", "stopped"],
};

/** A decision is final, and so is what came of it. */
export const canFollow = (next: ApprovalStatus, before: ApprovalStatus): boolean =>
  followers[before]?.includes(next) === true;

const refusals: { readonly [answer: string]: string } = {
  late: "Nobody answered in time",
  gone: "What it was about isn't there any more",
  left: "The person has not answered, and wrote something else, which you are told next. Their card stays: say in one sentence that it waits there, and don't ask again",
  held: "The person has written something else, which you are told next. Do this as soon as you have read it, unless they want it no longer",
  tired:
    "The person has refused several other things, and isn't asked any more for now. Tell them what you would still do: once they write again, you can ask",
};

type End = (outcome: Outcome) => void;
type Outlive = (stop: () => void) => MessageBlock | undefined;

/** What whoever asked is told in place of a yes. */
export const refusalFor = (answer: boolean | Verdict): string =>
  `${refusals[String(answer)] ?? "The person said no"}. Nothing was done.`;

/** Somebody stopped what was allowed, and nobody knows how far it came. */
export class CutOff extends Error {}

export class Approval {
  /** False after a no, and where nobody can be asked. */
  readonly isAllowed: boolean;
  readonly refusal: string;
  /** It waits until the words of its person are heard. */
  readonly isHeldBack: boolean;
  /** Only the first end counts. */
  readonly end: End;
  /**
   * The answer is whole, and what was allowed still runs. Gives the card that tells so, where there
   * was none to ask.
   */
  readonly outlive: Outlive;

  /** Nothing is to be noted if there is no card, as when it was allowed ahead. */
  constructor(
    answer: boolean | Verdict,
    end: End = () => undefined,
    outlive: Outlive = () => undefined,
  ) {
    this.isAllowed = answer === true || answer === "yes";
    this.refusal = refusalFor(answer);
    this.isHeldBack = answer === "held";
    this.end = end;
    this.outlive = outlive;
  }

  /** What is stopped may go on for a while, or be done already: nobody waits for that. */
  async carryOut<Result extends { readonly outcome: Outcome }>(
    act: (stopped: AbortSignal) => Promise<Result>,
    stopped: AbortSignal,
  ): Promise<Result> {
    const stop = deferred<never>();
    const end = () => stop.reject(new CutOff("It was stopped, and may have been done"));
    stopped.addEventListener("abort", end, { once: true });
    if (stopped.aborted) end();
    let outcome: Outcome = "failed";
    try {
      const result = await Promise.race([act(stopped), stop.promise]);
      outcome = result.outcome;
      return result;
    } finally {
      stopped.removeEventListener("abort", end);
      this.end(stopped.aborted ? "stopped" : outcome);
    }
  }
}
