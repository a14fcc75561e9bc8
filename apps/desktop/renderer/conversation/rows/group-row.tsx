// The flat rows of groups.

import { MessageSquareText, Reply, UserPlus, UsersRound } from "lucide-react";
import { memo, type ReactNode, useState } from "react";
import type { GroupMessage } from "../../../shared/records/messages.ts";
import { GenerativeUiCard } from "../../cards/card/generative-card.tsx";
import { specHasRoute } from "../../cards/spec/contents.ts";
import { useTurnErrorText } from "../../data/errors.ts";
import { toMediaUrl } from "../../data/media-url.ts";
import { cutText } from "../../data/text-preview.ts";
import { AgentAvatar, Avatar } from "../../design/avatar/avatar.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { shortcutText } from "../../design/keys.ts";
import { ConversationKindBadge } from "../../design/kind-badge.tsx";
import { TooltipHint } from "../../design/tooltip.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { hoverButton } from "../blocks/copy-message.tsx";
import { CreditsStopNotice, ErrorRecoveryHint, NoticeBlockView } from "../blocks/notices.tsx";
import { ImageGrid } from "../files/image-grid.tsx";
import { AttachmentBlockView } from "../files/message-attachments.tsx";
import { AgentPopover } from "../people/agent-card.tsx";
import { PersonPopover } from "../people/person-card.tsx";
import { MessageProse } from "../prose/message-prose.tsx";
import { MapsPlaceEmbed } from "../prose/place-embed.tsx";
import { useClockTime } from "./days.ts";
import { groupSenderKey, replyPreviewText } from "./group-text.ts";
import type { MessageRowCallbacks } from "./row-callbacks.ts";
import { MessageReactions, notQuoted, RowHoverActions, rowGap } from "./row-frame.tsx";

const FOLDED_ABOVE = 1200;
/** What the user unfolded stays so until the page goes. */
const expandedGroupMessages = new Set<string>();

export interface GroupMessageRowProps {
  readonly message: GroupMessage;
  /** The row above, on the same day. */
  readonly prev: GroupMessage | null;
  readonly quoted: GroupMessage | null;
  readonly senderBadge?: "local" | "human" | undefined;
  readonly onReplyMessage?: ((message: GroupMessage) => void) | undefined;
  /** Absent inside a thread. */
  readonly onOpenThread?: ((message: GroupMessage) => void) | undefined;
  readonly threadOpen?: boolean;
  readonly rows: MessageRowCallbacks;
  readonly keyBar?: ReactNode;
}

export const GroupMessageRow = memo(function GroupMessageRow(props: GroupMessageRowProps) {
  const { message, prev, quoted, senderBadge, onReplyMessage, onOpenThread, rows, keyBar } = props;
  const { threadOpen = false } = props;
  const { t } = useI18n();
  const clockTime = useClockTime();
  const errorText = useTurnErrorText();
  const { sender } = message;
  if (message.system_event) return <MemberJoinedRow message={message} flush={!prev} />;
  const name = sender.name || t("settings.chat.group_former_member");
  const isTurnStart =
    !prev || Boolean(prev.system_event) || groupSenderKey(prev.sender) !== groupSenderKey(sender);
  const flush = !prev || Boolean(prev.system_event);
  const isAfterThread = onOpenThread && (prev?.reply_count ?? 0) > 0;
  const gap = flush
    ? "flush"
    : isAfterThread
      ? "after-thread"
      : isTurnStart
        ? "group-turn"
        : "group-run";
  return (
    <div
      data-message-id={message.id}
      data-sender-name={name}
      aria-current={threadOpen || undefined}
      className={mergeClassNames(
        "group/row relative flex gap-3",
        rowGap(gap),
        threadOpen &&
          "before:-inset-x-[50vw] before:absolute before:inset-y-0 before:top-[calc(var(--row-gap)/2)] before:-z-1 before:bg-muted",
      )}
    >
      <div {...notQuoted} className="w-8 shrink-0">
        {isTurnStart && <SenderFace message={message} name={name} rows={rows} />}
      </div>
      <div className="flex min-w-0 grow flex-col gap-1.5 pr-16 text-prose">
        {isTurnStart && (
          <div {...notQuoted} className="flex h-5 items-center gap-1.5">
            <b className="truncate font-semibold text-ui">{name}</b>
            {senderBadge && <ConversationKindBadge kind={senderBadge} />}
            <time
              dateTime={message.created_at}
              className="text-faint-foreground text-xs tabular-nums"
            >
              {clockTime(message.created_at)}
            </time>
          </div>
        )}
        {quoted && (
          <button
            {...notQuoted}
            type="button"
            onClick={() => rows.onJumpToMessage(quoted.id)}
            className="flex items-center gap-1.5 text-left text-muted-foreground text-ui hover:text-foreground"
          >
            <Reply className="size-3.5 shrink-0" />
            <span className="truncate">
              {quoted.sender.name}: {cutText(errorText(quoted.content, quoted.error), 80)}
            </span>
          </button>
        )}
        <FoldedBody message={message}>
          <GroupBody message={message} name={name} rows={rows} />
        </FoldedBody>
        {Boolean(message.ui) && (
          <GenerativeUiCard
            spec={message.ui}
            id={message.id}
            htmlSrc={(number) => rows.cardSrc(message.id, number)}
            currentWorkspaceId={rows.currentWorkspaceId}
            onNavigateLink={rows.onNavigateLink}
          />
        )}
        <GroupFiles message={message} rows={rows} />
        <MessageReactions message={message} rows={rows} />
        {onOpenThread && <ThreadSummary message={message} onOpen={onOpenThread} />}
      </div>
      <RowHoverActions
        message={message}
        rows={rows}
        keyBar={keyBar}
        className="absolute top-[calc(var(--row-gap)-8px)] right-0 z-10"
      >
        {onReplyMessage && (
          <TooltipHint content={t("desktop.message.reply")} shortcut={shortcutText("messageReply")}>
            <button
              type="button"
              aria-label={t("desktop.message.reply")}
              onClick={() => onReplyMessage(message)}
              className={hoverButton}
            >
              <Reply />
            </button>
          </TooltipHint>
        )}
        {onOpenThread && !message.thread_root_id && (
          <TooltipHint
            content={t("settings.chat.group_open_thread")}
            shortcut={shortcutText("messageThread")}
          >
            <button
              type="button"
              aria-label={t("settings.chat.group_open_thread")}
              onClick={() => onOpenThread(message)}
              className={hoverButton}
            >
              <MessageSquareText />
            </button>
          </TooltipHint>
        )}
      </RowHoverActions>
    </div>
  );
});

