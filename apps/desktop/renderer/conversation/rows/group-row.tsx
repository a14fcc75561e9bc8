// The flat rows of groups.

import { remedyFor } from "@orvane/protocol/answer-troubles";
import { specHasRoute } from "@orvane/protocol/cards/spec/contents";
import { lineBeginning } from "@orvane/protocol/cut-text";
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { AnsweredMessage, GroupMessage } from "@orvane/protocol/records/messages";
import { MessageSquareText, Reply, UsersRound } from "lucide-react";
import { memo, type ReactNode, useState } from "react";
import { GenerativeUiCard } from "../../cards/card/generative-card.tsx";
import { LendModel } from "../../cards/models/lend-model.tsx";
import { useTurnErrorText } from "../../data/errors.ts";
import { toMediaUrl } from "../../data/media-url.ts";
import { clearName } from "../../data/unclear-names.ts";
import { AgentAvatar } from "../../design/avatar/avatar.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { canBeDrawn } from "../../design/files/kinds.ts";
import { HintedButton, hoverButton } from "../../design/icon-button.tsx";
import { shortcutText } from "../../design/keys.ts";
import { SaidLine } from "../../design/said-line.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { MessageProse } from "../../prose/message-prose.tsx";
import { AgentPopover } from "../../prose/people/agent-card.tsx";
import { PersonPopover } from "../../prose/people/person-card.tsx";
import { MapsPlaceEmbed } from "../../prose/place-embed.tsx";
import { CreditsStopNotice, ErrorRecoveryHint, NoticeBlockView } from "../blocks/notices.tsx";
import type { MessageRowCallbacks } from "../blocks/row-callbacks.ts";
import { StoppedNote } from "../blocks/stopped-note.tsx";
import { ImageGrid } from "../files/image-grid.tsx";
import { AttachmentBlockView } from "../files/message-attachments.tsx";
import { ReactionAddButton } from "../reactions/reaction-button.tsx";
import { MessageHoverRail } from "../timeline/hover-rail.tsx";
import { groupSenderKey, useMessageLine } from "./group-text.ts";
import { MemberJoinedRow } from "./joined-row.tsx";
import { PersonAvatar, SenderKindIcon } from "./person-avatar.tsx";
import { MessageReactions, notQuoted, RowTime, reactTo, rowGap } from "./row-frame.tsx";
import { ThreadSummary } from "./thread-summary.tsx";

/**
 * Counted in characters of the text without its link targets. A text of exactly this length is not
 * folded.
 */
const FOLDED_ABOVE = 1200;
/** What the user unfolded stays so until the page goes. */
const expandedGroupMessages = new Set<string>();

/**
 * What one row needs. The list decides about the row above, the quote and the badge, so the row
 * never looks at other messages itself.
 */
export interface GroupMessageRowProps {
  readonly message: GroupMessage;
  /** The row above, on the same day. */
  readonly prev: GroupMessage | null;
  /**
   * Null when no quote is to be drawn, which is also the case for a reply within the same sender's
   * run.
   */
  readonly quoted: AnsweredMessage | null;
  readonly senderBadge?: "local" | "human" | undefined;
  /** The addresses of people whose names look like another one. */
  readonly unclearNames: ReadonlyMap<string, string>;
  /**
   * Without it the row has no reply button.
   */
  readonly onReplyMessage?: ((message: GroupMessage) => void) | undefined;
  /** Absent inside a thread. */
  readonly onOpenThread?: ((message: GroupMessage) => void) | undefined;
  readonly threadOpen?: boolean;
  /**
   * Callbacks and facts about the viewer that are shared by all rows and handed on to the parts
   * below.
   */
  readonly rows: MessageRowCallbacks;
  /**
   * When given, it is drawn in the row and the hover rail becomes a mere spacer.
   */
  readonly keyBar?: ReactNode;
}

/**
 * One message with its sender, quote, body, card, files, reactions and thread. The memo compares
 * props one by one by identity, so a new rows object or a new inline callback from the parent
 * draws every row again. Handlers should therefore keep their identity between renders.
 */
