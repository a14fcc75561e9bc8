// What a conversation gives the answers inside its messages: a way to send, and
// what was already submitted. Without `send` the conversation is read-only here.

import { createContext } from "react";
import type { UiSubmission } from "../../../shared/records/messages.ts";

export interface UiSubmit {
  /** Resolves when the message is sent; fails with the core's error message. */
  readonly send?: (text: string) => Promise<void>;
  /** The latest submission of each card reference. */
  readonly submissions?: ReadonlyMap<string, UiSubmission>;
  readonly mapsEmbedKey?: string;
}

export const UiSubmitContext = createContext<UiSubmit>({});
