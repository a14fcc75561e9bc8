// Rows as the store keeps them. Columns that hold records hold them as JSON.

import type { GroupReplyMode } from "@orvane/protocol/records/conversation";
import type { GroupVisibility } from "@orvane/protocol/records/groups";

export interface AccountRow {
  readonly id: string;
  readonly email: string;
  readonly name: string;
  readonly avatar_url: string | null;
  readonly created_at: number;
  /** When the person left. Their messages stay, with their name. */
  readonly gone_at: number | null;
  /** The sign-in at which they did something last. */
  readonly last_sign_in: string | null;
}

export interface WorkspaceRow {
  readonly id: string;
  readonly name: string;
  readonly avatar: string | null;
  readonly created_at: number;
}

export interface AgentRow {
  readonly id: string;
  readonly workspace_id: string;
  readonly callsign: string;
  readonly tagline: string;
  readonly description: string;
  readonly greeting: string | null;
  readonly starter_prompts: string;
  readonly avatar: string | null;
  readonly model: string | null;
  readonly thinking_level: string | null;
  readonly monthly_budget_credits: number | null;
  /** The way in which the agent speaks as long as no model and no program thinks for it. */
  readonly script: string;
  /**
   * An agent can work on a linked computer. These three tell which one, with which program,
   * and in which folder.
   */
  readonly computer_id: string | null;
  readonly program: string | null;
  readonly folder: string | null;
  readonly system_owned: number;
  readonly created_by: string | null;
  /** All who changed what it is told, the latest at the end. */
  readonly told_by: string;
  readonly created_at: number;
  readonly archived_at: number | null;
}

export interface GroupRow {
  readonly id: string;
  readonly workspace_id: string;
  readonly name: string;
  readonly avatar: string | null;
  readonly visibility: GroupVisibility;
  readonly reply_mode: GroupReplyMode;
  readonly standing_instructions: string;
  readonly created_by: string;
  readonly created_at: number;
}

export interface ConversationRow {
  readonly id: string;
  readonly workspace_id: string;
  readonly kind: "session" | "group" | "direct";
  /**
   * A session has an owner and an agent, a direct conversation an owner and a peer, a group
   * only itself.
   */
  readonly owner_id: string | null;
  readonly agent_id: string | null;
  readonly peer_id: string | null;
  readonly group_id: string | null;
  readonly title: string | null;
  /** 1 until its person writes there. What they write then is its title. */
  readonly is_example: number;
  readonly last_activity_at: number;
  /** The number of the latest message, replies in threads included. */
  readonly last_seq: number;
  /** The number of the message that lists show: of the main stream, the latest with something to say. */
  readonly preview_seq: number;
  /** Lists show the conversation with the highest place first. */
  readonly place: number;
}

export interface MessageRow {
  /** Messages of the whole store are numbered in the order in which they came. */
  readonly seq: number;
  readonly id: string;
  readonly conversation_id: string;
  readonly thread_root_id: string | null;
  readonly author_kind: "user" | "agent" | "system";
  readonly author_id: string | null;
  readonly author_name: string;
  readonly created_at: number;
  readonly body: string;
  readonly plain_text: string;
  /** As they read on its page, and where its links lead. */
  readonly words: string | null;
  /** What lists show of them. */
  readonly line: string | null;
  /**
   * The words in the form in which they are compared. Older messages have none until
   * somebody has prepared them.
   */
  readonly search_text: string | null;
}

export interface FileRow {
  readonly key: string;
  /** Pictures of people belong to no workspace. */
  readonly workspace_id: string | null;
  /** Pictures that the whole workspace sees belong to no conversation. */
  readonly conversation_id: string | null;
  readonly account_id: string;
  readonly name: string;
  readonly mime_type: string;
  readonly size: number;
  readonly created_at: number;
}

export function parseStored<T>(text: string | null): T | null {
  return text === null ? null : (JSON.parse(text) as T);
}

export function toStored(value: unknown): string | null {
  return value === null || value === undefined ? null : JSON.stringify(value);
}
