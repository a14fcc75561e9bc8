/*
 * Checks that code gets the same colours whether it comes whole, grows bit by bit or is
 * interrupted by another language. The helper gathers all answers into one list, so that runs in
 * different steps can be compared.
 */
import { expect, test, vi } from "vitest";
import { colourLines } from "./colour-code.ts";

async function colour(code: string, language = "js") {
  const lines = [];
  for await (const more of colourLines(code, language)) lines.push(...more);
  return lines;
}

test("code shows plain when its language is called like what every object has", async () => {
  for (const language of ["constructor", "toString", "__proto__"])
    expect(await colour("let a", language)).toEqual([]);
});

test("code that grows has the colours that it has as a whole", async () => {
  // These 6513 letters exceed one step of 4000, so a step ends at a line break inside the comment
  // and its state must carry over.
  const start = `/* a comment\n${"that goes on\n".repeat(500)}`;
  const code = `${start}and ends */ let a = `;
  const whole = await colour(`${code}1`);
  expect(whole.map((line) => line.map(({ content }) => content).join("")).join("\n")).toBe(
    `${code}1`,
  );
  for (const part of ["let b", `${start}and`, code]) await colour(part);
  expect(await colour(`${code}1`)).toEqual(whole);
  const lookOf = (line: number, token: number) => whole.at(line)?.at(token)?.htmlStyle;
  expect(lookOf(-1, 0)).toEqual(lookOf(300, 0));
  expect(lookOf(-1, 1)).not.toEqual(lookOf(300, 0));
});

test("code is coloured to its end while a language that it holds is read for other code", async () => {
  const code = "```yaml\na: 1\n```";
  const written: string[] = [];
  for await (const lines of colourLines(code, "md")) {
    written.push(...lines.map((line) => line.map(({ content }) => content).join("")));
    // The first answer is empty; yaml is read after the second, between two steps of the markdown.
    if (written.length > 0) await colour("a: 1", "yaml");
  }
  expect(written.join("\n")).toBe(code);
});

test("code has its colours on a machine that takes long for the first line", async () => {
  let now = 0;
  // Each look at the clock moves it on a second, so a time limit would soon run out.
  const clock = vi.spyOn(Date, "now").mockImplementation(() => {
    now += 1000;
    return now;
  });
  const [comment, code] = await colour("/* a comment */\nlet a = 1");
  clock.mockRestore();
  expect(code?.length).toBeGreaterThan(1);
  expect(code?.[0]?.htmlStyle).not.toEqual(comment?.[0]?.htmlStyle);
});
