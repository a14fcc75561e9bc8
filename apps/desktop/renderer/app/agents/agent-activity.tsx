// What an agent does by the clock, then what it did and learned, day by day.

import type { AgentRecord } from "@orvane/protocol/records/agents";
import { CalendarClock, History, type LucideIcon, MessageSquare, Sparkles } from "lucide-react";
import { Fragment, type ReactNode, useState } from "react";
import { useTurnErrorText } from "../../data/errors.ts";
import { useApiQuery } from "../../data/hooks.ts";
import { useOpenAgentSession, useStartAgentSession } from "../../data/open-conversation.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useTopicPages } from "../../data/topic-pages.ts";
import { useTopicsQuery } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { asOneQuery, LoadFailure } from "../../design/load-failure.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { calendarDaysBetween, dayParts } from "../../i18n/format.ts";
import { useToday } from "../../i18n/here-and-now.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { useScheduledTasks } from "../scheduled/scheduled-tasks.ts";
import { knownStatus, titleOf, useRunError } from "../scheduled/task-parts.tsx";
import { TaskRow } from "../scheduled/task-row.tsx";
import { type ActivityItem, activityItems, stripMarkdown } from "./activity.ts";
import { BusyDots } from "./busy-dots.tsx";
import { useAgentText } from "./models.ts";
import { ProfileSection } from "./profile-section.tsx";

/**
 * Merges what an agent learned, its chat sessions and the latest runs of its scheduled tasks into
 * one list by time, shown under day headings, with the tasks themselves above it. `AgentActivity`
 * owns the queries and how many items are shown; `ActivityList` gets that slice and decides where
 * a day begins; `Item` picks the row for an item's kind, and all three kinds fill the same `Row`.
 * Without any items, `AgentActivityEmpty` takes the place of the list and uses `Row` again for its
 * samples.
 */
const FIRST_SHOWN = 8;
/**
 * Added with each click: 8 items at first, then 24, then 40.
 */
const MORE_SHOWN = 16;

/**
 * Learnings or tasks that failed to load don't hide the rest: the failure stands above whatever
 * items there are. A failure of the topics takes the place of the whole list.
 */
export function AgentActivity({ agent }: { readonly agent: AgentRecord }) {
  const workspaceId = useWorkspaceId();
  const text = useAgentText();
  const learnings = useApiQuery("GET /api/app/agents/{id}/learnings", {
    id: agent.id,
    workspaceId,
  });
  const latest = useTopicsQuery(workspaceId, agent.id);
  const topics = useTopicPages(agent.id, latest.data);
  const scheduled = useScheduledTasks();
  const [shown, setShown] = useState(FIRST_SHOWN);
  // The query isn't asked for one agent, so its tasks are picked out here. They serve the list on
  // top, the count beside the title and the runs among the items.
  const tasks = (scheduled.data?.tasks ?? []).filter(({ agent_id }) => agent_id === agent.id);
  // Data from an earlier load doesn't count as loading, so the rows stay while a query runs again.
  // Sessions have no such test: until `topics.items` is there, the list waits.
  const isLoading =
    (learnings.isLoading && !learnings.data) ||
    !topics.items ||
    (scheduled.isLoading && !scheduled.data);
  // A failed query that still has older data is left out, and its rows stay. Topics aren't in here
  // because `latest.isError` has a branch of its own below.
  const missing = [learnings, scheduled].filter(({ data, isError }) => !data && isError);
  // A source without data counts as empty, so the others can be shown without it. Whoever can't
  // edit the agent sees no learnings but skills.
  const items = activityItems({
    learnings: learnings.data?.learnings ?? [],
    sessions: topics.items ?? [],
    tasks,
    showPersonal: agent.can.edit,
  });
  const showMore = async () => {
    // Another page is fetched only when the merged items are used up. With 20 items and 8 shown,
    // the first click goes to 24 without a request; the second finds 20 <= 24 and loads before it
    // goes to 40.
    if (items.length <= shown) await topics.loadMore();
    // Counts on from the latest state, because the wait above may outlast the render that `shown`
    // belongs to.
    setShown((count) => count + MORE_SHOWN);
  };
  return (
    <ProfileSection
      id="activity"
      icon={History}
      title={text("page_activity_title")}
      aside={tasks.length > 0 && text("page_activity_jobs", { count: tasks.length })}
    >
      {tasks.length > 0 && (
        <ul className="mb-4 divide-y rounded-xl border">
          {tasks.map((task) => (
            <TaskRow key={task.id} job={task} />
          ))}
        </ul>
      )}
      {latest.isError ? (
        <LoadFailure query={latest} />
      ) : isLoading ? (
        <Skeleton className="h-32 rounded-xl" />
      ) : items.length === 0 && missing.length === 0 ? (
        <AgentActivityEmpty agent={agent} />
      ) : (
        <>
          {missing.length > 0 && <LoadFailure query={asOneQuery(missing)} className="mb-3" />}
          <ActivityList agent={agent} items={items.slice(0, shown)} />
          {(items.length > shown || topics.hasMore) && (
            <Button
              variant="ghost"
              size="sm"
              className="mt-2"
              loading={topics.loading}
              onClick={() => void showMore()}
            >
              {text("page_activity_more")}
            </Button>
          )}
        </>
      )}
    </ProfileSection>
  );
}

