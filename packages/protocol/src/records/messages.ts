// Messages as the core hands them to the pages. Sessions and direct conversations
// are made of blocks; groups and threads of flat messages. An optional field may
// be absent or null, and both mean the same.

import type { CoreError } from "../core-protocol.ts";
import type {
  ComputerApprovalNotice,
  ConnectorApprovalNotice,
  ConnectorRequestNotice,
  MarketplaceApprovalNotice,
  SetupRequestNotice,
} from "./approvals.ts";
import type { AvatarValue } from "./avatar.ts";
import type { ComposerMention, ReplyTarget } from "./drafts.ts";

export interface MessageReaction {
  readonly emoji: string;
  readonly by: readonly { readonly id: string; readonly name: string }[];
}

/** A message of a session or a direct conversation. */
export interface ChatMessage {
  readonly id: string;
  /** A "peer" is the other person of a direct conversation. */
  readonly author: "system" | "human" | "peer" | "agent";
  readonly authorId?: string | null;
  readonly authorName: string;
  readonly authorImage?: string | null;
  readonly createdAt: string;
  readonly blocks: readonly MessageBlock[];
  /** A message without this list takes no reactions. */
  readonly reactions?: readonly MessageReaction[];
  /** The message is still being written. */
  readonly streaming?: boolean;
}

export type MessageBlock =
  | {
      readonly type: "text";
      readonly text: string;
      readonly billingNotice?: "credits_depleted" | "agent_limit" | "member_limit";
      readonly previewOf?: string;
      readonly streaming?: boolean;
      /** Whoever wrote it was stopped, or failed, in the middle of it. */
      readonly isCutOff?: true;
    }
  | {
      readonly type: "attachment";
      readonly name: string;
      readonly url?: string;
      readonly kind?: string;
      /** The size as a text, for messages from before `sizeBytes`. */
      readonly size: string;
      readonly sizeBytes?: number;
    }
  | NoticeBlock
  | {
      readonly type: "ui";
      readonly spec: unknown;
      readonly id: string;
      readonly previewOf?: string;
    }
  | { readonly type: "heading"; readonly text: string; readonly level?: number }
  | { readonly type: "quote"; readonly text: string; readonly attribution?: string }
  | {
      readonly type: "code";
      readonly code: string;
      readonly language?: string;
      readonly caption?: string;
      /** What stands here is kept by the computer where it was said, under this name. */
      readonly kept?: string;
    }
  | {
      readonly type: "diff";
      readonly lines: readonly { readonly kind: string; readonly text: string }[];
      readonly language: string;
      readonly caption?: string;
    }
  | {
      readonly type: "approval";
      readonly title: string;
      readonly rationale?: string;
      readonly primary: string;
      readonly secondary: string;
    }
  | { readonly type: "list"; readonly items: readonly string[]; readonly ordered: boolean }
  | {
      readonly type: "table";
      readonly headers: readonly string[];
      readonly rows: readonly (readonly string[])[];
      readonly emphasizeColumn?: number;
      readonly caption?: string;
    }
  | { readonly type: "metric"; readonly items: readonly MetricItem[] }
  | {
      readonly type: "chart";
      readonly kind: string;
      readonly label: string;
      readonly valueLabel?: string;
      readonly data: readonly number[];
      /** Each bar has a label. */
      readonly labels?: readonly string[];
      readonly tone?: "primary" | "amber" | "destructive";
    }
  | {
      readonly type: "steps";
      readonly title?: string;
      readonly items: readonly {
        readonly status: "done" | "running" | "pending" | "failed" | "stopped";
        readonly text: string;
        /** The text is no markdown. */
        readonly plain?: true;
        readonly durationMs?: number;
      }[];
    }
  | { readonly type: "reasoning"; readonly summary: string; readonly detail: string }
  | {
      readonly type: "citation";
      readonly sources: readonly {
        readonly url: string;
        readonly title: string;
        readonly snippet?: string;
        readonly kind?: string;
      }[];
    }
  | {
      readonly type: "image";
      readonly width: number;
      readonly height: number;
      readonly alt: string;
      readonly caption?: string;
      readonly tint?: "slate" | "sky" | "amber" | "violet";
    };

export interface MetricItem {
  readonly label: string;
  readonly value: string;
  readonly trend?: "up" | "down" | "flat";
  readonly deltaPct?: number;
  readonly tone?: "default" | "warn" | "good";
}

export type NoticeBlock = { readonly type: "notice" } & (
  | {
      readonly key: "sent_to_agents";
      readonly targets: readonly {
        readonly agentId: string;
        readonly callsign: string;
        readonly sessionId?: string;
      }[];
    }
  | {
      readonly key: "sent_to_group";
      readonly post: {
        readonly groupId: string;
        readonly groupName: string;
        readonly seq?: number;
      };
    }
  | { readonly key: "scheduled_run"; readonly text: string }
  | {
      readonly key: "turn_error";
      readonly code: string;
      readonly recoveryHint?: boolean;
      /** What it was for can be tried again, whatever was said since. */
      readonly question?: string;
    }
  | { readonly key: "silent_turn" }
  | { readonly key: "computer_approval"; readonly approval: ComputerApprovalNotice }
  | { readonly key: "connector_approval"; readonly approval: ConnectorApprovalNotice }
  | { readonly key: "marketplace_approval"; readonly approval: MarketplaceApprovalNotice }
  | { readonly key: "connector_request"; readonly request: ConnectorRequestNotice }
  | { readonly key: "setup_request"; readonly request: SetupRequestNotice }
);

