/*
 * Runs StepApprovals with approvals that are always allowed, so that only order and bookkeeping
 * decide the outcome. Calls and questions share one line. An aborted signal stands for a program
 * that no longer waits, and the recorded texts show which call really ran, and when.
 */
import type { Step } from "@orvane/agent-host";
import type { MessageBlock } from "@orvane/protocol/records/messages";
import { expect, test } from "vitest";
import { Approval } from "./approval.ts";
import { StepApprovals } from "./step-approvals.ts";

const account = { accountId: "1", accountName: "", connector: "", title: "Mail", print: "" };
const stepApprovals = () =>
  new StepApprovals(async () => new Approval(true), new AbortController().signal);

test("a call that is made again gets the first one's answer, unless that is old", async () => {
  const steps = stepApprovals();
  let uses = 0;
  const call = async (tool: string, isLeft = false, program = new AbortController()) => {
    const wish = { kind: "connector", ...account, tool, input: {} } as const;
    const use = async () => {
      // Aborting inside the use leaves the call finished but unclaimed, so its answer is kept for
      // a later equal call.
      if (isLeft) program.abort();
      return { isError: false, text: `${++uses}`, files: [] };
    };
    return (await steps.call(wish, program.signal, use)).text;
  };
  const callAndLeave = (tool: string) => call(tool, true);
  expect(await callAndLeave("list")).toBe("1");
  // Takes up the kept "1" and removes it, which is why the same call then runs anew and gives "2".
  expect(await call("list")).toBe("1");
  expect(await call("list")).toBe("2");
  expect(await callAndLeave("list")).toBe("3");
  // A different call clears out the finished "3" that nobody came back for, so the next "list"
  // runs as "5".
  expect(await call("add")).toBe("4");
  expect(await call("list")).toBe("5");
  // The second may arrive before the end of the first is heard of.
  expect(await Promise.all([callAndLeave("list"), call("list")])).toEqual(["6", "6"]);
  const gone = new AbortController();
  gone.abort();
  // The second call's signal is aborted before its turn. The first must not take up that later
  // call, which itself waits for the first in line: neither would ever end.
  const [answer] = await Promise.all([call("list"), call("list", false, gone)]);
  expect(answer).toBe("7");
});

test("a program that goes on without an answer isn't held up by its question", async () => {
  const steps = stepApprovals();
  const program = new AbortController();
  const wish = { kind: "connector", ...account, tool: "list", input: {} } as const;
  // This use never settles, so only the abort can free the line.
  void steps.call(wish, program.signal, () => new Promise(() => undefined));
  const told: string[] = [];
  const next = { id: "1", title: "", kind: "other", state: "running", input: {} } as const;
  const step: Step = { ...next, paths: [], changes: [] };
  const asked = steps.ask(step).then(() => told.push("asked"));
  const other = { ...wish, tool: "add" };
  const isUsed = steps.call(other, new AbortController().signal, async () => {
    told.push("used");
    return { isError: false, text: "", files: [] };
  });
  // Lets all pending promise callbacks run first: a question that slipped past the line would be
  // told before "given up".
  await new Promise((resolve) => setTimeout(resolve));
  told.push("given up");
  program.abort();
  await Promise.all([asked, isUsed]);
  expect(told).toEqual(["given up", "asked", "used"]);
});

test("what runs on after its answer ends when its program says so", async () => {
  const ends: string[] = [];
  let stop: (() => void) | undefined;
  const card = { type: "notice", key: "computer_approval" } as MessageBlock;
  const outlive = (given: () => void) => {
    stop = given;
    return card;
  };
  const steps = new StepApprovals(
    async ({ id }) => new Approval(true, (outcome) => ends.push(`${id} ${outcome}`), outlive),
    new AbortController().signal,
  );
  const told = { title: "", kind: "command", state: "running", input: {}, paths: [] } as const;
  for (const id of ["build", "look"]) await steps.ask({ ...told, id, changes: [] });
  const end = () => undefined;
  expect(steps.outlives("build", end)).toEqual([card]);
  // Ends "look" alone, since "build" was marked as outliving its answer and waits for its own
  // state.
  steps.end(true);
  expect(ends).toEqual(["look done"]);
  expect(stop).toBe(end);
  steps.follow({ id: "build", state: "failed" });
  expect(ends).toEqual(["look done", "build failed"]);
});