interface ActivityListProps {
  readonly agent: AgentRecord;
  readonly items: readonly ActivityItem[];
}

/**
 * Needs the items newest first, since a heading is set where an item's day differs from that of
 * the item before. Two items of today and one of yesterday give two headings, above the first and
 * the third; unsorted items would repeat them.
 */
function ActivityList({ agent, items }: ActivityListProps) {
  const dayLabel = useDayLabel();
  return (
    <div className="flex flex-col">
      {items.map((item, index) => {
        const day = dayLabel(item.at);
        // Undefined for the first item, which gets a heading whatever its day.
        const before = items[index - 1];
        return (
          <Fragment key={keyOf(item, index)}>
            {(!before || calendarDaysBetween(new Date(item.at), new Date(before.at)) !== 0) && (
              <h3 className="mt-3 mb-1 px-2 text-muted-foreground text-xs first:mt-0">{day}</h3>
            )}
            <Item agent={agent} item={item} />
          </Fragment>
        );
      })}
    </div>
  );
}

/**
 * A learning carries no id here, so its time stands for one, and the index keeps two of the same
 * moment apart. For a run the task's id is enough, as a task gives at most one item.
 */
function keyOf(item: ActivityItem, index: number): string {
  if (item.kind === "session") return item.session.id;
  return item.kind === "run" ? item.task.id : `${item.at}-${index}`;
}

/**
 * Returns a function so that the hooks run once per render, while a loop may ask for any number of
 * labels.
 */
function useDayLabel(): (time: number) => string {
  const { formatDateTime } = useI18n();
  const text = useAgentText();
  const today = useToday();
  return (time) => {
    const [date, now] = [new Date(time), new Date(today)];
    const days = calendarDaysBetween(date, now);
    // Days count back from today, so a time that lies ahead, say from a clock that runs fast,
    // gives a negative number and is still called today.
    if (days <= 0) return text("page_day_today");
    if (days === 1) return text("page_day_yesterday");
    return formatDateTime(time, dayParts(date, now));
  };
}

/**
 * The parameter narrows the item: `ItemProps<"run">` has the item with a `task`, and without a
 * parameter it may be of any kind.
 */
type ItemProps<Kind extends ActivityItem["kind"] = ActivityItem["kind"]> = {
  readonly agent: AgentRecord;
  readonly item: Extract<ActivityItem, { kind: Kind }>;
};

/**
 * Each case narrows `item` to what its row asks for. A new kind in `ActivityItem` needs a case
 * here to get a row.
 */
function Item({ agent, item }: ItemProps) {
  switch (item.kind) {
    case "learned":
      return <LearnedRow agent={agent} item={item} />;
    case "session":
      return <SessionRow agent={agent} item={item} />;
    case "run":
      return <RunRow item={item} />;
  }
}

interface RowProps {
  readonly icon: LucideIcon;
  readonly tinted?: boolean;
  readonly title: ReactNode;
  readonly more?: ReactNode;
  /**
   * Left out for the samples in `AgentActivityEmpty`, which then have no time. It is compared with
   * undefined, so 0 would count as a time.
   */
  readonly at?: number;
  readonly action?: ReactNode;
  /**
   * Turns the whole row into a button. Don't give it together with an `action` that is a button,
   * as HTML allows no button inside another.
   */
  readonly onOpen?: () => void;
}

/**
 * Shared by both shapes of `Row`. Its `group` lets an action appear when the pointer is anywhere
 * on the row.
 */
const rowLook = "group flex w-full items-center gap-3 rounded-lg px-2 py-1.5 text-left";

function Row({ icon: Icon, tinted = false, title, more, at, action, onOpen }: RowProps) {
  const { formatDateTime } = useI18n();
  const content = (
    <>
      <span
        className={mergeClassNames(
          "grid size-7 shrink-0 place-items-center rounded-full",
          tinted
            ? "bg-[light-dark(#efe8fd,#2f2544)] text-[light-dark(#6b3fc4,#c3a6ff)]"
            : "bg-muted text-muted-foreground",
        )}
      >
        <Icon className="size-3.5" />
      </span>
      <span className="min-w-0 grow">
        <span className="block truncate">{title}</span>
        {more && (
          <span className="flex min-w-0 items-center gap-1.5 text-muted-foreground text-xs">
            {more}
          </span>
        )}
      </span>
      {action}
      {at !== undefined && (
        <time className="shrink-0 self-start pt-0.5 text-faint-foreground text-xs tabular-nums">
          {formatDateTime(at)}
        </time>
      )}
    </>
  );
  // Without `onOpen` the row is a plain `div`, so the keyboard stops at its action, if it has one,
  // and not at the row.
  return onOpen ? (
    <button type="button" onClick={onOpen} className={`${rowLook} hover:bg-accent/60`}>
      {content}
    </button>
  ) : (
    <div className={rowLook}>{content}</div>
  );
}

