// What a conversation gives the answers inside its messages: a way to send, and
// what was already submitted. Without `send` the conversation is read-only here.

import type { UiSubmission } from "@orvane/protocol/records/messages";
import { createContext } from "react";

/** An item of a checklist, as the agent has heard of it last. */
export interface ToldTick {
  readonly card: string;
  readonly label: string;
  readonly isTicked: boolean;
  /** How often the agent has heard of this item. */
  readonly times: number;
}

export interface UiSubmit {
  /** Answers whether it is sent; a failure has been told. */
  readonly send?: (text: string) => Promise<boolean>;
  /** Has the last question answered once more, after an answer that failed. */
  readonly answerAgain?: (question?: string) => void;
  /** The latest submission of each card reference. */
  readonly submissions?: ReadonlyMap<string, UiSubmission>;
  readonly ticks?: readonly ToldTick[];
  readonly mapsEmbedKey?: string;
}

export const UiSubmitContext = createContext<UiSubmit>({});
