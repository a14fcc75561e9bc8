// What people ask of agents: to make and change one, and to read and write its instructions and
// its memory.

import type { ModelServers } from "@orvane/model-servers";
import {
  type AgentAssets,
  type AgentRecord,
  LONGEST_AGENT_NAME,
  type ModelCatalogue,
  SCRIPTED_MODEL,
} from "@orvane/protocol/records/agents";
import { isPaused } from "../computer/installation.ts";
import { freeFolder, linkOf } from "../computer/linked-computers.ts";
import type { MemberComputers } from "../computer/member-computers.ts";
import type { LocalPrograms } from "../computer/programs.ts";
import { renameAuthor } from "../conversation/messages.ts";
import { fail, notFound } from "../failure.ts";
import { isOfHouse, requireRoomFor } from "../house-rules.ts";
import {
  flag,
  type Given,
  optionalName,
  optionalText,
  requiredName,
  text,
  wholeNumber,
} from "../input.ts";
import { type AgentRow, toStored } from "../store/rows.ts";
import { noteTeller } from "../teammates/grants.ts";
import { learningsOf } from "../teammates/learnings.ts";
import { isNote } from "../teammates/minds/memory.ts";
import { deleteNote, readForPerson, readNote, rewriteNote } from "../teammates/note-files.ts";
import { asksOf } from "../teammates/personas.ts";
import type { ScheduledTasks } from "../teammates/scheduled-tasks.ts";
import { type StopNeeds, stopUnwanted } from "../teammates/stop-unwanted.ts";
import { requireRole } from "../workspace/access.ts";
import {
  addAgent,
  agentRecord,
  agentSeenBy,
  freeFace,
  isCallsignTaken,
  isDistant,
} from "../workspace/agents.ts";
import { storedPicture } from "../workspace/pictures.ts";
import { usedThisMonth } from "../workspace/spending.ts";
import type { WebHandlers, WebRequest } from "./web-request.ts";

/**
 * Answers the routes that make, show, change and delete agents, and those for their files,
 * learnings and models. A handler that is about one agent finds it through `agentOf`, either
 * directly or by way of `managedAgent` and `ownAgent`, which weigh the rights that `recordOf`
 * works out. A failed check throws, so checks stand ahead of the writes they guard. Handlers that
 * write then name the lists and windows concerned on `request.changes`. Work beyond the store,
 * such as stopping what an agent does, is handed to `afterwards`, since it has to meet the rows as
 * the handler left them.
 */
export interface AgentRouteNeeds extends StopNeeds {
  readonly memberComputers: MemberComputers | undefined;
  readonly models: ModelServers;
  readonly programs: LocalPrograms;
  readonly tasks: ScheduledTasks;
}

type AgentRequest = WebRequest<never, AgentRouteNeeds>;

/**
 * The lookup goes by the caller's account and not by the workspace in the request. The row it
 * finds names the agent's own workspace, and later checks use that one.
 */
const agentOf = ({ call, params }: WebRequest<"id">): AgentRow =>
  agentSeenBy(call.store, params.id, call.account.id);

/**
 * The role is the caller's in the agent's workspace, so this throws for somebody without one
 * there. The permission checks below read the same `can` that is sent to the interface, which
 * keeps what is offered and what is allowed in step.
 */
function recordOf({ call }: WebRequest, agent: AgentRow) {
  const role = requireRole(call.store, agent.workspace_id, call.account.id);
  return agentRecord(agent, call.account.id, role);
}

function mayEdit(request: WebRequest, agent: AgentRow): boolean {
  return recordOf(request, agent).can.edit;
}

/** Whoever leads the workspace may end what works there, also on a member's own computer. */
function managedAgent(request: WebRequest<"id">): AgentRow {
  const agent = agentOf(request);
  if (!recordOf(request, agent).can.manage)
    fail("permission", "forbidden", "Only those who made this agent can change it");
  return agent;
}

/** What those may change who only manage it. */
const managed: readonly string[] = ["archived", "monthly_budget_credits"];

/** What an agent remembers of people isn't for others, either. */
function ownAgent(request: WebRequest<"id">, deed: "change it" | "read its files"): AgentRow {
  // Stricter than `managedAgent`, as it asks for `can.edit` instead of `can.manage`. The deed only
  // completes the message.
  const agent = agentOf(request);
  if (!mayEdit(request, agent))
    fail("permission", "forbidden", `Only those who made this agent can ${deed}`);
  return agent;
}

