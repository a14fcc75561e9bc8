// What would be done becomes what its card shows. Nothing else makes cards, and whatever a
// wish holds goes along: a yes is for all of it.

import { hostname } from "node:os";
import type {
  ComputerApproval,
  ConnectorApproval,
  ConnectorApprovalNotice,
  ConnectorRequest,
  ConnectorRequestNotice,
  MarketplaceApproval,
} from "@orvane/protocol/records/approvals";
import type { MessageBlock } from "@orvane/protocol/records/messages";
import { accountById } from "../account/accounts.ts";
import { timeZoneOf } from "../account/time-zone.ts";
import { isProtected } from "../computer/allowed.ts";
import { linkOf } from "../computer/linked-computers.ts";
import type { CoreBase } from "../core-base.ts";
import { notFound } from "../failure.ts";
import type { Store } from "../store/store.ts";
import { findEntry } from "./catalogue.ts";
import { doneBefore } from "./deeds.ts";
import { colleaguesFor } from "./errands.ts";
import { type Asking, type AskingFor, placeOfAccount } from "./grants.ts";
import { readersOf } from "./group-posts.ts";
import { jobTimes } from "./when-text.ts";
import type { BeyondWish, ComputerWish, RequestWish, ToolWish, Wish } from "./wish.ts";

/** What pages read of a question, by its kind. */
export interface ApprovalRecords {
  readonly computer: ComputerApproval;
  /** What a teammate does beyond its conversation has this record as well. */
  readonly connector: ConnectorApproval;
  readonly request: ConnectorRequest;
  readonly marketplace: MarketplaceApproval;
}

export type ApprovalRecord = ApprovalRecords[keyof ApprovalRecords];

/**
 * Told by exclusion: a new kind of wish counts as a call unless it is named here.
 */
export const isCall = (wish: Wish): wish is ToolWish | BeyondWish =>
  wish.kind !== "computer" && wish.kind !== "request" && wish.kind !== "marketplace";

/**
 * Posts, notes, errands and jobs are recorded as "connector" too. The other three kinds have the
 * same name as their record.
 */
export const recordKindOf = (wish: Wish): keyof ApprovalRecords =>
  isCall(wish) ? "connector" : wish.kind;

/**
 * The record has the details for the page, and the notice is the short block for the conversation.
 */
interface Card {
  readonly shown: ApprovalRecord;
  readonly notice: MessageBlock;
}

/**
 * Builds both halves from the same wish, so that they can't tell different things. Optional fields
 * are spread in only when they hold something: a key without a reason to be there is left out
 * altogether.
 */
export function cardFor(
  { store, config }: Pick<CoreBase, "store" | "config">,
  id: string,
  wish: Wish,
  asking: AskingFor,
  isAllowed: boolean,
): Card {
  // What is allowed already needs no reminder that it was done before.
  const before = isAllowed ? undefined : doneBefore(store, asking, wish, id);
  switch (wish.kind) {
    case "computer": {
      const { tool, elsewhere } = wish;
      const { name } = linkOf(store, asking.conversation.workspace_id) ?? {};
      const shown = computerRecord(wish, asking.agent.callsign, name);
      // On somebody else's computer, the card names the owner whose yes it waits for, or holds an
      // empty name if that account isn't found.
      const owner = elsewhere && { waits_for: accountById(store, elsewhere.ownerId)?.name ?? "" };
      const reach = reachOf(wish, asking, config.v2DataDir);
      const approval = { id, tool, computer: shown.computer_name };
      return {
        shown: { ...shown, ...owner, ...(reach && { reach }), ...(before && { before }) },
        notice: { type: "notice", key: "computer_approval", approval },
      };
    }
    case "connector": {
      const { accountId, accountName, tool, input } = wish;
      const place = placeOfAccount(store, asking, accountId);
      const approval = { ...callNotice(id, wish), ...(isAllowed && { allowed: true as const }) };
      // Only if the same was done before is the yes limited to this once. Otherwise no reach is
      // set.
      return {
        shown: {
          status: "pending",
          tool,
          input,
          account_name: accountName,
          place,
          ...(before && { before, reach: "once" }),
        },
        notice: { type: "notice", key: "connector_approval", approval },
      };
    }
    case "post":
    case "note":
    case "errand":
    case "job": {
      // These wishes use no connected account, so both fields stay blank, and callOf fills in the
      // rest. Their reach is "once" whether or not it was done before.
      const call = { account_name: "", place: null, ...callOf(store, wish, asking) };
      return {
        shown: { status: "pending", ...call, reach: "once", ...(before && { before }) },
        notice: { type: "notice", key: "connector_approval", approval: callNotice(id, wish) },
      };
    }
    case "request": {
      return {
        shown: { status: "requested", place: placeOfAccount(store, asking, "") },
        notice: { type: "notice", key: "connector_request", request: requestNotice(id, wish) },
      };
    }
    case "marketplace": {
      const { kind, name, members } = findEntry(wish.entryId, "en") ?? notFound("The entry");
      // An entry without members still takes one slot, and one with three takes three.
      const slots = Math.max(1, members.length);
      const names = members.map((member) => member.name);
      const status = "pending";
      return {
        shown: { kind, entry: name, name, members: names, slots, status, link: null },
        notice: {
          type: "notice",
          key: "marketplace_approval",
          approval: { id, kind, entry: name, name },
        },
      };
    }
  }
}

