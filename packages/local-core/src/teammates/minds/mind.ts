// Whoever thinks for a teammate: a script, a program on this computer, or a model. All
// of them write onto a sheet that pages see grow, and give back the whole answer.

import type { ScreenAction } from "@orvane/protocol/records/messages";
import type { Place } from "../../conversation/access.ts";
import type { AgentRow } from "../../store/rows.ts";
import type { PostWish, Reply, ToolWish, Wish } from "../answers/reply.ts";
import type { Approval } from "../approval.ts";

export type ComputerWish = Extract<Wish, { kind: "computer" }>;

/** What a teammate is to answer, and where. */
export interface Task {
  readonly place: Place;
  readonly agent: AgentRow;
  /** The message that it answers. */
  readonly answersId: string | null;
  /** What it is to know beside the messages, and what was allowed for it. */
  readonly note: TaskNote | null;
}

export interface TaskNote {
  readonly text: string;
  /** Nobody asked outright: it may say nothing, and is not seen before it speaks up. */
  readonly listening?: "overhears" | "follows";
  readonly allowed?: ComputerWish;
  /** Of the scheduled task that it belongs to. */
  readonly runId?: number | undefined;
  /** The question whose yes that was. */
  readonly approvalId?: string;
}

/** What there is of an answer. */
export interface Draft {
  readonly reply: Reply;
  /** A name of the pages for what it is doing. */
  readonly stage: string;
  readonly steps?: readonly ScreenAction[];
}

/** All that needs a yes in the middle of an answer. */
export type AskedWish = ComputerWish | ToolWish | PostWish;

export interface SheetQuestion {
  readonly wish: AskedWish;
  /** What stands so far. */
  readonly said: Reply;
  /** That is a message by now, with the question: the answer goes on in another. */
  readonly beginAnew: () => void;
  /** Whoever asked waits no longer. The question stays. */
  readonly givenUp?: AbortSignal;
}

export interface Sheet {
  /** Cheap: it may be called for every word. */
  show(draft: Draft): void;
  /** Comes back at once with what was allowed before, else when the person has decided. */
  ask(question: SheetQuestion): Promise<Approval>;
  /** The person wants no more of it. */
  readonly stopped: AbortSignal;
}

export interface Mind {
  /** Once it is stopped, what stands by then. */
  answer(task: Task, sheet: Sheet): Promise<Reply>;
}
