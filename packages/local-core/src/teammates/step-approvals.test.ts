import { expect, test } from "vitest";
import { Approval } from "./approval.ts";
import { StepApprovals } from "./step-approvals.ts";

test("a call that is made again gets the first one's answer, unless that is old", async () => {
  const steps = new StepApprovals(async () => new Approval(true), new AbortController().signal);
  let uses = 0;
  const call = async (tool: string, givenUp = new AbortController().signal) => {
    const account = { accountId: "1", accountName: "", connector: "", title: "Mail", print: "" };
    const wish = { kind: "connector", ...account, tool, input: {} } as const;
    const use = async () => ({ isError: false, text: `${++uses}`, files: [] });
    return (await steps.call(wish, givenUp, use)).text;
  };
  const callAndLeave = (tool: string) => {
    const program = new AbortController();
    const answer = call(tool, program.signal);
    void Promise.resolve().then(() => program.abort());
    return answer;
  };
  expect(await callAndLeave("list")).toBe("1");
  expect(await call("list")).toBe("1");
  expect(await call("list")).toBe("2");
  expect(await callAndLeave("list")).toBe("3");
  expect(await call("add")).toBe("4");
  expect(await call("list")).toBe("5");
});