/**
 * The group is looked at first: a protected file that is asked for in a group gets "once", not
 * "protected". Undefined leaves the reach off the card.
 */
function reachOf(
  wish: ComputerWish,
  { conversation }: Asking,
  ownFolder: string,
): ComputerApproval["reach"] {
  // Whatever others say in a group, a yes there is for this once.
  if (conversation.kind === "group") return "once";
  return isProtected(wish, ownFolder) ? "protected" : undefined;
}

/** People may have given this computer a name of its own. */
export function computerRecord(
  wish: ComputerWish,
  agentName: string,
  ownName?: string | null,
): ComputerApproval {
  const { tool, summary, input, elsewhere } = wish;
  // The name given with the wish comes first, then the person's own name for this computer, then
  // what the system calls it. An empty name counts as none.
  return {
    tool,
    computer_name: elsewhere?.computer || ownName || hostname(),
    agent_name: agentName,
    status: "pending",
    summary,
    input,
  };
}

export const callNotice = (id: string, wish: ToolWish | BeyondWish): ConnectorApprovalNotice =>
  wish.kind === "connector"
    ? { id, title: wish.title, connector: wish.connector }
    : { id, title: titleOf(wish), connector: "" };

/**
 * Of the address, only the host is shown, with its port if that isn't the usual one. An address
 * that can't be parsed throws here.
 */
export const requestNotice = (
  id: string,
  { ask, connector, title, address }: RequestWish,
): ConnectorRequestNotice => ({
  id,
  kind: ask,
  title,
  connector,
  host: address ? new URL(address).host : null,
});

export const peopleIn = (store: Store, workspaceId: string): number =>
  store.value<number>("SELECT count(*) FROM members WHERE workspace_id = ?", workspaceId) ?? 0;

type Call = Pick<ConnectorApproval, "tool" | "input" | "group" | "readers">;

/** What its card shows: all that would be done, and who would hear of it. */
export function callOf(store: Store, wish: BeyondWish, { agent, ownerId }: Asking): Call {
  switch (wish.kind) {
    case "post": {
      const { groupId, groupName, message } = wish;
      // It may have another name since it was asked about.
      const name = store.value<string>("SELECT name FROM groups WHERE id = ?", groupId);
      // A group that is gone has no readers to show, and the card falls back on the name in the
      // wish.
      const readers = name !== undefined && { readers: readersOf(store, groupId) };
      return { tool: "post_message", input: { message }, group: name ?? groupName, ...readers };
    }
    case "note": {
      const { content, replaces, groupId } = wish;
      const name = titleOf(wish);
      // A note without content, or with nothing but spaces, is one to forget. Its card then shows
      // the old text as the content, since that is what would be lost.
      const isForgotten = content.trim() === "";
      const deed = isForgotten ? "forget" : "remember";
      // One of four names: "remember" or "forget", each with "_in_group" if the note belongs to a
      // group. Without a group, the readers are all members of the workspace.
      return {
        tool: groupId === undefined ? deed : `${deed}_in_group`,
        input: isForgotten
          ? { name, content: replaces }
          : { name, content, ...(replaces !== "" && { replaces }) },
        readers:
          groupId === undefined
            ? { visibility: "public", people: peopleIn(store, agent.workspace_id) }
            : readersOf(store, groupId),
      };
    }
    case "errand": {
      const attachments = wish.files.map(({ name }) => name);
      // Looked up when the card is built, while titleOf takes the names from the wish itself, so
      // the two may differ.
      const to = colleaguesFor(store, wish.to, ownerId).map(({ callsign }) => callsign);
      return {
        tool: "hand_to_teammates",
        input: {
          assignee: to.join(", "),
          message: wish.message,
          ...(attachments.length > 0 && { attachments }),
        },
      };
    }
    case "job": {
      const { title, prompt, locale } = wish.job;
      // The time is told in the job's locale and the owner's time zone, reckoned from now: a card
      // built later may show another one.
      const time = jobTimes(wish.job, { locale, timeZone: timeZoneOf(store, ownerId) }, Date.now());
      const tool = wish.ends ? "end_task" : "schedule_task";
      return { tool, input: { title, time, content: prompt } };
    }
  }
}

/** What it is about, in a few words of the person or the model. */
export function titleOf(wish: BeyondWish): string {
  // For a note, only a leading folder is cut off: memory/pay.md becomes pay.md.
  switch (wish.kind) {
    case "post":
      return wish.groupName;
    case "note":
      return wish.path.replace(/^memory\//, "");
    case "errand":
      return wish.to.map(({ callsign }) => callsign).join(", ");
    case "job":
      return wish.job.title;
  }
}

/** Whoever is new in a workspace is one of "everybody": only private groups name their people. */
export function audienceOf(store: Store, wish: Wish): string | undefined {
  // Undefined means that the wish has no group field at all. If the field is there but undefined,
  // the query is given null, matches nothing and gives an empty string.
  if (!("groupId" in wish)) return undefined;
  // A private group gives the accounts of its participants, any other just its visibility, which
  // DISTINCT folds into one row. Sorting makes the same people give the same text, whatever order
  // they joined in: "b" and "a" become "a b".
  const readers = store.values<string>(
    `SELECT DISTINCT iif(g.visibility = 'private', p.account_id, g.visibility) AS reader
     FROM groups g JOIN participants p ON p.conversation_id = 'group:' || g.id
     WHERE g.id = ? ORDER BY reader`,
    wish.groupId ?? null,
  );
  return readers.join(" ");
}
