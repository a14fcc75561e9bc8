// What people are writing. A draft belongs to the computer where it is written: nobody else's words
// get into it. It replaces what was seen there of another computer's draft. What is written elsewhere
// meanwhile stays apart, and comes up once one's own words are sent or deleted.

import { randomUUID } from "node:crypto";
import { containingConversation } from "@orvane/protocol/conv-stream-id";
import { PREVIEW_LENGTH } from "@orvane/protocol/preview-text";
import type { StoredDraft } from "@orvane/protocol/records/drafts";
import type { Call, Command, Query } from "../call.ts";
import type { Changes } from "../changes.ts";
import { type Arguments, flag, optionalText, record, text } from "../input.ts";
import type { ConversationRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { type ConversationPlace, findPlace } from "./access.ts";
import type { StagedFiles } from "./staged-files.ts";
import { draftText } from "./written.ts";

/** Whoever sits at this computer. Others are known by their sign-ins. */
export const HERE = "here";
/** Sent, deleted or replaced. */
const EMPTIED = "null";

/** Where somebody writes, which may be at a service. */
export interface WritingPlace {
  readonly accountKey: string;
  readonly workspaceId: string;
  readonly streamId: string;
}

export interface WrittenDraft {
  readonly computer: string;
  readonly version: string;
  readonly draft: StoredDraft | null;
  /** The words of another computer that these went on from. */
  readonly replaces: string | null;
  /** It was written before what is there could be seen, and belongs behind that. */
  readonly goesOn?: boolean;
  readonly isTold?: boolean;
}

export const getDraft: Query<"conv.getDraft", { staged: StagedFiles }> = (call, args) => {
  const { core, store, account, caller } = call;
  const streamId = text(args, "convStreamId");
  findPlace(store, text(args, "workspaceId"), streamId, account.id);
  // Another computer has its own words, and asks for those of others.
  const own = caller.signIn;
  return {
    draft: latestDraft(store, account.id, streamId, { except: own }),
    ...(own !== null && { emptied: emptiedVersion(store, account.id, streamId, own) }),
    staged: core.staged.beside(account.id, streamId),
  };
};

/** One's own words come before all others. */
export function latestDraft(
  store: Store,
  accountKey: string,
  streamId: string,
  { own = HERE, except = null }: { readonly own?: string; readonly except?: string | null } = {},
): StoredDraft | null {
  const row = store.get<{ readonly draft: string; readonly version: string; computer: string }>(
    `SELECT draft, version, computer FROM drafts
     WHERE account_key = ? AND stream_id = ? AND draft <> '${EMPTIED}' AND computer IS NOT ?
     ORDER BY computer = ? DESC, saved_at DESC, rowid DESC LIMIT 1`,
    accountKey,
    streamId,
    except,
    own,
  );
  if (!row) return null;
  const { version, computer } = row;
  const words = JSON.parse(row.draft) as StoredDraft;
  return { ...words, version, ...(computer !== own && { isElsewhere: true as const }) };
}

/** Which words of this computer are no longer there. */
const emptiedVersion = (store: Store, accountKey: string, streamId: string, computer: string) =>
  store.value<string>(
    `SELECT version FROM drafts
     WHERE account_key = ? AND stream_id = ? AND computer = ? AND draft = '${EMPTIED}'`,
    accountKey,
    streamId,
    computer,
  ) ?? null;

export const saveDraft: Command<"conv.saveDraft"> = (call, args, changes) => {
  const { store, account } = call;
  const workspaceId = text(args, "workspaceId");
  const place = findPlace(store, workspaceId, text(args, "convStreamId"), account.id);
  if (keepDraft(call, place, args))
    tellDraft(store, account.id, place.conversation, place.streamId, changes);
};

/** Answers whether anything has changed. */
export function keepDraft(
  { store, account, caller }: Call,
  { conversation, streamId }: ConversationPlace,
  args: Arguments,
): boolean {
  const place = { accountKey: account.id, workspaceId: conversation.workspace_id, streamId };
  return writeDraft(store, place, { ...writtenIn(args), computer: caller.signIn ?? HERE });
}

/** What a page wants to be saved. */
export function writtenIn(args: Arguments): Omit<WrittenDraft, "computer"> {
  const { replyTo, entities } = args;
  const draft: StoredDraft = {
    text: text(args, "text"),
    entities: (Array.isArray(entities) ? entities : []) as StoredDraft["entities"],
    quote: optionalText(args, "quote"),
    reply_to: "message_id" in record(replyTo) ? (replyTo as StoredDraft["reply_to"]) : null,
  };
  const isEmpty = draft.text === "" && draft.quote === null && draft.reply_to === null;
  return {
    draft: isEmpty ? null : draft,
    version: optionalText(args, "version") ?? randomUUID(),
    replaces: optionalText(args, "replaces"),
    goesOn: flag(args, "goesOn") === true,
  };
}

/** Somebody went on from them at this computer. Gives how many there were. */
export const dropWords = (
  store: Store,
  accountKey: string,
  streamId: string,
  version: string | null,
  computer: string,
): number =>
  store.run(
    `UPDATE drafts SET draft = '${EMPTIED}'
     WHERE account_key = ? AND stream_id = ? AND version = ? AND computer <> ?
       AND draft <> '${EMPTIED}'`,
    accountKey,
    streamId,
    version,
    computer,
  );

function behind(before: StoredDraft, written: StoredDraft): StoredDraft {
  const { length } = before.text;
  const entities = written.entities.map((one) => ({ ...one, offset: one.offset + length }));
  return {
    text: before.text + written.text,
    entities: [...before.entities, ...entities],
    quote: before.quote ?? written.quote,
    reply_to: before.reply_to ?? written.reply_to,
  };
}

/** Answers whether anything has changed. */
export function writeDraft(store: Store, place: WritingPlace, written: WrittenDraft): boolean {
  const { accountKey, workspaceId, streamId } = place;
  const { computer, version, goesOn = false, isTold = true } = written;
  const there = goesOn ? latestDraft(store, accountKey, streamId, { own: computer }) : null;
  const draft = there && written.draft ? behind(there, written.draft) : written.draft;
  const replaces = there?.version ?? written.replaces;
  const words = draft ? draftText(draft) : EMPTIED;
  const replaced = dropWords(store, accountKey, streamId, replaces, computer);
  const before = store.value<string>(
    "SELECT draft FROM drafts WHERE account_key = ? AND stream_id = ? AND computer = ?",
    accountKey,
    streamId,
    computer,
  );
  if (before === undefined && !draft && replaced === 0 && isTold) return false;
  store.run(
    `INSERT INTO drafts VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET version = excluded.version, draft = excluded.draft,
       saved_at = excluded.saved_at, replaces = coalesce(excluded.replaces, replaces),
       is_told = excluded.is_told`,
    accountKey,
    workspaceId,
    containingConversation(streamId),
    streamId,
    computer,
    version,
    words,
    Date.now(),
    replaced > 0 ? replaces : null,
    Number(isTold),
  );
  return replaced > 0 || (before ?? EMPTIED) !== words;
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
  accountKey: string,
  streamId: string | null = null,
): Record<string, string> {
  // Beside max(), SQLite gives the rest of the row where that was found.
  const drafts = store.all<{ stream_id: string; words: string }>(
    `SELECT stream_id, substr(draft ->> '$.text', 1, ${PREVIEW_LENGTH}) AS words,
       max(iif(computer = '${HERE}', 9e15, saved_at))
     FROM drafts
     WHERE account_key = @accountKey AND workspace_id = @workspaceId AND draft <> '${EMPTIED}'
       AND (@streamId IS NULL OR stream_id = @streamId)
     GROUP BY stream_id`,
    { accountKey, workspaceId, streamId },
  );
  return Object.fromEntries(
    drafts.flatMap(({ stream_id, words }) => (words === "" ? [] : [[stream_id, words]])),
  );
}
