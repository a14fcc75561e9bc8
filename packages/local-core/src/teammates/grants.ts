// What people allowed ahead of the next question. A yes reaches as far as its button said: a
// computer within one conversation, a tool of an account wherever its owner talks alone with a
// teammate. Groups, and teammates that somebody else set up, need grants of their own.

import { randomUUID } from "node:crypto";
import type { Account } from "@orvane/connectors";
import type { ConnectorApproval } from "@orvane/protocol/records/approvals";
import type { ComputerGrant } from "@orvane/protocol/records/computers";
import type { ConnectorAccount, ConnectorGrant } from "@orvane/protocol/records/connectors";
import { accountById } from "../account/accounts.ts";
import type { Call } from "../call.ts";
import type { Changes } from "../changes.ts";
import { fail, notFound } from "../failure.ts";
import type { AgentRow, ConversationRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { groupById } from "../workspace/groups.ts";
import type { ComputerWish, ToolWish, Wish } from "./wish.ts";

/** Who asks, and where. */
export interface Asking {
  readonly conversation: ConversationRow;
  readonly agent: AgentRow;
  /** The owner of the computer or account that it is about. Nobody else can say yes. */
  readonly ownerId: string;
}

export interface AskingFor extends Asking {
  /** What it goes back to, as `questionOf` names it. */
  readonly question: string;
  /** Whom the answer is for, and where it is given. */
  readonly personId: string;
  readonly streamId: string;
}

interface Grant {
  readonly kind: "computer" | "connector";
  readonly subject: string;
  readonly tool: string | null;
  /** The fingerprint of the tool as it was allowed. */
  readonly print: string | null;
  readonly agent_id: string | null;
  readonly conversation_id: string | null;
}

/** Whether the question has its answer already. `isFurther`: it takes a yes to whatever comes up. */
export function isAllowed(
  store: Store,
  asking: Asking,
  wish: ComputerWish | ToolWish,
  isFurther = false,
): boolean {
  if (wish.kind === "computer") return holds(store, asking, computerGrant(asking));
  const grant = connectorGrant(asking, wish.accountId, wish);
  // A yes to whatever comes up may have outlasted the one to the account.
  if (holds(store, asking, grant, true)) return true;
  const isOpen = placeOfAccount(store, asking, wish.accountId)?.allowed !== false;
  return isOpen && !isFurther && holds(store, asking, grant);
}

/**
 * Keeps a yes for the next time. It can't reach further than the question offered. `coversAll`: that was a
 * yes to whatever comes up.
 */
export function keepGrant(
  store: Store,
  asking: Asking,
  wish: Wish,
  remember: string,
  coversAll: boolean,
): void {
  const grant =
    offeredGrant(store, asking, wish, remember) ??
    fail("validation", "invalid_argument", `This question can't be allowed for "${remember}"`);
  if (!holds(store, asking, grant)) addGrant(store, asking, grant);
  if (coversAll)
    store.run(`UPDATE grants SET covers_all = 1 WHERE ${SAME}`, namedIn(asking, grant));
}

/** Whoever connects an account for a group or somebody else's teammate opens it to them. */
export function openAccountTo(store: Store, asking: Asking, accountId: string): void {
  if (placeOfAccount(store, asking, accountId)?.allowed === false)
    addGrant(store, asking, connectorGrant(asking, accountId));
}

function addGrant(store: Store, { conversation, ownerId }: Asking, grant: Grant): void {
  store.insert("grants", {
    ...grant,
    id: randomUUID(),
    account_id: ownerId,
    workspace_id: conversation.workspace_id,
    created_at: Date.now(),
  });
}

function offeredGrant(
  store: Store,
  asking: Asking,
  wish: Wish,
  remember: string,
): Grant | undefined {
  if (wish.kind === "computer")
    return remember === "conversation" ? computerGrant(asking) : undefined;
  if (wish.kind !== "connector") return undefined;
  const isRestricted = placeOfAccount(store, asking, wish.accountId)?.allowed === false;
  if (remember !== (isRestricted ? "account" : "tool")) return undefined;
  return connectorGrant(asking, wish.accountId, isRestricted ? undefined : wish);
}

const computerGrant = ({ conversation }: Asking): Grant => ({
  kind: "computer",
  subject: "computer",
  tool: null,
  print: null,
  agent_id: null,
  conversation_id: conversation.id,
});

/** A grant without a tool opens the account to a place. */
const connectorGrant = (
  asking: Asking,
  accountId: string,
  allowed?: Pick<ToolWish, "tool" | "print">,
): Grant => ({
  kind: "connector",
  subject: accountId,
  tool: allowed?.tool ?? null,
  print: allowed?.print ?? null,
  agent_id:
    asking.conversation.kind !== "group" && othersBehind(asking).length > 0
      ? asking.agent.id
      : null,
  conversation_id: asking.conversation.kind === "group" ? asking.conversation.id : null,
});

/** Whoever else had a say in what the agent is told, the latest at the end. */
const othersBehind = ({ agent, ownerId }: Pick<Asking, "agent" | "ownerId">): readonly string[] =>
  [agent.created_by, ...(JSON.parse(agent.told_by) as string[])].filter(
    (id): id is string => id !== null && id !== ownerId,
  );

/**
 * A yes for an agent was one for what it was told by then. Only of what somebody changed themselves
 * do they know. Notes are only facts: whoever allowed whatever comes up has allowed what these lead to, and
 * no job of theirs waits for another yes. A new name changes nothing in groups.
 */
export function noteTeller(
  store: Store,
  agent: AgentRow,
  accountId: string,
  changes: Changes,
  told: "name" | "notes" | "orders" = "orders",
): void {
  const wide = store.all<Grant & { readonly account_id: string }>(
    `SELECT * FROM grants WHERE workspace_id = ? AND account_id <> ? AND ? AND covers_all
       AND tool IS NOT NULL AND conversation_id IS NULL`,
    agent.workspace_id,
    accountId,
    Number(told === "notes"),
  );
  const lasting = wide.filter(({ account_id: ownerId, agent_id }) =>
    othersBehind({ agent, ownerId }).length > 0 ? agent_id === agent.id : agent_id === null,
  );
  const before = (JSON.parse(agent.told_by) as string[]).filter((id) => id !== accountId);
  store.run(
    "UPDATE agents SET told_by = ? WHERE id = ?",
    JSON.stringify([...before, accountId]),
    agent.id,
  );
  store.run("DELETE FROM grants WHERE agent_id = ? AND account_id <> ?", agent.id, accountId);
  // A yes in a group is one to all who are there. Others tell its agents things, too.
  store.run(
    `DELETE FROM grants WHERE ? AND tool IS NOT NULL AND NOT covers_all AND conversation_id IN (
       SELECT 'group:' || group_id FROM group_members WHERE person_id = ?
       EXCEPT SELECT conversation_id FROM participants WHERE account_id = ?)`,
    Number(told !== "name"),
    agent.id,
    accountId,
  );
  for (const grant of lasting)
    store.insert("grants", { ...grant, id: randomUUID(), agent_id: agent.id });
  changes.tell("connectors", "connectors_changed");
}

/** Null where only the account's owner reads what comes of it. */
export function placeOfAccount(
  store: Store,
  asking: Asking,
  accountId: string,
): ConnectorApproval["place"] {
  const { agent, conversation } = asking;
  const isOpen = () => holds(store, asking, connectorGrant(asking, accountId));
  if (conversation.kind === "group") {
    const { name } = groupById(store, conversation.group_id ?? "");
    return { kind: "group", name, allowed: isOpen() };
  }
  const last = othersBehind(asking).at(-1);
  if (last === undefined) return null;
  const nameOf = (id: string | null) =>
    id === null || id === asking.ownerId ? undefined : accountById(store, id)?.name;
  const creator = nameOf(agent.created_by);
  const teller = last === agent.created_by ? undefined : nameOf(last);
  return {
    kind: "agent",
    name: agent.callsign,
    allowed: isOpen(),
    ...(creator && { creator_name: creator }),
    ...(teller && { changed_by: teller }),
  };
}

const SAME = `account_id = @ownerId AND workspace_id = @workspaceId AND kind = @kind
  AND subject = @subject AND tool IS @tool AND print IS @print AND agent_id IS @agent_id
  AND conversation_id IS @conversation_id`;

const namedIn = ({ conversation, ownerId }: Asking, grant: Grant) => ({
  ...grant,
  ownerId,
  workspaceId: conversation.workspace_id,
});

const holds = (store: Store, asking: Asking, grant: Grant, isFurther = false): boolean =>
  store.has(
    `SELECT 1 FROM grants WHERE ${SAME} AND covers_all >= ${Number(isFurther)}`,
    namedIn(asking, grant),
  );

/** The accounts that members opened to a group. */
export function accountsAllowedIn(store: Store, { id, kind }: ConversationRow): readonly string[] {
  if (kind !== "group") return [];
  return store.values<string>(
    `SELECT g.subject FROM grants g
     JOIN participants p ON p.conversation_id = g.conversation_id AND p.account_id = g.account_id
     WHERE g.conversation_id = ? AND g.kind = 'connector' AND g.tool IS NULL`,
    id,
  );
}

/** Leaves out what no longer means anything: accounts that are gone, tools that changed. */
export function dropStaleGrants(
  store: Store,
  workspaceId: string,
  ownerId: string,
  accounts: readonly Account[],
): void {
  const prints = accounts.flatMap(({ tools }) => tools.map(({ print }) => print));
  store.run(
    `DELETE FROM grants WHERE account_id = ? AND workspace_id = ? AND kind = 'connector' AND (
       subject NOT IN (SELECT value FROM json_each(?))
       OR print IS NOT NULL AND print NOT IN (SELECT value FROM json_each(?)))`,
    ownerId,
    workspaceId,
    JSON.stringify(accounts.map(({ id }) => id)),
    JSON.stringify(prints),
  );
}

interface ListedGrant {
  readonly id: string;
  readonly subject: string;
  readonly tool: string | null;
  readonly agent: string | null;
  readonly group_name: string | null;
  readonly title: string | null;
}

function listGrants(
  { store, account }: Pick<Call, "store" | "account">,
  workspaceId: string,
  kind: Grant["kind"],
): readonly ListedGrant[] {
  return store.all<ListedGrant>(
    `SELECT g.id, g.subject, g.tool, a.callsign AS agent, o.name AS group_name, c.title
     FROM grants g LEFT JOIN conversations c ON c.id = g.conversation_id
     LEFT JOIN groups o ON o.id = c.group_id
     LEFT JOIN agents a ON a.id = coalesce(g.agent_id, c.agent_id)
     WHERE g.account_id = ? AND g.workspace_id = ? AND g.kind = ? ORDER BY g.created_at`,
    account.id,
    workspaceId,
    kind,
  );
}

/** Accounts with what they were allowed for. */
export function accountRecords(
  call: Pick<Call, "store" | "account">,
  workspaceId: string,
  accounts: readonly Account[],
): readonly ConnectorAccount[] {
  const grants = listGrants(call, workspaceId, "connector");
  return accounts.map(({ id, connector, isExpired, name }) => ({
    id,
    connector,
    status: isExpired ? "expired" : "connected",
    account_name: name,
    name: "",
    display_name: "",
    workspace_name: "",
    grants: grants.filter(({ subject }) => subject === id).map(connectorGrantRecord),
  }));
}

const connectorGrantRecord = ({ id, tool, agent, group_name }: ListedGrant): ConnectorGrant => ({
  id,
  place: group_name !== null ? "group" : agent !== null ? "agent" : "own",
  place_name: group_name ?? agent ?? "",
  ...(tool !== null && { tool }),
});

/** What teammates may do on this computer, conversation by conversation. */
export function computerGrants(
  call: Pick<Call, "store" | "account">,
  workspaceId: string,
): readonly ComputerGrant[] {
  return listGrants(call, workspaceId, "computer").map(({ id, agent, title }) => ({
    id,
    kind: "computer",
    name: "",
    agent: agent ?? "",
    title: title ?? "",
  }));
}

/** Whoever leaves a group takes their accounts out of it. Null takes out everybody's. */
export function takeBackGrantsIn(
  store: Store,
  groupId: string,
  accountId: string | null,
  changes: Changes,
): void {
  store.run(
    "DELETE FROM grants WHERE conversation_id = 'group:' || ? AND account_id = ifnull(?, account_id)",
    groupId,
    accountId,
  );
  changes.tell("connectors", "connectors_changed");
}

/**
 * Where an account may no longer be used, none of its tools is allowed either. What goes for all talks
 * takes along what `noteTeller` made of it.
 */
export function takeBackGrant(
  { store, account }: Pick<Call, "store" | "account">,
  kind: Grant["kind"],
  workspaceId: string,
  id: string,
  changes: Changes,
): void {
  const taken = store.run(
    `DELETE FROM grants WHERE id IN (
       SELECT g.id FROM grants t JOIN grants g ON g.id = t.id
         OR g.account_id = t.account_id AND g.workspace_id = t.workspace_id
         AND g.subject = t.subject AND g.conversation_id IS t.conversation_id
         AND iif(t.tool IS NULL, g.agent_id IS t.agent_id,
           t.agent_id IS NULL AND g.tool = t.tool AND g.created_at = t.created_at)
       WHERE t.id = ? AND t.account_id = ? AND t.workspace_id = ? AND t.kind = ?)`,
    id,
    account.id,
    workspaceId,
    kind,
  );
  if (taken === 0) notFound("The grant");
  changes.tell("connectors", "connectors_changed");
  changes.lists("/api/app/computer-grants");
}
