// Agents in the store, and the record of one that pages read. What people may change there,
// `routes/agents.ts` decides.

import { randomUUID } from "node:crypto";
import { inLatin } from "@orvane/protocol/lookalikes";
import { readName } from "@orvane/protocol/names";
import type { AgentRecord } from "@orvane/protocol/records/agents";
import type { AvatarValue } from "@orvane/protocol/records/avatar";
import type { Role } from "@orvane/protocol/records/workspace";
import type { Query } from "../call.ts";
import { notFound } from "../failure.ts";
import { text } from "../input.ts";
import { type AgentRow, parseStored } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { leads, requireRole } from "./access.ts";

/**
 * Archived agents are in it too. `rowid` settles the order of those created at the same moment.
 */
export function agentsOf(store: Store, workspaceId: string): AgentRow[] {
  return store.all<AgentRow>(
    "SELECT * FROM agents WHERE workspace_id = ? ORDER BY created_at, rowid",
    workspaceId,
  );
}

/**
 * Asks for no account or workspace, unlike `agentSeenBy` and `agentIn`: it finds archived agents
 * and those of any workspace.
 */
export function agentById(store: Store, id: string): AgentRow {
  return store.get<AgentRow>("SELECT * FROM agents WHERE id = ?", id) ?? notFound("The agent");
}

/** Those of them that aren't archived. */
export const presentAgents = (store: Store, ids: readonly string[]): AgentRow[] =>
  store.all<AgentRow>(
    `SELECT * FROM agents WHERE archived_at IS NULL AND id IN (SELECT value FROM json_each(?))
     ORDER BY created_at, rowid`,
    JSON.stringify(ids),
  );

/** To those outside of its workspace, an agent looks like one that doesn't exist. */
export function agentSeenBy(store: Store, id: string, accountId: string): AgentRow {
  return (
    store.get<AgentRow>(
      `SELECT a.* FROM agents a JOIN members m ON m.workspace_id = a.workspace_id
       WHERE a.id = ? AND m.account_id = ?`,
      id,
      accountId,
    ) ?? notFound("The agent")
  );
}

/**
 * An agent of another workspace fails just as an unknown id does. Whether the reader belongs to
 * the workspace is not asked here.
 */
export function agentIn(store: Store, workspaceId: string, agentId: string): AgentRow {
  return (
    store.get<AgentRow>(
      "SELECT * FROM agents WHERE id = ? AND workspace_id = ?",
      agentId,
      workspaceId,
    ) ?? notFound("The agent")
  );
}

/**
 * The record differs by reader, because `can` is worked out from `accountId` and `role`, the
 * reader's role in the agent's workspace. For somebody else's distant agent, an admin gets
 * `manage` true but `edit` and `talk` false.
 */
export function agentRecord(agent: AgentRow, accountId: string, role: Role): AgentRecord {
  const isOwn = agent.created_by === accountId;
  return {
    id: agent.id,
    callsign: agent.callsign,
    tagline: agent.tagline,
    summary: agent.tagline,
    description: agent.description,
    greeting: agent.greeting,
    starter_prompts: JSON.parse(agent.starter_prompts) as string[],
    avatar: parseStored<AvatarValue>(agent.avatar),
    runtime_kind: agent.program === null ? "cloud" : "local",
    model: agent.model,
    thinking_level: agent.thinking_level,
    local_runtime_id: agent.computer_id,
    local_agent_driver: agent.program,
    monthly_budget_credits: agent.monthly_budget_credits,
    archived_at: agent.archived_at,
    system_owned: agent.system_owned === 1,
    created_by: agent.created_by,
    created_at: agent.created_at,
    can: {
      edit: mayEdit(agent, accountId, role),
      manage: isOwn || leads(role),
      talk: agent.archived_at === null && mayTalkTo(agent, accountId),
    },
  };
}

/** What one on somebody's own computer is told, its program does there. */
export const mayEdit = (agent: AgentRow, accountId: string, role: Role | undefined): boolean =>
  agent.created_by === accountId || (leads(role) && !isDistant(agent));

