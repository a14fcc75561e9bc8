/*
 * Serves the agents of a workspace: making, showing, changing and deleting them, and the text
 * files that each one has in `agent_files`. A request that names an agent gets its row from
 * `find`, which checks the role, and one that changes something goes through `editable`, which
 * also asks whether this account may edit. After a write, `tell` or `changes.lists` names what has
 * to be read again. Suggested asks, learnings, skills and models are fixed answers.
 */
import { fail, notFound } from "../failure.ts";
import { flag, optionalText, text, trimmedText, wholeNumber } from "../input.ts";
import { agentIn, agentRecord, requireRole } from "../people.ts";
import type { AgentRow } from "../rows.ts";
import { addAgent } from "../teammates/first-workspace.ts";
import type { WebRequest, WebRoutes } from "./routes.ts";

/**
 * The role is checked in the workspace that the agent's row names, not in the one that the request
 * names. An unknown id ends in `notFound` before that.
 */
function find({ call, ids }: WebRequest): AgentRow {
  const agent = call.store
    .prepare<[string], AgentRow>("SELECT * FROM agents WHERE id = ?")
    .get(ids[0] ?? "");
  if (!agent) return notFound("The agent");
  requireRole(call.store, agent.workspace_id, call.account.id);
  return agent;
}

/**
 * Asks the same `can.edit` that `agentRecord` puts into answers, so what a client is told and what
 * is allowed here agree. It returns the row as it was before the change.
 */
function editable(request: WebRequest): AgentRow {
  const agent = find(request);
  const role = requireRole(request.call.store, agent.workspace_id, request.call.account.id);
  if (!agentRecord(agent, request.call.account.id, role).can.edit) {
    fail("permission", "forbidden", "Only those who made this agent can change it");
  }
  return agent;
}

/**
 * Names are compared without regard to case and within one workspace: "Ada" is taken where there
 * is an "ada". Archived agents still hold their names, as the query doesn't look at `archived_at`.
 * `exceptId` keeps an agent from clashing with itself.
 */
function requireFreeCallsign(
  { call }: WebRequest,
  workspaceId: string,
  callsign: string,
  exceptId = "",
): void {
  const taken = call.store
    .prepare(
      "SELECT 1 FROM agents WHERE workspace_id = ? AND lower(callsign) = lower(?) AND id <> ?",
    )
    .get(workspaceId, callsign, exceptId);
  if (taken) fail("conflict", "callsign_taken", "Another agent has this name");
}

/**
 * Needs just the two ids, so it also works after a delete, with the row that was read before.
 */
function tell(
  { changes }: WebRequest,
  { id, workspace_id }: Pick<AgentRow, "id" | "workspace_id">,
): void {
  changes.tell(`agents:${workspace_id}`, "agents_changed");
  changes.inbox(workspace_id);
  changes.lists("/api/app/agents", `/api/app/agents/${id}`);
}

/**
 * The list of resources leaves this one out. It comes with the assets, as `memory`.
 */
export const MEMORY_INDEX = "memory/MEMORY.md";
/**
 * The keys are the fields of the assets answer, the values the paths in `agent_files`.
 */
const identityFiles = {
  soul: "SOUL.md",
  agents: "AGENTS.md",
  user: "USER.md",
  tools: "TOOLS.md",
  memory: MEMORY_INDEX,
};
/**
 * Either one of four names at the top, or one level under `memory/` with 1 to 200 characters.
 * "memory/plan.md" passes, "memory/a/b.md" and "soul.md" don't.
 */
const resourcePath = /^(?:SOUL|AGENTS|USER|TOOLS)\.md$|^memory\/[^/]{1,200}$/;

/**
 * A file without a row reads as empty, so callers can't tell it from one that was saved empty.
 */
function readFile({ call }: WebRequest, agentId: string, path: string): string {
  const content = call.store
    .prepare("SELECT content FROM agent_files WHERE agent_id = ? AND path = ?")
    .pluck()
    .get(agentId, path);
  return typeof content === "string" ? content : "";
}

