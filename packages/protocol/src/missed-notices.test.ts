/*
 * Sets an inbox as it was known beside the one there is now, and checks what is told of the
 * difference. The cases of missedNotice share one list of known rows and bring their own new ones,
 * built by the same helper. readMeanwhile gets that list too, but looks for what has been read
 * since.
 */
import { expect, test } from "vitest";
import { missedNotice, readMeanwhile } from "./missed-notices.ts";
import type { InboxRow } from "./records/inbox.ts";

/**
 * Unread and unmuted by default, so a later time is enough for a notice unless the row is in
 * sight. What `more` holds comes last and replaces the defaults.
 */
const row = (id: string, last_activity_at: number, more: object = {}) =>
  ({
    kind: "group",
    group_id: id,
    name: "Launch",
    preview: "URGENT",
    preview_sender: { kind: "user", id: "b", name: "Ben" },
    unread: true,
    muted: false,
    mentioned: false,
    last_activity_at,
    ...more,
  }) as InboxRow;

/**
 * The latest time here, 5, is the bar for conversations that aren't listed: "c" is news at 6 but
 * not at 2. Listed ones are measured against their own time.
 */
const known = [
  row("a", 5, { unread: false }),
  row("b", 3),
  row("seen", 4, { missed_thread: "thread:seen:old" }),
];

test.each<readonly [what: string, now: readonly InboxRow[], notice: object | undefined]>([
  [
    "one conversation says who and what",
    [row("a", 6)],
    { name: "Ben · Launch", preview: "URGENT" },
  ],
  ["a mention is one", [row("a", 6, { mentioned: true })], { kind: "mention" }],
  ["several are counted", [row("a", 6), row("b", 7)], { kind: "many", count: 2 }],
  ["one that wasn't listed comes up", [row("c", 6)], { convStreamId: "group:c" }],
  ["an old one that is listed lower down is none", [row("c", 2)], undefined],
  ["what was told before isn't told again", [row("b", 3)], undefined],
  ["what was read elsewhere is no news", [row("a", 6, { unread: false })], undefined],
  ["muted ones give none", [row("a", 6, { muted: true })], undefined],
  ["that somebody came is told to nobody", [row("a", 6, { preview_at: 5 })], undefined],
  ["nor is it in an empty group", [row("c", 6, { preview_sender: null })], undefined],
  [
    "a reply in a thread has its own words",
    [row("a", 6, { preview_at: 5, latest_reply: { name: "Eve", preview: "Here" } })],
    { name: "Eve · Launch", preview: "Here" },
  ],
  [
    "one's own words stand for what others said before them",
    [row("a", 6, { preview_sender: { kind: "user", id: "me", name: "Mo" } })],
    { kind: "message", name: "Launch", preview: "" },
  ],
  [
    "nor are they told as those of the other person",
    [row("a", 6, { kind: "direct", peer: { name: "Ben" }, preview_author: "me" })],
    { name: "Ben", preview: "" },
  ],
  [
    "an answer that failed stands for what others said before it",
    [row("a", 6, { preview: "", preview_error: { code: "model_offline" } })],
    { kind: "message", name: "Launch", preview: "" },
  ],
  ["what is in sight needs none", [row("seen", 6)], undefined],
  [
    "a thread beside it does, also where the group went on",
    [row("seen", 6, { mentioned: true, missed_thread: "thread:seen:new" })],
    { kind: "mention", name: "Launch", preview: "" },
  ],
  ["but once", [row("seen", 6, { mentioned: true, missed_thread: "thread:seen:old" })], undefined],
])("%s", (_what, now, notice) => {
  // The group "seen" is in sight but its threads aren't, since only the group's own id matches.
  const told = missedNotice([{ workspaceId: "w", known, now }], (id) => id === "group:seen", "me");
  // toMatchObject lets a case name just the fields it is about.
  if (notice === undefined) expect(told).toBeUndefined();
  else expect(told).toMatchObject({ workspaceId: "w", ...notice });
});

test("what was read elsewhere needs its notice no more", () => {
  // "seen" is known as unread but absent here, which doesn't count as read; "a" was read before
  // already, and "c" still isn't. That leaves "b".
  const now = [row("a", 5, { unread: false }), row("b", 3, { unread: false }), row("c", 6)];
  expect(readMeanwhile({ workspaceId: "w", known: [...known, row("c", 2)], now })).toEqual([
    "group:b",
  ]);
});
