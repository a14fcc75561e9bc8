import type { ChatSnapshot } from "@orvane/protocol/records/conversation";
import type { InboxSnapshot } from "@orvane/protocol/records/inbox";
import { expect, test } from "vitest";
import { TestCore } from "../test-core.ts";

test("the document of an example comes later, and moves no conversation", async () => {
  const core = new TestCore();
  const workspaceId = await core.signIn();
  const rows = async () => (await core.get<InboxSnapshot>("inbox.open", { workspaceId })).rows;
  const sessions = (await rows()).flatMap((row) => (row.kind === "session" ? row.session_id : []));
  const convStreamId = `session:${sessions.at(-1)}`;
  const lastBlock = async () => {
    const chat = await core.get<ChatSnapshot>("conv.open", { workspaceId, convStreamId });
    return chat.messages.at(-1)?.blocks.at(-1);
  };
  await core.until(async () => (await lastBlock())?.type === "attachment");
  expect(JSON.stringify(await lastBlock())).toContain("launch-brief.docx");
  const later = (await rows()).flatMap((row) => (row.kind === "session" ? row.session_id : []));
  expect(later).toEqual(sessions);
  await core.discard();
});
