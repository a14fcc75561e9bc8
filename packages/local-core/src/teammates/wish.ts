// Wishes: what teammates want to do, and may not do by themselves.

import type { ConnectorRequestNotice } from "@orvane/protocol/records/approvals";
import type { When } from "./task-times.ts";

/** The card that asks for a yes shows every field. */
export type Wish =
  | {
      readonly kind: "computer";
      readonly tool: string;
      readonly summary: string;
      readonly input: Readonly<Record<string, unknown>>;
      /** The core itself does it once there is a yes. A program would go on by itself. */
      readonly isScripted?: true;
      /** The computer belongs to another member, who is asked there. Nobody can answer here. */
      readonly elsewhere?: {
        readonly id: string;
        readonly computer: string;
        readonly ownerId: string;
      };
    }
  | ToolWish
  | BeyondWish
  | RequestWish
  | { readonly kind: "marketplace"; readonly entryId: string };

/** The wish to run a tool with somebody's account, exactly as its server described it. */
export interface ToolWish {
  readonly kind: "connector";
  readonly accountId: string;
  /** Tells the account from others at the same server. It is "" where there is none. */
  readonly accountName: string;
  readonly connector: string;
  readonly title: string;
  readonly tool: string;
  /** The name by which a model knows it. */
  readonly offeredAs?: string;
  /** A fingerprint of the tool's description. A yes doesn't count for a tool that has changed. */
  readonly print: string;
  readonly input: Readonly<Record<string, unknown>>;
  /** It only looks. */
  readonly isReading?: true;
  /** Done twice, it comes to the same as once, as its server says. */
  readonly isRepeatable?: true;
}

/**
 * The wish for something that reaches other people, or another time, than the conversation in which
 * it comes up.
 */
export type BeyondWish = PostWish | NoteWish | JobWish | ErrandWish;

/** To say something in a group, where all who read it see that it was said in the person's name. */
export interface PostWish {
  readonly kind: "post";
  readonly groupId: string;
  readonly groupName: string;
  readonly message: string;
}

/** To remember something for everybody who talks with the agent, or to forget it. */
export interface NoteWish {
  readonly kind: "note";
  /** It is told in this group, and nowhere else. */
  readonly groupId?: string;
  readonly path: string;
  /** Empty for one that is to be forgotten. */
  readonly content: string;
  /** What everybody was told until then. */
  readonly replaces: string;
}

/** To do something later. */
export interface JobWish {
  readonly kind: "job";
  readonly job: PlannedTask;
  /** It is planned already, and moves to another time, or ends. */
  readonly movedId?: string;
  readonly ends?: true;
}

/** To have colleagues work, each in a conversation of their own. */
export interface ErrandWish {
  readonly kind: "errand";
  readonly to: readonly { readonly agentId: string; readonly callsign: string }[];
  readonly message: string;
  /** Those that the answer itself brings have no key yet. */
  readonly files: readonly { readonly name: string; readonly key?: string }[];
}

/** The wish for an account that nobody has connected yet, or that needs its person. */
export interface RequestWish {
  readonly kind: "request";
  readonly ask: ConnectorRequestNotice["kind"];
  readonly connector: string;
  readonly title: string;
  /** The address of the server to add, as the person named it. */
  readonly address?: string;
  /** The account that has to be authorised anew. */
  readonly accountId?: string;
  /** What the account is needed for. It is asked for next. */
  readonly next?: ToolWish;
}

export type ComputerWish = Extract<Wish, { kind: "computer" }>;

/** The wishes that can come up in the middle of an answer. */
export type AskedWish = ComputerWish | ToolWish | BeyondWish;

export type PlannedTask = When & {
  readonly title: string;
  readonly prompt: string;
  /** The task was asked for in this language, and is answered in it. */
  readonly locale: string;
  /** The prompt is only to be said, as it was written. */
  readonly isReminder?: true;
  /** How often the task runs in all. Without this it has no end. */
  readonly repeat?: number;
};
