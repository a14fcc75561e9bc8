import type { ReactionSource } from "../reactions/reaction-button.tsx";
export interface MessageActions {
  /** Screen readers say this: who, and what they said. */
  readonly label: string;
  /** When it was written. Days stand between the rows, where nobody listens. */
  readonly when?: () => string;
  /** Elements of the page whose words belong to it: what its cards ask, and how that ended. */
  readonly labelledBy?: string;
  /** What they hear when it arrives; nothing of their own messages. */
  readonly spoken?: (() => string) | undefined;
  readonly reply?: (() => void) | undefined;
  readonly quote?: (() => void) | undefined;
  readonly thread?: (() => void) | undefined;
  readonly threadWindow?: (() => void) | undefined;
  readonly react?: ((emoji: string, source: ReactionSource) => void) | undefined;
  /** What copying the message yields. */
  readonly text: string;
  /** Agents write some marks that mean nothing where people write them. */
  readonly isByAgent?: boolean;
}

export interface QuoteRequest {
  readonly text: string;
  readonly messageId: string;
  /** Null for a message of the user's own. */
  readonly senderName: string | null;
}
