// What goes along with the text: a reply's target, files and quotes.

import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { ReplyTarget } from "@orvane/protocol/records/drafts";
import { Reply, X } from "lucide-react";
import type { ReactNode } from "react";
import { leavesWhenPressed } from "../../design/focus.ts";
import { SaidLine } from "../../design/said-line.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import type { QuoteItem } from "./quotes.ts";

/**
 * Draws the reply header and the list of quotes that go with a message, and builds the same
 * context as one string. Both components pass their text through one piece that becomes a button
 * when there is a message to jump to. No state is held here: removing, cancelling and jumping all
 * go out through callbacks, and the caller passes in the new quotes or reply.
 */
type JumpToMessage = ((messageId: string) => void) | undefined;

/**
 * The icon inside gets its size from the svg selector here, so the buttons pass it no class.
 * `shrink-0` keeps the button whole while the text beside it is cut.
 */
const closeButton =
  "flex size-6 shrink-0 items-center justify-center rounded-md text-muted-foreground hover:bg-accent hover:text-foreground [&_svg]:size-3.5";

interface JumpTextProps {
  readonly messageId: string | null;
  readonly onJumpToMessage: JumpToMessage;
  readonly children: ReactNode;
}

function JumpText({ messageId, onJumpToMessage, children }: JumpTextProps) {
  const { t } = useI18n();
  // Without a target or a handler the text stays a plain span, so nobody can focus a button that
  // does nothing.
  if (!messageId || !onJumpToMessage)
    return <span className="min-w-0 grow truncate">{children}</span>;
  return (
    <button
      type="button"
      title={t("desktop.composer.jump_to_message")}
      onClick={() => onJumpToMessage(messageId)}
      className="min-w-0 grow truncate text-left hover:text-foreground"
    >
      {children}
    </button>
  );
}

/**
 * Text that is nothing but markup would strip to an empty string; the raw text then stands in, so
 * a quote doesn't lose its line.
 */
const plainLine = (text: string) => stripPreviewMarkup(text) || text;

interface QuoteStripProps {
  readonly quotes: readonly QuoteItem[];
  /**
   * Takes the quote's own `id`, not its `messageId`, which may be null.
   */
  readonly onRemove: (id: string) => void;
  readonly onJumpToMessage?: JumpToMessage;
}

export function QuoteStrip({ quotes, onRemove, onJumpToMessage }: QuoteStripProps) {
  const { t } = useI18n();
  if (quotes.length === 0) return null;
  return (
    <ul className="flex flex-col px-3">
      {quotes.map(({ id, text, messageId, senderName }) => {
        // Used twice: as the visible text, and as the description that tells apart remove buttons
        // with the same label.
        const line = plainLine(text);
        return (
          <li key={id} className="flex h-7 items-center gap-2 text-muted-foreground text-ui">
            <span className="h-4 w-0.5 shrink-0 rounded-full bg-input" />
            <JumpText messageId={messageId} onJumpToMessage={onJumpToMessage}>
              {senderName ? <SaidLine name={`${senderName}:`}>{line}</SaidLine> : line}
            </JumpText>
            <button
              {...leavesWhenPressed}
              type="button"
              aria-label={t("desktop.composer.remove_quote")}
              aria-description={line}
              onClick={() => onRemove(id)}
              className={closeButton}
            >
              <X />
            </button>
          </li>
        );
      })}
    </ul>
  );
}

/** Whoever comes to the text hears what it answers and quotes. */
export function useContextWords(
  replyTo: ReplyTarget | null,
  quotes: readonly QuoteItem[],
): string | undefined {
  const { t } = useI18n();
  const name = t("desktop.message.quote");
  const words = quotes.map(({ text }) => t("desktop.message.row", { name, text: plainLine(text) }));
  // Put in front after the quotes are mapped: a reply with two quotes gives three lines, the reply
  // first.
  if (replyTo)
    words.unshift(
      `${t("desktop.composer.replying_to", { name: replyTo.sender_name })} ${replyTo.excerpt}`,
    );
  // With no reply and no quotes the join gives an empty string, which becomes undefined.
  return words.join("\n") || undefined;
}

interface ReplyHeaderProps {
  /**
   * Never null here, unlike in `useContextWords`: the caller draws the header only while there is
   * a reply.
   */
  readonly replyTo: ReplyTarget;
  readonly onCancel: () => void;
  readonly onJumpToMessage?: JumpToMessage;
}

export function ReplyHeader({ replyTo, onCancel, onJumpToMessage }: ReplyHeaderProps) {
  const { t } = useI18n();
  return (
    <div className="flex h-8 items-center gap-2 border-b px-3 text-muted-foreground text-ui">
      <Reply className="size-4 shrink-0" />
      <JumpText messageId={replyTo.message_id} onJumpToMessage={onJumpToMessage}>
        <SaidLine
          name={
            <b className="font-medium text-foreground">
              {t("desktop.composer.replying_to", { name: replyTo.sender_name })}
            </b>
          }
        >
          {replyTo.excerpt}
        </SaidLine>
      </JumpText>
      <button
        {...leavesWhenPressed}
        type="button"
        aria-label={t("desktop.composer.cancel_reply")}
        onClick={onCancel}
        className={closeButton}
      >
        <X />
      </button>
    </div>
  );
}
