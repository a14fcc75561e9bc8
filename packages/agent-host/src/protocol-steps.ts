// The protocol's records of tools and plans, as the rest of this package names them.

import type { Plan, ToolCallContent, ToolCallUpdate, ToolKind } from "@agentclientprotocol/sdk";
import type { FileChange, PlanEntry, Step, StepKind } from "./talk.ts";

const kinds: Partial<Record<ToolKind, StepKind>> = {
  read: "read",
  search: "search",
  edit: "change",
  delete: "change",
  move: "change",
  execute: "command",
  fetch: "site",
};

const states = {
  pending: "running",
  in_progress: "running",
  completed: "done",
  failed: "failed",
} as const;

/** An update names only what is different from before. */
export function stepFrom(update: ToolCallUpdate, before: Step | undefined, folder: string): Step {
  const { toolCallId: id, title, kind, status, content, locations, rawInput } = update;
  const changes = content?.flatMap(changeFrom) ?? [];
  return {
    ...inputFrom(rawInput, before),
    id,
    title: title ? withoutFolder(title, folder) : (before?.title ?? ""),
    kind: kind ? (kinds[kind] ?? "other") : (before?.kind ?? "other"),
    state: status ? states[status] : (before?.state ?? "running"),
    paths: locations?.map(({ path }) => path) ?? before?.paths ?? [],
    changes: changes.length > 0 ? changes : (before?.changes ?? []),
  };
}

/** Programs name files by their whole paths, some without the first stroke. */
function withoutFolder(title: string, folder: string): string {
  return title.replaceAll(`${folder}/`, "").replaceAll(`${folder.slice(1)}/`, "");
}

function changeFrom(content: ToolCallContent): FileChange[] {
  if (content.type !== "diff") return [];
  return [{ path: content.path, before: content.oldText || null, after: content.newText }];
}

/** Told anew, nothing of the old input holds any more. */
function inputFrom(
  rawInput: unknown,
  before: Step | undefined,
): Pick<Step, "command" | "cwd" | "input"> {
  if (typeof rawInput !== "object" || rawInput === null)
    return before ?? { command: null, cwd: null, input: null };
  const {
    command,
    cmd = command,
    cwd,
    workdir = cwd,
  } = rawInput as Readonly<Record<string, unknown>>;
  const given = Array.isArray(cmd) ? cmd.map(quoted).join(" ") : cmd;
  const hasInput = Object.keys(rawInput).length > 0;
  return {
    command: typeof given === "string" ? given : null,
    cwd: typeof workdir === "string" ? workdir : null,
    input: hasInput ? JSON.stringify(rawInput, null, 2) : null,
  };
}

/** As a shell would read it back: one word stays one. */
function quoted(word: unknown): string {
  const text = String(word);
  return /^[\w@%+=:,./-]+$/.test(text) ? text : `'${text.replaceAll("'", `'\\''`)}'`;
}

const planStates = { pending: "pending", in_progress: "running", completed: "done" } as const;

export function planFrom({ entries }: Pick<Plan, "entries">): PlanEntry[] {
  return entries.map(({ content, status }) => ({ text: content, state: planStates[status] }));
}
