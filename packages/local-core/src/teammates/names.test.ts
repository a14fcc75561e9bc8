/*
 * Pins down how messages are matched to people: who is spoken to or only of, whom an "@" calls,
 * and when a writer's own label is cut from a reply. Tables pair a text with its expected result,
 * and the last test bounds the work on very long input.
 */
import { expect, test } from "vitest";
import { watchProcessor } from "../../../../scripts/processor-time.ts";
import { calledIn, namedIn, withoutOwnName } from "./names.ts";

const people = ["Ben Ode", "Ann", "Will", "Milo", "美咲"].map((name) => ({ name }));

// A part between punctuation addresses its names when it has fewer other words than names: "Ann
// and Milo" has one against two. "ben did you call?" counts because a question begins with him.
// Lower-case "will" isn't the name as written, so it is dropped.
test.each([
  ["Ben, did you call the printer yesterday?", ["Ben Ode"], []],
  ["ben did you call?", ["Ben Ode"], []],
  ["Thanks Milo!", ["Milo"], []],
  ["Ann and Milo, what do you think?", ["Ann", "Milo"], []],
  ["Could you look at it, Milo?", ["Milo"], []],
  ["美咲さん、お願いします", ["美咲"], []],
  ["I asked Ben about it yesterday", [], ["Ben Ode"]],
  ["Milo, can you ask Ben for the list?", ["Milo"], ["Ben Ode"]],
  ["That will be fine with the annual plan", [], []],
  ["The bench is in the milometer", [], []],
])("%s", (text, spokenTo, spokenOf) => {
  const found = namedIn(text, people);
  expect([found.spokenTo, found.spokenOf].map((some) => some.map(({ name }) => name))).toEqual([
    spokenTo,
    spokenOf,
  ]);
});

test.each([
  ["@Ann Lee, look", ["Ann Lee"]],
  ["@ann, and @Ann Lee", ["Ann", "Ann Lee"]],
  ["@Ann Leeds", ["Ann"]],
  ["ann@ann.example and @Anna", []],
  ["jörg.@ann, `@ann`, https://a.example/@ann and @ann.example", []],
  ["你好，@Ann帮我看看，＠小明你也来", ["Ann", "小明"]],
  ["请@小明明天来", ["小明明"]],
  ["@Ann Lee/@小明&@Ann?", ["Ann", "Ann Lee", "小明"]],
  ["Well…@Ann", ["Ann"]],
  ["To do:\n1.@Ann\n2.@小明\n-@Ann Lee", ["Ann", "Ann Lee", "小明"]],
  ["v1.@ann, a-@ann and 12345.@ann", []],
  ["Well,@Ann: (or “@小明”。)", ["Ann", "小明"]],
])("%s mentions whoever is meant", (text, mentioned) => {
  // Expected names stand in this order, not in that of the text.
  const crowd = ["Ann", "Ann Lee", "小明", "小明明"].map((name) => ({ name }));
  const called = new Set(calledIn(text, crowd).map(({ person }) => person));
  expect(crowd.filter((one) => called.has(one)).map(({ name }) => name)).toEqual(mentioned);
});

// A label on the next line as well, like "Ines:", leaves the text whole.
test.each([
  ["Milo: Done.", "Done."],
  ["\n**Milo:** Done.\n\nIt took a while.", "Done.\n\nIt took a while."],
  ["__Milo__: Done.", "Done."],
  ["**Milo: Done.**", "**Milo: Done.**"],
  ["milo：(silent)", "(silent)"],
  ["Milo: 3 trees\nInes: 2 trees", "Milo: 3 trees\nInes: 2 trees"],
  ["Milos: islands", "Milos: islands"],
  ["Ask Milo: he knows", "Ask Milo: he knows"],
])("%j, as Milo writes it, says %j", (text, said) => {
  expect(withoutOwnName(text, "Milo")).toBe(said);
});

test.each([
  ["@JOSÉ, look", "@JOSÉ"],
  ["@Jose\u0301\u0323, look", "@Jose\u0301\u0323"],
  ["@Ｊｏｓé, look", "@Ｊｏｓé"],
])("a call is as long as it was typed in %j", (text, call) => {
  const [found] = calledIn(text, [{ name: "José" }]);
  expect(text.slice(found?.at, (found?.at ?? 0) + (found?.length ?? 0))).toBe(call);
});

test("a long text that names everybody is looked through at once", () => {
  const crowd = Array.from({ length: 2000 }, (_, index) => ({ name: `Ann ${index}` }));
  const workedMs = watchProcessor();
  // Only the first 2000 and last 500 characters are searched.
  namedIn("Ann 7 and ".repeat(100_000), crowd);
  // The search stops after 1000 signs.
  calledIn("@Ann 7 and ".repeat(9000), crowd);
  // One letter of these is typed for eighteen, and the last one of a word changes.
  const long = "ﷺ".repeat(97);
  calledIn(`@${long}ΑΣ'Β${"ﷺ".repeat(8000)}`, [{ name: `${long}ασ` }]);
  for (const letter of ["a", "त"])
    calledIn(`@${letter}${"\u0301\u0323".repeat(50_000)}`, [{ name: "Ann" }]);
  expect(workedMs()).toBeLessThan(5000);
});
