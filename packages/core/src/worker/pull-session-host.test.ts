/*
 * Drives session hosts command by command against a fake driver and compares the kind or error
 * message of each answer. The first test walks one session of two chunks from refused pulls to
 * repeated cancels. The second sends commands that carry another session's identity. The third
 * puts two hosts on one coordinator to show the shared sending slot and the shared end after a
 * resource limit.
 */
import { expect, test, vi } from "vitest";
import {
  OoxmlResourceLimitError,
  PullSessionInsufficientCreditError,
} from "../errors/coded-errors.ts";
import { PullCoordinator } from "./pull-coordinator.ts";
import { type PullStep, pullProtocol } from "./pull-protocol.ts";
import { PullSessionHost } from "./pull-session-host.ts";

const identity = { sessionId: 2, operationId: 2, generation: 2 };

/** A session of two chunks. Its answers are given by their kind, or the error's message. */
function openSession(coordinator = new PullCoordinator()) {
  // Counted down by each pull that gets as far as this mock body: the first leaves 1, so done is
  // false, and the second leaves 0, so done is true.
  let left = 2;
  const driver = {
    pull: vi.fn(() => ({ payload: new ArrayBuffer(8), done: --left === 0 })),
    cancel: vi.fn(),
  };
  const host = new PullSessionHost({ identity, maxByteCredit: 100, coordinator, driver });
  // The step is spread last over a fixed protocol and request id, and a test that needs a foreign
  // identity passes it as the second argument.
  const send = (step: PullStep, session = identity) => {
    const answer = host.answer({ protocol: pullProtocol, requestId: 1, ...session, ...step });
    return answer.kind === "error" ? answer.error.message : answer.kind;
  };
  return { driver, send };
}

const pull = (sequence: number, byteCredit = 100): PullStep => ({
  kind: "pull",
  sequence,
  byteCredit,
});
const ack = (sequence: number): PullStep => ({ kind: "ack", sequence });
const cancel: PullStep = { kind: "cancel" };

test("chunks come one by one, each after the one before is acknowledged", () => {
  const { driver, send } = openSession();
  // Holds for one call only. The steps pull(1) and pull(0, 101) are refused before the driver is
  // asked, so it is pull(0, 7) that uses it up.
  driver.pull.mockImplementationOnce(() => {
    throw new PullSessionInsufficientCreditError({ requiredBytes: 8, offeredBytes: 7 });
  });
  // The order matters, since every step meets the state that the earlier ones left. The failed
  // pull(0, 7) leaves the sequence at 0, so pull(0, 8) can ask for the same chunk. The second
  // ack(0) arrives when the sequence is already 1 and counts as a repeat. After ack(1) the last
  // chunk is settled, so pull(2) finds the session closed.
  const steps: readonly (readonly [PullStep, string])[] = [
    [pull(1), "pull command sequence mismatch"],
    [pull(0, 101), "byte credit exceeds host maximum"],
    [pull(0, 7), "Pull unit requires 8 bytes but credit is 7"],
    [ack(0), "ack sequence mismatch"],
    [pull(0, 8), "chunk"],
    [pull(1), "previous chunk is not acknowledged"],
    [ack(0), "accepted"],
    [ack(0), "accepted"],
    [pull(1), "chunk"],
    [ack(1), "accepted"],
    [pull(2), "pull session is closed"],
    [cancel, "accepted"],
    [cancel, "accepted"],
  ];
  for (const [step, answer] of steps) expect(send(step), JSON.stringify(step)).toBe(answer);
  // Both cancels were accepted, but only the first reached the driver.
  expect(driver.cancel).toHaveBeenCalledOnce();
});

test("to end a session that another has followed is late, all else is wrong", () => {
  const { driver, send } = openSession();
  // Generation 1 lies below the host's 2, which makes its cancel merely late. Generation 3 below
  // is refused even for a cancel.
  const earlier = { sessionId: 1, operationId: 1, generation: 1 };
  expect(send(cancel, earlier)).toBe("accepted");
  expect(send(pull(0), earlier)).toBe("stale or mismatched pull session command");
  expect(send(cancel, { ...identity, generation: 3 })).toContain("stale or mismatched");
  expect(driver.cancel).not.toHaveBeenCalled();
});

test("sessions on one parser take turns, and a limit that one passes ends them all", () => {
  const coordinator = new PullCoordinator();
  const [one, other] = [openSession(coordinator), openSession(coordinator)];
  expect(one.send(pull(0))).toBe("chunk");
  expect(other.send(pull(0))).toBe("another operation has an unacknowledged package chunk");
  expect(one.send(ack(0))).toBe("accepted");
  const usage = {
    archiveEntryCount: 1,
    declaredInflatedBytes: 1,
    distinctInflatedBytes: 1,
    operationInflatedBytes: 1,
  };
  // The slot is free again after the ack, so this pull reaches the driver and its limit error goes
  // through the coordinator.
  other.driver.pull.mockImplementation(() => {
    throw new OoxmlResourceLimitError("too many entries", {
      stage: "container",
      violation: {
        ...{ format: "xlsx", operation: "sheet", resource: "archive", metric: "entry-count" },
        ...{ limit: 1, observed: 2, configurable: true, scalable: false, usage },
      },
    });
  });
  expect(other.send(pull(0))).toBe("too many entries");
  // The session that did nothing wrong gets the same message, and its driver has been cancelled
  // too. The cancel sent afterwards is accepted without a second call to the driver.
  for (const { driver, send } of [one, other]) {
    expect(send(pull(1))).toBe("too many entries");
    expect(driver.cancel).toHaveBeenCalledOnce();
    expect(send(cancel)).toBe("accepted");
  }
});
