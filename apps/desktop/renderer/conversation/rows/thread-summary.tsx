/*
 * Draws the button that sums up a message's thread: the number of replies, the time of the last
 * one and a line for each of the latest. All of it is read from the message itself, and a click
 * hands that same message to `onOpen`.
 */
import { lineBeginning } from "@orvane/protocol/cut-text";
import type { GroupMessage } from "@orvane/protocol/records/messages";
import { useTurnErrorText } from "../../data/errors.ts";
import { SaidLine } from "../../design/said-line.tsx";
import { dayParts } from "../../i18n/format.ts";
import { useToday } from "../../i18n/here-and-now.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { replyPreviewText } from "./group-text.ts";
import { notQuoted } from "./row-frame.tsx";

interface ThreadSummaryProps {
  readonly message: GroupMessage;
  readonly onOpen: (message: GroupMessage) => void;
}

export function ThreadSummary({ message, onOpen }: ThreadSummaryProps) {
  const { t, formatDateTime } = useI18n();
  const today = useToday();
  const errorText = useTurnErrorText();
  // The defaults stand in for fields that are undefined, so a message without thread fields counts
  // as having no replies.
  const {
    reply_count: count = 0,
    last_reply_at: lastReply,
    latest_replies: replies = [],
  } = message;
  // Has to stay below the hooks: React needs the same ones on each draw, also when the count goes
  // from 0 to 1.
  if (count === 0) return null;
  return (
    <button
      {...notQuoted}
      type="button"
      onClick={() => onOpen(message)}
      className="w-fit max-w-[min(36rem,100%)] rounded-lg border px-3 py-1.5 text-left text-ui hover:bg-accent/60"
    >
      <span className="block font-medium text-link">
        {t("settings.chat.group_thread_replies", { count })}
        {lastReply && (
          <span className="font-normal text-muted-foreground">
            {" "}
            ·{" "}
            {formatDateTime(lastReply, {
              ...dayParts(new Date(lastReply), new Date(today)),
              hour: "2-digit",
              minute: "2-digit",
            })}
          </span>
        )}
      </span>
      {replies.map(({ sender, content, error }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a reply is its place
        <span key={index} className="block text-muted-foreground">
          <SaidLine
            name={
              <b className="font-medium text-foreground">
                {sender || t("settings.chat.group_former_member")}
              </b>
            }
          >
            {lineBeginning(replyPreviewText(errorText(content, error)))}
          </SaidLine>
        </span>
      ))}
    </button>
  );
}
