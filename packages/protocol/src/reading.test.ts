/*
 * Feeds hand-made answers, events and request bodies to the three readers and checks what is left
 * of them. The records below fit their shapes whole, and the cases spread them and spoil one spot,
 * so that whatever is lost comes from that spot. Answers and events quietly lose what doesn't fit,
 * whereas a request calls `refuse` for it.
 */
import { expect, test } from "vitest";
import { readAnswer, readAsked, readEvent } from "./reading.ts";

const group = { id: "g", name: "All", avatar: null, visibility: "public", is_direct: false };
const face = { kind: "image", value: "/a.png", color: null };
const message = {
  id: "m",
  author: "agent",
  authorName: "Fern",
  createdAt: "2026-12-31T08:00:00Z",
  blocks: [{ type: "text", text: "Hi" }],
};
const stream = { conv_stream_id: "session:a", meta: null, outbox: [], has_older: false };
/**
 * Has to fit whole: a single field dropped from it would yield a copy, and the `toBe` check below
 * would fail.
 */
const chat = {
  ...stream,
  messages: [message],
  pending: null,
  streaming_preview: null,
  loading: false,
};

// In the first case 5 is no text, so the picture loses `value`, which it needs, and falls away
// itself. Null fits in its place, which is just what `group` holds.
test.each([
  [
    "a picture that is none",
    "GET /api/app/groups",
    { groups: [{ ...group, avatar: { ...face, value: 5 } }] },
    { groups: [group] },
  ],
  [
    "a record that lacks its name",
    "GET /api/app/groups",
    { groups: [group, { ...group, name: 7 }, null] },
    { groups: [group] },
  ],
  [
    "what may be absent",
    "auth.checkInviteCode",
    { valid: true, refusal: [], more: {} },
    { valid: true },
  ],
  [
    "a message that is none",
    "conv.open",
    { ...chat, messages: [message, { ...message, blocks: 5 }] },
    chat,
  ],
  [
    "a part of a message",
    "conv.open",
    { ...chat, messages: [{ ...message, blocks: [...message.blocks, { type: "text" }] }] },
    chat,
  ],
  ["an answer of another kind", "conv.open", [chat], undefined],
])("%s doesn't reach a page", (_name, asked, answer, read) => {
  expect(readAnswer(asked, answer)).toEqual(read);
});

test("what is whole is the very same, so that its text needn't be written anew", () => {
  expect(readAnswer("conv.open", chat)).toBe(chat);
  const failed = { id: "m", sender: { name: "Fern" }, content: "", error: { code: "busy" } };
  const reply = { ...failed, id: "n", sender: { kind: "user", name: "Ann" }, created_at: "" };
  const messages = [{ ...reply, reply_to: failed }];
  const thread = { ...stream, messages, pending: [], writing: [], loading: false };
  expect(readAnswer("conv.open", thread)).toBe(thread);
  const groups = { groups: [{ ...group, avatar: face }] };
  expect(readAnswer("GET /api/app/groups", groups)).toBe(groups);
});

test("no letter bears more accents than a browser can draw", () => {
  const nameOf = (name: string) => {
    const answer = readAnswer("GET /api/app/groups", { groups: [{ ...group, name }] });
    return (answer as { groups: { name: string }[] }).groups[0]?.name;
  };
  const accents = (count: number) => "\u0301".repeat(count);
  expect(nameOf(`Zoe${accents(90_000)} & Ann`)).toBe(`Zoe${accents(100)} & Ann`);
  // The first 100 marks are 50 colours of two units and 50 joiners of one, so 150 units, and the
  // face before them adds two.
  expect(nameOf(`👩${"🏽\u200d".repeat(9000)}`)).toHaveLength(152);
  // The limit holds for each run: 180 accents stay, because the "o" parts them into two runs of
  // 90.
  const whole = `Z${accents(90)}o${accents(90)}e กี่ 👩🏽‍🚀`;
  expect(nameOf(whole)).toBe(whole);
});

test.each([
  [{ person: null }, {}],
  [{ draft: { convStreamId: "session:a", preview: "Hi" } }, undefined],
  [5, null],
])("news of an inbox that hold %j are read", (payload, read) => {
  const event = { rev: 1, topic: "inbox:w", kind: "inbox_changed", payload };
  // Null in the table means that the whole event is dropped, undefined that its payload stays as
  // it was.
  const expected = read === null ? undefined : { ...event, payload: read ?? payload };
  expect(readEvent(event)).toEqual(expected);
});

test("a request has the fields that are named, and each is what it should be", () => {
  const refuse = (field: string) => {
    throw new Error(field);
  };
  const body = (asked: unknown) => readAsked("PATCH /api/app/groups/{id}", "body", asked, refuse);
  expect(body({ name: null, avatar: { ...face, extra: 1 }, more: 1 })).toEqual({ avatar: face });
  expect(body(null)).toEqual({});
  // The error names the outer field: a wrong `value` inside the picture is refused as "avatar".
  for (const odd of [
    { avatar: { ...face, value: 5 } },
    { name: ["All"] },
    { visibility: "secret" },
  ])
    expect(() => body(odd)).toThrow(Object.keys(odd)[0]);
});
