/*
 * Checks which file of a conversation counts as a newer one than the file that is open. Each row
 * gives messages and the key of the expected file, or undefined. The messages carry plain
 * addresses and the open file its media form, so a match also depends on the conversion.
 */
import type { ChatMessage, GroupMessage } from "@orvane/protocol/records/messages";
import { expect, test } from "vitest";
import { toMediaUrl } from "../../data/media-url.ts";
import { newerFile } from "./newer-file.ts";

const url = (key: string) => `/api/app/files/${key}?name=x`;

/**
 * The minute must be a single digit, as a zero is put before it: 2 gives 08:02.
 */
function answer(minute: number, key: string, name: string, author = "agent"): ChatMessage {
  const createdAt = `2026-03-05T08:0${minute}:00.000Z`;
  const blocks = [{ type: "attachment", name, url: url(key), size: "9 KB", sizeBytes: 9000 }];
  return { id: key, author, authorName: "", createdAt, blocks } as ChatMessage;
}

/**
 * Tells the same message in the shape of a group, with its files under attachments instead of in
 * blocks.
 */
const inGroup = ({ id, author, createdAt }: ChatMessage, name: string): GroupMessage => ({
  id,
  sender: { kind: author === "agent" ? "agent" : "user", name: "" },
  content: "",
  created_at: createdAt,
  attachments: { files: [{ url: url(id), name, size: 9000 }] },
});

const budget = answer(1, "a", "Budget.xlsx");
const open = { url: toMediaUrl(url("a")), name: "Budget.xlsx" };

test.each([
  ["the last correction", [budget, answer(2, "b", open.name), answer(3, "c", open.name)], "c"],
  ["one in a thread, told first", [inGroup(answer(2, "b", ""), open.name), budget], "b"],
  ["no other file", [budget, answer(2, "b", "Budget 2.xlsx")], undefined],
  ["nothing from before", [answer(0, "b", open.name), budget], undefined],
  ["nothing of a person's own", [budget, answer(2, "b", open.name, "human")], undefined],
  ["nothing where it isn't known", [answer(2, "b", open.name)], undefined],
])("beside a file that is open, %s counts as newer", (_what, messages, found) => {
  expect(newerFile(messages, open)?.url).toBe(found && toMediaUrl(url(found)));
});
