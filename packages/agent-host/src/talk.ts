// What is said between a program and whoever uses it, in whichever protocol it speaks.

import type { PlanEntry, ToldStep, TroubleKind } from "@orvane/protocol/records/computer-work";

export type {
  FileChange,
  PlanEntry,
  StepKind,
  TroubleKind,
} from "@orvane/protocol/records/computer-work";

export interface ProgramModel {
  readonly id: string;
  readonly name: string;
  readonly description?: string;
  readonly thinkingLevels?: readonly string[];
  readonly defaultThinkingLevel?: string | null;
}

/** Stands for the program's own choice. */
export const DEFAULT_MODEL = "__default__";

export interface FoundProgram {
  readonly id: string;
  readonly name: string;
  readonly version: string;
  /** What kept it from telling more of itself. */
  readonly error: string | null;
  readonly models: readonly ProgramModel[];
  readonly defaultModelId: string | null;
  /** What speaks for it isn't fetched yet, so that it could tell no models. */
  readonly isUnasked?: boolean;
  /** The person added this program by hand. */
  readonly isCustom: boolean;
  /** Nothing but the program itself sees to it that it asks first. */
  readonly decidesItself: boolean;
}

/** One thing that a program does, or wants to do. */
export interface Step extends ToldStep {
  readonly paths: readonly string[];
  /** All that the tool is given, by name. */
  readonly input: Readonly<Record<string, unknown>>;
  /** What the program writes beside a question. */
  readonly words?: Readonly<Record<string, unknown>>;
}

export type ProgramEvent =
  | { readonly kind: "text"; readonly text: string }
  | { readonly kind: "thought"; readonly text: string }
  | { readonly kind: "step"; readonly step: Step }
  /** It was asked about, and no step of the program. */
  | { readonly kind: "ended"; readonly id: string; readonly state: "done" | "failed" }
  | { readonly kind: "plan"; readonly entries: readonly PlanEntry[] };

export interface Listener {
  hear(event: ProgramEvent): void;
  /** Whether the program may do it. */
  ask(step: Step): Promise<boolean>;
  /**
   * The answer is whole, and what was allowed still runs. Its end is heard as any other. Stopping
   * it ends the program.
   */
  outlives(stepId: string, stop: () => void): void;
}

export type PromptPart =
  | { readonly kind: "text"; readonly text: string }
  | {
      readonly kind: "file";
      readonly path: string;
      readonly name: string;
      readonly mimeType: string;
    };

export class ProgramTrouble extends Error {
  readonly kind: TroubleKind;
  /** The name of the program's words, where another computer keeps them to itself. */
  readonly kept: string | undefined;

  constructor(kind: TroubleKind, message: string, kept?: string) {
    super(message);
    this.kind = kind;
    this.kept = kept;
  }
}

/** What a program's own words about a failure mean. */
export function programTrouble(message: string): ProgramTrouble {
  const kinds: readonly (readonly [TroubleKind, RegExp])[] = [
    ["quota", /quota|rate.?limit|too many requests|\b429\b|insufficient.{0,20}(?:credit|balance)/i],
    ["signed_out", /authenticat|unauthori[sz]ed|log.?in|sign.?in|api.?key|credential|\b40[13]\b/i],
    ["model", /model.{0,80}(?:not (?:found|exist|supported|available)|unavailable|unknown)/i],
    ["folder", /\b(?:EACCES|EROFS|ENOSPC)\b/],
  ];
  const kind = kinds.find(([, pattern]) => pattern.test(message.slice(0, 2000)))?.[0] ?? "other";
  return new ProgramTrouble(kind, message.slice(0, 2000));
}

/** How a session is to be. What is told again later holds from the next question on. */
export interface SessionWish {
  readonly programId: string;
  /** Where it works. It must exist. */
  readonly folder: string;
  /** The session to go on with. */
  readonly sessionId: string | null;
  readonly model: string | null;
  readonly thinkingLevel: string | null;
  /** Tools that others offer it. */
  readonly toolServers: readonly ToolServer[];
}

/** A tool server on this computer, which speaks the Model Context Protocol. */
export interface ToolServer {
  readonly name: string;
  readonly url: string;
  readonly headers: readonly { readonly name: string; readonly value: string }[];
}

export interface AgentSession {
  readonly id: string;
  /** It remembers what was said before. */
  readonly isContinued: boolean;
  /** Returns once the answer is whole, or was stopped; throws a `ProgramTrouble`. */
  prompt(parts: readonly PromptPart[], listener: Listener): Promise<"done" | "stopped">;
  stop(): void;
}
