// What a teammate is asked, and what an answer can hold.

import type { MessageBlock, MetricItem } from "@orvane/protocol/records/messages";
import type { Script } from "../personas.ts";

export interface Question {
  readonly content: string;
  /** Of the teammate that answers. */
  readonly script: Script;
  /** Of the person that asks. */
  readonly firstName: string;
  readonly files: readonly { readonly name: string; readonly mime_type: string }[];
  readonly inGroup?: boolean;
}

export interface Reply {
  /** What led to it, shown above the words; groups have no place for it. */
  readonly before?: readonly MessageBlock[];
  /** Markdown, written out step by step. */
  readonly text: string;
  readonly figures?: Figures;
  /** Shown between the text and the files; groups have no place for them. */
  readonly blocks?: readonly MessageBlock[];
  /** An interactive card. */
  readonly card?: unknown;
  readonly files?: readonly MadeFile[];
  /** The turn fails with this code. */
  readonly error?: string;
  /** Something that needs a yes before it goes on. */
  readonly wish?: Wish;
  readonly task?: { readonly title: string; readonly prompt: string; readonly schedule: string };
}

export interface MadeFile {
  readonly name: string;
  readonly mimeType: string;
  readonly bytes: Uint8Array;
}

/** Something that a teammate may not do by itself. */
export type Wish =
  | {
      readonly kind: "computer";
      readonly tool: string;
      readonly summary: string;
      readonly input: Readonly<Record<string, unknown>>;
      /** What a script says once it is allowed; a program goes on by itself. */
      readonly afterwards?: string;
    }
  | {
      readonly kind: "connector";
      readonly connector: string;
      readonly title: string;
      readonly tool: string;
      readonly input: Readonly<Record<string, unknown>>;
      readonly afterwards: string;
    }
  /** Access to a service that nobody has connected yet. */
  | { readonly kind: "request"; readonly connector: string; readonly title: string }
  | { readonly kind: "marketplace"; readonly entryId: string };

export type Answer = (question: Question) => Reply;

/** Numbers that belong together: at a glance, as a curve, and in full. */
export interface Figures {
  readonly metrics: readonly MetricItem[];
  readonly chart: {
    readonly title: string;
    readonly total: string;
    readonly values: readonly number[];
    readonly labels: readonly string[];
  };
  readonly table: {
    readonly headers: readonly string[];
    readonly rows: readonly (readonly string[])[];
    readonly emphasized: number;
  };
}
