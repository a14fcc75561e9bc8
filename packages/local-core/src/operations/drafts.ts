/*
 * Keeps what an account has typed but not sent in a conversation, one draft for each pair of
 * account and conversation id. Both operations call findConversation before they touch the tables.
 * Saving then makes sure that a row exists for the conversation, writes or deletes the draft, and
 * tells the conversation stream and the inbox. Reading joins the stored draft with the files
 * staged for the same pair.
 */
import { containingConversation } from "../../../../apps/desktop/shared/conv-stream-id.ts";
import type {
  DraftData,
  StagedAttachment,
  StoredDraft,
} from "../../../../apps/desktop/shared/records/drafts.ts";
import { findConversation } from "../conversations.ts";
import type { Call, Command, Query } from "../core.ts";
import { optionalText, record, text } from "../input.ts";

/** Threads keep drafts of their own beside that of their group. */
export function draftKeyOf(store: Call["store"], convStreamId: string): string {
  const group = containingConversation(convStreamId);
  if (group !== convStreamId) {
    // The inbox joins drafts to conversations by id, so a thread's draft needs a row of its own to
    // be found there. It takes its workspace from the group, and OR IGNORE lets later saves pass
    // over the row that already exists.
    store
      .prepare(
        `INSERT OR IGNORE INTO conversations (id, workspace_id, kind, last_activity_at)
         SELECT ?, workspace_id, 'thread', 0 FROM conversations WHERE id = ?`,
      )
      .run(convStreamId, group);
  }
  return convStreamId;
}

export const getDraft: Query = ({ core, store, account }, args): DraftData => {
  const convStreamId = text(args, "convStreamId");
  findConversation(store, text(args, "workspaceId"), convStreamId, account.id);
  const draft = store
    .prepare("SELECT draft FROM drafts WHERE account_id = ? AND conversation_id = ?")
    .pluck()
    .get(account.id, convStreamId) as string | undefined;
  const staged = store
    .prepare<unknown[], StagedAttachment & { size: number; file_key: string | null }>(
      `SELECT local_id, name, mime_type, size, status, file_key FROM staged_files
       WHERE account_id = ? AND conversation_id = ? ORDER BY position`,
    )
    .all(account.id, convStreamId);
  // A null draft means that none is stored. A staged file without a key gets neither attachment_id
  // nor preview_url, so their presence shows that it can be fetched.
  return {
    draft: draft === undefined ? null : (JSON.parse(draft) as StoredDraft),
    staged: staged.map(({ size, file_key, ...file }) => ({
      ...file,
      size_bytes: size,
      ...(file_key !== null && {
        attachment_id: file_key,
        preview_url: core.files.url({ key: file_key, name: file.name }),
      }),
    })),
  };
};

export const saveDraft: Command = ({ store, account }, args, changes) => {
  const convStreamId = text(args, "convStreamId");
  const workspaceId = text(args, "workspaceId");
  findConversation(store, workspaceId, convStreamId, account.id);
  const replyTo = record(args.replyTo);
  const draft = {
    text: text(args, "text"),
    entities: Array.isArray(args.entities) ? args.entities : [],
    quote: optionalText(args, "quote"),
    reply_to: "message_id" in replyTo ? replyTo : null,
  };
  // Entities don't count here, and the text is compared untrimmed: a single space is still a
  // draft.
  const isEmpty = draft.text === "" && draft.quote === null && draft.reply_to === null;
  const key = draftKeyOf(store, convStreamId);
  if (isEmpty) {
    const gone = store
      .prepare("DELETE FROM drafts WHERE account_id = ? AND conversation_id = ?")
      .run(account.id, key);
    // Clearing a draft that was never stored changes nothing, so no one is told.
    if (gone.changes === 0) return;
  } else {
    store
      .prepare(
        "INSERT OR REPLACE INTO drafts (account_id, conversation_id, draft) VALUES (?, ?, ?)",
      )
      .run(account.id, key, JSON.stringify(draft));
  }
  changes.tell(`conv:${convStreamId}`, "draft_changed", { convStreamId });
  changes.inbox(workspaceId);
};
