/*
 * Checks what the validator keeps, repairs and reports for cards in raw form, and what the helpers
 * of contents.ts then find in cards. Most cases go through one wrapper that puts nodes into a card
 * with a small fixed state, so an expression or a bind may name just what that state declares. The
 * results are compared as a pair, the nodes that survive and the problems listed. Some helpers are
 * given the validated nodes, others the raw card, and the expected values depend on which.
 */
import { expect, test } from "vitest";
import {
  countHtmlNodes,
  firstUiTitle,
  hasVisibleUiContent,
  listsCutShort,
  numberHtmlNodes,
  specHasRoute,
  textOfCard,
} from "./contents.ts";
import { validateUiSpec } from "./validate.ts";

/**
 * Declares the names count and name for the nodes under test. Any other name, such as total or
 * other, is unknown and leads to a problem.
 */
const read = (...children: unknown[]) =>
  validateUiSpec({ state: { count: 1, name: null }, children });
const first = (child: object) => read(child).spec?.children[0];

test("What is no card says so, and a card without nodes is empty", () => {
  expect(validateUiSpec([])).toEqual({
    spec: null,
    errors: ["ui must be an object { state?, children }"],
  });
  expect(validateUiSpec({})).toEqual({
    spec: { children: [] },
    errors: ["ui.children must be a list of nodes"],
  });
});

test("A faulty leaf is left out, a faulty container keeps its sound parts", () => {
  const { spec, errors } = read(
    { type: "text", text: "{{total}}" },
    {
      type: "card",
      title: "{{ total }}",
      when: "1 +",
      children: [{ type: "heading", text: "Plan", level: 1 }],
    },
  );
  // The text node is gone, while the card stays with an empty title and without its condition.
  // Heading level 1 becomes 3, as 2 is the one other level.
  expect(spec?.children).toEqual([
    { type: "card", title: "", children: [{ type: "heading", text: "Plan", level: 3 }] },
  ]);
  // The condition's problem comes before the title's because it is read before the fields of the
  // kind.
  expect(errors).toEqual([
    "ui.children[0] (text).text {{total}}: unknown name total (declare it in state)",
    "ui.children[1] (card).when: unexpected end",
    "ui.children[1] (card).title {{total}}: unknown name total (declare it in state)",
  ]);
});

// These inputs are repaired without a word. In the last row, 43 steps arrive with 2 already
// omitted; the expected 5 means that three more were cut and 40 are listed.
test.each([
  ["a grid of 5 columns", { type: "grid", columns: 5, children: [] }, { columns: 2 }],
  ["a slider's step of 0", { type: "slider", bind: "count", min: 0, max: 9, step: 0 }, { min: 0 }],
  ["a low html height", { type: "html", html: "x", height: 50 }, { height: 80 }],
  ["a high html height", { type: "html", html: "x", height: 1000 }, { height: 720 }],
  [
    "options of every form",
    {
      type: "select",
      bind: "name",
      options: [1, "a", { value: "b" }, { label: "C", value: true }],
    },
    {
      options: [
        { label: "1", value: "1" },
        { label: "a", value: "a" },
        { label: "b", value: "b" },
        { label: "C", value: "true" },
      ],
    },
  ],
  [
    "a literal that is assigned",
    { type: "button", label: "Set", action: "set", set: { count: 5 } },
    { set: { count: "5" } },
  ],
  [
    "a route with a step of no kind",
    {
      type: "route",
      origin: " A ",
      destination: "B",
      mode: "walk",
      routes: [{ minutes: 1, km: 1, steps: [{ kind: "turn" }, { kind: "fly" }] }, { km: 2 }],
    },
    { origin: "A", routes: [{ minutes: 1, km: 1, steps: [{ kind: "turn" }] }] },
  ],
  [
    "a route with more steps than are listed",
    {
      type: "route",
      origin: "A",
      destination: "B",
      mode: "walk",
      routes: [{ minutes: 1, km: 1, omitted: 2, steps: Array(43).fill({ kind: "turn" }) }],
    },
    { routes: [{ omitted: 5 }] },
  ],
])("%s is put right", (_name, node, expected) => {
  const { spec, errors } = read(node);
  expect(errors).toEqual([]);
  expect(spec?.children[0]).toMatchObject(expected);
  // Matters for the slider, whose step of 0 must be dropped; the other rows have no such field on
  // the node.
  expect(spec?.children[0]).not.toHaveProperty("step");
});

// Each node is a leaf with one fault, so the one problem also costs the node. The last row guards
// the lookup of kinds against names inherited from Object.prototype.
test.each([
  ["a table of 13 columns", { type: "table", columns: Array(13).fill("a"), rows: [] }],
  ["a series of 201 values", { type: "chart", series: [{ values: Array(201).fill(1) }] }],
  ["a slider without room", { type: "slider", bind: "count", min: 10, max: 10 }],
  ["an input without a state", { type: "input", bind: "other" }],
  ["a button that sets nothing", { type: "button", label: "x", action: "set", set: {} }],
  ["blank html", { type: "html", html: " " }],
  ["a route by boat", { type: "route", origin: "A", destination: "B", mode: "boat", routes: [] }],
  ["a kind that every object knows", { type: "constructor" }],
])("%s is left out with one problem", (_name, node) => {
  const { spec, errors } = read(node);
  expect(spec?.children).toEqual([]);
  expect(errors).toHaveLength(1);
});