/**
 * The undo button removes nothing by itself: it calls `startSession` with a text made from what
 * was learned. It is transparent until the row is hovered or the button gets the keyboard focus,
 * but stays in the tab order.
 */
function LearnedRow({ agent, item }: ItemProps<"learned">) {
  const text = useAgentText();
  const startSession = useStartAgentSession();
  return (
    <Row
      icon={Sparkles}
      tinted
      at={item.at}
      title={
        <>
          <span className="text-muted-foreground">{text(`page_learned_${item.learned}`)} · </span>
          {item.text}
        </>
      }
      more={
        item.teacher ? text("page_learned_by", { name: item.teacher }) : text("page_learned_self")
      }
      action={
        agent.can.edit && (
          <Button
            variant="ghost"
            size="sm"
            className="opacity-0 focus-visible:opacity-100 group-hover:opacity-100"
            onClick={() => startSession(agent.id, text("page_undo_draft", { text: item.text }))}
          >
            {text("page_undo")}
          </Button>
        )
      }
    />
  );
}

/**
 * A title that is null, or nothing but markup such as `**`, comes out of `stripMarkdown` empty and
 * is replaced by the text for untitled sessions.
 */
function SessionRow({ agent, item: { session, at } }: ItemProps<"session">) {
  const { t } = useI18n();
  const openSession = useOpenAgentSession();
  const errorText = useTurnErrorText();
  const { id, title, preview, preview_error, running, has_unread, owned_by_me, initiator_name } =
    session;
  // Shown just for sessions that aren't the reader's own. An empty name counts as none and gives
  // the general text.
  const author = initiator_name
    ? t("settings.chat.topic_by", { name: initiator_name })
    : t("settings.chat.topic_readonly");
  return (
    <Row
      icon={MessageSquare}
      at={at}
      onOpen={() => openSession(agent.id, id)}
      title={
        <span className={mergeClassNames(has_unread && "font-semibold")}>
          {stripMarkdown(title ?? "") || t("settings.threads.untitled")}
        </span>
      }
      more={
        <>
          {running && (
            <span className="flex shrink-0 items-center gap-1.5 text-link">
              <BusyDots /> {t("settings.chat.running")}
            </span>
          )}
          {!owned_by_me && <span className="shrink-0">{author} ·</span>}
          <span className="truncate">{stripMarkdown(errorText(preview, preview_error))}</span>
        </>
      }
    />
  );
}

/**
 * Stands for the latest run of a task, not for each one: a task that ran ten times has one row, at
 * `last_run_at`, and one that hasn't run yet has none.
 */
function RunRow({ item: { task, at } }: Pick<ItemProps<"run">, "item">) {
  const { t } = useI18n();
  const text = useAgentText();
  const { last_status: status } = task;
  // Called whatever the status is, as hooks must be. The text is used only for the status "error",
  // so an error kept beside another status isn't shown.
  const error = useRunError(task.last_error);
  return (
    <Row
      icon={CalendarClock}
      at={at}
      title={text("page_run_title", { title: titleOf(task) })}
      more={
        status && (
          <span className={mergeClassNames("truncate", status === "error" && "text-destructive")}>
            {t(`settings.scheduled.status_${knownStatus(status)}`)}
            {status === "error" && error && ` · ${error}`}
          </span>
        )
      }
    />
  );
}

function AgentActivityEmpty({ agent }: { readonly agent: AgentRecord }) {
  const text = useAgentText();
  const startSession = useStartAgentSession();
  const name = agent.callsign;
  // Comes after the hooks, which have to run on every render. Viewers get a sentence without
  // samples or a button, as the way out of the empty state is to start a session.
  if (!agent.can.edit)
    return (
      <p className="rounded-xl border border-dashed px-5 py-6 text-center text-muted-foreground">
        {text("page_activity_empty_viewer", { name })}
      </p>
    );
  // The two sample rows are no real activity, so they are faded, hidden from screen readers and
  // out of reach for the pointer.
  return (
    <div className="flex flex-col items-start gap-3">
      <p className="wrap-anywhere text-muted-foreground">{text("page_activity_empty", { name })}</p>
      <div
        aria-hidden="true"
        className="pointer-events-none w-full select-none rounded-xl border border-dashed p-2 opacity-50"
      >
        <Row
          icon={Sparkles}
          tinted
          title={`${text("page_learned_rule")} · ${text("page_ghost_rule")}`}
          more={text("page_learned_you")}
        />
        <Row
          icon={MessageSquare}
          title={text("page_ghost_chat")}
          more={text("page_ghost_chat_sub")}
        />
      </div>
      <Button variant="outline" onClick={() => startSession(agent.id)}>
        {text("page_activity_go")}
      </Button>
    </div>
  );
}
