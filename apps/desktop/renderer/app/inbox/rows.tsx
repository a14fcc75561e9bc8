/*
 * Draws the list row of each of three kinds of conversation: an agent session, a direct one
 * between people, and a group. Each row component turns its record into a name, an avatar, a
 * badge, a short time and a preview, and hands them to the frame the rows share. What the record
 * says is stripped of markup or taken as a ready line, then shortened to one common limit. The
 * rows keep no state of their own: `active` and `status` come from the caller, and a click goes
 * back through `onOpen`.
 */
import { lineBeginning } from "@orvane/protocol/cut-text";
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type {
  DirectInboxRow,
  GroupInboxRow,
  InboxRow,
  SessionInboxRow,
} from "@orvane/protocol/records/inbox";
import { useTurnErrorText } from "../../data/errors.ts";
import type { RowStatus } from "../../data/inbox-rows.ts";
import { AgentAvatar, Avatar } from "../../design/avatar/avatar.tsx";
import { ConversationKindBadge } from "../../design/kind-badge.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { useShortTimeLabel } from "../../i18n/short-time.ts";
import { MentionText } from "../../prose/mentions/mention-text.tsx";
import { type MentionPiece, splitMentionPieces } from "../../prose/mentions/pieces.ts";
import { RowMarks, RowText, SidebarRowButton } from "./row-frame.tsx";

/** No row shows more, and whoever listens would hear all of it in each. */
const LONGEST_PREVIEW = 80;

/**
 * Markup is stripped before the cut, so the limit is spent on text that is shown and no markup is
 * cut in half.
 */
const plainPreview = (text: string, by?: "person") =>
  lineBeginning(stripPreviewMarkup(text, by), LONGEST_PREVIEW);

/**
 * A ready `line` wins and is only shortened, not stripped. An empty or absent one falls back to
 * the preview, which is stripped first.
 */
const lineOf = ({ line, preview }: InboxRow, by?: "person") =>
  line ? lineBeginning(line, LONGEST_PREVIEW) : plainPreview(preview, by);

/**
 * Shortens a text made of pieces with one budget for all of them. Text pieces are cut to what is
 * left, but a mention is kept whole, so the result can run over the limit: after 70 characters of
 * text, a mention of 15 still goes in, `left` becomes -5, and whatever follows is dropped.
 */
function firstPieces(pieces: readonly MentionPiece[]): readonly MentionPiece[] {
  let left = LONGEST_PREVIEW;
  return pieces.flatMap((piece) => {
    if (left <= 0) return [];
    const text = piece.type === "text" ? lineBeginning(piece.text, left) : piece.text;
    // The uncut length is taken off, so a text piece longer than the rest of the budget brings it
    // below zero and ends the line there.
    left -= piece.text.length;
    return [{ ...piece, text }];
  });
}

interface RowProps<Row> {
  readonly row: Row;
  readonly active: boolean;
  readonly status: RowStatus | null;
  readonly onOpen: () => void;
}

export function ArchivedBadge() {
  const { t } = useI18n();
  return (
    <span className="shrink-0 rounded bg-muted px-1 text-[0.6875rem] text-muted-foreground">
      {t("settings.agents.badge_archived")}
    </span>
  );
}

interface SessionRowProps extends RowProps<SessionInboxRow> {
  readonly runtimeKind: string;
  readonly archived?: boolean;
}

/**
 * An archived session is drawn quietly: no unread mark, no busy avatar, no pin, a grey title and
 * avatar; only the muted bell stays. The preview is the first of these that applies: the note that
 * an answer is awaited, the error or the last line, the session's title, and at the end the word
 * for an untitled one.
 */
export function SessionRow({
  row,
  runtimeKind,
  active,
  status,
  onOpen,
  archived = false,
}: SessionRowProps) {
  const { t } = useI18n();
  const timeLabel = useShortTimeLabel();
  const errorText = useTurnErrorText();
  const unread = row.unread && !archived;
  // A local runtime decides the badge before the channel is looked at, so a local session never
  // gets the "human" badge. If neither case holds, the value is false and React draws nothing.
  const badge =
    runtimeKind === "local" ? (
      <ConversationKindBadge kind="local" />
    ) : (
      row.channel === "feishu" && <ConversationKindBadge kind="human" />
    );
  return (
    <SidebarRowButton active={active} onOpen={onOpen}>
      <AgentAvatar
        name={row.agent.name}
        avatar={row.agent.avatar}
        size="md"
        busy={row.running && !archived}
        className={archived ? "opacity-60 grayscale" : ""}
      />
      <RowText
        title={row.agent.name}
        mutedTitle={archived}
        badge={
          <>
            {archived && <ArchivedBadge />}
            {badge}
          </>
        }
        time={timeLabel(row.last_activity_at)}
        unread={unread}
        status={status}
        preview={
          row.asking
            ? t("desktop.conversation.waiting_for_answer")
            : (row.preview_error
                ? plainPreview(errorText(row.preview, row.preview_error))
                : lineOf(row)) ||
              plainPreview(row.title ?? "") ||
              t("settings.threads.untitled")
        }
        indicators={<RowMarks pinned={row.pinned && !archived} muted={row.muted} unread={unread} />}
      />
    </SidebarRowButton>
  );
}

