// The rows of sessions and direct conversations.

import { parseUiSubmit } from "@orvane/protocol/cards/form-submission";
import type { AvatarValue } from "@orvane/protocol/records/avatar";
import type { ChatMessage } from "@orvane/protocol/records/messages";
import { oncePer } from "@orvane/protocol/remembered";
import { memo, type ReactElement, type ReactNode } from "react";
import { UiSubmittedChip } from "../../cards/submitted-chip.tsx";
import { imageAvatar } from "../../data/avatar-image.ts";
import { AgentAvatar, Avatar } from "../../design/avatar/avatar.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { AgentPopover } from "../../prose/people/agent-card.tsx";
import { PersonPopover } from "../../prose/people/person-card.tsx";
import { MessageBlockList } from "../blocks/block-list.tsx";
import type { MessageRowCallbacks } from "../blocks/row-callbacks.ts";
import { mergeSendNotices } from "./agent-runs.ts";
import {
  bubbleWidth,
  CopyRowButton,
  MessageReactions,
  notQuoted,
  RowHoverActions,
  RowTime,
  rowGap,
} from "./row-frame.tsx";

/**
 * Shared by the rows below, which don't work out grouping themselves but take these flags as
 * given. The system row needs only the message and `flush`.
 */
export interface SessionRowProps {
  readonly message: ChatMessage;
  readonly rows: MessageRowCallbacks;
  /**
   * Picks the gap above the row. It also lets the names show, the agent's face, and the fully
   * round upper corner of a bubble.
   */
  readonly isGroupStart: boolean;
  /**
   * Own and peer rows show their time here, below the last bubble of a group. The agent's row
   * shows it at the start instead and doesn't read this flag.
   */
  readonly isGroupEnd: boolean;
  /** Right below a day's or the system's line. */
  readonly flush: boolean;
  readonly keyBar?: ReactNode;
}

/**
 * Wrapped once for the module, so that all agent rows share it and no draw makes a new wrapper.
 * Bubbles don't go through it: they pass on their blocks unmerged.
 */
const shownBlocks = oncePer((message: ChatMessage) => mergeSendNotices(message.blocks));

interface AgentRowProps extends SessionRowProps {
  readonly avatar?: AvatarValue | null;
  /**
   * Also decides how the face is reached: beside a written name its button leaves the tab order,
   * without one it stays the way to the card by keyboard.
   */
  readonly showName: boolean;
  readonly isLatest: boolean;
}

/**
 * A message without bubble, with the face and time at the top of its group. `memo` compares props
 * by identity, so a changed message has to come as a new object, or the row stays as it was drawn.
 */
export const AgentMessageRow = memo(function AgentMessageRow({
  message,
  rows,
  isGroupStart,
  flush,
  keyBar,
  avatar = null,
  showName,
  isLatest,
}: AgentRowProps) {
  const { authorName, authorId } = message;
  // When nothing is found, `withCard` gives back the face and the name as they are, without a
  // button around them.
  const agent = rows.lookupAgent(authorId, authorName);
  /** An agent that is known opens its card. */
  const withCard = (shown: ReactElement, isFace = false) =>
    agent ? (
      <AgentPopover
        agent={agent}
        trigger={
          // The name beside the face is enough for keys and ears.
          <button
            type="button"
            aria-label={authorName}
            {...(isFace && showName && { "aria-hidden": true, tabIndex: -1 })}
          >
            {shown}
          </button>
        }
        onMessageAgent={rows.onMessageAgent}
        onOpenAgentProfile={rows.onOpenAgentProfile}
      />
    ) : (
      shown
    );
  // The face's column keeps its width on later messages too, so that texts line up. `flush` wins
  // over `isGroupStart` for the gap. Later messages have no line with a name and time, so their
  // actions are lifted by 1.875rem, 30 pixels at a root size of 16, rather than by 4 pixels.
  return (
    <div
      data-message-id={message.id}
      data-sender-name={authorName}
      className={mergeClassNames(
        "group/row relative flex gap-3",
        rowGap(flush ? "flush" : isGroupStart ? "dm-turn" : "turn-part"),
      )}
    >
      <div {...notQuoted} className="w-8 shrink-0">
        {isGroupStart &&
          withCard(<AgentAvatar name={authorName} avatar={avatar} size="sm" />, true)}
      </div>
      <div className="flex min-w-0 grow flex-col gap-2">
        {isGroupStart && (
          <div {...notQuoted} className="flex h-5 items-baseline gap-2">
            {showName && withCard(<span className="font-semibold text-ui">{authorName}</span>)}
            <RowTime at={message.createdAt} />
          </div>
        )}
        <div className="flex flex-col gap-3 text-prose">
          <MessageBlockList
            messageId={message.id}
            blocks={shownBlocks(message)}
            showsMap={!message.streaming}
            variant="agent"
            rows={rows}
            agentName={authorName}
            isLatestMessage={isLatest}
          />
        </div>
        <MessageReactions message={message} rows={rows} />
      </div>
      <RowHoverActions
        message={message}
        rows={rows}
        keyBar={keyBar}
        className={mergeClassNames(
          "absolute right-0 z-10",
          isGroupStart ? "top-[calc(var(--row-gap)-4px)]" : "top-[calc(var(--row-gap)-1.875rem)]",
        )}
      >
        <CopyRowButton message={message} rows={rows} />
      </RowHoverActions>
    </div>
  );
});