test("Limits hold for nodes, depth, tabs and state", () => {
  const text = { type: "text", text: "x" };
  // Two nodes too many, yet one message: node 301 reports the limit and node 302 is dropped
  // silently.
  const many = read(...Array(302).fill(text));
  expect(many.spec?.children).toHaveLength(300);
  expect(many.errors).toEqual(["more than 300 nodes — simplify the interface"]);

  let nested: object = text;
  // Ten stacks fill levels 1 to 10, which puts the text inside them on level 11.
  for (let depth = 0; depth < 10; depth += 1) nested = { type: "stack", children: [nested] };
  expect(read(nested).errors[0]).toMatch(/: nested deeper than 10 levels$/);

  const tabs = Array.from({ length: 9 }, (_, index) => ({ label: index }));
  expect(first({ type: "tabs", tabs })).toHaveProperty("tabs.length", 8);

  // JSON.parse makes "__proto__" an own key, where an object literal would set the prototype
  // instead. The three rejected entries are that name, one that starts with a digit and one whose
  // value is an object.
  const state = JSON.parse('{"__proto__":1,"1a":1,"deep":{},"fine":true}');
  const { spec, errors } = validateUiSpec({ state, children: [] });
  expect(spec?.state).toEqual({ fine: true });
  expect(errors).toHaveLength(3);
});

test("A card tells what it holds", () => {
  const html = (text: string) => ({ type: "html", html: text });
  const raw = {
    children: [
      html(" "),
      html("a"),
      { type: "tabs", tabs: [{ label: "", children: [html("a")] }] },
    ],
  };
  const { spec } = validateUiSpec(raw);
  // The count is taken on the raw card, so the blank html is included, though validation leaves it
  // out and numbers go to the other two.
  expect(countHtmlNodes(raw)).toBe(3);
  expect([...numberHtmlNodes(raw, spec?.children ?? []).values()]).toEqual([1, 2]);

  const stack = (...children: object[]) => read({ type: "stack", children }).spec?.children ?? [];
  const [empty, plan] = [
    { type: "heading", text: "" },
    { type: "card", title: "Plan" },
  ];
  // An empty heading at the top level settles the title as empty; in the next check, one inside a
  // stack is passed over and the card's title is found.
  expect(firstUiTitle(read(empty, plan).spec?.children ?? [])).toBe("");
  expect(firstUiTitle([...stack(empty), ...(read(plan).spec?.children ?? [])])).toBe("Plan");
  expect(hasVisibleUiContent({ children: stack({ type: "divider" }, empty) })).toBe(false);
  // The route is found below a key that no node kind defines, so the raw value is searched by
  // structure. The value in the next check has neither routes nor a list of children around it.
  expect(specHasRoute({ children: [{ tabs: [{ x: { type: "route", routes: [] } }] }] })).toBe(true);
  expect(specHasRoute({ type: "route" })).toBe(false);
  const long = { children: [{ items: Array(51).fill("x") }, { routes: [{}, {}, {}, {}] }] };
  expect(listsCutShort(long)).toEqual([
    "ui.children[0].items: at most 50",
    "ui.children[1].routes: at most 3",
  ]);
});

test("A card in words has its tables, lists and results, and nothing that is out of sight", () => {
  const card = {
    state: { rent: 5 },
    children: [
      { type: "progress", label: "Budget", value: "rent" },
      {
        type: "grid",
        columns: 2,
        children: [{ type: "stat", label: "Sum", value: "{{rent * 2}} €" }],
      },
      { type: "table", columns: ["Tree", "Age"], rows: [["Oak", 90]] },
      { type: "checklist", items: [{ label: "Rake", done: true }] },
      { type: "choice", bind: "day", options: ["Monday", { label: "Later", value: "l" }] },
      { type: "select", bind: "hour", label: "Hour", options: ["08", "09"] },
      { type: "button", label: "Pay", when: "rent > 4" },
      { type: "stack", when: "rent > 5", children: [{ type: "button", label: "Complain" }] },
      { type: "tabs", tabs: [{ label: "More", children: [{ type: "list", items: ["Spade"] }] }] },
    ],
  };
  // With rent at 5, the stat shows 5 * 2 = 10, "rent > 4" shows the button and "rent > 5" hides
  // the stack. The options of a choice are listed, those of a select are not.
  expect(textOfCard(card).split("\n")).toEqual([
    "Budget",
    "Sum 10 €",
    "Tree",
    "Age",
    "Oak",
    "90",
    "Rake",
    "Monday",
    "Later",
    "Hour",
    "Pay",
    "More",
    "Spade",
  ]);
  // The second argument adds what is out of sight: options of a select and nodes whose condition
  // is false.
  expect(textOfCard(card, true).split("\n")).toEqual(expect.arrayContaining(["09", "Complain"]));
  // Nesting this deep would exhaust the call stack of a plain recursive walk; the expected result
  // is empty text, not an exception.
  const deep = JSON.parse("[".repeat(50_000) + "]".repeat(50_000));
  expect(textOfCard({ children: deep })).toBe("");
  const long = "x".repeat(100_000);
  // Filled in without a bound, the first placeholder alone would give 10,000 times 100,000
  // characters, a billion, so the output has to be cut on the way.
  const text = "{{long}}{{list}}".repeat(10_000);
  const endless = { state: { long, list: [long] }, children: [{ type: "text", text }] };
  expect(textOfCard(endless).length).toBeLessThan(2_000_000);
});
