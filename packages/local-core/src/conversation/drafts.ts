import { PREVIEW_LENGTH } from "@orvane/protocol/preview-text";
import type { DraftData, StagedAttachment, StoredDraft } from "@orvane/protocol/records/drafts";
import type { Call, Command, Query } from "../call.ts";
import type { Changes } from "../changes.ts";
import { fileUrl } from "../files/file-store.ts";
import { type Arguments, optionalText, record, text, texts } from "../input.ts";
import type { ConversationRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { type ConversationPlace, findPlace } from "./access.ts";
import { draftOfBoth, type SeenTexts, withSeen } from "./joined-draft.ts";
import { draftText } from "./written.ts";

interface DraftRow {
  /** One that was emptied is "null": computers that were away may know it as it was. */
  readonly draft: string;
  /** The computer where all of it was written or seen. Null where words of several were joined. */
  readonly writer: string | null;
  readonly seen: string;
}

const EMPTIED = "null";
const emptyDraft: StoredDraft = { text: "", entities: [], quote: null, reply_to: null };

type StagedRow = Omit<StagedAttachment, "size_bytes"> & { size: number; file_key: string | null };

export const getDraft: Query<"conv.getDraft"> = (call, args): DraftData => {
  const { store, account } = call;
  const streamId = text(args, "convStreamId");
  findPlace(store, text(args, "workspaceId"), streamId, account.id);
  const staged = store.all<StagedRow>(
    `SELECT local_id, name, mime_type, size, status, file_key FROM staged_files
     WHERE account_id = ? AND stream_id = ? AND (
       reserved_by IS NULL OR reserved_by = ?
       OR reserved_by NOT IN (SELECT handle FROM sign_ins WHERE account_id = staged_files.account_id)
     ) ORDER BY position`,
    account.id,
    streamId,
    call.caller.signIn ?? "here",
  );
  const row = draftRow(store, account.id, streamId);
  if (row) noteTold(call, streamId, row);
  return {
    draft: row ? (JSON.parse(row.draft) as StoredDraft | null) : null,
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

/** What other computers are told, they go on from. */
function noteTold(
  { store, account, caller }: Pick<Call, "store" | "account" | "caller">,
  streamId: string,
  { draft, seen }: DraftRow,
): void {
  if (caller.signIn === null) return;
  const { text: told } = (JSON.parse(draft) as StoredDraft | null) ?? emptyDraft;
  const noted = JSON.stringify(withSeen(JSON.parse(seen) as SeenTexts, caller.signIn, told));
  if (noted === seen) return;
  try {
    store.run(
      "UPDATE drafts SET seen = ? WHERE account_id = ? AND stream_id = ?",
      noted,
      account.id,
      streamId,
    );
  } catch (error) {
    // Its words can be read all the same.
    console.warn("[Core] nobody will know who has seen a draft:", error);
  }
}

const draftRow = (store: Store, accountId: string, streamId: string) =>
  store.get<DraftRow>(
    "SELECT draft, writer, seen FROM drafts WHERE account_id = ? AND stream_id = ?",
    accountId,
    streamId,
  );

export const saveDraft: Command<"conv.saveDraft"> = (call, args, changes) => {
  const { store, account } = call;
  const workspaceId = text(args, "workspaceId");
  const place = findPlace(store, workspaceId, text(args, "convStreamId"), account.id);
  if (keepDraft(call, place, args))
    tellDraft(store, account.id, place.conversation, place.streamId, changes);
};

/** Answers whether it is another one than before. */
export function keepDraft(
  { store, account, caller }: Call,
  { conversation, streamId }: ConversationPlace,
  args: Arguments,
): boolean {
  const { replyTo, entities } = args;
  const written: StoredDraft = {
    text: text(args, "text"),
    entities: (Array.isArray(entities) ? entities : []) as StoredDraft["entities"],
    quote: optionalText(args, "quote"),
    reply_to: "message_id" in record(replyTo) ? (replyTo as StoredDraft["reply_to"]) : null,
  };
  const computer = caller.signIn ?? "here";
  const row = draftRow(store, account.id, streamId);
  const seen = JSON.parse(row?.seen ?? "{}") as SeenTexts;
  // At the same computer, the latest is all that its person wants, whatever its pages remember.
  const draft =
    row && row.writer !== computer && Array.isArray(args.known)
      ? draftOfBoth(
          (JSON.parse(row.draft) as StoredDraft | null) ?? emptyDraft,
          { known: texts(args, "known"), marks: seen[computer] },
          written,
        )
      : written;
  const isEmpty = draft.text === "" && draft.quote === null && draft.reply_to === null;
  const kept = isEmpty ? EMPTIED : draftText(draft);
  const before = row?.draft ?? EMPTIED;
  if (!row && isEmpty) return false;
  store.run(
    `INSERT INTO drafts (account_id, conversation_id, stream_id, draft, writer, seen)
     VALUES (?, ?, ?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET draft = excluded.draft, writer = excluded.writer,
       seen = excluded.seen`,
    account.id,
    conversation.id,
    streamId,
    kept,
    draft === written ? computer : null,
    JSON.stringify(withSeen(seen, computer, written.text)),
  );
  return kept !== before;
}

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
