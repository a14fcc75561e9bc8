// Whoever thinks for a teammate: a script, a program on this computer, or a model. All
// of them write onto a sheet that pages see grow, and give back the whole answer.

import type { ToolUse } from "@orvane/model-servers";
import type { ScreenAction } from "@orvane/protocol/records/messages";
import type { ConversationPlace } from "../../conversation/access.ts";
import type { AgentRow } from "../../store/rows.ts";
import type { Reply } from "../answers/reply.ts";
import type { Approval } from "../approval.ts";
import type { AskedWish, ComputerWish } from "../wish.ts";

/** What a teammate is to answer, and where. */
export interface Task {
  readonly place: ConversationPlace;
  readonly agent: AgentRow;
  /** The message that is answered, if there is one. */
  readonly answersId: string | null;
  /** What the mind has to know beyond the messages, and what was allowed for this answer. */
  readonly note: TaskNote | null;
}

export interface TaskNote {
  readonly text: string;
  /**
   * Nobody asked the teammate outright. It may say nothing, and nobody sees it think, unless it acts:
   * what was done is told.
   */
  readonly listening?: "overhears" | "follows" | "acts";
  /** The question is asked once more: what the agent said since then was for it. */
  readonly isAgain?: true;
  /** Something that the person has said yes to. The teammate goes on by doing it. */
  readonly allowed?: ComputerWish;
  /** What the teammate used, or asked for in vain, before it goes on with this answer. */
  readonly uses?: readonly ToolUse[];
  /** The run of a scheduled task that this answer belongs to. */
  readonly runId?: number | undefined;
  /**
   * It came due by itself, and waits where its model is out of reach. Its person is told at once what
   * was due.
   */
  readonly due?: "untold" | "told";
  /** The message that tells people of that run. The note says it better. */
  readonly noticeId?: string | undefined;
  /** The approval that has ended, or was given, for this answer. */
  readonly approvalId?: string;
  /** What the answer goes back to, where that is neither its message nor its run. */
  readonly question?: string;
  /** Who asked, where the answer goes on without the message that it is for. */
  readonly personId?: string | undefined;
}

/** An answer as far as there is one. */
export interface Draft {
  readonly reply: Reply;
  /** What the teammate is doing. Pages have a text for each stage. */
  readonly stage: string;
  readonly steps?: readonly ScreenAction[];
}

export interface SheetQuestion {
  readonly wish: AskedWish;
  /** The answer so far. It becomes a message, with the question below it. */
  readonly said: Reply;
  /** Called once that message is written: the rest of the answer goes into another one. */
  readonly beginAnew: () => void;
  /** Whoever asked has stopped waiting. The question stays for the person to answer. */
  readonly givenUp?: AbortSignal;
}

/** What a mind writes its answer on, and asks the person through. */
export interface AnswerSheet {
  /** Shows the answer so far. This costs little, so that it may be called for every word. */
  show(draft: Draft): void;
  /**
   * Called once. Whenever the store keeps the answer, it is asked for what is to stand there should
   * the application end in the middle.
   */
  keeps(cutOff: () => Reply): void;
  /** Has the store keep the answer now. What is about to be done may be cut off. */
  keep(): void;
  /** Answers at once with what was allowed before, and otherwise when the person has decided. */
  ask(question: SheetQuestion): Promise<Approval>;
  /** Called when the mind has been told what was said up to this message. */
  heard(seq: number): void;
  /** The person wants no more of this answer. */
  readonly stopped: AbortSignal;
}

/** Answers. A mind that is stopped gives back what it has by then. */
export type Mind = (task: Task, sheet: AnswerSheet) => Promise<Reply>;