/** One on somebody's own computer is theirs to talk to; others ask it in groups that it is in. */
export const mayTalkTo = (agent: AgentRow, accountId: string) =>
  !isDistant(agent) || agent.created_by === accountId;

/**
 * Both conditions count: an agent with a program and a folder is not distant, though `agentRecord`
 * calls its runtime "local" as well.
 */
export const isDistant = ({ program, folder }: Pick<AgentRow, "program" | "folder">) =>
  program !== null && folder === null;

type NeededOfAgent =
  "workspace_id" | "callsign" | "tagline" | "description" | "script" | "created_at";

/**
 * `agent` is spread after the fresh id, so an id that the caller gives wins over it.
 */
export const addAgent = (
  store: Store,
  agent: Pick<AgentRow, NeededOfAgent> & Partial<AgentRow>,
): AgentRow => store.insert<AgentRow>("agents", { id: randomUUID(), ...agent }) as AgentRow;

/**
 * The order matters: among colours worn equally often, `freeFace` takes the earliest, so the first
 * agent of a workspace is purple.
 */
const faceColors = ["purple", "mint", "coral", "cyan", "blue", "yellow", "pink", "orange"];
const faceShapes = ["square", "bar", "corner-mirror", "fold-mirror", "tee", "arch", "corner"];

/** The face has a colour that no other agent of the workspace wears, while there is one. */
export function freeFace(store: Store, workspaceId: string): AvatarValue {
  // Archived agents are left out, which frees their colours for new ones.
  const worn = store.values<string | null>(
    "SELECT avatar FROM agents WHERE workspace_id = ? AND archived_at IS NULL",
    workspaceId,
  );
  // Looks for the ending that the address below is built with. Agents without an avatar, or with
  // another picture, count for no colour, though they still count in `worn.length`.
  const wearers = (color: string) => worn.filter((face) => face?.includes(`-${color}.svg`)).length;
  // The sort is stable and puts the least worn colour first. With purple worn twice, mint once and
  // the rest by nobody, coral comes first; once all eight are worn, colours repeat evenly.
  const [color = ""] = faceColors.toSorted((left, right) => wearers(left) - wearers(right));
  // Shapes simply take turns by the number of present agents. With three of them, in purple, mint
  // and coral, the next gets index 3 and cyan: `fold-mirror-smile-cyan.svg`.
  const shape = faceShapes[worn.length % faceShapes.length];
  return { kind: "image", value: `/avatars/orvane/${shape}-smile-${color}.svg`, color: null };
}

/** The name, or the first free one made from it. */
export function freeCallsign(store: Store, workspaceId: string, wanted: string): string {
  // Has no upper bound, and ends at the first name that isn't taken. When "Scout" and "Scout 2"
  // are, the result is "Scout 3"; the number 1 is never written out.
  for (let number = 1; ; number += 1) {
    const name = number === 1 ? wanted : `${wanted} ${number}`;
    if (!isCallsignTaken(store, workspaceId, name)) return name;
  }
}

/**
 * `exceptId` is for an agent that exists already, whose own callsign must not count against it.
 * Archived agents keep theirs taken, since the query doesn't filter them out.
 */
export function isCallsignTaken(
  store: Store,
  workspaceId: string,
  callsign: string,
  exceptId = "",
): boolean {
  const others = store.values<string>(
    "SELECT callsign FROM agents WHERE workspace_id = ? AND id <> ?",
    workspaceId,
    exceptId,
  );
  // Each name is compared in two readings, as written and put into Latin letters. The index pairs
  // like with like, and one equal pair is enough to make the callsign taken.
  const looksOf = (name: string) => [readName(name), readName(inLatin(name))];
  const looks = looksOf(callsign);
  return others.some((other) => looksOf(other).some((look, index) => look === looks[index]));
}

export const getAgents: Query<"agents.get"> = ({ store, account }, args) => {
  const workspaceId = text(args, "workspaceId");
  // Comes before the query, so strangers fail without a list; the role then decides `can` in each
  // record.
  const role = requireRole(store, workspaceId, account.id);
  return {
    agents: agentsOf(store, workspaceId).map((agent) => agentRecord(agent, account.id, role)),
  };
};
