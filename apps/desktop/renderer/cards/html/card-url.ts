import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { CARD_ORIGIN } from "@orvane/protocol/origins";

/** The address of a message's nth html node, which the shell serves. */
export function inAppCardUrl(convStreamId: ConvStreamId) {
  return (messageId: string, number: number): string =>
    [CARD_ORIGIN, encodeURIComponent(convStreamId), encodeURIComponent(messageId), number].join(
      "/",
    );
}
