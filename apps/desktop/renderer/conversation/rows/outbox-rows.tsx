// What the user sent and the service has not confirmed yet.

import { parseUiSubmit } from "@orvane/protocol/cards/form-submission";
import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import type { AvatarValue } from "@orvane/protocol/records/avatar";
import type { ReplyTarget } from "@orvane/protocol/records/drafts";
import type { GroupMessage, OutboxAttachment, OutboxItem } from "@orvane/protocol/records/messages";
import { CircleAlert, Reply } from "lucide-react";
import { UiSubmittedChip } from "../../cards/submitted-chip.tsx";
import { imageAvatar } from "../../data/avatar-image.ts";
import { outboxText } from "../../data/errors.ts";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { MessageWaits, SendFailedBadge, SendingSpinner } from "../../design/message-status.tsx";
import { SaidLine } from "../../design/said-line.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { MessageProse } from "../../prose/message-prose.tsx";
import type { MessageRowCallbacks } from "../blocks/row-callbacks.ts";
import { OutboxAttachmentPreviews } from "../files/message-attachments.tsx";
import { MessageHoverRail } from "../timeline/hover-rail.tsx";
import { isOwnMessage } from "./group-row.tsx";
import { PersonAvatar, SenderKindIcon } from "./person-avatar.tsx";
import { bubbleWidth, rowGap } from "./row-frame.tsx";

/**
 * The row callbacks take an AttachmentOpenRequest, so a preview's file passes through here first.
 * Null for the path or the computer becomes undefined, which is what the optional fields take.
 */
function outboxFile(file: OutboxAttachment): AttachmentOpenRequest {
  return {
    url: file.url,
    name: file.name,
    mimeType: file.mime_type,
    sizeBytes: file.size_bytes,
    localPath: file.local_path ?? undefined,
    computerId: file.computer_id ?? undefined,
  };
}

interface OutboxProps {
  readonly outboxItem: OutboxItem;
  readonly rows: MessageRowCallbacks;
  readonly onRetryOutbox?: (localId: string) => void;
  readonly onDeleteOutbox?: (localId: string) => void;
}

/**
 * Turns the status into one indicator, or into nothing once the item is sent. Sent, sending and
 * waiting return early, so whatever status is left is drawn as a failure; a new status needs its
 * own line before that.
 */
function OutboxStatus({
  outboxItem,
  onRetryOutbox,
  onDeleteOutbox,
  size = 15,
}: Omit<OutboxProps, "rows"> & { readonly size?: number }) {
  const { t } = useI18n();
  const { local_id: localId, status, error } = outboxItem;
  const text = outboxText(t, outboxItem);
  // Stays undefined when no handler was given, so the badges can tell that from a handler that
  // would do nothing.
  const onDelete = onDeleteOutbox && (() => onDeleteOutbox(localId));
  if (status === "sent") return null;
  if (status === "sending") return <SendingSpinner size={size} label={text} />;
  if (status === "waiting") return <MessageWaits text={text} onDelete={onDelete} />;
  // Nothing is left of that file to try again with.
  const retry = error?.code === "file_lost" ? undefined : onRetryOutbox;
  // A lost file leaves retry undefined here, while deleting is still handed on.
  return (
    <SendFailedBadge
      errorMessage={text}
      onRetry={retry && (() => retry(localId))}
      onDelete={onDelete}
    />
  );
}

function ReplyToLine({ replyTo }: { readonly replyTo: ReplyTarget }) {
  return (
    <p className="flex items-center gap-1.5 text-muted-foreground text-ui">
      <Reply className="size-3.5 shrink-0" />
      <SaidLine name={`${replyTo.sender_name}:`}>{replyTo.excerpt}</SaidLine>
    </p>
  );
}

/**
 * Draws the text, then the attachments. Empty content draws no prose at all, which
 * OutboxMessageRow relies on when it blanks the content of a submitted form.
 */
function OutboxBody({ outboxItem, rows }: Pick<OutboxProps, "outboxItem" | "rows">) {
  const { content, entities, attachments_preview: files } = outboxItem;
  return (
    <>
      {content && (
        <MessageProse
          content={content}
          variant="human"
          entities={entities}
          isOwnMessage
          currentWorkspaceId={rows.currentWorkspaceId}
          onNavigateLink={rows.onNavigateLink}
          onOpenImage={rows.onOpenFile}
        />
      )}
      <OutboxAttachmentPreviews
        attachments={files}
        localMachineComputerId={rows.localMachineComputerId}
        onOpenAttachment={(file) => rows.onOpenFile(outboxFile(file))}
        onDownloadAttachment={(file) => rows.onDownloadFile(outboxFile(file))}
        onRevealLocalFile={(file) => rows.onRevealLocalFile(outboxFile(file))}
      />
    </>
  );
}

/**
 * The row stands at the right edge, with the status before the bubble. What isn't outboxItem or
 * rows is collected in actions and reaches OutboxStatus unchanged.
 */