interface DirectRowProps extends RowProps<DirectInboxRow> {
  /** Where the name looks like another one. */
  readonly address: string | undefined;
}

/**
 * The address takes the place of the kind badge instead of standing beside it, so a row shows one
 * or the other.
 */
export function DirectRow({ row, address, active, status, onOpen }: DirectRowProps) {
  const { t } = useI18n();
  const timeLabel = useShortTimeLabel();
  const { name: known, image } = row.peer;
  // An empty name is treated like a missing one, hence `||` and not `??`.
  const name = known || t("settings.chat.group_former_member");
  return (
    <SidebarRowButton active={active} onOpen={onOpen}>
      <Avatar
        name={name}
        avatar={image ? { kind: "image", value: image, color: null } : null}
        size="md"
        fallback="person"
      />
      <RowText
        title={name}
        badge={
          address ? (
            <span className="truncate text-muted-foreground text-xs">{address}</span>
          ) : (
            <ConversationKindBadge kind="human" />
          )
        }
        time={timeLabel(row.last_activity_at)}
        unread={row.unread}
        status={status}
        preview={lineOf(row, "person") || t("settings.chat.group_no_messages")}
        indicators={<RowMarks pinned={row.pinned} muted={row.muted} unread={row.unread} />}
      />
    </SidebarRowButton>
  );
}

interface GroupRowProps extends RowProps<GroupInboxRow> {
  readonly visibility: "public" | "private" | undefined;
  readonly viewerUserId: string | undefined;
}

/**
 * A question that waits for an answer goes before everything that was said, so the preview is not
 * even built then.
 */
export function GroupRow({ row, visibility, viewerUserId, active, status, onOpen }: GroupRowProps) {
  const { t } = useI18n();
  const timeLabel = useShortTimeLabel();
  return (
    <SidebarRowButton active={active} onOpen={onOpen}>
      <Avatar name={row.name} avatar={row.avatar} size="md" fallback="room" />
      <RowText
        title={row.name}
        badge={<ConversationKindBadge kind="group" visibility={visibility} />}
        time={timeLabel(row.last_activity_at)}
        unread={row.unread}
        status={status}
        preview={
          row.asking ? (
            t("desktop.conversation.waiting_for_answer")
          ) : (
            <GroupPreview row={row} viewerUserId={viewerUserId} />
          )
        }
        indicators={<RowMarks pinned={row.pinned} muted={row.muted} unread={row.unread} />}
      />
    </SidebarRowButton>
  );
}

/**
 * Chooses what a group row says, in this order: an unread thread reply, the error of the last
 * turn, the message with its mentions, the ready line, and the words for an empty group. The
 * first, fourth and fifth go to `MentionText` as its fallback, and only the message itself becomes
 * pieces.
 */
function GroupPreview({ row, viewerUserId }: Pick<GroupRowProps, "row" | "viewerUserId">) {
  const { t } = useI18n();
  const errorText = useTurnErrorText();
  const { preview_sender: sender } = row;
  // What was said last in a thread stands there until it is seen.
  const reply = row.unread && plainPreview(row.latest_reply?.preview ?? "");
  // An unread reply hides the error. Once the row is read, `reply` is false and the error can show
  // again.
  const error = reply ? null : row.preview_error;
  const isOwnMessage = sender?.kind === "user" && sender.id === viewerUserId;
  // Pieces are left empty whenever something else is to be shown, because they would compete with
  // the fallback. A ready line is enough only if the preview has no entities; with entities the
  // preview is split, so that its mentions can be drawn as such.
  const pieces =
    reply || error || (row.line && row.preview_entities.length === 0)
      ? []
      : splitMentionPieces(row.preview, row.preview_entities, {
          viewerUserId,
          isOwnMessage,
          // People and agents are stripped by different rules, and a message without a known
          // sender counts as an agent's.
          clean: (text) => stripPreviewMarkup(text, sender?.kind === "user" ? "person" : "agent"),
        });
  // Where a mention is already drawn as a pill, the words that say the viewer was mentioned are
  // left out.
  const hasPill = pieces.some((piece) => piece.type === "mention" && piece.entity.pill);
  const empty = t("settings.chat.group_no_messages");
  return (
    <>
      {row.mentioned && !hasPill && (
        <span className="text-mention">{t("settings.chat.group_mentioned")} </span>
      )}
      {error ? (
        plainPreview(errorText(row.preview, error)) || empty
      ) : (
        <MentionText pieces={firstPieces(pieces)} fallback={reply || lineOf(row) || empty} />
      )}
    </>
  );
}
