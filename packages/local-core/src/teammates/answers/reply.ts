// What a teammate is asked, and what an answer can hold.

import type { ToolUse } from "@orvane/model-servers";
import type { ConnectorRequestNotice } from "@orvane/protocol/records/approvals";
import type { MessageBlock, MetricItem } from "@orvane/protocol/records/messages";
import type { Pause } from "../../workspace/spending.ts";
import type { AnsweredCard } from "../answered-card.ts";
import type { OfferedTool } from "../offered-tools.ts";
import type { Script } from "../personas.ts";
import type { When } from "../task-times.ts";

/** What an answer depends on. */
export interface Question {
  readonly content: string;
  /** The answer is to be given in this language. */
  readonly locale: string;
  /** How the teammate speaks that answers. */
  readonly script: Script;
  /** The one that answers. */
  readonly agentId?: string;
  /** The first name of the person who asks. */
  readonly firstName: string;
  /** The time zone of that person. */
  readonly timeZone: string;
  /** The form that the message answers, and whether it stands below a reminder that was booked. */
  readonly card?: (AnsweredCard & { readonly isBooked: boolean }) | undefined;
  readonly files: readonly { readonly name: string; readonly mime_type: string }[];
  readonly inGroup?: boolean;
  /** The person connected this computer to the workspace. */
  readonly hasComputer: boolean;
  /** The workspace is kept by a service: none of its people sits at the core's computer. */
  readonly atService?: boolean;
  /** The person has as many scheduled jobs as one may have. */
  readonly isBookFull?: boolean;
  /** Tools of the servers that people connected, as far as they may be used in this place. */
  readonly tools: readonly OfferedTool[];
}

/**
 * An answer with everything that belongs to it. Groups show no blocks, since their messages
 * are flat.
 */
export interface Reply {
  /** What led to the answer. It is shown above the words, but not in groups. */
  readonly before?: readonly MessageBlock[];
  /** The answer as Markdown. Pages see it grow. */
  readonly text: string;
  readonly figures?: Figures;
  /** What another program said. It is shown as it is, and never read as markup. */
  readonly quoted?: { readonly source: string; readonly text: string };
  /** Blocks that are shown between the text and the files, but not in groups. */
  readonly blocks?: readonly MessageBlock[];
  /** An interactive card. */
  readonly card?: unknown;
  readonly files?: readonly MadeFile[];
  /**
   * The tools that a model used for the answer. It is told of them again with the next
   * question.
   */
  readonly uses?: readonly ToolUse[];
  /** A document to write and attach when the answer is given. */
  readonly document?: DocumentDraft;
  /** The turn failed, for the reason that this code names. */
  readonly error?: string;
  /** It was stopped, or failed, before it was whole. */
  readonly isCutOff?: true;
  /** It failed, and the next message tells why. */
  readonly hasFailed?: true;
  /** The failure may pass, and a colleague could take over meanwhile. */
  readonly recoveryHint?: boolean;
  /** There is no answer, because a limit is reached. */
  readonly paused?: Pause;
  /** Something that needs a yes before the teammate goes on. */
  readonly wish?: Wish;
  /** The person who is answered. In groups, the yes may have to come from them. */
  readonly personId?: string;
  /** What the teammate promises to do later. */
  readonly tasks?: readonly PlannedTask[];
  /** The reminder that this message told of moves to another time, is off, or stays for now. */
  readonly corrects?: { readonly toldIn: string; readonly to: When | "off" | "same" };
}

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

/**
 * Something that a teammate may not do by itself. The card that asks for a yes shows every
 * field.
 */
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
  /** A fingerprint of the tool's description. A yes doesn't count for a tool that has changed. */
  readonly print: string;
  readonly input: Readonly<Record<string, unknown>>;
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
