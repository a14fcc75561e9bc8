/*
 * Follows a form's answer round: state and controls become labelled fields, the fields become a
 * message, and the message is read back into the state that was sent. The starting state usually
 * differs from the sent one, so that a value left unrestored would show. The later cases check the
 * message format alone, and which answer counts when a card has several.
 */
import { expect, test } from "vitest";
import type { ChatMessage, OutboxItem } from "../records/messages.ts";
import {
  collectUiInputs,
  restoreUiState,
  uiPlainSendText,
  uiSubmissionFields,
} from "./form-fields.ts";
import {
  collectSubmissions,
  formatUiSubmit,
  parseUiSubmit,
  submissionTexts,
} from "./form-submission.ts";
import type { UiNode, UiNodeOf } from "./spec/nodes.ts";

/**
 * `guests` is bound twice, and the first control, inside the tabs, is expected to name it. `room`
 * has no label, so its field is called by its bind name. The label of `tea` is a template that
 * depends on another value.
 */
const nodes: readonly UiNode[] = [
  {
    type: "tabs",
    tabs: [
      {
        label: "",
        children: [{ type: "slider", bind: "guests", min: 1, max: 9, label: "Guests" }],
      },
    ],
  },
  { type: "select", bind: "room", options: [{ label: "Blue room", value: "b" }] },
  { type: "toggle", bind: "tea", label: "Tea for {{guests}}" },
  { type: "number", bind: "guests", label: "Not this one" },
];
/**
 * The spaces around the label are meant: the plain text is expected to begin with "Book", without
 * them.
 */
const button: UiNodeOf<"button"> = {
  type: "button",
  label: " Book {{guests}} ",
  action: "send",
  include: ["guests", "room", "tea"],
};
/**
 * The number has a fraction and lies above the slider's maximum of 9, yet is expected unchanged
 * and without a thousands separator.
 */
const state = { guests: 1234.5, room: "b", tea: false };

test("What a form submits comes back as the state that it had", () => {
  const fields = uiSubmissionFields(button, state, collectUiInputs(nodes));
  expect(fields).toEqual([
    { label: "Guests", value: "1234.5" },
    { label: "room", value: "Blue room" },
    { label: "Tea for 1234.5", value: "✗" },
  ]);
  // `room` and `tea` differ from the sent state, so they can match it only if they are read from
  // the fields.
  const initial = { guests: 1234.5, room: null, tea: true };
  expect(restoreUiState(fields, nodes, initial)).toEqual(state);
  // A dash restores nothing, and "Attic", which no option is called, is kept as it is. The result
  // holds only what was restored: `tea` is absent, though the initial state has it.
  const others = [
    { label: "Guests", value: "—" },
    { label: "room", value: "Attic" },
  ];
  expect(restoreUiState(others, nodes, initial)).toEqual({ room: "Attic" });
  expect(uiPlainSendText({ ...button, include: ["room"] }, state, collectUiInputs(nodes))).toBe(
    "Book 1234.5\nroom: Blue room",
  );
});

test("An answered form shows what was sent, whatever its labels are, and what was left empty", () => {
  // Two labels are the same, and one contains a colon and a double space, the very characters that
  // could confuse the reading of "label: value" lines.
  const form: readonly UiNode[] = [
    { type: "input", bind: "first", label: "Name" },
    { type: "input", bind: "second", label: "Name" },
    { type: "input", bind: "note", label: "Note:  optional" },
    { type: "number", bind: "count", label: "Count" },
    { type: "toggle", bind: "tea", label: "Tea" },
    { type: "input", bind: "wish", label: "Wish" },
  ];
  const include = ["first", "second", "note", "count", "tea", "wish"];
  // `count` and `wish` were emptied by the person, while the initial state below has 2 and "Tea"
  // for them. An empty field must therefore override the old value and not count as missing. The
  // value "late: 5" adds a colon on the other side of the separator.
  const sent = { first: "Ann", second: "Bo", note: "late: 5", count: null, tea: false, wish: "" };
  const fields = uiSubmissionFields({ ...button, include }, sent, collectUiInputs(form));
  const message = formatUiSubmit({ ref: "a", rev: 1, label: "Send", fields }).trim();
  expect(parseUiSubmit(message)?.fields[2]?.value).toBe("late: 5");
  const initial = { first: "", second: "", note: "", count: 2, tea: null, wish: "Tea" };
  // Read once as written and once with the first no-break space, if there is one, turned into a
  // plain space, as may happen to text on its way.
  for (const text of [message, message.replace("\u00a0", " ")])
    expect(restoreUiState(parseUiSubmit(text)?.fields ?? [], form, initial)).toEqual(sent);
});

test("A control that nobody touched submits what it shows", () => {
  const submit = { ...button, include: ["guests", "tea", "room"] };
  const unset = { guests: null, tea: null, room: null };
  const values = uiSubmissionFields(submit, unset, collectUiInputs(nodes)).map((f) => f.value);
  // The slider shows its minimum, 1, the toggle shows off, and the select has nothing chosen.
  // These are submitted although the state holds null for all three.
  expect(values).toEqual(["1", "✗", ""]);
});

