// What a teammate is asked, and what an answer can hold.

import type { ToolUse } from "@orvane/model-servers";
import type { MessageBlock, MetricItem } from "@orvane/protocol/records/messages";
import type { Pause } from "../../workspace/spending.ts";
import type { AnsweredCard } from "../answered-card.ts";
import type { OfferedTool } from "../offered-tools.ts";
import type { Script } from "../personas.ts";
import type { When } from "../task-times.ts";
import type { PlannedTask, Wish } from "../wish.ts";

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
  /** The question that can be tried again, whatever was said since. */
  readonly question?: string;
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