interface ThreadSummaryProps {
  readonly message: GroupMessage;
  readonly onOpen: (message: GroupMessage) => void;
}

function ThreadSummary({ message, onOpen }: ThreadSummaryProps) {
  const { t, formatDateTime } = useI18n();
  const errorText = useTurnErrorText();
  const {
    reply_count: count = 0,
    last_reply_at: lastReply,
    latest_replies: replies = [],
  } = message;
  if (count === 0) return null;
  const time = {
    month: "short",
    day: "numeric",
    hour: "2-digit",
    minute: "2-digit",
    hourCycle: "h23",
  } as const;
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
            · {formatDateTime(lastReply, time)}
          </span>
        )}
      </span>
      {replies.map(({ sender, content, error }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a reply is its place
        <span key={index} className="block truncate text-muted-foreground">
          <b className="font-medium text-foreground">
            {sender || t("settings.chat.group_former_member")}
          </b>{" "}
          {cutText(
            replyPreviewText(errorText(content, error as { readonly code: string } | null)),
            80,
          )}
        </span>
      ))}
    </button>
  );
}

interface GroupPartProps {
  readonly message: GroupMessage;
  readonly name: string;
  readonly rows: MessageRowCallbacks;
}

function SenderFace({ message: { sender }, name, rows }: GroupPartProps) {
  const button = (face: ReactNode) => (
    <button type="button" aria-label={name}>
      {face}
    </button>
  );
  if (sender.kind === "agent") {
    const agent = rows.lookupAgent(sender.id, sender.name);
    const face = <AgentAvatar name={name} avatar={sender.avatar ?? agent?.avatar} size="sm" />;
    if (!agent) return face;
    return (
      <AgentPopover
        agent={agent}
        trigger={button(face)}
        onMessageAgent={rows.onMessageAgent}
        onOpenAgentProfile={rows.onOpenAgentProfile}
      />
    );
  }
  const face = <Avatar name={name} avatar={sender.avatar} size="sm" fallback="person" />;
  return (
    <PersonPopover
      userId={sender.id}
      name={name}
      image={sender.avatar?.kind === "image" ? sender.avatar.value : null}
      actions={rows.people}
      trigger={sender.id ? button(face) : face}
    />
  );
}

function FoldedBody({
  message,
  children,
}: {
  readonly message: GroupMessage;
  readonly children: ReactNode;
}) {
  const { t } = useI18n();
  const [expanded, setExpanded] = useState(() => expandedGroupMessages.has(message.id));
  const folded =
    !expanded && message.sender.kind === "agent" && message.content.length > FOLDED_ABOVE;
  if (!folded) return children;
  return (
    <>
      <div className="max-h-64 overflow-hidden [mask-image:linear-gradient(#000_70%,transparent)]">
        {children}
      </div>
      <button
        type="button"
        data-fold-expand=""
        onClick={() => {
          expandedGroupMessages.add(message.id);
          setExpanded(true);
        }}
        className="self-start text-link hover:underline"
      >
        {t("settings.chat.group_expand")}
      </button>
    </>
  );
}

