// Sends what is in the composer, once, and tells what came to it meanwhile.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import {
  ATTACHMENT_LIMIT,
  type ReplyTarget,
  type StagedAttachment,
} from "@orvane/protocol/records/drafts";
import { useRef, useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { type MentionRanges, remapMentionRanges } from "./mention-edits.ts";
import { composeOutgoingMessage, type QuoteItem } from "./quotes.ts";

/** What the user has put together and not sent yet. */
export interface DraftContent {
  readonly text: string;
  readonly ranges: MentionRanges;
  readonly quotes: readonly QuoteItem[];
  readonly replyTo: ReplyTarget | null;
}

interface SendingOptions {
  readonly message: {
    readonly workspaceId: string;
    readonly convStreamId: ConvStreamId;
    readonly threadRootId: string | null;
    readonly hasVoiceInput: boolean;
  };
  readonly staged: readonly StagedAttachment[];
  readonly takesReplies: boolean;
  /** Saves the draft as it is. */
  readonly flush: () => Promise<void>;
  readonly content: () => DraftContent;
  readonly onSent: (left: DraftContent) => void;
}

/** What was written, quoted or chosen while the message was on its way. */
export function contentLeft(sent: DraftContent, current: DraftContent): DraftContent {
  const text = current.text.startsWith(sent.text)
    ? current.text.slice(sent.text.length)
    : current.text;
  return {
    text,
    ranges: remapMentionRanges(current.text, text, current.ranges, text.length),
    quotes: current.quotes.filter((quote) => !sent.quotes.includes(quote)),
    replyTo: current.replyTo === sent.replyTo ? null : current.replyTo,
  };
}

export function useSending({
  message,
  staged,
  takesReplies,
  flush,
  content,
  onSent,
}: SendingOptions) {
  const { t } = useI18n();
  const { execute: sendMessage } = useCoreCommand("conv.sendMessage", {
    failed: t("settings.chat.send_failed"),
    reasons: {
      too_many_attachments: t("settings.threads.attachment_limit", { limit: ATTACHMENT_LIMIT }),
    },
  });
  const [isSending, setIsSending] = useState(false);
  const inFlight = useRef(false);

  const send = async () => {
    if (inFlight.current) return;
    inFlight.current = true;
    setIsSending(true);
    try {
      // What is typed from here on is the next message's.
      const sent = content();
      await flush();
      const result = await sendMessage({
        ...message,
        ...composeOutgoingMessage(sent.quotes, sent.text, sent.ranges),
        attachmentIds: staged.flatMap(({ attachment_id: id }) => id ?? []),
        replyTo: takesReplies ? sent.replyTo : null,
        clearDraft: true,
      });
      if (result.ok) onSent(contentLeft(sent, content()));
    } finally {
      inFlight.current = false;
      setIsSending(false);
    }
  };
  return { isSending, send };
}
