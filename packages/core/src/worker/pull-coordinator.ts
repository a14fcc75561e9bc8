// What the pull sessions on one parser share: only one chunk at a time is on its way to
// the page, and the first resource limit that is passed ends them all.

import type { WorkerErrorPayload } from "../errors/error-details.ts";

interface CoordinatedSession {
  abandon(): void;
}

export class PullCoordinator {
  readonly #sessions = new Set<CoordinatedSession>();
  #sender: CoordinatedSession | undefined;
  #fatal: WorkerErrorPayload | undefined;

  /** What every further pull is answered with. */
  get fatalError(): WorkerErrorPayload | undefined {
    return this.#fatal;
  }

  join(session: CoordinatedSession): void {
    this.#sessions.add(session);
  }

  leave(session: CoordinatedSession): void {
    this.#sessions.delete(session);
    this.release(session);
  }

  /** Until the chunk is acknowledged. */
  acquire(session: CoordinatedSession): void {
    if (this.#sender && this.#sender !== session) {
      throw new Error("another operation has an unacknowledged package chunk");
    }
    this.#sender = session;
  }

  release(session: CoordinatedSession): void {
    if (this.#sender === session) this.#sender = undefined;
  }

  /** Gives the error that counts, which is the first one. */
  poison(error: WorkerErrorPayload): WorkerErrorPayload {
    if (!this.#fatal) {
      this.#fatal = error;
      for (const session of [...this.#sessions]) session.abandon();
    }
    return this.#fatal;
  }
}
