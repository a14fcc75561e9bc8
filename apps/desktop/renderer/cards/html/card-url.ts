import type { ConvStreamId } from "../../../shared/conv-stream-id.ts";
import { CARD_ORIGIN } from "../../../shared/origins.ts";

/** The address of a message's nth html node, which the shell serves. */
export function inAppCardUrl(convStreamId: ConvStreamId) {
  return (messageId: string, number: number): string =>
    [CARD_ORIGIN, encodeURIComponent(convStreamId), encodeURIComponent(messageId), number].join(
      "/",
    );
}
