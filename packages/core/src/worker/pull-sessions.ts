// The pull sessions on one opened file. The page reads one after the other, so the last
// one that was begun is the one that its commands are for.

import { PullCoordinator } from "./pull-coordinator.ts";
import {
  largestByteCredit,
  type PullAnswer,
  type PullCommand,
  type PullIdentity,
} from "./pull-protocol.ts";
import { type PullDriver, PullSessionHost } from "./pull-session-host.ts";

export class PullSessions {
  readonly #coordinator = new PullCoordinator();
  readonly #maxByteCredit: number;
  #begun = 0;
  #current: PullSessionHost | undefined;

  constructor(internalLimitScale: number) {
    this.#maxByteCredit = largestByteCredit(internalLimitScale);
  }

  begin(driverOf: (identity: PullIdentity) => PullDriver): PullIdentity {
    const number = ++this.#begun;
    const identity = { sessionId: number, operationId: number, generation: number };
    this.#current = new PullSessionHost({
      identity,
      driver: driverOf(identity),
      coordinator: this.#coordinator,
      maxByteCredit: this.#maxByteCredit,
    });
    return identity;
  }

  answer(command: PullCommand): PullAnswer {
    if (!this.#current) throw new Error("No pull session has begun");
    return this.#current.answer(command);
  }
}
