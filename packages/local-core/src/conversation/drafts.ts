// What people are writing. A draft belongs to the computer where it is written: nobody else's words
// get into it. It replaces what was seen there of another computer's draft. What is written elsewhere
// meanwhile stays apart, and comes up once one's own words are sent or deleted.

import { randomUUID } from "node:crypto";
import { containingConversation } from "@orvane/protocol/conv-stream-id";
import { emptyDraft, joinedDraft } from "@orvane/protocol/joined-draft";
import { PREVIEW_LENGTH } from "@orvane/protocol/preview-text";
import type { KeptDraft, StoredDraft } from "@orvane/protocol/records/drafts";
import type { Call, Command, Query } from "../call.ts";
import type { Changes } from "../changes.ts";
import type { CoreWith } from "../core-base.ts";
import { fail } from "../failure.ts";
import { requireRoomForDrafts } from "../house-rules.ts";
import { type Arguments, optionalText, record, text } from "../input.ts";
import type { Store } from "../store/store.ts";
import { type ConversationPlace, findPlace } from "./access.ts";
import type { StagedFiles } from "./staged-files.ts";
import { draftText } from "./written.ts";

/** Whoever sits at this computer. Others are known by their sign-ins. */
export const HERE = "here";
/** Sent, deleted or replaced. */
const EMPTIED = "null";
const LONGEST_VERSION = 200;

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
  /** The words that these went on from. Without them, the draft becomes what is said. */
  readonly from?: StoredDraft | undefined;
  readonly isTold?: boolean;
  /** Where a service says when that was. */
  readonly savedAt?: number | undefined;
}

interface Needs {
  readonly staged: StagedFiles;
}

export const getDraft: Query<"conv.getDraft", Needs> = (call, args) => {
  const { core, store, account, caller } = call;
  const streamId = text(args, "convStreamId");
  findPlace(store, text(args, "workspaceId"), streamId, account.id);
  // Another computer has its own words, and asks for those of others.
  const own = caller.signIn;
  return {
    draft: latestDraft(store, account.id, streamId, { except: own }),
    ...(own !== null && aboutOthers(store, account.id, streamId, own)),
    staged: core.staged.beside(account.id, streamId),
  };
};

export const getDrafts: Query<"drafts.get", Needs> = (call, { accountKey }) => {
  const { core, store, account } = call;
  return keptDrafts(store, core.staged, account.id, accountKey);
};

export function keptDrafts(
  store: Store,
  staged: StagedFiles,
  accountKey: string,
  asked: unknown,
): readonly KeptDraft[] {
  // Another account may have taken the place of the one whose page asks.
  if (asked !== accountKey) fail("auth", "account_changed", "That account has left");
  const begun = store.values<string>(
    `SELECT stream_id FROM drafts WHERE account_key = @accountKey AND draft <> '${EMPTIED}'
     UNION SELECT stream_id FROM staged_files
       WHERE account_key = @accountKey AND message_id IS NULL`,
    { accountKey },
  );
  return begun.map((streamId) => keptDraft(store, staged, accountKey, streamId));
}

export const keptDraft = (
  store: Store,
  staged: StagedFiles,
  accountKey: string,
  convStreamId: string,
): KeptDraft => ({
  convStreamId,
  draft: latestDraft(store, accountKey, convStreamId),
  staged: staged.beside(accountKey, convStreamId),
});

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

/**
 * For another computer: which words of its own are no longer there, and when those of others changed
 * last.
 */
const aboutOthers = (store: Store, accountKey: string, streamId: string, computer: string) =>
  store.get<{ readonly emptied: string | null; readonly changed_at: number }>(
    `SELECT max(iif(computer = @computer AND draft = '${EMPTIED}', version, NULL)) AS emptied,
       coalesce(max(iif(computer = @computer, 0, saved_at)), 0) AS changed_at
     FROM drafts WHERE account_key = @accountKey AND stream_id = @streamId`,
    { accountKey, streamId, computer },
  );

export const saveDraft: Command<"conv.saveDraft", Needs> = (call, args, changes) => {
  const { store, account } = call;
  const workspaceId = text(args, "workspaceId");
  const place = findPlace(store, workspaceId, text(args, "convStreamId"), account.id);
  // Drafts may be long, and this is asked with each pause in somebody's typing.
  const begun = `SELECT 1 FROM drafts WHERE account_key = ? AND stream_id = ? AND draft <> '${EMPTIED}'`;
  const isBegun = () => store.value(begun, account.id, place.streamId) !== undefined;
  const wasBegun = isBegun();
  if (keepDraft(call, place, args)) tellDraft(call, place, changes, wasBegun !== isBegun());
};

/** Answers whether anything has changed. */
export function keepDraft(
  { store, account, caller }: Call,
  { conversation, streamId }: ConversationPlace,
  args: Arguments,
): boolean {
  const place = { accountKey: account.id, workspaceId: conversation.workspace_id, streamId };
  const written = { ...writtenIn(args), computer: caller.signIn ?? HERE };
  const isChanged = writeDraft(store, place, written);
  if (written.draft && !caller.isHere) requireRoomForDrafts(store, account.id);
  return isChanged;
}