/**
 * Guards archiving and deleting. Other changes to such an agent pass through PATCH without it.
 */
function refuseBuiltIn({ system_owned }: AgentRow): void {
  if (system_owned === 1) fail("conflict", "system_agent", "This agent belongs to Orvane");
}

/**
 * A rename passes the agent's own id as `exceptId`, while a new agent has none to pass.
 */
function requireFreeCallsign(
  { call }: WebRequest,
  workspaceId: string,
  callsign: string,
  exceptId?: string,
): void {
  if (isCallsignTaken(call.store, workspaceId, callsign, exceptId))
    fail("conflict", "callsign_taken", "Another agent has this name");
}

/**
 * Takes only ids from the row, so one that was read before an update or a deletion serves as well.
 * The asks have a path of their own and must be named besides the agent's.
 */
function tell({ changes }: WebRequest, agent: AgentRow): void {
  const { id, workspace_id, created_by, computer_id } = agent;
  changes.agents(workspace_id);
  changes.inbox(workspace_id);
  const path = `/api/app/agents/${id}`;
  changes.lists("/api/app/agents", path, `${path}/asks`);
  if (created_by) changes.lists(`/api/app/views/member/${created_by}`);
  // One that agents work on can't be disconnected.
  if (computer_id) changes.lists("/api/app/computers");
}

// The texts that an agent reads at the start of every conversation.

const identityFiles = {
  soul: "SOUL.md",
  agents: "AGENTS.md",
  user: "USER.md",
  tools: "TOOLS.md",
  memory: "memory/MEMORY.md",
} as const;
/**
 * Typed as plain strings so that `includes` accepts whatever path a request brings.
 */
const identityPaths: readonly string[] = Object.values(identityFiles);

/**
 * Besides the five fixed files, a path may be `memory/` followed by one character that isn't a
 * slash and at most 199 more. So `memory/work.md` passes, while `memory/`, `memory//work.md` and
 * `work.md` don't.
 */
function isAgentPath(path: string): boolean {
  return identityPaths.includes(path) || /^memory\/[^/].{0,199}$/.test(path);
}

/**
 * The reader's id goes along because a person can have notes of their own with an agent. Undefined
 * means that there is nothing for this reader, and the caller decides whether that is an empty
 * text or a failure.
 */
function readAgentFile({ call }: WebRequest, agentId: string, path: string): string | undefined {
  return readNote(call.store, { agentId, readerId: call.account.id, path });
}

/**
 * Comes out of `placeFrom` only after its checks, so its holder needn't repeat them.
 */
interface WishedPlace {
  readonly computerId: string;
  readonly program: string;
  /** Agents have their folders in this one. A member's own computer keeps that to itself. */
  readonly folder: string | null;
}

/** Only who connected a computer puts agents on it. */
function placeFrom({ call, workspaceId }: AgentRequest, asked: AskedPlace): WishedPlace {
  const program = optionalText(asked, "local_agent_driver") ?? "";
  const { memberComputers } = call.core;
  // Where members bring their own computers, `requirePlace` judges both the computer and the
  // program. Otherwise the workspace's one link is what the request has to match, and the checks
  // below do that work.
  if (memberComputers) {
    const computerId = optionalText(asked, "local_runtime_id") ?? "";
    memberComputers.requirePlace(call, workspaceId, computerId, program);
    return { computerId, program, folder: null };
  }
  const link = linkOf(call.store, workspaceId);
  // No link, a link to another computer and a paused installation all get the same answer.
  if (!link || link.id !== asked.local_runtime_id || isPaused(call.core))
    fail("conflict", "computer_offline", "That computer is not connected");
  if (link.account_id !== call.account.id)
    fail("permission", "computer_not_yours", "Somebody else connected this computer");
  if (!call.core.programs.found.some(({ id }) => id === program))
    fail("conflict", "computer_capability_missing", "This computer doesn't have that program");
  // Nobody waits for this, so the request is answered while the program may still be getting
  // ready.
  void call.core.programs.prepare(program);
  return { computerId: link.id, program, folder: link.folder };
}

/**
 * Creating and moving an agent both hand over their whole body as this, and only these two fields
 * are read from it.
 */
type AskedPlace = Given<Pick<AgentRecord, "local_runtime_id" | "local_agent_driver">>;