export const GroupMessageRow = memo(function GroupMessageRow(props: GroupMessageRowProps) {
  const { message, prev, quoted, senderBadge, onReplyMessage, onOpenThread, rows, keyBar } = props;
  const { threadOpen = false, unclearNames } = props;
  const { t } = useI18n();
  const errorText = useTurnErrorText();
  const lineOf = useMessageLine();
  const { sender } = message;
  // A system event above counts like no row at all: the message after it starts a turn, whoever
  // sent it.
  const flush = !prev || Boolean(prev.system_event);
  // System events leave here, so every hook of this component has to be called above this line to
  // keep their order the same for each message.
  if (message.system_event)
    return <MemberJoinedRow message={message} event={message.system_event} flush={flush} />;
  const formerMember = t("settings.chat.group_former_member");
  // An empty name takes the fallback too, not only a missing one.
  const name = sender.name || formerMember;
  const address = unclearNames.get(sender.id ?? "");
  // A turn start draws face, name and time; later rows of the same sender leave them out. Testing
  // flush first also makes sure that prev is there when its sender is read.
  const isTurnStart = flush || groupSenderKey(prev.sender) !== groupSenderKey(sender);
  const react = reactTo(message, rows);
  // A message that lies in a thread cannot open another one, even where the callback is given.
  const canOpenThread = onOpenThread && !message.thread_root_id;
  // A row above with replies ends in its thread summary, so this row needs a different distance
  // from it. Inside a thread there are no summaries and this stays false.
  const isAfterThread = onOpenThread && (prev?.reply_count ?? 0) > 0;
  // The order matters, because several can hold at once. If the same sender goes on below a
  // message with two replies, the gap is after-thread and not group-run, yet the face is not
  // repeated, since that hangs on isTurnStart alone.
  const gap = flush
    ? "flush"
    : isAfterThread
      ? "after-thread"
      : isTurnStart
        ? "group-turn"
        : "group-run";
  // The face column keeps its width when it is empty, so the text of later rows in a turn stays
  // aligned with the first. The rail at the end is a spacer when keyBar is given or when there is
  // nothing to reply to, open or react with.
  return (
    <div
      data-message-id={message.id}
      data-sender-name={clearName(unclearNames, sender) || formerMember}
      data-own={isOwnMessage(message, rows) ? "" : undefined}
      aria-current={threadOpen || undefined}
      className={mergeClassNames("group/row relative flex gap-3", rowGap(gap))}
    >
      <div {...notQuoted} className="w-8 shrink-0">
        {isTurnStart && (
          <SenderCard {...{ message, name, rows }} isFace>
            <SenderFace {...{ message, name, rows }} />
          </SenderCard>
        )}
      </div>
      <div className="flex min-w-0 grow flex-col gap-1.5 text-prose">
        {isTurnStart && (
          <div {...notQuoted} className="flex h-5 items-center gap-1.5">
            <SenderCard {...{ message, name, rows }}>
              <b className="truncate font-semibold text-ui">{name}</b>
            </SenderCard>
            {senderBadge && <SenderKindIcon kind={senderBadge} />}
            {address && <span className="truncate text-muted-foreground text-xs">{address}</span>}
            <RowTime at={message.created_at} />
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
            <SaidLine name={`${clearName(unclearNames, quoted.sender) || formerMember}:`}>
              {lineBeginning(stripPreviewMarkup(lineOf(quoted)))}
            </SaidLine>
          </button>
        )}
        <FoldedBody
          message={message}
          text={handsOn(message) ? "" : errorText(message.content, message.error)}
        >
          <GroupBody message={message} name={name} rows={rows} />
        </FoldedBody>
        {Boolean(message.ui) && (
          <GenerativeUiCard
            spec={message.ui}
            id={message.id}
            htmlSrc={(number) => rows.cardSrc(message.id, number)}
            currentWorkspaceId={rows.currentWorkspaceId}
            convStreamId={rows.convStreamId}
            onNavigateLink={rows.onNavigateLink}
          />
        )}
        <GroupFiles message={message} rows={rows} />
        <MessageReactions message={message} rows={rows} />
        {onOpenThread && <ThreadSummary message={message} onOpen={onOpenThread} />}
      </div>
      {keyBar}
      <MessageHoverRail
        size={onOpenThread ? "wide" : "narrow"}
        spacerOnly={Boolean(keyBar) || (!onReplyMessage && !canOpenThread && !react)}
      >
        {onReplyMessage && (
          <HintedButton
            label={t("desktop.message.reply")}
            shortcut={shortcutText("messageReply")}
            onClick={() => onReplyMessage(message)}
            className={hoverButton}
          >
            <Reply />
          </HintedButton>
        )}
        {canOpenThread && (
          <HintedButton
            label={t("settings.chat.group_open_thread")}
            shortcut={shortcutText("messageThread")}
            onClick={() => onOpenThread(message)}
            className={hoverButton}
          >
            <MessageSquareText />
          </HintedButton>
        )}
        {react && <ReactionAddButton keys="+" onPick={react} />}
      </MessageHoverRail>
    </div>
  );
});