test("An answered form shows what was sent, though its labels tell it and buttons chose it", () => {
  // `second` comes before `first`, the reverse of their order in the form. Both are labelled
  // "Name", so the position in this list has to tell them apart.
  const include = ["second", "first", "guests", "room", "nights", "stars", "tip"];
  const submit = { ...button, include };
  // `stars` is set only by a button, with the text "5", and `tip` has no control at all. Both are
  // expected back as numbers. The submit button stands within the form, inside a stack.
  const form: readonly UiNode[] = [
    { type: "input", bind: "first", label: "Name" },
    { type: "input", bind: "second", label: "Name" },
    { type: "slider", bind: "guests", min: 1, max: 9, label: "Guests: {{guests}}" },
    { type: "choice", bind: "room", options: [{ label: "{{guests * 80}} {{room}}", value: "b" }] },
    { type: "number", bind: "nights" },
    { type: "button", label: "Good", action: "set", set: { stars: "5" } },
    { type: "stack", children: [submit] },
  ];
  const sent = { first: "Ann", second: "Bo", guests: 4, room: "b", nights: 3, stars: 5, tip: 2.5 };
  const fields = uiSubmissionFields(submit, sent, collectUiInputs(form));
  // The option's label is filled from the sent state: 4 guests times 80 is 320, followed by the
  // room's value.
  expect(fields).toContainEqual({ label: "room", value: "320 b" });
  const message = formatUiSubmit({ ref: "a", rev: 1, label: "Send", fields });
  // With the initial single guest the same label would start with 80, so the room is recognised
  // only by using the guests that were sent.
  const initial = { ...sent, first: "", guests: 1, room: null, nights: null, stars: 0, tip: false };
  expect(restoreUiState(parseUiSubmit(message)?.fields ?? [], form, initial)).toEqual(sent);
});

test("An answered form shows the choice and the text, though their state began as numbers", () => {
  const people = ["1", "2", "3"].map((value) => ({ label: `${value} people`, value }));
  const form: readonly UiNode[] = [
    { type: "select", bind: "guests", options: people },
    { type: "input", bind: "code" },
  ];
  // Both began as numbers, but a choice and a text field give texts. Turning them back into the
  // initial kind would make 3 of "3" and 7 of "007".
  const sent = { guests: "3", code: "007" };
  const submit = { ...button, include: ["guests", "code"] };
  const inputs = collectUiInputs(form);
  const fields = uiSubmissionFields(submit, sent, inputs);
  const initial = { guests: 2, code: 0 };
  expect(restoreUiState(fields, form, initial)).toEqual(sent);
  // The other way round, the number 2 still finds the option whose value is the text "2".
  expect(uiSubmissionFields(submit, initial, inputs)[0]?.value).toBe("2 people");
});

test("A submission is written on lines of its own, and read back", () => {
  // The line break must not survive in the value, since it would split the field over two lines.
  // Runs of white space are expected as one space, in the label too.
  const fields = [{ label: "Date", value: "Mon \n 5 May" }];
  const text = formatUiSubmit({ ref: "msg_1", rev: 1, label: "Book  now", fields });
  expect(text).toBe("[ui-submit ref=msg_1 rev=1] Book now\nDate: Mon 5 May");
  // A line without a colon is skipped. The rest is split at the first separator only, so "b: c:"
  // stays whole.
  expect(parseUiSubmit(`${text}\nnothing\na: b: c:`)).toEqual({
    ref: "msg_1",
    rev: 1,
    label: "Book now",
    fields: [
      { label: "Date", value: "Mon 5 May" },
      { label: "a", value: "b: c:" },
    ],
  });
});

// A revision of 0 is read as 1, leading zeros are dropped, and five digits are refused. So are a
// reference with a slash and one of 129 characters.
test.each([
  ["[ui-submit ref=a rev=0]", 1],
  ["[ui-submit ref=a rev=0002] x", 2],
  ["[ui-submit ref=a/b rev=1] x", undefined],
  ["[ui-submit ref=a rev=10000] x", undefined],
  [`[ui-submit ref=${"a".repeat(129)} rev=1]`, undefined],
])("%s", (text, rev) => {
  expect(parseUiSubmit(text)?.rev).toBe(rev);
});

test("Of several answers to one card the latest counts, and only one's own", () => {
  // Only the members that matter here are given; the cast stands in for the rest of a message.
  const message = (author: string, text: string) =>
    ({ author, blocks: [{ type: "text", text }] }) as unknown as ChatMessage;
  const messages = [
    message("human", "[ui-submit ref=a rev=1] First"),
    message("agent", "[ui-submit ref=b rev=1] Not yours"),
  ];
  // An answer still waiting in the outbox is expected to count as later than the messages, so
  // "Second" replaces "First". The agent's own text has a valid mark but gives no entry.
  const waiting = { content: "[ui-submit ref=a rev=1] Second" } as OutboxItem;
  const submissions = collectSubmissions(submissionTexts(messages, [waiting]));
  expect([...submissions].map(([ref, { label }]) => [ref, label])).toEqual([["a", "Second"]]);
});
