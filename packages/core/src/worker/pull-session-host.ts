// The worker's end of a pull session. It holds every command against the session's
// identity and sequence, and every chunk against the credit; what a chunk contains is
// its driver's business.

import type { ResourceUsage } from "../errors/resource-limit-record.ts";
import { normalizeWorkerError, type WorkerErrorPayload } from "../errors/worker-error-record.ts";
import type { PullCoordinator } from "./pull-coordinator.ts";
import {
  type PullAnswer,
  type PullChunk,
  type PullCommand,
  type PullIdentity,
  type PullOutcome,
  pullProtocol,
} from "./pull-protocol.ts";

/** Reads a document, or one sheet of it. */
export interface PullDriver {
  /** A chunk that does not fit into the credit comes again with the next pull. */
  pull(byteCredit: number): PullChunk;
  /**
   * Runs before the host forgets the chunk. If it throws, the chunk stays unacknowledged and the
   * same ack can be sent again.
   */
  acknowledge?(): void;
  cancel?(): void;
  close?(): void;
  resourceUsage?(): ResourceUsage | undefined;
}

export interface PullSessionOptions {
  readonly identity: PullIdentity;
  readonly maxByteCredit: number;
  readonly coordinator: PullCoordinator;
  readonly driver: PullDriver;
}

/**
 * Keeps the state of one session: which chunk is due, whether one is still out, and whether the
 * session has ended. Sending is limited twice, by the unacknowledged chunk within the session and
 * by the coordinator's slot across sessions.
 */
export class PullSessionHost {
  readonly #options: PullSessionOptions;
  /** Of the chunk that comes next, or waits to be acknowledged. */
  #sequence = 0;
  /**
   * Set from a successful pull until its ack or the end of the session. While it is set, no
   * further pull is answered with a chunk.
   */
  #unacknowledged: PullChunk | undefined;
  #hasEnded = false;
  /**
   * The endings that the driver has carried out without throwing, so that a repeated one is not
   * passed on again.
   */
  readonly #endings = new Set<"cancel" | "close">();

  constructor(options: PullSessionOptions) {
    this.#options = options;
    options.coordinator.join(this);
  }

  /**
   * Turns whatever a command throws into an error answer with the same request id. Usage is read
   * after the command has run, so it includes what that command cost.
   */
  answer(command: PullCommand): PullAnswer {
    const { driver } = this.#options;
    const reply = { protocol: pullProtocol, requestId: command.requestId } as const;
    try {
      return { ...reply, ...this.#run(command), usage: driver.resourceUsage?.() };
    } catch (failure) {
      return { ...reply, kind: "error", error: this.#describe(failure) };
    }
  }

  /** Ends the session whatever its parser says to it. */
  abandon(): void {
    try {
      this.#end("cancel");
    } catch {
      // When the driver throws in #end, the step that leaves the coordinator is skipped, so it is
      // made up for here. Swallowing the error also lets the coordinator go on to abandon the
      // remaining sessions.
      this.#options.coordinator.leave(this);
    }
  }

  #run(command: PullCommand): PullOutcome {
    if (!this.#isMeant(command)) {
      // To end a session that this one has followed is late, not wrong.
      const isLate = command.generation < this.#options.identity.generation;
      // With this session at generation 2, a cancel from generation 1 is accepted and changes
      // nothing, while a pull or ack from it is an error.
      if (isLate && (command.kind === "cancel" || command.kind === "close")) return accepted;
      throw new Error("stale or mismatched pull session command");
    }
    switch (command.kind) {
      case "pull":
        return this.#pull(command.sequence, command.byteCredit);
      case "ack":
        this.#acknowledge(command.sequence);
        return accepted;
      case "cancel":
      case "close":
        this.#end(command.kind);
        return accepted;
    }
  }

  #isMeant({ sessionId, operationId, generation }: PullIdentity): boolean {
    const { identity } = this.#options;
    return (
      sessionId === identity.sessionId &&
      operationId === identity.operationId &&
      generation === identity.generation
    );
  }

  #pull(sequence: number, byteCredit: number): PullOutcome {
    const { coordinator, driver, maxByteCredit } = this.#options;
    // Comes before the check for an ended session, because a passed limit also ends the sessions.
    // Otherwise the page would read that the session is closed and not learn why.
    if (coordinator.fatalError) return { kind: "error", error: coordinator.fatalError };
    if (this.#hasEnded) throw new Error("pull session is closed");
    if (this.#unacknowledged) throw new Error("previous chunk is not acknowledged");
    if (sequence !== this.#sequence) throw new Error("pull command sequence mismatch");
    if (byteCredit > maxByteCredit) throw new RangeError("byte credit exceeds host maximum");
    // Taken only after the checks above, so a refused command never occupies the slot. After a
    // successful pull it stays taken until the ack or the end.
    coordinator.acquire(this);
    try {
      const chunk = driver.pull(byteCredit);
      if (chunk.payload.byteLength > byteCredit) {
        throw new RangeError("host chunk exceeds byte credit");
      }
      // The sequence does not move yet; it advances with the ack, which has to name this same
      // number.
      this.#unacknowledged = chunk;
      return { kind: "chunk", ...chunk };
    } catch (failure) {
      // Neither the sequence nor the unacknowledged chunk has changed, so the page may repeat the
      // pull with the same number and a larger credit.
      coordinator.release(this);
      throw failure;
    }
  }

  #acknowledge(sequence: number): void {
    // An ack for a chunk that is already settled is a harmless repeat: with the sequence at 1, ack
    // 0 is accepted and does nothing.
    if (sequence < this.#sequence) return;
    const { coordinator, driver } = this.#options;
    const chunk = this.#unacknowledged;
    if (!chunk || sequence !== this.#sequence) throw new Error("ack sequence mismatch");
    driver.acknowledge?.();
    this.#unacknowledged = undefined;
    this.#sequence++;
    coordinator.release(this);
    if (!chunk.done) return;
    // The last chunk ends the session without calling the driver's cancel or close. A later close
    // command still reaches the driver, as no ending has been recorded.
    this.#hasEnded = true;
    coordinator.leave(this);
  }

  #end(ending: "cancel" | "close"): void {
    // The state is settled before the driver is called, so the session is over and the slot is
    // free even if the driver throws.
    this.#hasEnded = true;
    this.#unacknowledged = undefined;
    this.#options.coordinator.release(this);
    // Cancel and close are remembered separately: a close after a cancel still reaches the driver,
    // a second cancel does not.
    if (this.#endings.has(ending)) return;
    this.#options.driver[ending]?.();
    this.#endings.add(ending);
    this.#options.coordinator.leave(this);
  }

  /**
   * A resource limit is reported to the coordinator, which abandons every joined session, this one
   * included. The error that comes back may be an earlier one from another session.
   */
  #describe(failure: unknown): WorkerErrorPayload {
    const error = normalizeWorkerError(failure);
    const { coordinator } = this.#options;
    return error.code === "ooxml-resource-limit" ? coordinator.poison(error) : error;
  }
}

const accepted = { kind: "accepted" } as const;
