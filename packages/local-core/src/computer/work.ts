// What a service and a member's computer say to each other while an agent answers there.
// Each side reads what the other one sends as it would anybody's: shapes are checked here.
// The service's side are the files that begin with "member", the computer's those with "lent".

import type { PlanEntry, ProgramEvent, Step, StepKind, TroubleKind } from "@orvane/agent-host";
import { parseLimited } from "@orvane/protocol/limited-json";
import type { LocalAgentProgram } from "@orvane/protocol/records/computers";
import { fail } from "../failure.ts";
import { type Arguments, flag, optionalText, record, text, texts } from "../input.ts";

/** One answer of one agent. */
export interface WorkOrder {
  readonly id: string;
  readonly computerId: string;
  /** As people named it there. */
  readonly computerName: string;
  readonly agentId: string;
  readonly agentName: string;
  readonly program: string;
  /** The session to go on with. */
  readonly sessionId: string | null;
  readonly model: string | null;
  readonly thinkingLevel: string | null;
  /** Where the computer's owner asks it by themselves, with nobody else in the conversation. */
  readonly aloneIn: string | null;
  /** The conversation that the answer is for. */
  readonly askedIn: string;
  /** Only groups have one. */
  readonly askedInName: string | null;
  /** Whoever asks. A scheduled job has nobody. */
  readonly askedBy: string | null;
}

/** What is asked. Files are named, and fetched under the account's own sign-in. */
export type SentPart =
  | { readonly kind: "text"; readonly text: string }
  | {
      readonly kind: "file";
      readonly url: string;
      readonly name: string;
      readonly mimeType: string;
    };

export interface SentFile {
  readonly handle: string;
  readonly name: string;
  readonly mimeType: string;
}

export type WorkNews =
  | Exclude<ProgramEvent, { kind: "ended" }>
  /** Its person is asked, there: here it only shows that they are. */
  | { readonly kind: "question"; readonly id: string; readonly tool: string; readonly step: Step }
  | { readonly kind: "decision"; readonly id: string; readonly isAllowed: boolean }
  | { readonly kind: "end"; readonly isStopped: boolean; readonly files: readonly SentFile[] }
  | {
      readonly kind: "trouble";
      readonly trouble: TroubleKind;
      /** Says where the program's own words are kept, and under which name. */
      readonly message: string;
      readonly kept: string | null;
    };

interface ComputerOffer {
  readonly id: string;
  readonly about: ComputerAbout;
}

/** All that a service is told of a computer. */
export interface ComputerAbout {
  readonly installId: string;
  readonly name: string;
  readonly platform: string;
  readonly arch: string;
  readonly version: string;
  readonly programs: readonly LocalAgentProgram[];
}

export interface Offer {
  readonly computers: readonly ComputerOffer[];
  /** The answers that it is busy with. */
  readonly running: readonly string[];
}

export interface Wanted {
  readonly works: readonly WorkOrder[];
  /** Computers that no longer belong to their workspace. */
  readonly gone: readonly string[];
}

const MOST_PROGRAMS = 50;
const MOST_MODELS = 300;
const LONGEST_NAME = 200;
/** Everybody in a workspace gets it with each look at the computers there. */
const LARGEST_ABOUT = 300_000;

const list = (value: unknown): readonly Arguments[] =>
  Array.isArray(value) ? value.map(record) : [];
const name = <Fields extends object>(args: Fields, key: keyof Fields & string) =>
  text(args, key).slice(0, LONGEST_NAME);

function oneOf<Kind extends string>(value: unknown, kinds: readonly Kind[]): Kind {
  return (
    kinds.find((kind) => kind === value) ??
    fail("validation", "invalid_argument", `${String(value).slice(0, 40)} is none of ${kinds}`)
  );
}

export function readAbout(value: unknown): ComputerAbout {
  const about = record(value);
  if (JSON.stringify(about).length > LARGEST_ABOUT)
    fail("validation", "invalid_argument", "The computer tells too much of itself");
  return {
    installId: name(about, "installId"),
    name: name(about, "name"),
    platform: name(about, "platform"),
    arch: name(about, "arch"),
    version: name(about, "version"),
    programs: list(about.programs).slice(0, MOST_PROGRAMS).map(readProgram),
  };
}

