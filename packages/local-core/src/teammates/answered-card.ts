// The form of a teammate that somebody filled in and sent.

import type { UiState } from "@orvane/protocol/cards/expression/values";
import { restoreUiState } from "@orvane/protocol/cards/form-fields";
import { parseUiSubmit } from "@orvane/protocol/cards/form-submission";
import { validateUiSpec } from "@orvane/protocol/cards/spec/validate";
import type { ConversationPlace } from "../conversation/access.ts";
import type { ChatBody } from "../conversation/message-bodies.ts";
import { readBody } from "../conversation/messages.ts";
import type { MessageRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";

export interface AnsweredCard {
  /** The message that holds the card. */
  readonly messageId: string;
  /** What the card began with. */
  readonly initial: UiState;
  /** The fields that were sent. */
  readonly chosen: UiState;
}

/**
 * What is chosen on a reminder, or on the sample of prices, is for the script that wrote them: a
 * model that was lent since doesn't know what stood there.
 */
export const isScriptsCard = ({ initial }: AnsweredCard): boolean =>
  initial.reminderLocale !== undefined || initial.samplePrice !== undefined;

export function answeredCard(
  store: Store,
  { conversation }: ConversationPlace,
  content: string,
): AnsweredCard | undefined {
  const submission = parseUiSubmit(content);
  if (!submission || conversation.kind !== "session") return undefined;
  const messageId = submission.ref.replace(/:card$/, "");
  const row = store.get<MessageRow>(
    "SELECT * FROM messages WHERE id = ? AND conversation_id = ? AND author_kind = 'agent'",
    messageId,
    conversation.id,
  );
  const card = row && readBody<ChatBody>(row).blocks.find(({ type }) => type === "ui");
  const { spec } = validateUiSpec(card?.type === "ui" ? card.spec : undefined);
  if (!spec) return undefined;
  const initial = spec.state ?? {};
  return { messageId, initial, chosen: restoreUiState(submission.fields, spec.children, initial) };
}
