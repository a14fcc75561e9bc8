import type { AvatarValue } from "./avatar.ts";

export type ActivityFilter = "all" | "related" | "unread";

export interface ActivityFeed {
  readonly entries: readonly ActivityEntry[];
  /** How far this feed reaches; marking all as read hands it back unchanged. */
  readonly snapshot: number;
}

export interface ActivityEntry {
  readonly key: string;
  readonly kind: "session" | "direct" | "group" | "group-thread";
  /** The id of the conversation, or for a thread that of the root message. */
  readonly id: string;
  readonly group_id?: string;
  readonly source: string;
  /** With whom it is, when it is a direct one. */
  readonly peer_id?: string;
  readonly avatar: AvatarValue | null;
  readonly updated_at: number;
  readonly title: string;
  readonly title_error?: { readonly code: string } | null;
  readonly preview: string;
  readonly preview_error?: { readonly code: string } | null;
  readonly preview_sender: string;
  readonly preview_entities: readonly unknown[];
  readonly has_unread: boolean;
  readonly unread_count: number;
  readonly reply_count?: number;
}