/** Such a message tells of that alone. */
function handsOn({ agent_sends: sends = [], group_posts: posts = [] }: GroupMessage): boolean {
  // Either list is enough, and a missing one counts as empty. For such a message GroupBody draws
  // notices in place of the content, and the row gives FoldedBody an empty text so that it never
  // folds.
  return sends.length + posts.length > 0;
}

export function isOwnMessage(
  { sender }: GroupMessage,
  { viewerUserId }: Pick<MessageRowCallbacks, "viewerUserId">,
): boolean {
  // The kind is compared as well as the id, so an agent is never taken for the viewer even if the
  // ids were equal.
  return sender.kind !== "agent" && sender.id === viewerUserId;
}

interface GroupPartProps {
  readonly message: GroupMessage;
  /**
   * Already holds the former-member wording when the sender has no name.
   */
  readonly name: string;
  readonly rows: MessageRowCallbacks;
}

/** The sender's face and name open their card, when there is one. */
function SenderCard({
  message: { sender },
  name,
  rows,
  isFace = false,
  children,
}: GroupPartProps & { readonly isFace?: boolean; readonly children: ReactNode }) {
  // The lookup is made for agents only; for people the id alone decides whether there is a card.
  const agent = sender.kind === "agent" ? rows.lookupAgent(sender.id, sender.name) : null;
  // An agent that cannot be found and a person without an id have no card to open, so the face or
  // name is returned without a button around it.
  if (sender.kind === "agent" ? !agent : !sender.id) return children;
  // The name beside the face is enough for keys and ears.
  const silence = isFace && { "aria-hidden": true, tabIndex: -1 };
  // The label gives the button a name even when it holds only a picture. For the name's button
  // silence is false, and spreading that adds nothing, so it stays reachable by keyboard.
  const trigger = (
    <button type="button" aria-label={name} {...silence} className="flex min-w-0">
      {children}
    </button>
  );
  // People have other kinds of avatar than images, and only the value of an image is handed on as
  // one.
  return agent ? (
    <AgentPopover
      agent={agent}
      trigger={trigger}
      onMessageAgent={rows.onMessageAgent}
      onOpenAgentProfile={rows.onOpenAgentProfile}
    />
  ) : (
    <PersonPopover
      userId={sender.id}
      name={name}
      image={sender.avatar?.kind === "image" ? sender.avatar.value : null}
      actions={rows.people}
      trigger={trigger}
    />
  );
}

function SenderFace({ message: { sender }, name, rows }: GroupPartProps) {
  if (sender.kind !== "agent") return <PersonAvatar name={name} avatar={sender.avatar} />;
  // The avatar in the message comes first, and the one of the agent found by lookup fills in only
  // when that is null or undefined.
  const avatar = sender.avatar ?? rows.lookupAgent(sender.id, sender.name)?.avatar;
  return <AgentAvatar name={name} avatar={avatar} size="sm" />;
}

/** Nobody sees where links lead, and some of these addresses are longer than the answer. */
const isLong = (text: string) =>
  text.length > FOLDED_ABOVE && text.replace(/\]\([^()\s]*\)/g, "]").length > FOLDED_ABOVE;

/**
 * Clips a long answer of an agent until the user unfolds it. It measures the text but draws the
 * children, so the caller must pass the same words that GroupBody will show, error text included.
 */
function FoldedBody({
  message,
  text,
  children,
}: {
  readonly message: GroupMessage;
  /** The text as it is shown. */
  readonly text: string;
  readonly children: ReactNode;
}) {
  const { t } = useI18n();
  // The set is read only when the row mounts. A row that is taken down and mounted again finds its
  // id there and starts unfolded.
  const [expanded, setExpanded] = useState(() => expandedGroupMessages.has(message.id));
  // Messages by people are never folded. A text of 1500 characters whose link targets take up 400
  // with their brackets counts as 1100 and stays open.
  const folded = !expanded && message.sender.kind === "agent" && isLong(text);
  if (!folded) return children;
  // The whole body is rendered and only cut off by height, so the hidden part is still in the
  // page.
  return (
    <>
      <div className="max-h-64 overflow-hidden [mask-image:linear-gradient(#000_70%,transparent)]">
        {children}
      </div>
      <button
        type="button"
        data-fold-expand=""
        onClick={() => {
          // The set remembers the choice for later mounts, but changing it draws nothing.
          expandedGroupMessages.add(message.id);
          // This is what redraws the row now.
          setExpanded(true);
        }}
        className="self-start text-link hover:underline"
      >
        {t("settings.chat.group_expand")}
      </button>
    </>
  );
}

