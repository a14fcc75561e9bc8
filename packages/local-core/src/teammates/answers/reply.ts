// What a teammate is asked, and what an answer can hold.

import type { ToolUse } from "@orvane/model-servers";
import type { ConnectorRequestNotice } from "@orvane/protocol/records/approvals";
import type { MessageBlock, MetricItem } from "@orvane/protocol/records/messages";
import type { Pause } from "../../workspace/spending.ts";
import type { OfferedTool } from "../offered-tools.ts";
import type { Script } from "../personas.ts";
import type { When } from "../when/reckon.ts";

export interface Question {
  readonly content: string;
  /** In which the answer is to be given. */
  readonly locale: string;
  /** Of the teammate that answers. */
  readonly script: Script;
  /** Of the person that asks. */
  readonly firstName: string;
  /** Where that person is. */
  readonly timeZone: string;
  readonly files: readonly { readonly name: string; readonly mime_type: string }[];
  readonly inGroup?: boolean;
  /** The teammate has said here before that it doesn't know such things. */
  readonly isStuck?: boolean;
  /** Whether the person connected this computer to the workspace. */
  readonly hasComputer: boolean;
  /** The workspace is kept by a service: none of its people sits at the core's computer. */
  readonly atService?: boolean;
  /** Of the servers that people connected, as far as they may be used here. */
  readonly tools: readonly OfferedTool[];
}

export interface Reply {
  /** What led to it, shown above the words; groups have no place for it. */
  readonly before?: readonly MessageBlock[];
  /** Markdown, written out step by step. */
  readonly text: string;
  readonly figures?: Figures;
  /** What somebody else's program said: shown as it is, and never read as markup. */
  readonly quoted?: { readonly source: string; readonly text: string };
  /** Shown between the text and the files; groups have no place for them. */
  readonly blocks?: readonly MessageBlock[];
  /** An interactive card. */
  readonly card?: unknown;
  readonly files?: readonly MadeFile[];
  /** What a model did for it: it is told again with the next question. */
  readonly uses?: readonly ToolUse[];
  /** Written when the answer is given. */
  readonly document?: DocumentDraft;
  /** The turn fails with this code. */
  readonly error?: string;
  /** It may pass, and a colleague could take over meanwhile. */
  readonly recoveryHint?: boolean;
  /** There is no answer: a limit is reached. */
  readonly paused?: Pause;
  /** Something that needs a yes before it goes on. */
  readonly wish?: Wish;
  /** Whom it answers; in groups, the person whose yes it may need. */
  readonly personId?: string;
  readonly tasks?: readonly PlannedTask[];
}

export type PlannedTask = When & {
  readonly title: string;
  readonly prompt: string;
  /** The language in which it was asked for. */
  readonly locale: string;
  /** How often in all; without end by default. */
  readonly repeat?: number;
};

/** A text document, in Markdown. */
interface DocumentDraft {
  readonly name: string;
  readonly language: string;
  readonly title: string;
  readonly subtitle: string;
  readonly markdown: string;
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
      /** It is done here; a program goes on by itself. */
      readonly isScripted?: true;
      /** A member's own computer asks its owner, under this name. Here nobody can answer. */
      readonly elsewhere?: {
        readonly id: string;
        readonly computer: string;
        readonly ownerId: string;
      };
    }
  | ToolWish
  | PostWish
  | RequestWish
  | { readonly kind: "marketplace"; readonly entryId: string };

/** To run a tool with somebody's account, exactly as the server described it. */
export interface ToolWish {
  readonly kind: "connector";
  readonly accountId: string;
  /** Tells it from others of the same server; "" where there is none. */
  readonly accountName: string;
  readonly connector: string;
  readonly title: string;
  readonly tool: string;
  readonly print: string;
  readonly input: Readonly<Record<string, unknown>>;
}

/** To say something in a group, in the person's name for all who read it. */
export interface PostWish {
  readonly kind: "post";
  readonly groupId: string;
  readonly groupName: string;
  readonly message: string;
}

/** An account that nobody has connected yet, or that needs its person. */
export interface RequestWish {
  readonly kind: "request";
  readonly ask: ConnectorRequestNotice["kind"];
  readonly connector: string;
  readonly title: string;
  /** The server to add, as the person named it. */
  readonly address?: string;
  /** The account to authorise anew. */
  readonly accountId?: string;
  /** What it is needed for. */
  readonly next?: ToolWish;
}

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
