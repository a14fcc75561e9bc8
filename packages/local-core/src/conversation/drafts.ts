import { PREVIEW_LENGTH } from "@orvane/protocol/preview-text";
import type { DraftData, StagedAttachment, StoredDraft } from "@orvane/protocol/records/drafts";
import type { Command, Query } from "../call.ts";
import type { Changes } from "../changes.ts";
import { fileUrl } from "../files/file-store.ts";
import { optionalText, record, text, texts } from "../input.ts";
import type { ConversationRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { findPlace } from "./access.ts";
import { joinedDraft } from "./joined-draft.ts";
import { draftText } from "./written.ts";

interface DraftRow {
  readonly draft: string;
  /** The computer where all of it was written or seen. Null where words of several were joined. */
  readonly writer: string | null;
}

type StagedRow = Omit<StagedAttachment, "size_bytes"> & { size: number; file_key: string | null };

export const getDraft: Query<"conv.getDraft"> = ({ store, account }, args): DraftData => {
  const streamId = text(args, "convStreamId");
  findPlace(store, text(args, "workspaceId"), streamId, account.id);
  const staged = store.all<StagedRow>(
    `SELECT local_id, name, mime_type, size, status, file_key FROM staged_files
     WHERE account_id = ? AND stream_id = ? ORDER BY position`,
    account.id,
    streamId,
  );
  return {
    draft: storedDraft(store, account.id, streamId),
    joins: true,
    staged: staged.map(({ size, file_key, ...file }) => ({
      ...file,
      size_bytes: size,
      ...(file_key !== null && {
        attachment_id: file_key,
        preview_url: fileUrl({ key: file_key, name: file.name }),
      }),
    })),
  };
};

function storedDraft(store: Store, accountId: string, streamId: string): StoredDraft | null {
  const row = draftRow(store, accountId, streamId);
  return row ? (JSON.parse(row.draft) as StoredDraft) : null;
}

const draftRow = (store: Store, accountId: string, streamId: string) =>
  store.get<DraftRow>(
    "SELECT draft, writer FROM drafts WHERE account_id = ? AND stream_id = ?",
    accountId,
    streamId,
  );

export const saveDraft: Command<"conv.saveDraft"> = ({ store, account, caller }, args, changes) => {
  const streamId = text(args, "convStreamId");
  const workspaceId = text(args, "workspaceId");
  const { conversation } = findPlace(store, workspaceId, streamId, account.id);
  const { replyTo, entities } = args;
  const written: StoredDraft = {
    text: text(args, "text"),
    entities: (Array.isArray(entities) ? entities : []) as StoredDraft["entities"],
    quote: optionalText(args, "quote"),
    reply_to: "message_id" in record(replyTo) ? (replyTo as StoredDraft["reply_to"]) : null,
  };
  const computer = caller.signIn ?? "here";
  const there = draftRow(store, account.id, streamId);
  // At the same computer, the latest is all that its person wants, whatever its pages remember.
  const draft =
    there && there.writer !== computer && Array.isArray(args.known)
      ? joinedDraft(JSON.parse(there.draft), texts(args, "known"), written)
      : written;
  const isEmpty = draft.text === "" && draft.quote === null && draft.reply_to === null;
  const changed = isEmpty
    ? store.run("DELETE FROM drafts WHERE account_id = ? AND stream_id = ?", account.id, streamId)
    : store.run(
        `INSERT INTO drafts (account_id, conversation_id, stream_id, draft, writer)
         VALUES (?, ?, ?, ?, ?)
         ON CONFLICT DO UPDATE SET draft = excluded.draft, writer = excluded.writer
         WHERE excluded.draft <> draft`,
        account.id,
        conversation.id,
        streamId,
        draftText(draft),
        draft === written ? computer : null,
      );
  if (changed > 0) tellDraft(store, account.id, conversation, streamId, changes);
};

/** The composer has it, and the inbox the beginning of its text. */
export function tellDraft(
  store: Store,
  accountId: string,
  { kind, last_seq, workspace_id }: ConversationRow,
  streamId: string,
  changes: Changes,
): void {
  changes.composer(accountId, streamId);
  // Where nobody has written yet, the draft alone is why the conversation is listed.
  if (kind !== "group" && last_seq === 0) {
    changes.ownInbox(accountId, workspace_id, kind);
    return;
  }
  const preview = draftPreviews(store, workspace_id, accountId, streamId)[streamId] ?? "";
  const draft = { convStreamId: streamId, preview };
  changes.tellAlso(new Set([accountId]), `inbox:${workspace_id}`, "inbox_changed", { draft });
}

/** Reads the draft of one place, or those of all where somebody has begun to write. */
export function draftPreviews(
  store: Store,
  workspaceId: string,
  accountId: string,
  streamId: string | null = null,
): Record<string, string> {
  const drafts = store.all<{ stream_id: string; words: string }>(
    `SELECT d.stream_id, substr(json_extract(d.draft, '$.text'), 1, ${PREVIEW_LENGTH}) AS words
     FROM drafts d JOIN conversations c ON c.id = d.conversation_id
     WHERE d.account_id = @accountId AND c.workspace_id = @workspaceId AND words <> ''
       AND (@streamId IS NULL OR d.stream_id = @streamId)`,
    { accountId, workspaceId, streamId },
  );
  return Object.fromEntries(drafts.map(({ stream_id, words }) => [stream_id, words]));
}
