import type { ConvStreamId } from "../conv-stream-id.ts";
import type { AvatarValue, Pictured } from "./avatar.ts";

interface InboxRowBase {
  readonly preview: string;
  /** The same as it reads, in one line. Not every service has worked it out. */
  readonly line?: string | null;
  readonly unread: boolean;
  readonly pinned: boolean;
  readonly muted: boolean;
  /** Milliseconds since the epoch. */
  readonly last_activity_at: number;
}

export interface SessionInboxRow extends InboxRowBase {
  readonly kind: "session";
  readonly session_id: string;
  readonly agent: Pictured;
  readonly title: string | null;
  readonly running: boolean;
  /** It ends with a question that waits for the reader. */
  readonly asking?: boolean;
  /** It began with a scheduled job, or a reminder. */
  readonly is_planned?: boolean;
  /** Why the last answer has no words. */
  readonly preview_error?: { readonly code: string };
  readonly channel: string | null;
  readonly last_delivery_seq: number;
}

export interface DirectInboxRow extends InboxRowBase {
  readonly kind: "direct";
  readonly direct_id: string;
  readonly peer: { readonly user_id: string; readonly name: string; readonly image: string | null };
  /** Whose words the preview shows. */
  readonly preview_author?: string | null;
  readonly notify_seq: number;
}

export interface GroupInboxRow extends InboxRowBase {
  readonly kind: "group";
  readonly group_id: string;
  readonly name: string;
  readonly avatar: AvatarValue | null;
  readonly preview_entities: readonly unknown[];
  readonly preview_sender: {
    readonly kind: "agent" | "user";
    readonly id: string;
    readonly name: string;
  } | null;
  readonly preview_error: { readonly code: string } | null;
  /**
   * When that was said, or when the reader, who said it, got no answer. Since then, somebody may have
   * joined.
   */
  readonly preview_at?: number;
  /** The latest message, if it is in a thread: the preview isn't. */
  readonly latest_reply?: {
    readonly name: string;
    readonly preview: string;
    readonly author_id?: string | null;
  } | null;
  /** There the reader was spoken to, and hasn't looked since. An open group shows no replies. */
  readonly missed_thread?: ConvStreamId | null;
  readonly mentioned: boolean;
  /** A teammate waits there for the reader's answer. */
  readonly asking?: boolean;
}

export type InboxRow = SessionInboxRow | DirectInboxRow | GroupInboxRow;

export interface InboxSnapshot {
  readonly rows: readonly InboxRow[];
  readonly has_more: boolean;
  /** Previews by the keys of rows. */
  readonly unsent_previews: Readonly<Record<string, string>>;
  /** Previews by the names of streams. */
  readonly draft_previews: Readonly<Record<string, string>>;
}

export interface TopicSession {
  readonly id: string;
  readonly agent: Pictured;
  readonly title: string | null;
  readonly preview: string;
  /** Why the last answer has no words. */
  readonly preview_error?: { readonly code: string } | null;
  readonly has_unread: boolean;
  readonly running: boolean;
  readonly channel: string | null;
  readonly last_reply_at?: number | null;
  readonly last_activity_at: number;
  readonly owned_by_me: boolean;
  readonly initiator_name: string;
}

export interface SearchHit {
  readonly conv_stream_id: string;
  readonly message_id: string;
  readonly conversation_title: string;
  readonly sender_name: string;
  readonly created_at: string;
  readonly snippet: string;
}
