// The protocol's records of tools and plans, as the rest of this package names them.

import type { Plan, ToolCallContent, ToolCallUpdate, ToolKind } from "@agentclientprotocol/sdk";
import { type Fields, toldAnew } from "./deed.ts";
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
    id,
    // What it says of a step without a name is all that there is to know of it.
    title: title ? withoutFolder(title, folder) : (before?.title ?? firstLine(update)),
    kind: kind ? (kinds[kind] ?? "other") : (before?.kind ?? "other"),
    state: status ? stateOf(status, update) : (before?.state ?? "running"),
    paths: locations?.map(({ path }) => path) ?? before?.paths ?? [],
    changes: changes.length > 0 ? changes : (before?.changes ?? []),
    input: inputFrom(rawInput ?? commandIn(update, before), before?.input),
  };
}

/** Some tell a command by its title alone, and where it runs in words. */
function commandIn(update: ToolCallUpdate, before: Step | undefined): Fields | undefined {
  const { kind, title } = update;
  if (kind !== "execute" || !title || Object.keys(before?.input ?? {}).length > 0) return undefined;
  const place = /^\[(?:in|current working directory) (.+?)\](?= [[(]|$)/;
  const [, cwd] = place.exec(String(wordsIn(update).said ?? "")) ?? [];
  return { command: title, ...(cwd && { cwd }) };
}

const firstLine = (update: ToolCallUpdate) =>
  String(wordsIn(update).said ?? "").split("\n", 1)[0] ?? "";

/** Some programs call every command done that came to an end. */
function stateOf(
  status: keyof typeof states,
  { rawOutput, content }: ToolCallUpdate,
): Step["state"] {
  if (status !== "completed") return states[status];
  const { metadata, ...output } = fieldsOf(rawOutput);
  const told = { ...output, ...fieldsOf(metadata) };
  const code = told.exit ?? told.exit_code ?? told.exitCode ?? codeIn(wordsIn({ content }).said);
  return typeof code === "number" && code !== 0 ? "failed" : "done";
}

const fieldsOf = (value: unknown): Fields =>
  typeof value === "object" && value !== null ? (value as Fields) : {};

/** The code of an ended command stands below what the command itself said. */
function codeIn(text: unknown): number | undefined {
  const last =
    String(text ?? "")
      .split("\nExit Code: ")
      .at(-1) ?? "";
  const [, code] = /^(\d+)(?:\n|$)/.exec(last) ?? [];
  return code === undefined ? undefined : Number(code);
}

/** Programs name files by their whole paths, some without the first stroke. */
function withoutFolder(title: string, folder: string): string {
  return title.replaceAll(`${folder}/`, "").replaceAll(`${folder.slice(1)}/`, "");
}

function changeFrom(content: ToolCallContent): FileChange[] {
  if (content.type !== "diff") return [];
  return [{ path: content.path, before: content.oldText || null, after: content.newText }];
}

/** What a program writes beside its question. */
export function wordsIn({ content }: Pick<ToolCallUpdate, "content">): Fields {
  const said = content?.flatMap((part) =>
    part.type === "content" && part.content.type === "text" ? [part.content.text] : [],
  );
  const text = said?.join("\n").trim();
  return text ? { said: text } : {};
}

/** Some programs name the tool that it is about in their answers alone. */
export function offersIn(options: readonly { readonly name: string }[]): Fields {
  const telling = options
    .map(({ name }) => name)
    .filter((name) => /[^\p{L}\p{M}\s,.'’-]/u.test(name));
  return telling.length > 0 ? { offers: telling } : {};
}

/** What came of a tool is no input, and comes under another name. */
function inputFrom(rawInput: unknown, before: Fields = {}): Fields {
  if (rawInput === undefined || rawInput === null) return before;
  const isNamed = typeof rawInput === "object" && !Array.isArray(rawInput);
  return toldAnew(before, isNamed ? (rawInput as Fields) : { input: rawInput });
}

const planStates = { pending: "pending", in_progress: "running", completed: "done" } as const;

export function planFrom({ entries }: Pick<Plan, "entries">): PlanEntry[] {
  return entries.map(({ content, status }) => ({ text: content, state: planStates[status] }));
}
