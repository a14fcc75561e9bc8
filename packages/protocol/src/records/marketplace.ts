/*
 * Describes what is offered under tabs and in cursor-linked pages, as single agents or teams, and
 * the agent session or group that a target points to.
 */
import type { Pictured } from "./avatar.ts";

export interface MarketplaceConfig {
  readonly tabs: readonly MarketplaceTab[];
  readonly default_tab: string;
}

export interface MarketplaceTab {
  readonly key: string;
  readonly icon:
    | "sparkles"
    | "grid"
    | "flask"
    | "megaphone"
    | "target"
    | "book"
    | "briefcase"
    | "heart"
    | "folder";
  /** The names by locale code. "en" is always there. */
  readonly names: Readonly<Record<string, string>>;
}

export interface MarketplacePage {
  readonly items: readonly MarketplaceEntry[];
  readonly next_cursor: string | null;
}

/**
 * Its `members` are plain `MarketplaceMember`s with no list of their own, so the type has no place
 * for teams within teams.
 */
export interface MarketplaceEntry extends MarketplaceMember {
  readonly kind: "agent" | "group";
  readonly description: string;
  readonly featured: boolean;
  /** The members of a team. A single agent has none. */
  readonly members: readonly MarketplaceMember[];
}

export interface MarketplaceMember extends Pictured {
  readonly model: string | null;
}

/**
 * Narrow by `kind` first: only the agent case carries a `session_id`.
 */
export type MarketplaceTarget =
  | { readonly kind: "agent"; readonly agent_id: string; readonly session_id: string }
  | { readonly kind: "group"; readonly group_id: string };