/** What a person wrote. The corners beside them point at them. */
function Bubble({
  message,
  rows,
  isGroupStart,
  side,
}: Pick<SessionRowProps, "message" | "rows" | "isGroupStart"> & {
  /**
   * The writer's side: own messages pass "right", those of others "left". It chooses the colour as
   * well as the corners.
   */
  readonly side: "left" | "right";
}) {
  // The lower corner on the writer's side is small in every bubble, the upper one only after the
  // first of a group. On the right, a first message gets `rounded-br-md` alone and a second one
  // `rounded-tr-md` too. At a group's start the second entry is `false`, so the merging has to
  // take more than strings.
  const look =
    side === "right"
      ? ["rounded-br-md bg-bubble", !isGroupStart && "rounded-tr-md"]
      : ["rounded-bl-md bg-muted", !isGroupStart && "rounded-tl-md"];
  return (
    <div
      className={mergeClassNames(
        "flex min-w-0 flex-col gap-2 rounded-2xl px-3.5 py-2 text-prose",
        ...look,
      )}
    >
      <MessageBlockList
        messageId={message.id}
        blocks={message.blocks}
        variant="human"
        rows={rows}
      />
    </div>
  );
}

/**
 * Messages on the right side. One that holds nothing but a submitted form becomes a chip, any
 * other a bubble.
 */
export const OwnMessageRow = memo(function OwnMessageRow({
  message,
  rows,
  isGroupStart,
  isGroupEnd,
  flush,
  keyBar,
}: SessionRowProps) {
  // Without blocks this is undefined, which is why the type is read with `?.` below.
  const [block] = message.blocks;
  // Only a lone text block is tried. With a second block beside it the result is null, and the
  // message is drawn as a bubble so that none of its blocks is lost. The same null brings the copy
  // button, which a chip doesn't have.
  const submission =
    message.blocks.length === 1 && block?.type === "text" ? parseUiSubmit(block.text) : null;
  // A row on this side can carry another name than "You". That name is then written above the
  // first message of the group.
  const showName = isGroupStart && message.authorName !== "You";
  // `data-own` and `data-sender-name` exclude each other: a message by "You" has the first, any
  // other the second.
  return (
    <div
      data-message-id={message.id}
      {...(message.authorName === "You"
        ? { "data-own": "" }
        : { "data-sender-name": message.authorName })}
      className={mergeClassNames(
        "group/row flex flex-col items-end gap-1",
        rowGap(flush ? "flush" : isGroupStart ? "dm-turn" : "dm-run"),
      )}
    >
      {showName && (
        <span {...notQuoted} className="font-semibold text-ui">
          {message.authorName}
        </span>
      )}
      <div className={mergeClassNames("flex items-start justify-end gap-2", bubbleWidth)}>
        <RowHoverActions message={message} rows={rows} keyBar={keyBar}>
          {!submission && <CopyRowButton message={message} rows={rows} />}
        </RowHoverActions>
        {submission ? (
          <UiSubmittedChip submission={submission} />
        ) : (
          <Bubble {...{ message, rows, isGroupStart }} side="right" />
        )}
      </div>
      <MessageReactions message={message} rows={rows} align="end" />
      {isGroupEnd && <RowTime at={message.createdAt} />}
    </div>
  );
});