/** Why there is no answer. */
interface MessageFailure {
  readonly code: string;
  readonly recovery_hint?: boolean;
}

/** A message of a group or of a thread. */
export interface GroupMessage {
  readonly id: string;
  readonly sender: {
    readonly kind: "agent" | "user";
    readonly id?: string;
    readonly name: string;
    readonly avatar?: AvatarValue | null;
  };
  readonly content: string;
  /** Whoever wrote it was stopped, or failed, in the middle of it. */
  readonly is_cut_off?: true;
  /** Nobody stopped it: the next message tells what went wrong. */
  readonly has_failed?: true;
  /** Mentions in the content, as `ComposerMention` describes them. */
  readonly entities?: readonly unknown[];
  readonly attachments?: GroupAttachments | null;
  readonly created_at: string;
  readonly reply_count?: number;
  readonly last_reply_at?: string | null;
  readonly latest_replies?: readonly {
    readonly sender: string;
    readonly content: string;
    readonly error?: MessageFailure | null;
  }[];
  /** The message below which this one was said, if it belongs to a thread. */
  readonly thread_root_id?: string | null;
  /** The message that this one answers in the same stream. */
  readonly reply_to_id?: string | null;
  /** The answered message, where it isn't handed out beside this one. */
  readonly reply_to?: AnsweredMessage | null;
  readonly system_event?: GroupSystemEvent | null;
  readonly reactions?: readonly MessageReaction[];
  /** An interactive card. */
  readonly ui?: unknown;
  readonly error?: MessageFailure | null;
  /** Other agents that were asked on the way to this answer. */
  readonly agent_sends?: readonly {
    readonly agent_id: string;
    readonly callsign: string;
    readonly session_id?: string;
  }[];
  readonly group_posts?: readonly (
    | { readonly group_id: string; readonly group_name: string; readonly seq?: number }
    | { readonly private: true }
  )[];
}

/** What a line above an answer says of the message that it answers. */
export interface AnsweredMessage {
  readonly id: string;
  readonly sender: { readonly id?: string; readonly name: string };
  readonly content: string;
  readonly attachments?: GroupAttachments | null;
  readonly error?: MessageFailure | null;
}

export interface GroupAttachments {
  readonly images?: readonly {
    readonly id?: string;
    readonly url: string;
    readonly alt?: string;
    readonly size?: number;
  }[];
  readonly files?: readonly {
    readonly name: string;
    readonly url: string;
    readonly size: number;
  }[];
}

export interface GroupSystemEvent {
  readonly type: string;
  readonly member: {
    readonly kind: string;
    readonly id: string;
    readonly name: string;
    readonly tagline?: string;
  };
  readonly added_by?: { readonly id: string; readonly name: string } | null;
}

/**
 * A message that is "waiting" goes by itself once its service has room. What becomes of one that has
 * "failed", its sender decides. One that was "sent" is about to leave.
 */
export type OutboxStatus = "sending" | "waiting" | "failed" | "sent";

/** A message that was sent here, and has not arrived yet. */
export interface OutboxItem {
  readonly local_id: string;
  readonly content: string;
  readonly entities: readonly ComposerMention[];
  readonly attachments_preview: readonly OutboxAttachment[];
  readonly reply_to?: ReplyTarget | null;
  readonly status: OutboxStatus;
  /** Why it waits, or has failed. */
  readonly error?: CoreError | null;
}

export interface OutboxAttachment {
  readonly id: string;
  /** Empty until there is something to be seen of it. */
  readonly url: string;
  readonly name: string;
  readonly mime_type: string;
  readonly size_bytes: number;
  readonly local_path?: string | null;
  readonly computer_id?: string | null;
}

/** What there is of an answer that is still being written. */
export interface StreamingPreview {
  readonly message_id: string;
  readonly sender_name: string;
  readonly content: string;
  readonly ui: unknown;
  /** What the teammate is doing. Pages have a text for each stage. */
  readonly stage: string;
  /** What the teammate did on a screen, step by step. */
  readonly screen?: readonly ScreenAction[];
}

export interface ScreenAction {
  readonly action: string;
  readonly target?: string;
  readonly text?: string;
  readonly keys?: string;
  readonly app?: string;
}

/** An agent that is about to answer in a group. */
export interface PendingAgentWork {
  readonly agent_id: string;
  readonly thread_root_id: string | null;
  readonly reply_to_id?: string | null;
  readonly reading?: boolean;
  readonly waiting?: boolean;
  /** Somebody has to decide before the agent goes on. */
  readonly asking?: boolean;
  /** Whose decision that is. */
  readonly asks?: string;
}

/** The answer that somebody gave to a card in a message. */
export interface UiSubmission {
  /** The card that was answered. */
  readonly ref: string;
  readonly rev: number;
  readonly label: string;
  readonly fields: readonly { readonly label: string; readonly value: string }[];
}
