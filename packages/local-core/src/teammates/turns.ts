// The answers on their way, by conversation and in the order in which they were asked for.

import type { ConversationPlace } from "../conversation/access.ts";
import type { AgentRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import type { Reply } from "./answers/reply.ts";
import { askerOf } from "./asker.ts";
import type { Draft, Task, TaskNote } from "./minds/mind.ts";
import { whyUnwanted } from "./unwanted.ts";

/** An answer that is wanted. */
export interface NewTurn extends Task {
  /** The message that the answer becomes has the same id. */
  readonly id: string;
  /** What a script says. It is null where a program or a model has yet to think it out. */
  readonly reply: Reply | null;
}

/** An answer that is being given, or waits for those before it. */
export interface Turn extends NewTurn {
  /** A question in the middle of an answer ends its message: the rest gets an id of its own. */
  id: string;
  /** It may get another name meanwhile. */
  agent: AgentRow;
  /** A yes that was given for once is taken out as soon as it is used. */
  note: TaskNote | null;
  readonly stop: AbortController;
  /** The code that tells others why it was stopped, where that was nobody's wish. */
  stoppedBy?: "agent_gone" | "asker_gone";
  /** Aborted once the answer is whole, or has failed. */
  readonly over: AbortController;
  draft: Draft | null;
  /** What is left of it should the application end now. */
  cutOff?: () => Reply;
  /** From then on a group also sees those who only listened. */
  hasWritten: boolean;
  /** It waits for a person's answer. */
  isAsking: boolean;
  /** The person whom it asked last in a group. */
  askedId?: string;
  /** The latest message that its mind was told of. */
  heardSeq: number;
  /** When pages were last given the draft, and when the store was. */
  shownAt: number;
  keptAt: number;
  /** The draft has grown, and is shown when this runs out. */
  timer?: NodeJS.Timeout | undefined;
}

/** It only listens so far, and may say nothing. */
export const isUnseen = ({ note, hasWritten, isAsking }: Turn): boolean =>
  note?.listening === "overhears" && !hasWritten && !isAsking;

export class Turns {
  readonly #byConversation = new Map<string, Turn[]>();

  in(conversationId: string): readonly Turn[] {
    return this.#byConversation.get(conversationId) ?? [];
  }

  isAnswering(conversationId: string): boolean {
    return this.in(conversationId).some((turn) => !isUnseen(turn));
  }

  get all(): readonly Turn[] {
    return [...this.#byConversation.values()].flat();
  }

  add(wanted: NewTurn): Turn {
    const turn: Turn = {
      ...wanted,
      stop: new AbortController(),
      over: new AbortController(),
      draft: null,
      hasWritten: false,
      isAsking: false,
      heardSeq: 0,
      shownAt: 0,
      keptAt: 0,
    };
    const { id } = turn.place.conversation;
    const waiting = this.#byConversation.get(id);
    if (waiting) waiting.push(turn);
    else this.#byConversation.set(id, [turn]);
    return turn;
  }

  remove(turn: Turn): void {
    turn.over.abort();
    const { id } = turn.place.conversation;
    const left = this.in(id).filter((other) => other !== turn);
    if (left.length > 0) this.#byConversation.set(id, left);
    else this.#byConversation.delete(id);
  }

  /** They go before those that still wait. */
  putBack(turns: readonly [Turn, ...Turn[]]): void {
    const { id } = turns[0].place.conversation;
    this.#byConversation.set(id, [...turns, ...this.in(id)]);
  }

  /** What the agent has yet to say comes under its new name. */
  rename(agentId: string, callsign: string): void {
    for (const turn of this.all)
      if (turn.agent.id === agentId) turn.agent = { ...turn.agent, callsign };
  }

  clear(): void {
    this.#byConversation.clear();
  }

  /** What is said now tells more of the matter than what was said before. */
  stopListening({ streamId }: ConversationPlace, agentId: string): void {
    for (const turn of this.all)
      if (turn.agent.id === agentId && turn.place.streamId === streamId && isUnseen(turn))
        turn.stop.abort();
  }

  /** Others wait for these, except in a group. */
  atWork(conversationId: string): readonly Turn[] {
    const turns = this.in(conversationId);
    return turns[0]?.place.conversation.kind === "group" ? turns : turns.slice(0, 1);
  }

  /** Those that nobody can want any more. */
  stopUnwanted(store: Store): void {
    for (const turn of this.all) {
      const { agent, place, note, reply, isAsking, stop } = turn;
      if (stop.signal.aborted) continue;
      const askerId = askerOf(store, turn);
      const why = whyUnwanted(store, { agent, conversation: place.conversation, askerId });
      // What was known beforehand costs nothing, and is said to its end.
      if (why === undefined || (why === "asker_gone" && reply !== null && !isAsking)) continue;
      // Between two, the first tells it for those that wait. A scheduled job has a record of its own.
      const isToldBefore =
        place.conversation.kind !== "group" &&
        note?.runId === undefined &&
        this.in(place.conversation.id)[0] !== turn;
      if (why !== "over" && !isToldBefore) turn.stoppedBy = why;
      stop.abort();
    }
  }

  /** Stops all that programs of this computer are doing. */
  stopPrograms(): void {
    for (const { agent, stop } of this.all) if (agent.program !== null) stop.abort();
  }
}