/**
 * Messages on the left side. Unlike an agent's, the face stands at the bottom, beside the last
 * bubble of a group, and the column stays empty next to the earlier ones.
 */
export const PeerMessageRow = memo(function PeerMessageRow({
  message,
  rows,
  isGroupStart,
  isGroupEnd,
  flush,
  keyBar,
}: SessionRowProps) {
  const { t } = useI18n();
  // With `||`, an empty name gets the translated wording as well as a missing one.
  const name = message.authorName || t("settings.chat.group_former_member");
  const avatar = imageAvatar(message.authorImage);
  // Made once for both triggers below: inside a button when the author has an id, bare when not.
  const face = <Avatar name={name} avatar={avatar} size="sm" fallback="person" />;
  // The lower box is indented by `pl-11`, 2.75rem, which is the face's 2rem and the gap's 0.75rem,
  // so it starts where the bubble does. `empty:hidden` takes its padding away when it holds
  // neither reactions nor a time.
  return (
    <div
      data-message-id={message.id}
      data-sender-name={message.authorName}
      className={mergeClassNames(
        "group/row",
        rowGap(flush ? "flush" : isGroupStart ? "dm-turn" : "dm-run"),
      )}
    >
      <div className={mergeClassNames("flex items-end gap-3", bubbleWidth)}>
        <div {...notQuoted} className="w-8 shrink-0">
          {isGroupEnd && (
            <PersonPopover
              userId={message.authorId}
              name={message.authorName}
              image={message.authorImage}
              actions={rows.people}
              trigger={
                message.authorId ? (
                  <button type="button" aria-label={message.authorName}>
                    {face}
                  </button>
                ) : (
                  face
                )
              }
            />
          )}
        </div>
        <Bubble {...{ message, rows, isGroupStart }} side="left" />
        <RowHoverActions message={message} rows={rows} keyBar={keyBar} className="self-start">
          <CopyRowButton message={message} rows={rows} />
        </RowHoverActions>
      </div>
      <div className="flex flex-col gap-1 pt-1 pl-11 empty:hidden">
        <MessageReactions message={message} rows={rows} />
        {isGroupEnd && <RowTime at={message.createdAt} />}
      </div>
    </div>
  );
});

/**
 * A centred line between two strokes, without actions or reactions.
 */
export const SystemMessageRow = memo(function SystemMessageRow({
  message,
  flush,
}: Pick<SessionRowProps, "message" | "flush">) {
  const { t } = useI18n();
  // The first such notice counts. It replaces the author's name with a label, and its text, if it
  // has one, follows below the line.
  const run = message.blocks.find(
    (block) => block.type === "notice" && block.key === "scheduled_run",
  );
  return (
    // biome-ignore lint/a11y/useSemanticElements: a line of the timeline, not a form's part
    <div
      data-message-id={message.id}
      data-system-event=""
      role="group"
      aria-label={t("settings.threads.aria_system_event")}
      className={mergeClassNames(
        "flex flex-col items-center gap-2 pb-3",
        rowGap(flush ? "flush" : "dm-turn"),
      )}
    >
      <span className="flex items-center gap-3 text-muted-foreground text-xs">
        <span className="h-px w-8 bg-border" />
        <span>
          {run ? t("settings.threads.scheduled_run_label") : message.authorName} ·{" "}
          <RowTime at={message.createdAt} />
        </span>
        <span className="h-px w-8 bg-border" />
      </span>
      {run && "text" in run && (
        <p
          dir="auto"
          className={mergeClassNames(
            "whitespace-pre-wrap break-words rounded-xl border px-3.5 py-2",
            bubbleWidth,
          )}
        >
          {run.text}
        </p>
      )}
    </div>
  );
});
