// Who may do what at a service, and up to which amount: as one person, as all whom that person
// invited, and as everybody together. Each entrance asks here, and `docs/service.md` says the
// same in plain words. On their own computer, people may do all of it.

import { FIRST_MESSAGES } from "@orvane/protocol/conversation-news";
import { LONGEST_AGENT_DESCRIPTION, LONGEST_AGENT_TAGLINE } from "@orvane/protocol/records/agents";
import { fail } from "./failure.ts";
import type { Store } from "./store/store.ts";

const MEGABYTE = 1024 ** 2;

/** What one account may take, however many applications it has open. */
export const mostOfOne = {
  /** Of the core's time, while it keeps asking. */
  processorShare: 0.2,
  /** So much of that time is free of it: an application that starts asks for a lot at once. */
  freeMs: 500,
  /** What took longer stood still with the whole service, as its computer or disk did. */
  longestCallMs: 2000,
  applications: 20,
  /** Each holds a piece of its file. The others stand in line: a page may show many pictures. */
  requestsAtOnce: 30,
  /** None of its applications is read from while so much of what they said still waits. */
  waitingCallBytes: MEGABYTE,
  /** Of each application, what each window may hold open, and the lists that it hears of. */
  windows: 50,
  openInWindow: 200,
  shownInList: 10_000,
  lists: 1000,
  /** Of one conversation, at once: they are answered in one piece. Pages double up to here. */
  shownMessages: 64 * FIRST_MESSAGES,
  shownBytes: 2 * MEGABYTE,
  agents: 100,
  groups: 500,
  /** In one workspace. The one that was seen the longest ago gives way. */
  computers: 20,
  /** Reminders, too. Each may come every minute. */
  jobs: 100,
  /** Of its computers together. */
  draftBytes: 10 * MEGABYTE,
  /** The files of a message come one after the other. */
  awaitedFiles: 200,
  filesAtOnce: 12,
  unclaimedFileBytes: 2048 * MEGABYTE,
  pictureBytes: 10 * MEGABYTE,
  /** Pictures that nothing shows yet. The oldest give way. */
  unusedPictures: 5,
} as const;

/**
 * How long a field of the web interface may be. Most of them are told to everybody with every
 * list that they stand in.
 */
const longestFields: ReadonlyMap<string, number> = new Map([
  ["content", 200_000],
  ["standing_instructions", 20_000],
  ["description", LONGEST_AGENT_DESCRIPTION],
  ["tagline", LONGEST_AGENT_TAGLINE],
  ["model", 200],
  ["thinking_level", 100],
  // With which a server answers. Nobody keeps it.
  ["code", 16_000],
]);
const LONGEST_FIELD = 3000;

export const longestField = (name: string): number => longestFields.get(name) ?? LONGEST_FIELD;

/** Accounts that came by the invitations of one person. */
const MOST_INVITED = 1000;

export const mostOfAll = {
  accounts: 5000,
  /** Connections without a sign-in. Whoever came first gives way. */
  strangers: 700,
  formMs: 20_000,
  /** Each holds a connection, and the process may have only so many open. One person has half. */
  requests: 1000,
  /** Of calls that wait for files, servers or models, and are kept until then. One person has half. */
  callBytes: 80 * MEGABYTE,
  /** What people write needs room on the disk when files have none left. */
  freeBytes: 512 * MEGABYTE,
} as const;

interface House {
  readonly config: { readonly isShared?: boolean };
  readonly store: Store;
}

/**
 * Whoever runs the service gives out the first workspaces, by the links of its command line.
 * Their owners may make more, and hand them over.
 */
export function mayMakeWorkspaces({ config, store }: House, accountId: string): boolean {
  return !config.isShared || ownsWorkspace(store, accountId);
}

export function ownsWorkspace(store: Store, accountId: string): boolean {
  return store.has(
    `SELECT 1 FROM members m JOIN workspaces w ON w.id = m.workspace_id
     WHERE m.account_id = ? AND m.role = 'owner' AND w.is_outside = 0`,
    accountId,
  );
}

/**
 * Invitations and the models of whoever runs the service are for these alone. The others were
 * made by people who had only been invited.
 */
