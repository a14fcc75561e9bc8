// What a message body hands to the links, images and mentions inside it.

import type { ResolvedLink } from "@orvane/protocol/app-links";
import { createContext } from "react";
import type { WorkspaceAgent } from "../data/workspace.ts";
import type { MentionRange } from "./mentions/ranges.ts";
import type { PersonActions } from "./people/person-actions.ts";

export interface LinkNavigation {
  readonly target: ResolvedLink;
  readonly openDetached: boolean;
}

interface ProseImage {
  readonly url: string;
  readonly name: string;
  readonly kind: "image";
}

interface AgentProfile {
  /**
   * Either the id or the name may be missing or null; null comes back when no agent is found.
   */
  readonly lookupAgent: (id?: string | null, name?: string | null) => WorkspaceAgent | null;
  readonly onMessageAgent?: ((agentId: string) => void) | undefined;
  readonly onOpenAgentProfile?: ((agentId: string) => void) | undefined;
}

/**
 * Each action is optional, and may also be passed on as undefined outright. Whoever reads one has
 * to check for it before calling.
 */
export interface MessageProseActions {
  readonly currentWorkspaceId?: string | undefined;
  readonly onNavigateLink?: ((navigation: LinkNavigation) => void) | undefined;
  readonly onOpenImage?: ((image: ProseImage) => void) | undefined;
  readonly personProfile?: PersonActions | undefined;
  readonly agentProfile?: AgentProfile | undefined;
}

export interface MessageProseScope extends MessageProseActions {
  readonly entities?: readonly MentionRange[];
}

/**
 * Without a provider above, readers get this empty object: no actions and no entities, but nothing
 * that throws when a field is read.
 */
export const MessageProseContext = createContext<MessageProseScope>({});
