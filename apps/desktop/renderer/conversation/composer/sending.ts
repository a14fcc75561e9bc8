// A message leaves its composer at once, and is the core's from then on.

import type { CoreError } from "@orvane/protocol/core-protocol";
import { ATTACHMENT_LIMIT, LONGEST_MESSAGE } from "@orvane/protocol/records/drafts";
import { useWriterTransport } from "../../data/core-provider.tsx";
import { useTellFailure } from "../../data/failures.ts";
import { useI18n } from "../../i18n/provider.tsx";
import type { DraftFile } from "./chosen-files.ts";
import { type DraftContent, type DraftPlace, emptyContent } from "./draft-content.ts";
import type { MessageDraft } from "./message-draft.ts";
import { outgoingOf, type WrittenMessage } from "./outgoing.ts";
import type { useStaging } from "./staging.ts";

interface SendingOptions {
  readonly place: DraftPlace;
  readonly threadRootId: string | undefined;
  readonly draft: MessageDraft;
  readonly staging: ReturnType<typeof useStaging>;
  readonly hasVoiceInput: boolean;
  /** Whether nobody would answer, or more words are still being spoken. */
  readonly isHeld: boolean;
  readonly onSent: () => void;
}

/**
 * Gives the composer its check and its two ways to send. Both end in hand, which adds the place
 * and the failure message and passes the result to the outgoing messages.
 */
export function useSending(options: SendingOptions) {
  const { place, threadRootId, draft, staging, hasVoiceInput, isHeld, onSent } = options;
  const { workspaceId, convStreamId } = place;
  const { t } = useI18n();
  const outgoing = outgoingOf(useWriterTransport());
  const tellFailure = useTellFailure();
  const tellNotSent = (error: CoreError) =>
    tellFailure(error, {
      failed: t("settings.chat.send_failed"),
      reasons: {
        too_many_attachments: t("settings.threads.attachment_limit", { limit: ATTACHMENT_LIMIT }),
        message_too_long: t("settings.threads.message_limit", { limit: LONGEST_MESSAGE }),
      },
    });
  // Quotes or files alone are enough to send. A failed file blocks sending, but one still
  // uploading doesn't. The files can be given, because send must judge only those that haven't
  // left yet.
  const canSend = (
    { text, quotes }: Pick<DraftContent, "text" | "quotes">,
    files = staging.files,
  ) =>
    !isHeld &&
    (text.trim() !== "" || quotes.length > 0 || files.length > 0) &&
    files.every(({ status }) => status !== "failed");
  const hand = (message: Pick<WrittenMessage, "content" | "files" | "leavesDraft">) => {
    // Not awaited: the composer is free at once, and a refusal comes back through onFailed.
    outgoing.send({
      ...message,
      workspaceId,
      convStreamId,
      threadRootId: threadRootId ?? null,
      hasVoiceInput: hasVoiceInput && !message.leavesDraft,
      onFailed: tellNotSent,
    });
  };
  const send = () => {
    // Read at the moment of sending, not taken from the last render, which may lack the newest
    // keys.
    const content = draft.latest();
    // The next key may come before the page is drawn without them.
    const sent = outgoing.getSentFiles();
    const files = staging.files.filter(({ local_id }) => !sent.includes(local_id));
    const failed = files.filter(({ status }) => status === "failed");
    // Told before the check, which refuses these files without saying why.
    if (failed.length > 0) staging.tellFailed(failed);
    if (!canSend(content, files)) return;
    hand({ content, files, leavesDraft: false });
    // By now the message is listed and its files are marked as sent, since outgoing.send does both
    // before it first waits. A second send right after this finds the files gone.
    onSent();
  };
  /** It was written before this message box was there, and is no part of the draft. */
  const sendAhead = (text: string, files: readonly DraftFile[]) =>
    hand({ content: { ...emptyContent, text }, files, leavesDraft: true });
  return { canSend, send, sendAhead };
}
