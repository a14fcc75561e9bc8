// In a service's workspace, pages ask for this computer as in one of their own. It answers
// for itself: which programs it has, and what its agents want to do. Above all, a yes is
// taken here, from this computer's own window, and from nowhere else.

import type { CoreResult } from "@orvane/protocol/core-protocol";
import type { ComputerRecord, ComputersAnswer } from "@orvane/protocol/records/computers";
import { installId, isPaused } from "../computer/installation.ts";
import type { LocalPrograms } from "../computer/programs.ts";
import type { CoreWith } from "../core-base.ts";
import { type Arguments, optionalText, record, text } from "../input.ts";
import { findRoute } from "../routes/find-route.ts";
import type { LentComputer, LentRow } from "./lent-computer.ts";
import { deedsOn } from "./lent-deeds.ts";

interface Needs {
  readonly programs: LocalPrograms;
}

interface Asked {
  readonly core: CoreWith<Needs>;
  readonly computer: LentComputer;
  readonly context: string;
  readonly name: string;
  readonly args: Arguments;
  readonly workspaceId: string;
  readonly params: Readonly<Record<string, string>>;
  readonly body: Arguments;
  /** Its name in that workspace. */
  readonly row: LentRow | undefined;
}

type Answer = (asked: Asked) => unknown;

/** Undefined for what is about the workspace alone. */
export function answerHere(
  core: CoreWith<Needs>,
  computer: LentComputer,
  context: string,
  name: string,
  args: Arguments,
): Promise<string> | undefined {
  const found =
    name === "api.request" ? findRoute(args, optionalText(args, "method") ?? "GET") : undefined;
  const answer = answers[found?.route.name ?? name];
  const workspaceId = optionalText(args, "workspaceId") ?? "";
  const row = computer.in(workspaceId);
  const params = found?.params ?? {};
  const asked = { core, computer, context, name, args, workspaceId, params, row };
  const isOurs = answer && isAboutUs(found?.route.name, asked);
  return isOurs ? succeed(core, answer({ ...asked, body: record(args.body) })) : undefined;
}

/** Others' computers and questions are the service's matter. */
function isAboutUs(route: string | undefined, asked: Omit<Asked, "body">): boolean {
  const { computer, params, row, args } = asked;
  if (route?.includes("/computer-approvals/"))
    return computer.questions.find(params.id ?? "") !== undefined;
  if (route?.includes("/computers/{id}")) return row?.id === params.id;
  if (route?.includes("/api/app/agents"))
    return row !== undefined && record(args.body).local_runtime_id === row.id;
  return true;
}

/** Answers that come from the service are whole already. */
async function succeed(core: CoreWith<Needs>, answer: unknown): Promise<string> {
  const data = await answer;
  return typeof data === "string"
    ? data
    : JSON.stringify({ ok: true, rev: core.events.rev, data: data ?? {} });
}

const answers: Readonly<Record<string, Answer | undefined>> = {
  "host.getStatus": ({ computer, workspaceId }) => computer.status(workspaceId || undefined),
  "host.getConnectPrompt": ({ computer: { account }, workspaceId, row }) => ({
    kind: row ? "none" : "new",
    site: new URL(account.row.origin).host,
    workspace_name:
      account.currentShell?.workspaces.find(({ id }) => id === workspaceId)?.name ?? null,
    computer_use: null,
  }),
  "host.connectSpace": ({ computer, workspaceId }) => computer.connect(workspaceId),
  "host.disconnectSpace": disconnect,
  "DELETE /api/app/computers/{id}": disconnect,

  "GET /api/app/computers": async (asked) => JSON.stringify(await listComputers(asked)),
  "POST /api/app/computers/{id}/refresh": async (asked) => {
    await asked.core.programs.refresh();
    await asked.computer.follow();
    const result = await listComputers(asked);
    if (!result.ok) return JSON.stringify(result);
    return { computer: result.data.computers.find(({ id }) => id === asked.row?.id) };
  },
  "POST /api/app/computers/{id}/update": ({ core }) => ({ current: core.config.version }),
  "POST /api/app/computers/{id}/agents": ({ core, body }) =>
    core.programs.add(text(body, "executable")),
  "DELETE /api/app/computers/{id}/agents/{agentId}": ({ core, params }) =>
    core.change((changes) => core.programs.remove(params.agentId ?? "", changes)),

  "POST /api/app/agents": chooseProgram,
  "PATCH /api/app/agents/{id}": chooseProgram,

  "GET /api/app/computer-approvals/{id}": ({ computer, params }) =>
    computer.questions.find(params.id ?? ""),
  "POST /api/app/computer-approvals/{id}/approve": async ({ computer, params, body }) => {
    await computer.requireWanted();
    return computer.questions.decide(params.id ?? "", true, optionalText(body, "remember"));
  },
  "POST /api/app/computer-approvals/{id}/reject": ({ computer, params }) =>
    computer.questions.decide(params.id ?? "", false, null),
  "GET /api/app/computer-grants": ({ core, computer, row }) => ({
    grants: row ? computer.questions.grants(row.id) : [],
    deeds: row ? deedsOn(core.store, row.id) : [],
  }),
  "DELETE /api/app/computer-grants/{id}": ({ computer, row, params }) =>
    computer.questions.takeBack(row?.id ?? "", params.id ?? ""),
};

/** The computers as the service has them, with what only this computer knows of itself. */
async function listComputers(asked: Asked): Promise<CoreResult<ComputersAnswer>> {
  const { workspaceId, computer } = asked;
  const result = await computer.account.request("GET /api/app/computers", { workspaceId });
  if (!result.ok) return result;
  // It may have been connected while the service answered, which tells of it at once.
  const now = { ...asked, row: computer.in(workspaceId) };
  const computers = result.data.computers.map((one) => withOwnFacts(now, one));
  return { ...result, data: { ...result.data, computers } };
}

async function disconnect({ computer, row }: Asked): Promise<void> {
  if (row) await computer.disconnect(row);
}

/** Whoever puts an agent on this computer, from here, lets its program work there. */
async function chooseProgram({ computer, row, context, name, args, body }: Asked): Promise<string> {
  const program = optionalText(body, "local_agent_driver");
  if (row && program !== null) await computer.choose(row, program);
  return computer.account.command(context, name, args);
}

/** All its programs are offered to its own person, and to nobody else. */
function withOwnFacts({ core, row }: Asked, computer: ComputerRecord): ComputerRecord {
  if (computer.id !== row?.id) return computer;
  const isOnline = computer.state === "online" && !isPaused(core);
  return {
    ...computer,
    state: isOnline ? "online" : "offline",
    machine_id: installId(core),
    can: { ...computer.can, edit: isOnline, bind_agent: true },
    capabilities: { agents: core.programs.shown },
  };
}