/** What a page wants to be saved. */
export function writtenIn(args: Arguments): Omit<WrittenDraft, "computer"> {
  const { replyTo, entities, from } = args;
  const draft: StoredDraft = {
    text: text(args, "text"),
    entities: (Array.isArray(entities) ? entities : []) as StoredDraft["entities"],
    quote: optionalText(args, "quote"),
    reply_to: "message_id" in record(replyTo) ? (replyTo as StoredDraft["reply_to"]) : null,
  };
  return {
    draft: isNothing(draft) ? null : draft,
    version: optionalText(args, "version")?.slice(0, LONGEST_VERSION) ?? randomUUID(),
    replaces: optionalText(args, "replaces"),
    from: from as StoredDraft | undefined,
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

const isNothing = ({ text: words, quote, reply_to }: StoredDraft) =>
  words === "" && quote === null && reply_to === null;

interface Saved {
  readonly version: string;
  readonly draft: string;
}

/**
 * A page has a name, and numbers the words of others that it goes on from, and what it makes of them:
 * that includes all that it made before.
 */
function pageOf(version: string | undefined) {
  const [page = "", base, number] = version?.split(" ") ?? [];
  return number === undefined ? undefined : { page, base, number: Number(number) };
}

const JOINED = "joined";
const readDraft = (draft: string) => (JSON.parse(draft) as StoredDraft | null) ?? emptyDraft;

/**
 * Another window may have written since, or sent those words. Then only what is new in this page's
 * words is changed in what is there.
 */
function joinedWith(own: Saved, { draft, from, version }: WrittenDraft, said?: Saved) {
  const isOnSameWords = said && pageOf(said.version)?.base === pageOf(version)?.base;
  const before = isOnSameWords ? readDraft(said.draft) : from;
  const joined = joinedDraft(readDraft(own.draft), before ?? emptyDraft, draft ?? emptyDraft);
  return isNothing(joined) ? null : joined;
}

const storedText = (draft: StoredDraft | null) => (draft ? draftText(draft) : EMPTIED);

/** Answers whether anything has changed. */
export function writeDraft(store: Store, place: WritingPlace, written: WrittenDraft): boolean {
  const { accountKey, workspaceId, streamId } = place;
  const { computer, version, replaces, isTold = true } = written;
  // Another computer has joined what its own windows wrote.
  const from = computer === HERE ? written.from : undefined;
  const given = storedText(written.draft);
  const own = store.get<Saved>(
    "SELECT * FROM drafts WHERE account_key = ? AND stream_id = ? AND computer = ?",
    accountKey,
    streamId,
    computer,
  );
  const writer = from && pageOf(version);
  const isOwnLast = writer !== undefined && pageOf(own?.version)?.page === writer.page;
  const said = writer && (isOwnLast ? own : saidBy(store, place, writer.page));
  // Whoever got no answer says it again.
  if (writer && (pageOf(said?.version)?.number ?? 0) >= writer.number) return false;
  if (writer) {
    const told = { account_key: accountKey, stream_id: streamId, page: writer.page, version };
    store.insert("said_drafts", { ...told, draft: JSON.stringify(written.draft) }, "REPLACE");
  }
  const replaced = dropWords(store, accountKey, streamId, replaces, computer);
  const isBesideOthers =
    own !== undefined &&
    from !== undefined &&
    !isOwnLast &&
    own.version !== replaces &&
    !(own.draft === EMPTIED && from.isElsewhere);
  const words = isBesideOthers ? storedText(joinedWith(own, written, said)) : given;
  if (own === undefined && words === EMPTIED && replaced === 0 && isTold) return false;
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
    isBesideOthers ? `${JOINED} ${version}` : version,
    words,
    written.savedAt ?? Date.now(),
    replaced > 0 ? replaces : null,
    Number(isTold),
  );
  return replaced > 0 || (own?.draft ?? EMPTIED) !== words;
}

const saidBy = (store: Store, { accountKey, streamId }: WritingPlace, page: string) =>
  store.get<Saved>(
    "SELECT * FROM said_drafts WHERE account_key = ? AND stream_id = ? AND page = ?",
    accountKey,
    streamId,
    page,
  );

/** The composer has it, and the inbox the beginning of its text. */
export function tellDraft(
  { core, store, account: { id: accountId } }: Call<Needs>,
  { conversation: { kind, last_seq, workspace_id }, streamId }: ConversationPlace,
  changes: Changes,
  isBegunOrGone = true,
): void {
  tellComposer(core, accountId, streamId, changes);
  // Where nobody has written yet, the draft alone is why the conversation is listed.
  if (kind !== "group" && last_seq === 0 && isBegunOrGone) {
    changes.ownInbox(accountId, workspace_id, kind);
    return;
  }
  const preview = draftPreviews(store, workspace_id, accountId, streamId)[streamId] ?? "";
  const draft = { convStreamId: streamId, preview };
  changes.tellAlso(new Set([accountId]), `inbox:${workspace_id}`, "inbox_changed", { draft });
}

/** The draft or the files beside it have changed. */
export const tellComposer = (
  { store, staged }: CoreWith<Needs>,
  accountId: string,
  streamId: string,
  changes: Changes,
) => changes.composer(accountId, keptDraft(store, staged, accountId, streamId));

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
