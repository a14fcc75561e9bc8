// What a service and a member's computer say to each other while an agent answers there.

import type { LocalAgentProgram } from "./computers.ts";

export interface FileChange {
  readonly path: string;
  /** Null for a new file. */
  readonly before: string | null;
  readonly after: string;
}

export type StepKind = "read" | "search" | "change" | "command" | "site" | "other";

/** What a service learns of a step: no places of the computer, and no commands. */
export interface ToldStep {
  readonly id: string;
  readonly title: string;
  readonly kind: StepKind;
  readonly state: "running" | "done" | "failed";
  readonly changes: readonly FileChange[];
}

export interface PlanEntry {
  readonly text: string;
  readonly state: "pending" | "running" | "done";
}

export type TroubleKind =
  | "signed_out"
  | "quota"
  | "model"
  | "folder"
  | "crashed"
  | "silent"
  | "refused"
  | "missing"
  /** The settings in its folder were not allowed. */
  | "settings"
  /** Its computer can't be reached. */
  | "offline"
  | "other";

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
  | { readonly kind: "text" | "thought"; readonly text: string }
  | { readonly kind: "step"; readonly step: ToldStep }
  | { readonly kind: "plan"; readonly entries: readonly PlanEntry[] }
  /** Its person is asked, there: here it only shows that they are. */
  | {
      readonly kind: "question";
      readonly id: string;
      readonly tool: string;
      readonly step: ToldStep;
    }
  | { readonly kind: "decision"; readonly id: string; readonly isAllowed: boolean }
  | { readonly kind: "end"; readonly isStopped: boolean; readonly files: readonly SentFile[] }
  | {
      readonly kind: "trouble";
      readonly trouble: TroubleKind;
      /** Says where the program's own words are kept, and under which name. */
      readonly message: string;
      readonly kept: string | null;
    };

/** All that a service is told of a computer. */
export interface ComputerAbout {
  readonly installId: string;
  readonly name: string;
  readonly platform: string;
  readonly arch: string;
  readonly version: string;
  readonly programs?: readonly LocalAgentProgram[];
}

/** Each part goes as a text of its own. */
export interface ComputerWork {
  readonly about: ComputerAbout;
  readonly offer: {
    readonly computers: readonly { readonly id: string; readonly about: ComputerAbout }[];
    /** The answers that it is busy with. */
    readonly running: readonly string[];
  };
  readonly wanted: {
    readonly works: readonly WorkOrder[];
    /** Computers that no longer belong to their workspace. */
    readonly gone: readonly string[];
  };
  readonly parts: readonly SentPart[];
  readonly news: readonly WorkNews[];
}