function GroupBody({ message, name, rows }: GroupPartProps) {
  const { t } = useI18n();
  const errorText = useTurnErrorText();
  const { sender, agent_sends: sends = [], group_posts: posts = [], error } = message;
  const { currentWorkspaceId, onNavigateLink } = rows;
  const isAgent = sender.kind === "agent";
  if (sends.length > 0 || posts.length > 0) {
    const targets = sends.map(({ agent_id: agentId, callsign, session_id: sessionId }) => ({
      agentId,
      callsign,
      ...(sessionId && { sessionId }),
    }));
    return (
      <div className="flex flex-col gap-1">
        {targets.length > 0 && (
          <NoticeBlockView
            block={{ type: "notice", key: "sent_to_agents", targets }}
            {...{ currentWorkspaceId, onNavigateLink }}
          />
        )}
        {posts.map((post, index) =>
          "private" in post ? (
            // biome-ignore lint/suspicious/noArrayIndexKey: a post is its place
            <p key={index} className="flex items-center gap-1.5 text-muted-foreground text-ui">
              <UsersRound className="size-4" /> {t("settings.threads.sent_to_private_group_notice")}
            </p>
          ) : (
            <NoticeBlockView
              key={post.group_id}
              block={{
                type: "notice",
                key: "sent_to_group",
                post: {
                  groupId: post.group_id,
                  groupName: post.group_name,
                  ...(post.seq !== undefined && { seq: post.seq }),
                },
              }}
              {...{ currentWorkspaceId, onNavigateLink }}
            />
          ),
        )}
      </div>
    );
  }
  if (error?.code === "credits_depleted") {
    return <CreditsStopNotice agentName={isAgent ? name : undefined} onTopUp={rows.onTopUp} />;
  }
  const text = errorText(message.content, error);
  return (
    <>
      {text && (
        <MessageProse
          content={text}
          variant={isAgent ? "agent" : "human"}
          entities={error ? undefined : message.entities}
          viewerUserId={rows.viewerUserId}
          isOwnMessage={!isAgent && sender.id === rows.viewerUserId}
          personProfile={rows.people}
          agentProfile={rows}
          currentWorkspaceId={currentWorkspaceId}
          onNavigateLink={onNavigateLink}
          onOpenImage={rows.onOpenFile}
        />
      )}
      {isAgent && !error && !specHasRoute(message.ui) && <MapsPlaceEmbed text={text} />}
      {isAgent && error?.recovery_hint && <ErrorRecoveryHint surface="group" />}
    </>
  );
}

function GroupFiles({ message, rows }: Pick<GroupPartProps, "message" | "rows">) {
  const { t } = useI18n();
  const { images = [], files = [] } = message.attachments ?? {};
  const pictures = images.map(({ id, url, alt, size }, index) => ({
    id: id ?? `${message.id}-img-${index}`,
    url: toMediaUrl(url),
    name: alt || url.split("?", 1)[0]?.split("/").at(-1) || t("settings.threads.attachment_file"),
    sizeBytes: size,
  }));
  return (
    <>
      <ImageGrid
        images={pictures}
        onOpenImage={({ url, name, sizeBytes }) =>
          rows.onOpenFile({ url, name, kind: "image", sizeBytes })
        }
      />
      {files.map(({ url, name, size }) => (
        <AttachmentBlockView
          key={url}
          block={{ name, url, size: "" }}
          variant="agent"
          sizeBytes={size}
          onOpen={rows.onOpenFile}
          onDownload={rows.onDownloadFile}
        />
      ))}
    </>
  );
}

function MemberJoinedRow({
  message,
  flush,
}: {
  readonly message: GroupMessage;
  readonly flush: boolean;
}) {
  const { t } = useI18n();
  const clockTime = useClockTime();
  const event = message.system_event;
  if (!event) return null;
  const { member, added_by: adder } = event;
  const isAgent = member.kind === "agent";
  const former = t("settings.chat.group_former_member");
  const invited = Boolean(adder?.id) && (isAgent || adder?.id !== member.id);
  const text = t(
    invited ? "settings.chat.group_member_invited" : "settings.chat.group_member_joined",
    {
      member: member.name || former,
      actor: adder?.name || former,
    },
  );
  return (
    <div
      data-message-id={message.id}
      data-system-event="member_joined"
      className={mergeClassNames(
        "flex items-center gap-3 text-muted-foreground text-ui",
        rowGap(flush ? "flush" : "group-turn"),
      )}
    >
      <span className="flex w-8 justify-center">
        <UserPlus className="size-4" />
      </span>
      <span>
        <NameTagged text={text} />
      </span>
      {isAgent && (
        <span className="rounded bg-muted px-1.5 text-xs">{t("settings.chat.badge_agent")}</span>
      )}
      <time dateTime={message.created_at} className="text-faint-foreground text-xs tabular-nums">
        {clockTime(message.created_at)}
      </time>
    </div>
  );
}

/** The names in a text stand between tags. */
function NameTagged({ text }: { readonly text: string }) {
  return text.split(/(<name>.*?<\/name>)/).map((piece, index) => {
    const name = /^<name>(.*)<\/name>$/.exec(piece)?.[1];
    return name === undefined ? (
      piece
    ) : (
      <b
        // biome-ignore lint/suspicious/noArrayIndexKey: a piece is its place
        key={index}
        className="font-medium text-foreground"
      >
        {name}
      </b>
    );
  });
}