export function isOfHouse(store: Store, workspaceId: string): boolean {
  return store.has("SELECT 1 FROM workspaces WHERE id = ? AND is_outside = 0", workspaceId);
}

/** Archived agents make room for others, but not without end: they stay in everybody's lists. */
const counted = {
  agents: "total(CASE WHEN archived_at IS NULL THEN 1 ELSE 0.1 END)",
  groups: "count(*)",
} as const;

/** What somebody makes stands in everybody's lists. */
export function requireRoomFor(
  { config, store }: House,
  kind: "agents" | "groups",
  accountId: string,
): void {
  if (!config.isShared) return;
  const sql = `SELECT ${counted[kind]} FROM ${kind} WHERE created_by = ?`;
  const code = kind === "agents" ? "agent_limit_reached" : "forbidden";
  if ((store.value<number>(sql, accountId) ?? 0) >= mostOfOne[kind])
    fail("quota", code, `One person makes at most ${mostOfOne[kind]} ${kind}`);
}

/** Called once one is written, and takes that back. */
export function requireRoomForDrafts(store: Store, accountId: string): void {
  const bytes = store.value<number>(
    "SELECT total(octet_length(draft)) FROM drafts WHERE account_key = ?",
    accountId,
  );
  if ((bytes ?? 0) > mostOfOne.draftBytes)
    fail(
      "quota",
      "message_too_long",
      `All drafts of one person have ${mostOfOne.draftBytes} bytes`,
    );
}

/** Jobs that are off, or have run, don't count. */
export function hasRoomForJobs({ config, store }: House, ownerId: string): boolean {
  if (!config.isShared) return true;
  const planned = store.value<number>(
    `SELECT count(*) FROM scheduled_tasks
     WHERE owner_id = ? AND enabled = 1 AND next_run_at IS NOT NULL`,
    ownerId,
  );
  return (planned ?? 0) < mostOfOne.jobs;
}

/** What a model is told where its person has no room for another one. */
export function requireRoomForJobs(house: House, ownerId: string): void {
  if (!hasRoomForJobs(house, ownerId))
    throw new Error(
      "Nothing was planned: they have as many jobs as one person may have here. They can pause or delete some under [Your scheduled jobs](/app/scheduled)",
    );
}

/** Files are taken from those who belong to a workspace. */
export function belongsHere(store: Store, accountId: string): boolean {
  return store.has("SELECT 1 FROM members WHERE account_id = ?", accountId);
}

/**
 * Whoever left a workspace or a group, or was removed from it, needs an invitation that was
 * made since.
 */
export function mayJoin(
  store: Store,
  accountId: string,
  placeId: string,
  invitedAt: number,
): boolean {
  return !store.has(
    "SELECT 1 FROM departures WHERE place_id = ? AND account_id = ? AND left_at >= ?",
    placeId,
    accountId,
    invitedAt,
  );
}

/** Called while they still belong there. */
export function noteDeparture(store: Store, accountId: string, placeId: string): void {
  store.run(
    `INSERT OR REPLACE INTO departures (place_id, account_id, left_at, credit_limit)
     VALUES (@place, @account, @now, (
       SELECT credit_limit FROM members WHERE workspace_id = @place AND account_id = @account))`,
    { place: placeId, account: accountId, now: Date.now() },
  );
}

/**
 * All whom one person invited share what that person may take. An inviter came before, so that
 * nobody is their own.
 */
export function inviterOf(store: Store, accountId: string): string | undefined {
  return store.value<string>(
    `SELECT i.id FROM accounts a JOIN accounts i ON i.id = a.invited_by AND i.rowid < a.rowid
     WHERE a.id = ?`,
    accountId,
  );
}

/** Whether one more account may be made by an invitation of this person. */
export function mayBringAccount(store: Store, inviterId: string): boolean {
  const { all, own } = store.get<{ all: number; own: number }>(
    "SELECT count(*) AS 'all', count(*) FILTER (WHERE invited_by = ?) AS own FROM accounts",
    inviterId,
  ) ?? { all: 0, own: 0 };
  return all < mostOfAll.accounts && own < MOST_INVITED;
}