/**
 * Serves creation alone. A move calls `placeFrom` directly and leaves the `folder` column as it
 * was.
 */
function newPlace(request: AgentRequest & { readonly body: AskedPlace }, callsign: string) {
  const { computerId, program, folder } = placeFrom(request, request.body);
  // It is made with the first question.
  const isTaken = (path: string) =>
    request.call.store.has("SELECT 1 FROM agents WHERE folder = ?", path);
  // Since a folder may not be on disk yet, the agents table has to tell which paths are taken. A
  // null folder skips the search and is stored as null.
  return {
    computer_id: computerId,
    program,
    folder: folder && freeFolder(folder, callsign, isTaken),
  };
}

/**
 * The keys are the route names by which `find` in api-request.ts picks a handler.
 */
export const agentRoutes = {
  "POST /api/app/agents": (request) => {
    const { call, workspaceId, body } = request;
    // With no roles named, membership is enough. Changing a budget, further down, names the roles
    // it needs.
    requireRole(call.store, workspaceId, call.account.id);
    requireRoomFor(call.core, "agents", call.account.id);
    const callsign = requiredName(body, "callsign", LONGEST_AGENT_NAME);
    requireFreeCallsign(request, workspaceId, callsign);
    // Unless the runtime is local, the spread adds nothing and the agent gets no computer, program
    // or folder. `newPlace` runs while this argument is built, so a refused place throws before
    // there is a row.
    const agent = addAgent(call.store, {
      workspace_id: workspaceId,
      callsign,
      tagline: optionalText(body, "tagline") ?? "",
      description: optionalText(body, "description") ?? "",
      script: "general",
      ...(body.runtime_kind === "local" && newPlace(request, callsign)),
      avatar: toStored(freeFace(call.store, workspaceId)),
      model: optionalText(body, "model"),
      thinking_level: optionalText(body, "thinking_level"),
      created_by: call.account.id,
      created_at: Date.now(),
    });
    tell(request, agent);
    return { agent: recordOf(request, agent) };
  },
  "GET /api/app/agents/{id}": (request) => ({ agent: recordOf(request, agentOf(request)) }),
  "PATCH /api/app/agents/{id}": (request) => {
    const { body, call } = request;
    // One field off the list is enough to ask for the stricter right: `{ archived, model }` goes
    // through `ownAgent`, `{ archived }` through `managedAgent`. An empty body counts as managed,
    // since `every` holds for no names at all.
    const isManaged = Object.keys(body).every((name) => managed.includes(name));
    const agent = isManaged ? managedAgent(request) : ownAgent(request, "change it");
    // Because of `||`, an absent name and an empty one both keep the current callsign.
    const callsign = optionalName(body, "callsign", LONGEST_AGENT_NAME) || agent.callsign;
    if (callsign !== agent.callsign)
      requireFreeCallsign(request, agent.workspace_id, callsign, agent.id);
    // Has three states: true archives, false brings back, and undefined leaves the agent as it is
    // and skips the follow-up work at the end.
    const archived = flag(body, "archived");
    if (archived) refuseBuiltIn(agent);
    // Being allowed to manage the agent isn't enough for its budget, not even for whoever made it.
    // Presence counts, so a request that empties the budget is held to this too.
    if (Object.hasOwn(body, "monthly_budget_credits"))
      requireRole(call.store, agent.workspace_id, call.account.id, "owner", "admin");
    // Goes by whether the field was sent, not by its value: one that was sent is read even if it
    // holds nothing, and an absent one keeps what the row has. `read` runs only in the first case.
    const changed = <T>(name: string, read: () => T, current: T) =>
      Object.hasOwn(body, name) ? read() : current;
    // An agent that has no program can't be given one here; a driver sent for it is passed over.
    // For one that has, naming the same driver again still goes through the checks of a move.
    const moves = agent.program !== null && Object.hasOwn(body, "local_agent_driver");
    // The caller may have another workspace open, or none, so the agent's own is put in its place
    // before the computer is looked up.
    const place = moves
      ? placeFrom({ ...request, workspaceId: agent.workspace_id }, body)
      : { computerId: agent.computer_id, program: agent.program };
    // Who may ask it hangs on whose it is.
    if (moves && isDistant(agent) && agent.created_by !== call.account.id)
      fail("permission", "computer_not_yours", "Only whoever made this agent can move it");
    const tagline = optionalText(body, "tagline") ?? agent.tagline;
    const description = optionalText(body, "description") ?? agent.description;
    const isRetold = tagline !== agent.tagline || description !== agent.description;
    // If both the texts and the name change, this is noted once, as orders.
    if (isRetold || callsign !== agent.callsign)
      noteTeller(call.store, agent, call.account.id, request.changes, isRetold ? "orders" : "name");
    // Writes ten columns whatever was sent, so an absent field must carry the value from the row
    // read above. Archiving an agent that is archived already renews its time.
    call.store.run(
      `UPDATE agents SET callsign = ?, tagline = ?, description = ?, avatar = ?, model = ?,
         thinking_level = ?, monthly_budget_credits = ?, archived_at = ?, computer_id = ?, program = ?
       WHERE id = ?`,
      callsign,
      tagline,
      description,
      changed("avatar", () => storedPicture(body.avatar), agent.avatar),
      changed("model", () => optionalText(body, "model"), agent.model),
      changed("thinking_level", () => optionalText(body, "thinking_level"), agent.thinking_level),
      changed(
        "monthly_budget_credits",
        () => wholeNumber(body, "monthly_budget_credits"),
        agent.monthly_budget_credits,
      ),
      archived === undefined ? agent.archived_at : archived ? Date.now() : null,
      place.computerId,
      place.program,
      agent.id,
    );
    // The name is also kept with the messages it wrote and in the turns that the core holds. The
    // first is changed in the store right here, the second only afterwards.
    if (callsign !== agent.callsign) {
      renameAuthor(call.store, agent.id, callsign);
      request.changes.afterwards(() => call.core.turns.rename(agent.id, callsign));
    }
    tell(request, agent);
    request.changes.lists("/api/app/groups");
    if (archived !== undefined) {
      request.changes.lists("/api/app/scheduled-tasks");
      const { core } = call;
      // `stopUnwanted` is told of no agent and has to find out for itself what should end, so the
      // archived row must be written before it runs. Taking up again concerns this one alone.
      request.changes.afterwards(() =>
        archived ? stopUnwanted(core) : core.tasks.takeUp(agent.id),
      );
    }
  },
  "DELETE /api/app/agents/{id}": (request) => {
    const agent = managedAgent(request);
    refuseBuiltIn(agent);
    const { core, store } = request.call;
    // The kind has to be named, because `person_id` holds the ids of people as well as of agents.
    store.run("DELETE FROM group_members WHERE kind = 'agent' AND person_id = ?", agent.id);
    // Must be read while the agent's row is still there; after the deletion its id may lead to no
    // conversation.
    const sessions = store.all<{ readonly id: string; readonly owner_id: string }>(
      "SELECT id, owner_id FROM conversations WHERE agent_id = ? AND kind = 'session'",
      agent.id,
    );
    for (const { id, owner_id } of sessions)
      request.changes.noticesOver([owner_id], agent.workspace_id, id);
    store.run("DELETE FROM agents WHERE id = ?", agent.id);
    request.changes.deletesForGood = true;
    request.changes.afterwards(() => stopUnwanted(core));
    // The row in hand was read before the deletion, and its ids are all that is needed.
    tell(request, agent);
    request.changes.lists("/api/app/scheduled-tasks");
    // What it asked went with it.
    request.changes.tell("connectors", "connectors_changed");
  },
  "GET /api/app/agents/{id}/assets": (request): AgentAssets => {
    const { id, workspace_id: workspaceId } = ownAgent(request, "read its files");
    // A file that was never written shows as empty text, so a new agent has all five fields.
    const read = (path: string) => readAgentFile(request, id, path) ?? "";
    return {
      soul: read(identityFiles.soul),
      agents: read(identityFiles.agents),
      user: read(identityFiles.user),
      tools: read(identityFiles.tools),
      memory: read(identityFiles.memory),
      skills: [],
      has_computer: false,
      credits_used: String(usedThisMonth(request.call.store, "agent_id", workspaceId, id)),
    };
  },
  "GET /api/app/agents/{id}/asks": (request) => {
    const locale = optionalText(request.query, "locale") ?? "en";
    // An agent that runs in a program gets no suggestions, whatever its script is.
    const { program, script } = agentOf(request);
    return { asks: program === null ? asksOf(script, locale) : [] };
  },
  "GET /api/app/agents/{id}/learnings": (request) => {
    const agent = agentOf(request);
    // Whoever can see the agent gets an answer, but those who can't edit it are left with the
    // skills. What it learned about a person stays out of theirs.
    const isWhole = mayEdit(request, agent);
    const learnings = learningsOf(request.call.store, agent.id, request.call.account.id);
    return { learnings: learnings.filter(({ kind }) => isWhole || kind === "skill") };
  },
  "GET /api/app/agents/{id}/resources": (request) => ({
    entries: request.call.store.values<string>(
      `SELECT path FROM (
         SELECT path FROM agent_files WHERE agent_id = @agent
         UNION SELECT path FROM person_notes WHERE agent_id = @agent AND account_id = @reader
       ) WHERE path LIKE 'memory/%' AND path <> @index ORDER BY path`,
      {
        agent: ownAgent(request, "read its files").id,
        reader: request.call.account.id,
        index: identityFiles.memory,
      },
    ),
  }),
  "GET /api/app/agents/{id}/resources/{path...}": (request) => {
    const path = request.params.path;
    const content = readAgentFile(request, ownAgent(request, "read its files").id, path);
    // The five fixed files exist for every agent in the interface's eyes, so an unwritten one is
    // empty and not missing. Any other path without content is not found.
    if (content === undefined && !identityPaths.includes(path)) notFound("The file");
    return { content: content ?? "" };
  },
  "PUT /api/app/agents/{id}/resources/{path...}": (request) => {
    const agent = ownAgent(request, "change it");
    const path = request.params.path;
    // Only writing checks the form of a path, as it alone can bring a new file about. Reading and
    // deleting an unknown path end in "not found".
    if (!isAgentPath(path)) fail("validation", "invalid_path", "An agent has no such file");
    const { store, account } = request.call;
    const file = { agentId: agent.id, readerId: account.id, path };
    // Undefined means that this person has no version of their own, so the file being rewritten is
    // the one for everybody. Only then is it noted who told the agent.
    const isForAll = readForPerson(store, file) === undefined;
    rewriteNote(store, file, text(request.body, "content"));
    if (isForAll)
      noteTeller(store, agent, account.id, request.changes, isNote(file) ? "notes" : "orders");
    // Rewriting sets this just as deleting does, since the earlier text is replaced.
    request.changes.deletesForGood = true;
    request.changes.agentFile(agent.id, path);
  },
  "DELETE /api/app/agents/{id}/resources/{path...}": (request) => {
    const agent = ownAgent(request, "change it");
    const path = request.params.path;
    const { store, account } = request.call;
    const file = { agentId: agent.id, readerId: account.id, path };
    // Has to be asked before the deletion. Afterwards a person's own note would be gone and pass
    // for the common file.
    const isForAll = readForPerson(store, file) === undefined;
    // Stops here when no row was deleted, so nobody is noted as having told the agent something.
    if (deleteNote(store, file) === 0) notFound("The file");
    if (isForAll)
      noteTeller(store, agent, account.id, request.changes, isNote(file) ? "notes" : "orders");
    request.changes.deletesForGood = true;
    request.changes.agentFile(agent.id, path);
  },
  "GET /api/app/models": ({ call, workspaceId }): ModelCatalogue => {
    const { models } = call.core;
    // Whoever looks again sees what was found meanwhile.
    void models.refresh();
    // Without an open workspace there is no house to ask about, and only the installation's
    // setting decides.
    const isLent =
      workspaceId === "" ? !call.core.config.isShared : isOfHouse(call.store, workspaceId);
    const lent = (isLent ? models.models : []).map(({ id, name, thinks, isOut }) => {
      // Undefined is not the same as false. A model with `thinks` undefined is listed as reasoning
      // and with `picks_level`; one with false gets neither.
      const isUnknown = thinks === undefined;
      const more = {
        ...(isUnknown && { picks_level: true }),
        ...(isOut && { is_out: true as const }),
      };
      return { id, name, reasoning: isUnknown || thinks, ...more };
    });
    // The scripted model closes the list, so it is never empty. It is the default only if nothing
    // is lent; otherwise the first lent model is.
    return {
      models: [...lent, { id: SCRIPTED_MODEL, name: "Scripted", reasoning: false }],
      default_model_id: lent[0]?.id ?? SCRIPTED_MODEL,
      ...(!call.core.config.isShared && { troubles: models.troubles }),
    };
  },
} satisfies Partial<WebHandlers<AgentRouteNeeds>>;
