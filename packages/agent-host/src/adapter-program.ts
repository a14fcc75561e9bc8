// Programs that people add by hand. `PROGRAM describe` tells of itself; `PROGRAM run`
// gets one request as a line of JSON and answers with a record of JSON a line. How to
// write one stands in docs/agent-adapters.md.

import { randomUUID } from "node:crypto";
import { createInterface } from "node:readline";
import { linedOutput, type RunningProgram, startProgram } from "./lifeline.ts";
import { usualLimits } from "./program-limits.ts";
import type { Surroundings } from "./surroundings.ts";
import {
  type AgentSession,
  DEFAULT_MODEL,
  type FoundProgram,
  type Listener,
  ProgramTrouble,
  type PromptPart,
  programTrouble,
  type SessionWish,
  type Step,
  type StepKind,
  type TroubleKind,
} from "./talk.ts";

const ADAPTER_PROTOCOL = "fleet-local-agent-v1";
const LOOK_MS = 1000;

type Told = Readonly<Record<string, unknown>>;

const textIn = (told: Told, name: string): string =>
  typeof told[name] === "string" ? (told[name] as string) : "";

export interface AdapterPlace {
  readonly id: string;
  readonly executable: string;
  readonly surroundings: Surroundings;
}

export async function describeAdapter(
  { id, executable, surroundings }: AdapterPlace,
  folder: string,
  limitMs: number,
): Promise<FoundProgram> {
  const running = startProgram({ command: executable, args: ["describe"], folder, surroundings });
  let isSilent = false;
  const timer = setTimeout(() => {
    isSilent = true;
    running.end();
  }, limitMs);
  const lines: Told[] = [];
  for await (const line of linesOf(running)) lines.push(line);
  clearTimeout(timer);
  const [about = {}] = lines;
  const name = textIn(about, "name");
  if (textIn(about, "protocol") !== ADAPTER_PROTOCOL || name === "") {
    const isUnheard = isSilent && lines.length === 0;
    const problem = isUnheard ? "didn't answer in time" : `doesn't speak ${ADAPTER_PROTOCOL}`;
    throw new ProgramTrouble("other", (await running.complaint()) || `${executable} ${problem}`);
  }
  const models = (Array.isArray(about.models) ? (about.models as Told[]) : [])
    .map((model) => ({ id: textIn(model, "id"), name: textIn(model, "name") }))
    .filter((model) => model.id !== "");
  return {
    id,
    name: name.slice(0, 60),
    version: textIn(about, "version"),
    error: null,
    models: models.length > 0 ? models : [{ id: DEFAULT_MODEL, name: "Default" }],
    defaultModelId: models[0]?.id ?? DEFAULT_MODEL,
    isCustom: true,
    decidesItself: true,
  };
}

/** Each answer is a run of its own; the session's name ties them together. */
export function adapterSession(place: AdapterPlace, wish: SessionWish): AgentSession {
  const id = wish.sessionId ?? randomUUID();
  let current: RunningProgram | undefined;
  let isStopped = false;
  return {
    id,
    isContinued: wish.sessionId !== null,
    async prompt(parts, listener) {
      isStopped = false;
      const { folder } = wish;
      const { executable: command, surroundings } = place;
      current = startProgram({ command, args: ["run"], folder, surroundings });
      try {
        await converse(current, requestOf(id, wish, parts), listener);
        return isStopped ? "stopped" : "done";
      } catch (error) {
        if (isStopped) return "stopped";
        throw error;
      } finally {
        current.end();
      }
    },
    stop() {
      isStopped = true;
      current?.end();
    },
  };
}

function requestOf(id: string, wish: SessionWish, parts: readonly PromptPart[]) {
  const text = parts.flatMap((part) => (part.kind === "text" ? [part.text] : []));
  return {
    protocol: ADAPTER_PROTOCOL,
    session: id,
    folder: wish.folder,
    model: wish.model === DEFAULT_MODEL ? null : wish.model,
    thinking_level: wish.thinkingLevel,
    prompt: text.join("\n\n"),
    files: parts.flatMap((part) => (part.kind === "file" ? [part.path] : [])),
  };
}

async function converse(running: RunningProgram, request: object, listener: Listener) {
  const write = (record: object) => running.input.write(`${JSON.stringify(record)}\n`);
  write(request);
  /** Counted by its timer, which rests while the computer sleeps. A clock may be set. */
  let silentMs = 0;
  let isSilent = false;
  let openQuestions = 0;
  const watch = setInterval(() => {
    silentMs = openQuestions > 0 ? 0 : silentMs + LOOK_MS;
    isSilent = silentMs >= usualLimits.silenceMs;
    if (isSilent) running.end();
  }, LOOK_MS);
  try {
    for await (const told of linesOf(running)) {
      silentMs = 0;
      switch (told.type) {
        case "text":
        case "thought":
          listener.hear({ kind: told.type, text: textIn(told, "text") });
          break;
        case "step":
          listener.hear({ kind: "step", step: stepOf(told) });
          break;
        case "question":
          openQuestions += 1;
          void listener.ask(stepOf(told)).then((allowed) => {
            openQuestions -= 1;
            write({ type: "answer", id: told.id, allowed });
          });
          break;
        case "error":
          throw adapterTrouble(told);
        case "done":
          return;
        default:
      }
    }
  } finally {
    clearInterval(watch);
  }
  if (isSilent) throw new ProgramTrouble("silent", "The program fell silent");
  throw new ProgramTrouble(
    "crashed",
    (await running.complaint()) || "The program ended without an end",
  );
}

const codes: ReadonlyMap<unknown, TroubleKind> = new Map([
  ["signed_out", "signed_out"],
  ["quota", "quota"],
  ["model", "model"],
]);

function adapterTrouble(told: Told): ProgramTrouble {
  const kind = codes.get(told.code);
  const message = textIn(told, "message");
  return kind ? new ProgramTrouble(kind, message) : programTrouble(message);
}

const stepKinds: readonly unknown[] = ["read", "search", "change", "command", "site"];

function stepOf(told: Told): Step {
  const { type, id, title, kind, state, path, before, after, ...more } = told;
  const place = textIn(told, "path");
  const isChange = typeof after === "string";
  // What has another form than ours is shown all the same.
  const input = {
    ...more,
    ...(place === "" && { path }),
    ...(!isChange && { before, after }),
  };
  return {
    id: textIn(told, "id"),
    title: textIn(told, "title"),
    kind: stepKinds.includes(kind) ? (kind as StepKind) : "other",
    state: state === "done" || state === "failed" ? state : "running",
    paths: place === "" ? [] : [place],
    changes: isChange ? [{ path: place, before: textIn(told, "before") || null, after }] : [],
    input: Object.fromEntries(Object.entries(input).filter(([, value]) => value !== undefined)),
  };
}

/** What isn't a record is talk of the program's own. */
async function* linesOf(running: RunningProgram): AsyncGenerator<Told> {
  for await (const line of createInterface({ input: linedOutput(running) })) {
    let told: unknown;
    try {
      told = JSON.parse(line);
    } catch {
      continue;
    }
    if (told !== null && typeof told === "object" && !Array.isArray(told)) yield told as Told;
  }
}