export const agentRoutes: WebRoutes = {
  "POST api/app/agents": (request) => {
    const { call, workspaceId, body } = request;
    const role = requireRole(call.store, workspaceId, call.account.id);
    if (body.runtime_kind === "local")
      fail("conflict", "computer_offline", "No computer is linked to this workspace");
    // Cut before the check, so that the name looked up is the name that gets stored.
    const callsign = trimmedText(body, "callsign").slice(0, 60);
    requireFreeCallsign(request, workspaceId, callsign);
    const id = addAgent(
      call.store,
      workspaceId,
      {
        callsign,
        tagline: optionalText(body, "tagline") ?? "",
        description: optionalText(body, "description") ?? "",
        script: "general",
        avatar: null,
        model: optionalText(body, "model"),
      },
      { createdBy: call.account.id, now: Date.now() },
    );
    // Read back from the store, so that the answer shows the row as it was saved.
    const agent = agentIn(call.store, workspaceId, id);
    tell(request, agent);
    return { agent: agentRecord(agent, call.account.id, role) };
  },
  "GET api/app/agents/{id}": (request) => {
    const agent = find(request);
    const role = requireRole(request.call.store, agent.workspace_id, request.call.account.id);
    return { agent: agentRecord(agent, request.call.account.id, role) };
  },
  "PATCH api/app/agents/{id}": (request) => {
    const agent = editable(request);
    const { body, call } = request;
    const callsign = optionalText(body, "callsign")?.trim().slice(0, 60) || agent.callsign;
    // Runs even when the name stays the same, which is why the agent's own id is passed as the
    // exception.
    requireFreeCallsign(request, agent.workspace_id, callsign, agent.id);
    // Three cases: true stores the present time, false clears it, and a missing flag keeps what is
    // there. Only true is refused for a system-owned agent.
    const archived = flag(body, "archived");
    if (archived && agent.system_owned === 1)
      fail("conflict", "system_agent", "This agent belongs to Orvane");
    // Tells a field that was left out, which keeps its value, from one that was sent to clear it,
    // such as an `avatar` of null.
    const has = (name: string) => Object.hasOwn(body, name);
    call.store
      .prepare(
        `UPDATE agents SET callsign = ?, tagline = ?, description = ?, avatar = ?, model = ?, thinking_level = ?,
           monthly_budget_credits = ?, archived_at = ? WHERE id = ?`,
      )
      .run(
        callsign,
        optionalText(body, "tagline") ?? agent.tagline,
        optionalText(body, "description") ?? agent.description,
        has("avatar") ? body.avatar && JSON.stringify(body.avatar) : agent.avatar,
        has("model") ? optionalText(body, "model") : agent.model,
        has("thinking_level") ? optionalText(body, "thinking_level") : agent.thinking_level,
        has("monthly_budget_credits")
          ? wholeNumber(body, "monthly_budget_credits")
          : agent.monthly_budget_credits,
        archived === undefined ? agent.archived_at : archived ? Date.now() : null,
        agent.id,
      );
    tell(request, agent);
    return {};
  },
  "DELETE api/app/agents/{id}": (request) => {
    const agent = editable(request);
    if (agent.system_owned === 1) fail("conflict", "system_agent", "This agent belongs to Orvane");
    // The conversations go while the agent that they name is still there.
    request.call.store.prepare("DELETE FROM conversations WHERE agent_id = ?").run(agent.id);
    request.call.store.prepare("DELETE FROM agents WHERE id = ?").run(agent.id);
    tell(request, agent);
    return {};
  },
  "GET api/app/agents/{id}/assets": (request) => {
    const { id } = find(request);
    const files = Object.entries(identityFiles).map(([key, path]) => [
      key,
      readFile(request, id, path),
    ]);
    return { ...Object.fromEntries(files), skills: [] };
  },
  "GET api/app/agents/{id}/asks": (request) => {
    // Called for its checks alone: without it, the answer would also go to people outside the
    // workspace.
    find(request);
    return {
      asks: [
        "Make a plan for our next launch",
        "Write a page that announces it",
        "Show me last week's numbers",
      ],
    };
  },
  "GET api/app/agents/{id}/learnings": (request) => {
    find(request);
    return { learnings: [] };
  },
  "GET api/app/agents/{id}/resources": (request) => ({
    entries: request.call.store
      .prepare(
        "SELECT path FROM agent_files WHERE agent_id = ? AND path LIKE 'memory/%' AND path <> ? ORDER BY path",
      )
      .pluck()
      .all(find(request).id, MEMORY_INDEX),
  }),
  "GET api/app/agents/{id}/resources/{path...}": (request) => ({
    content: readFile(request, find(request).id, request.ids[1] ?? ""),
  }),
  "PUT api/app/agents/{id}/resources/{path...}": (request) => {
    const agent = editable(request);
    const path = request.ids[1] ?? "";
    // Checked before the write, so no row comes to be under another kind of path.
    if (!resourcePath.test(path)) fail("validation", "invalid_path", "An agent has no such file");
    // Replacing relies on a unique key over agent and path. Without one, each save would add a
    // row.
    request.call.store
      .prepare("INSERT OR REPLACE INTO agent_files (agent_id, path, content) VALUES (?, ?, ?)")
      .run(agent.id, path, text(request.body, "content"));
    // Saving may have made a new file, so the list is out of date as well as the file itself.
    request.changes.lists(
      `/api/app/agents/${agent.id}/resources`,
      `/api/app/agents/${agent.id}/resources/${path}`,
    );
    return {};
  },
  "DELETE api/app/agents/{id}/resources/{path...}": (request) => {
    const agent = editable(request);
    const path = request.ids[1] ?? "";
    // The path needs no check against the pattern here: one that was never stored matches no row,
    // and the request ends in `notFound` without telling anybody of a change.
    const gone = request.call.store
      .prepare("DELETE FROM agent_files WHERE agent_id = ? AND path = ?")
      .run(agent.id, path);
    if (gone.changes === 0) notFound("The file");
    request.changes.lists(
      `/api/app/agents/${agent.id}/resources`,
      `/api/app/agents/${agent.id}/resources/${path}`,
    );
    return {};
  },
  "GET api/app/models": () => ({
    models: [{ id: "scripted", name: "Scripted", vendor: "generic", thinking_levels: [] }],
    default_model_id: "scripted",
  }),
};