export function OutboxMessageRow({ outboxItem, rows, ...actions }: OutboxProps) {
  const { content, reply_to: replyTo } = outboxItem;
  // Content that parses as a form submission is drawn as a chip without the bubble's background.
  // OutboxBody then gets a copy with empty content, or the raw submission would stand below the
  // chip as prose; the attachments and the reply line are still drawn.
  const submission = parseUiSubmit(content);
  return (
    <div className={mergeClassNames("flex flex-col items-end", rowGap("dm-turn"))}>
      <div className={mergeClassNames("flex items-center justify-end gap-2", bubbleWidth)}>
        <OutboxStatus outboxItem={outboxItem} {...actions} />
        <div
          className={mergeClassNames(
            "flex min-w-0 flex-col gap-2 text-prose",
            !submission && "rounded-2xl rounded-br-md bg-bubble px-3.5 py-2",
          )}
        >
          {replyTo && <ReplyToLine replyTo={replyTo} />}
          {submission && <UiSubmittedChip submission={submission} />}
          <OutboxBody
            outboxItem={submission ? { ...outboxItem, content: "" } : outboxItem}
            rows={rows}
          />
        </div>
      </div>
    </div>
  );
}

interface GroupOutboxRowProps extends OutboxProps {
  readonly viewerName: string;
  readonly viewerAvatar?: AvatarValue | null;
  /** The row above is the user's own. */
  readonly continues?: boolean;
  /** The rail is as wide as beside the messages above. */
  readonly rightRail: "wide" | "narrow";
}

/**
 * A row that continues the user's own run drops the avatar and the name line, but keeps the empty
 * avatar column so that its text lines up with the row above.
 */
function GroupOutboxRow({
  outboxItem,
  rows,
  viewerName,
  viewerAvatar = null,
  continues = false,
  rightRail,
  ...actions
}: GroupOutboxRowProps) {
  const { reply_to: replyTo, status } = outboxItem;
  // Built once and placed once: in the name line, or at the end of the text when a continuing row
  // has no name line.
  const indicator = <OutboxStatus outboxItem={outboxItem} size={14} {...actions} />;
  // Whatever hasn't failed is drawn paler; a failed row stands at full strength.
  return (
    <div
      className={mergeClassNames(
        "flex gap-3",
        rowGap(continues ? "group-run" : "group-turn"),
        status !== "failed" && "opacity-80",
      )}
    >
      <div className="w-8 shrink-0">
        {!continues && <PersonAvatar name={viewerName} avatar={viewerAvatar} />}
      </div>
      <div className="flex min-w-0 grow flex-col gap-1.5 text-prose">
        {!continues && (
          <div className="flex h-5 items-center gap-1.5">
            <b className="truncate font-semibold text-ui">{viewerName}</b>
            <SenderKindIcon kind="human" />
            {indicator}
          </div>
        )}
        {replyTo && (
          <button
            type="button"
            onClick={() => rows.onJumpToMessage(replyTo.message_id)}
            className="text-left hover:text-foreground"
          >
            <ReplyToLine replyTo={replyTo} />
          </button>
        )}
        <div className="flex items-end gap-2">
          <div className="flex min-w-0 flex-col gap-2">
            <OutboxBody outboxItem={outboxItem} rows={rows} />
          </div>
          {continues && indicator}
        </div>
      </div>
      <MessageHoverRail size={rightRail} spacerOnly />
    </div>
  );
}

interface GroupOutboxProps extends Omit<OutboxProps, "outboxItem"> {
  readonly outbox: readonly OutboxItem[];
  /** The newest message above. */
  readonly last: GroupMessage | null;
  readonly rightRail: "wide" | "narrow";
}

/**
 * Draws the outbox below a group's messages under the viewer's name. An empty outbox gives an
 * empty array, so nothing is drawn.
 */
export function GroupOutbox({ outbox, last, ...row }: GroupOutboxProps) {
  const viewer = useWorkspaceIdentity();
  // A system event never counts as the user's own, nor does an empty group, so the first outbox
  // row then shows the face and name.
  const isOwn = last !== null && !last.system_event && isOwnMessage(last, row.rows);
  // Only the first row depends on isOwn. Three items below someone else's message get continues as
  // false, true, true; below the user's own, it is true for all three. An empty name gives way to
  // the email address.
  return outbox.map((item, index) => (
    <GroupOutboxRow
      key={item.local_id}
      outboxItem={item}
      viewerName={viewer?.name || viewer?.email || ""}
      viewerAvatar={imageAvatar(viewer?.avatar_url)}
      continues={index > 0 || isOwn}
      {...row}
    />
  ));
}

interface UnsentBannerProps {
  readonly count?: number;
  readonly onClick: () => void;
}

/**
 * A count of 1, the default, shows the text alone; 3 adds " (3)". The banner draws itself for any
 * count, so the caller decides when it stands there.
 */
export function UnsentBanner({ count = 1, onClick }: UnsentBannerProps) {
  const { t } = useI18n();
  return (
    <button
      type="button"
      onClick={onClick}
      className="mx-auto mt-2 flex h-7 shrink-0 items-center gap-1.5 rounded-full bg-destructive-soft px-3 font-medium text-destructive text-xs"
    >
      <CircleAlert className="size-3.5" />
      {t("desktop.chat.unsent_banner")}
      {count > 1 && ` (${count})`}
    </button>
  );
}
