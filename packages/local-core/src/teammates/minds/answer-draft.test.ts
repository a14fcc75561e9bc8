/*
 * Feeds drafts with made-up text, plans and steps, and checks what `current()` gives while work
 * goes on and what `reply()` keeps for the message. Two tests measure processor time, so that work
 * which grows with the length of the text shows up as a failure. The others pin down the limits on
 * steps, plans and changed lines. Each draft is built anew, since it gathers all that it is told.
 */
import { expect, test, vi } from "vitest";
import { watchProcessor } from "../../../../../scripts/processor-time.ts";
import { heardDraft } from "../silence.ts";
import { AnswerDraft, inOneLine } from "./answer-draft.ts";

test("a word of a long answer costs no more than one of a short one", () => {
  const draft = new AnswerDraft("Milo");
  draft.add({ kind: "text", text: "Milo: " });
  const workedMs = watchProcessor();
  // The name is looked for until the text has 1000 characters: "Milo: " and 249 words make 1002.
  // If it were looked for in all 60,000 rounds, each would go through the whole text so far.
  for (let words = 0; words < 60_000; words += 1) {
    draft.add({ kind: "text", text: "oak " });
    heardDraft(draft.current(), null);
  }
  expect(workedMs()).toBeLessThan(3000);
  expect(draft.current().reply.text).toMatch(/^(?:oak ){60000}$/);
});

test("The title of a step is one line, and long blanks in it cost no time", () => {
  expect(inOneLine("\n echo a \r\n\n\techo b\n")).toBe("echo a ↵ echo b");
  const workedMs = watchProcessor();
  // Blanks inside a line stay as they are; the line is only cut to 300 characters and given its
  // sign.
  expect(inOneLine(`a${" ".repeat(100_000)}b`)).toMatch(/^a +…$/);
  expect(workedMs()).toBeLessThan(3000);
});

test("A changed file shows where lines are left out, and no line twice for how it ends", () => {
  const lines = Array.from({ length: 1000 }, (_, index) => `${index}`);
  const linesOf = (before: string, after: string) => {
    const draft = new AnswerDraft("Milo");
    const step = { id: "1", title: "Edit", kind: "edit", state: "done", paths: [], input: {} };
    draft.tellStep({ ...step, changes: [{ path: "a.txt", before, after }] } as never);
    const [block] = draft.reply().blocks ?? [];
    return block?.type === "diff" ? block.lines.map(({ kind, text }) => `${kind} ${text}`) : [];
  };
  const changed = lines.with(1, "one").with(20, "twenty").join("\r\n");
  expect(
    linesOf(lines.slice(0, 30).join("\n"), changed.slice(0, changed.indexOf("\r\n30"))),
  ).toEqual([
    ..."0 -1 +one 2 3 4 ⋯ 17 18 19 -20 +twenty 21 22 23".split(" ").map((line) =>
      line
        .replace(/^(?![-+])/, "context ")
        .replace("-", "remove ")
        .replace("+", "add "),
    ),
  ]);
  // A busy computer shows the same.
  let now = 0;
  // Every look at the clock moves it on by a second, so a comparison limited by time would give up
  // here. The limit is a number of changes instead.
  vi.spyOn(Date, "now").mockImplementation(() => (now += 1000));
  // 1000 lines removed and one added stay below the 1500 changes allowed, but only 400 lines are
  // shown, and the gap sign follows them.
  expect(linesOf(lines.join("\n"), "none").at(-1)).toBe("context ⋯");
  vi.restoreAllMocks();
});

test("Of many steps the last ones are told, and how many came before", () => {
  const draft = new AnswerDraft("Milo");
  for (let id = 0; id < 60; id += 1)
    draft.tellStep({ id: `${id}`, title: `Step ${id}`, state: "done", changes: [] } as never);
  const [block] = draft.reply().before ?? [];
  const texts = block?.type === "steps" ? block.items.map(({ text }) => text) : [];
  expect([texts.length, ...texts.slice(0, 2), texts.at(-1)]).toEqual([
    51,
    "⋯ 10",
    "Step 10",
    "Step 59",
  ]);
});

test("What has ended isn't said to run while its teammate thinks on", () => {
  const draft = new AnswerDraft("Milo");
  const stages = ["running", "done"].map((state) => {
    draft.tellStep({ id: "1", title: "Send invoice", state, changes: [] } as never);
    return draft.current().stage;
  });
  expect(stages).toEqual(["executing", "working"]);
});

test("Of a plan or a step without an end, pages get as much as somebody reads", () => {
  const draft = new AnswerDraft("Milo");
  const text = "a".repeat(1e6);
  const entries = Array.from({ length: 1000 }, () => ({ text, state: "running" as const }));
  draft.add({ kind: "plan", entries });
  draft.tellStep({ id: "1", title: text, state: "done", changes: [] } as never);
  // 100 entries of about 300 characters make some 30,000, which leaves room for the titles and the
  // JSON around them.
  expect(JSON.stringify([draft.current(), draft.reply()]).length).toBeLessThan(50_000);
});
