import type { AvatarValue, Pictured } from "./avatar.ts";
import type { GroupVisibility } from "./groups.ts";
import type {
  ChatMessage,
  GroupMessage,
  OutboxItem,
  PendingAgentWork,
  StreamingPreview,
} from "./messages.ts";

export interface NewerMessages {
  readonly count: number;
  /** The id of the latest. */
  readonly last: string;
}

interface SnapshotBase {
  readonly conv_stream_id: string;
  readonly outbox: readonly OutboxItem[];
  readonly has_older: boolean;
  /** What follows the messages, where the latest aren't among them. */
  readonly newer?: NewerMessages;
  readonly loading: boolean;
}

/** The data of `conv.open` for a session or a direct conversation. */
export interface ChatSnapshot extends SnapshotBase {
  readonly meta: SessionMeta | DirectMeta | null;
  readonly messages: readonly ChatMessage[];
  /** An agent is at work if this is anything but null. */
  readonly pending: unknown;
  readonly streaming_preview: StreamingPreview | null;
}

/** The data of `conv.open` for a group or a thread. */
export interface GroupSnapshot extends SnapshotBase {
  readonly meta: GroupMeta | GroupMessage | null;
  readonly messages: readonly GroupMessage[];
  readonly pending: readonly PendingAgentWork[];
  /** Names of the people who are typing. */
  readonly writing: readonly string[];
}

export type ConversationSnapshot = ChatSnapshot | GroupSnapshot;

export interface SessionMeta {
  readonly agent: Pictured;
  readonly title: string | null;
  readonly can?: { readonly write?: boolean; readonly delete?: boolean };
}

export interface DirectMeta {
  readonly peer: {
    readonly user_id: string;
    readonly name: string;
    /** Names are anybody's choice. A service from before tells no address. */
    readonly email?: string;
    readonly image: string | null;
    /** False once the person has left the workspace. */
    readonly member: boolean;
  };
}

export interface GroupMeta {
  readonly group: Pictured & {
    readonly visibility: GroupVisibility;
    /** Whether agents answer in the stream or in a thread under the message. */
    readonly reply_mode: GroupReplyMode;
    readonly standing_instructions: string;
    readonly can: {
      readonly mention_everyone: boolean;
      readonly edit: boolean;
      readonly delete: boolean;
      readonly manage_members: boolean;
      readonly set_visibility: boolean;
    };
  };
  readonly members: readonly GroupMember[];
  /**
   * How agents take part. One that is muted speaks only when it is asked; the others may
   * speak up by themselves.
   */
  readonly seats: readonly { readonly agent_id: string; readonly muted: boolean }[];
}

export type GroupReplyMode = "stream" | "thread";

export interface GroupMember {
  readonly kind: "agent" | "user";
  readonly id: string;
  /** Names the membership. In groups that everybody belongs to, there is none. */
  readonly member_id?: string;
  readonly name: string;
  readonly avatar: AvatarValue | null;
}