/**
 * Chooses the body in a fixed order: notices for work handed on, then the notice for used-up
 * credits, then prose. The first two return early, so neither the content nor the hints for errors
 * appear with them.
 */
function GroupBody({ message, name, rows }: GroupPartProps) {
  const { t } = useI18n();
  const errorText = useTurnErrorText();
  const { sender, agent_sends: sends = [], group_posts: posts = [], error } = message;
  const { currentWorkspaceId, onNavigateLink } = rows;
  const isAgent = sender.kind === "agent";
  if (handsOn(message)) {
    // Renames the fields for the notice. An absent or empty session id leaves the key out
    // altogether instead of setting it to undefined.
    const targets = sends.map(({ agent_id: agentId, callsign, session_id: sessionId }) => ({
      agentId,
      callsign,
      ...(sessionId && { sessionId }),
    }));
    // All agents share one notice, while each post has its own. A private post is known by the
    // presence of the key, whatever its value, and is drawn without a group name or id. That
    // leaves only its place in the list as a key.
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
  // Tested before the error is put into words, so the notice stands in place of the text. The name
  // is passed on for agents only.
  if (error?.code === "credits_depleted") {
    return <CreditsStopNotice agentName={isAgent ? name : undefined} onTopUp={rows.onTopUp} />;
  }
  // The same call as in the row above, so the length that FoldedBody measured is that of the text
  // drawn here.
  const text = errorText(message.content, error);
  // Entities belong to the written content, so they are dropped when an error may have put other
  // words in its place. The parts after the prose are tested separately: an agent's error with a
  // lender remedy and a recovery hint shows both. The stopped note needs some text and no error,
  // and the place embed stays away when the card already has a route.
  return (
    <>
      {text && (
        <MessageProse
          content={text}
          variant={isAgent ? "agent" : "human"}
          isCutOff={message.is_cut_off}
          entities={error ? undefined : message.entities}
          viewerUserId={rows.viewerUserId}
          isOwnMessage={isOwnMessage(message, rows)}
          personProfile={rows.people}
          agentProfile={rows}
          currentWorkspaceId={currentWorkspaceId}
          onNavigateLink={onNavigateLink}
          onOpenImage={rows.onOpenFile}
        />
      )}
      {message.is_cut_off && !message.has_failed && text && !error && <StoppedNote />}
      {isAgent && !error && !specHasRoute(message.ui) && <MapsPlaceEmbed text={text} />}
      {isAgent && error && remedyFor(error.code) === "lender" && (
        <LendModel workspaceId={currentWorkspaceId} isUntilFound />
      )}
      {isAgent && error?.recovery_hint && <ErrorRecoveryHint surface="group" />}
    </>
  );
}

/**
 * Splits the attachments into a grid of pictures and a list of files. The same test decides both
 * sides, so a picture lands in exactly one of them.
 */
function GroupFiles({ message, rows }: Pick<GroupPartProps, "message" | "rows">) {
  const { t } = useI18n();
  const { images = [], files = [] } = message.attachments ?? {};
  // A picture without an id gets one from the message and its place. The name is the alt text,
  // else the last part of the path: photos/cat.png?w=2 gives cat.png. A path that ends in a slash
  // gives nothing there and takes the general wording.
  const pictures = images.map(({ id, url, alt, size }, index) => ({
    id: id ?? `${message.id}-img-${index}`,
    url: toMediaUrl(url),
    name: alt || url.split("?", 1)[0]?.split("/").at(-1) || t("settings.threads.attachment_file"),
    sizeBytes: size,
  }));
  // Pictures that cannot be drawn are listed as files, ahead of the real ones.
  const others = [
    ...pictures.filter((picture) => !canBeDrawn(picture)),
    ...files.map(({ url, name, size }) => ({ url, name, sizeBytes: size })),
  ];
  // The grid reports only the picture, so the kind is added here for the shared file handler.
  return (
    <>
      <ImageGrid
        images={pictures.filter(canBeDrawn)}
        onOpenImage={({ url, name, sizeBytes }) =>
          rows.onOpenFile({ url, name, kind: "image", sizeBytes })
        }
      />
      {others.map(({ url, name, sizeBytes }) => (
        <AttachmentBlockView
          key={url}
          block={{ name, url, size: "", sizeBytes }}
          variant="agent"
          onOpen={rows.onOpenFile}
          onDownload={rows.onDownloadFile}
        />
      ))}
    </>
  );
}
