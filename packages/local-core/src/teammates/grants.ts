// What people allowed ahead of the next question. A yes reaches as far as its button
// said: a computer or an app within one conversation, a tool of a service in the whole
// workspace. A teammate that somebody else set up needs grants of its own.

import { randomUUID } from "node:crypto";
import type { ConnectorApproval } from "@orvane/protocol/records/approvals";
import type { ConnectorAccount, ConnectorGrant } from "@orvane/protocol/records/connectors";
import { accountById } from "../account/accounts.ts";
import type { Call } from "../call.ts";
import type { Changes } from "../changes.ts";
import { fail, notFound } from "../failure.ts";
import type { AgentRow, ConversationRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import type { Wish } from "./answers/reply.ts";

type ComputerWish = Extract<Wish, { kind: "computer" }>;
type ConnectorWish = Extract<Wish, { kind: "connector" }>;

/** Who asks, and where. */
export interface Asking {
  readonly conversation: ConversationRow;
  readonly agent: AgentRow;
}

interface Grant {
  readonly kind: "computer" | "connector";
  readonly subject: string;
  readonly tool: string | null;
  readonly agentId: string | null;
  readonly conversationId: string | null;
}

/** Whether the question has its answer already. */
export function isAllowed(store: Store, asking: Asking, wish: Wish): boolean {
  switch (wish.kind) {
    case "computer":
      return computerSubjects(wish).some((subject) =>
        holds(store, asking, computerGrant(asking, subject)),
      );
    case "connector":
      return (
        placeOfAccount(store, asking, wish.connector)?.allowed !== false &&
        holds(store, asking, connectorGrant(asking, wish.connector, wish.tool))
      );
    case "request":
    case "marketplace":
      return false;
  }
}

/** Keeps a yes for the next time. It can't reach further than the question offered. */
export function keepGrant(store: Store, asking: Asking, wish: Wish, remember: string): void {
  const grant =
    offeredGrant(store, asking, wish, remember) ??
    fail("validation", "invalid_argument", `This question can't be allowed for "${remember}"`);
  if (holds(store, asking, grant)) return;
  store.run(
    `INSERT INTO grants (id, account_id, workspace_id, conversation_id, agent_id, kind, subject,
       tool, created_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    randomUUID(),
    asking.conversation.owner_id,
    asking.conversation.workspace_id,
    grant.conversationId,
    grant.agentId,
    grant.kind,
    grant.subject,
    grant.tool,
    Date.now(),
  );
}

function offeredGrant(
  store: Store,
  asking: Asking,
  wish: Wish,
  remember: string,
): Grant | undefined {
  if (wish.kind === "computer") {
    const [narrow = "", wide] = computerSubjects(wish);
    if (remember === "conversation") return computerGrant(asking, narrow);
    return remember === "computer" && wide ? computerGrant(asking, wide) : undefined;
  }
  if (wish.kind !== "connector") return undefined;
  const isRestricted = placeOfAccount(store, asking, wish.connector)?.allowed === false;
  if (remember !== (isRestricted ? "account" : "tool")) return undefined;
  return connectorGrant(asking, wish.connector, isRestricted ? null : wish.tool);
}

const wholeComputer = "computer";

/** What a yes would have to cover, the narrowest first. */
function computerSubjects({ tool, input }: ComputerWish): readonly string[] {
  if (tool === "site") return [`site:${input.origin}`];
  return tool === "app" ? [`app:${input.bundle_id || input.name}`, wholeComputer] : [wholeComputer];
}

const computerGrant = ({ conversation }: Asking, subject: string): Grant => ({
  kind: "computer",
  subject,
  tool: null,
  agentId: null,
  conversationId: conversation.id,
});

const connectorGrant = (asking: Asking, connector: string, tool: string | null): Grant => ({
  kind: "connector",
  subject: connector,
  tool,
  agentId: isOthersAgent(asking) ? asking.agent.id : null,
  conversationId: null,
});

const isOthersAgent = ({ agent, conversation }: Asking) =>
  agent.created_by !== null && agent.created_by !== conversation.owner_id;

/** Null where only the account's owner reads what comes of it. */
export function placeOfAccount(
  store: Store,
  asking: Asking,
  connector: ConnectorWish["connector"],
): ConnectorApproval["place"] {
  if (!isOthersAgent(asking)) return null;
  const creator = accountById(store, asking.agent.created_by ?? "")?.name;
  return {
    kind: "agent",
    name: asking.agent.callsign,
    allowed: holds(store, asking, connectorGrant(asking, connector, null)),
    ...(creator && { creator_name: creator }),
  };
}

function holds(store: Store, { conversation }: Asking, grant: Grant): boolean {
  const found = store.value(
    `SELECT 1 FROM grants WHERE account_id = ? AND workspace_id = ? AND kind = ? AND subject = ?
       AND tool IS ? AND agent_id IS ? AND conversation_id IS ?`,
    conversation.owner_id,
    conversation.workspace_id,
    grant.kind,
    grant.subject,
    grant.tool,
    grant.agentId,
    grant.conversationId,
  );
  return found !== undefined;
}

interface ListedGrant {
  readonly id: string;
  readonly subject: string;
  readonly tool: string | null;
  readonly callsign: string | null;
}

/** The services for which something was allowed, with what it was. */
export function accountsWithGrants(
  { store, account }: Pick<Call, "store" | "account">,
  workspaceId: string,
): readonly ConnectorAccount[] {
  const rows = store.all<ListedGrant>(
    `SELECT g.id, g.subject, g.tool, a.callsign FROM grants g LEFT JOIN agents a ON a.id = g.agent_id
     WHERE g.account_id = ? AND g.workspace_id = ? AND g.kind = 'connector' ORDER BY g.created_at`,
    account.id,
    workspaceId,
  );
  const connectors = [...new Set(rows.map(({ subject }) => subject))];
  return connectors.map((connector) => ({
    id: connector,
    connector,
    status: "not_connected",
    account_name: "",
    name: "",
    display_name: "",
    workspace_name: "",
    grants: rows.filter(({ subject }) => subject === connector).map(listedGrant),
  }));
}

const listedGrant = ({ id, tool, callsign }: ListedGrant): ConnectorGrant => ({
  id,
  place: callsign === null ? "own" : "agent",
  place_name: callsign ?? "",
  ...(tool !== null && { tool }),
});

export function takeBackGrant(
  { store, account }: Pick<Call, "store" | "account">,
  workspaceId: string,
  id: string,
  changes: Changes,
): void {
  const taken = store.run(
    "DELETE FROM grants WHERE id = ? AND account_id = ? AND workspace_id = ? AND kind = 'connector'",
    id,
    account.id,
    workspaceId,
  );
  if (taken === 0) notFound("The grant");
  changes.tell("connectors", "connectors_changed");
}
