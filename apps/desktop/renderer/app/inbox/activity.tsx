/*
 * Draws the inbox as a list of recent activity, where each entry is a button that opens the
 * conversation it belongs to. The list chooses between placeholder, empty notice and rows, derives
 * a conversation id from each entry and marks the row whose id equals the open one. A row then
 * works out its own name, time, title and counts, and leaves its last line to a preview that
 * treats group messages apart from the rest. What is loaded and what is open come in through
 * props, and a click goes back out through `onOpen`.
 */
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { ActivityEntry } from "@orvane/protocol/records/activity";
import { useTurnErrorText } from "../../data/errors.ts";
import { useClearNames } from "../../data/unclear-names.ts";
import { Avatar } from "../../design/avatar/avatar.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { useShortTimeLabel } from "../../i18n/short-time.ts";
import { MentionText } from "../../prose/mentions/mention-text.tsx";
import { InboxListSkeleton } from "./foot.tsx";

/**
 * A thread's id carries its group as well: group g1 and id m1 give "thread:g1:m1", while a session
 * with id moss gives "session:moss". The result is both compared with `current` and handed to
 * `onOpen`, so callers must use this same form.
 */
function activityConversationId({ kind, id, group_id }: ActivityEntry): string {
  return kind === "group-thread" ? `thread:${group_id ?? ""}:${id}` : `${kind}:${id}`;
}

/**
 * Indexed by the entry's kind when the avatar is drawn, so a new kind needs a key here as well.
 */
const fallbacks = {
  session: "agent",
  direct: "person",
  group: "room",
  "group-thread": "room",
} as const;

interface ActivityListProps {
  readonly items: readonly ActivityEntry[];
  readonly loading: boolean;
  readonly current: string | null;
  readonly viewerUserId: string | undefined;
  readonly onOpen: (convStreamId: string) => void;
}

export function ActivityList({ items, loading, current, viewerUserId, onOpen }: ActivityListProps) {
  const { t } = useI18n();
  const clearName = useClearNames();
  // Loading is asked before emptiness, or a list that has not arrived yet would claim that there
  // are no conversations.
  if (loading) return <InboxListSkeleton />;
  if (items.length === 0) return <NoConversations />;
  return (
    <ul aria-label={t("settings.chat.display_activity")}>
      {items.map((entry) => {
        const convStreamId = activityConversationId(entry);
        return (
          <li key={entry.key}>
            <button
              type="button"
              aria-current={convStreamId === current || undefined}
              onClick={() => onOpen(convStreamId)}
              className={mergeClassNames(
                "flex w-full flex-col gap-1 rounded-lg px-2 py-2 text-left",
                convStreamId === current ? "bg-accent" : "hover:bg-accent/60",
              )}
            >
              <Entry entry={entry} viewerUserId={viewerUserId} clearName={clearName} />
            </button>
          </li>
        );
      })}
    </ul>
  );
}

export function NoConversations() {
  const { t } = useI18n();
  return (
    <p className="px-4 py-10 text-center text-muted-foreground">{t("settings.chat.empty_title")}</p>
  );
}

interface EntryPreviewProps {
  readonly entry: ActivityEntry;
  readonly viewerUserId: string | undefined;
}

interface EntryProps extends EntryPreviewProps {
  readonly clearName: ReturnType<typeof useClearNames>;
}

function Entry({ entry, viewerUserId, clearName }: EntryProps) {
  const { t } = useI18n();
  const timeLabel = useShortTimeLabel();
  const errorText = useTurnErrorText();
  const replies = entry.reply_count ?? 0;
  const source = clearName({ user_id: entry.peer_id ?? "", name: entry.source });
  // The flag decides and the number only follows: an `unread_count` of 3 with `has_unread` false
  // shows no badge.
  const unread = entry.has_unread ? entry.unread_count : 0;
  // Used when nothing is left of the title after its markup is stripped, so a title made of markup
  // alone ends up here too.
  const untitled =
    entry.kind === "group-thread" ? "settings.chat.group_thread" : "settings.threads.untitled";
  return (
    <>
      <span className="flex items-center gap-1.5 text-muted-foreground text-xs">
        <Avatar
          name={entry.source}
          avatar={entry.avatar}
          size="xs"
          fallback={fallbacks[entry.kind]}
        />
        <span className="truncate">{source}</span>
        <time className="ml-auto shrink-0 text-faint-foreground tabular-nums">
          {timeLabel(entry.updated_at)}
        </time>
      </span>
      <span
        className={mergeClassNames("line-clamp-2 font-medium", entry.has_unread && "font-semibold")}
      >
        {stripPreviewMarkup(errorText(entry.title, entry.title_error)) || t(untitled)}
      </span>
      <span className="line-clamp-2 text-muted-foreground text-xs">
        <EntryPreview entry={entry} viewerUserId={viewerUserId} />
      </span>
      {(replies > 0 || unread > 0) && (
        <span className="flex items-center gap-2 text-muted-foreground text-xs">
          {replies > 0 && t("settings.chat.group_thread_replies", { count: replies })}
          {unread > 0 && (
            <span className="rounded-full bg-primary-soft px-2 py-0.5 font-medium text-link">
              {t("settings.chat.activity_new_messages", { count: unread })}
            </span>
          )}
        </span>
      )}
    </>
  );
}

/**
 * There are two ways out: group messages go to `MentionText` with their entities, and everything
 * else, errors included, becomes plain text.
 */
function EntryPreview({ entry, viewerUserId }: EntryPreviewProps) {
  const { t } = useI18n();
  const errorText = useTurnErrorText();
  const {
    preview,
    preview_error: error,
    preview_sender: sender,
    preview_entities: entities = [],
  } = entry;
  const empty = t("settings.chat.group_no_messages");
  // The prefix covers both "group" and "group-thread". A group entry with an error skips this
  // branch, because only the path below turns the error into words.
  if (!error && entry.kind.startsWith("group")) {
    return (
      <MentionText
        preview={preview}
        entities={entities}
        viewerUserId={viewerUserId}
        fallback={empty}
      />
    );
  }
  // With sender Bea and text "Hi" this gives "Bea: Hi". The name is joined on before stripping, so
  // markup in it is stripped as well.
  const text = errorText(preview, error);
  return stripPreviewMarkup(sender ? `${sender}: ${text}` : text) || empty;
}