function readProgram(program: Arguments): LocalAgentProgram {
  return {
    id: name(program, "id"),
    name: name(program, "name"),
    version: name(program, "version"),
    ready: flag(program, "ready") === true,
    error: null,
    default_model_id: optionalText(program, "default_model_id"),
    custom: flag(program, "custom") === true,
    ...(flag(program, "decides_itself") && { decides_itself: true }),
    models: list(program.models)
      .slice(0, MOST_MODELS)
      .map((model) => ({
        id: name(model, "id"),
        name: name(model, "name"),
        ...(Array.isArray(model.supported_reasoning_efforts) && {
          supported_reasoning_efforts: texts(model, "supported_reasoning_efforts"),
          default_reasoning_effort: optionalText(model, "default_reasoning_effort"),
        }),
      })),
  };
}

export function readOffer(value: string): Offer {
  const offer = record(parseLimited(value));
  return {
    computers: list(offer.computers).map((one) => ({
      id: name(one, "id"),
      about: readAbout(one.about),
    })),
    running: texts(offer, "running"),
  };
}

export function readWanted(value: string): Wanted {
  const wanted = record(parseLimited(value));
  return {
    gone: texts(wanted, "gone"),
    works: list(wanted.works).map((order) => ({
      id: name(order, "id"),
      computerId: name(order, "computerId"),
      computerName: name(order, "computerName"),
      agentId: name(order, "agentId"),
      agentName: name(order, "agentName"),
      program: name(order, "program"),
      sessionId: optionalText(order, "sessionId"),
      model: optionalText(order, "model"),
      thinkingLevel: optionalText(order, "thinkingLevel"),
      aloneIn: optionalText(order, "aloneIn"),
      askedIn: text(order, "askedIn"),
      askedInName: optionalText(order, "askedInName")?.slice(0, LONGEST_NAME) ?? null,
      askedBy: optionalText(order, "askedBy")?.slice(0, LONGEST_NAME) ?? null,
    })),
  };
}

export const readParts = (value: string): SentPart[] =>
  list(parseLimited(value)).map((part) =>
    part.kind === "file"
      ? {
          kind: "file",
          url: text(part, "url"),
          name: text(part, "name"),
          mimeType: text(part, "mimeType"),
        }
      : { kind: "text", text: text(part, "text") },
  );

export const readNews = (value: string): WorkNews[] => list(parseLimited(value)).map(readOne);

const kinds = [
  "text",
  "thought",
  "step",
  "plan",
  "question",
  "decision",
  "end",
  "trouble",
] as const;
const troubles: readonly TroubleKind[] = [
  "signed_out",
  "quota",
  "model",
  "folder",
  "crashed",
  "silent",
  "refused",
  "missing",
  "settings",
  "offline",
  "other",
];

function readOne(news: Arguments): WorkNews {
  const kind = oneOf(news.kind, kinds);
  switch (kind) {
    case "text":
    case "thought":
      return { kind, text: text(news, "text") };
    case "step":
      return { kind, step: readStep(record(news.step)) };
    case "plan":
      return { kind, entries: list(news.entries).map(readEntry) };
    case "question": {
      const id = text(news, "id");
      if (!/^[\da-f-]{36}$/.test(id)) fail("validation", "invalid_argument", "No question's name");
      return { kind, id, tool: name(news, "tool"), step: readStep(record(news.step)) };
    }
    case "decision":
      return { kind, id: text(news, "id"), isAllowed: flag(news, "isAllowed") === true };
    case "end":
      return {
        kind,
        isStopped: flag(news, "isStopped") === true,
        files: list(news.files).map((file) => ({
          handle: text(file, "handle"),
          name: name(file, "name"),
          mimeType: name(file, "mimeType"),
        })),
      };
    case "trouble":
      return {
        kind,
        trouble: oneOf(news.trouble, troubles),
        message: text(news, "message").slice(0, 2000),
        kept: optionalText(news, "kept")?.slice(0, LONGEST_NAME) ?? null,
      };
  }
}

const readEntry = (entry: Arguments): PlanEntry => ({
  text: text(entry, "text"),
  state: oneOf(entry.state, ["pending", "running", "done"]),
});

const stepKinds: readonly StepKind[] = ["read", "search", "change", "command", "site", "other"];

function readStep(step: Arguments): Step {
  return {
    ...emptyStep,
    id: text(step, "id"),
    title: text(step, "title"),
    kind: oneOf(step.kind, stepKinds),
    state: oneOf(step.state, ["running", "done", "failed"]),
    changes: list(step.changes).map((change) => ({
      path: text(change, "path"),
      before: optionalText(change, "before"),
      after: text(change, "after"),
    })),
  };
}

/** What a service learns of a step: no places of the computer, and no commands. */
export const emptyStep = { paths: [], changes: [], input: {} } as const;
