// What an agent does by the clock, then what it did and learned, day by day.

import type { AgentRecord } from "@orvane/protocol/records/agents";
import type { TopicSession } from "@orvane/protocol/records/inbox";
import type { ScheduledTask } from "@orvane/protocol/records/scheduled-tasks";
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

const FIRST_SHOWN = 8;
const MORE_SHOWN = 16;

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
  const tasks = (scheduled.data?.tasks ?? []).filter(({ agent_id }) => agent_id === agent.id);
  const isLoading =
    (learnings.isLoading && !learnings.data) ||
    !topics.items ||
    (scheduled.isLoading && !scheduled.data);
  const missing = [learnings, scheduled].filter(({ data, isError }) => !data && isError);
  const items = activityItems({
    learnings: learnings.data?.learnings ?? [],
    sessions: topics.items ?? [],
    tasks,
    showPersonal: agent.can.edit,
  });
  const showMore = async () => {
    if (items.length <= shown) await topics.loadMore();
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

function ActivityList({ agent, items }: ActivityListProps) {
  const dayLabel = useDayLabel();
  return (
    <div className="flex flex-col">
      {items.map((item, index) => {
        const day = dayLabel(item.at);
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

function keyOf(item: ActivityItem, index: number): string {
  if (item.kind === "session") return item.session.id;
  return item.kind === "run" ? item.task.id : `${item.at}-${index}`;
}

function useDayLabel(): (time: number) => string {
  const { formatDateTime } = useI18n();
  const text = useAgentText();
  const today = useToday();
  return (time) => {
    const [date, now] = [new Date(time), new Date(today)];
    const days = calendarDaysBetween(date, now);
    if (days <= 0) return text("page_day_today");
    if (days === 1) return text("page_day_yesterday");
    return formatDateTime(time, dayParts(date, now));
  };
}

function Item({ agent, item }: { readonly agent: AgentRecord; readonly item: ActivityItem }) {
  const { formatDateTime } = useI18n();
  const time = formatDateTime(item.at);
  switch (item.kind) {
    case "learned":
      return <LearnedRow agent={agent} item={item} time={time} />;
    case "session":
      return <SessionItem agent={agent} session={item.session} time={time} />;
    case "run":
      return <RunRow task={item.task} time={time} />;
  }
}

interface RowProps {
  readonly icon: LucideIcon;
  readonly tinted?: boolean;
  readonly title: ReactNode;
  readonly more?: ReactNode;
  readonly time?: string;
  readonly action?: ReactNode;
}

function Row({ icon: Icon, tinted = false, title, more, time, action }: RowProps) {
  return (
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
      {time && (
        <time className="shrink-0 self-start pt-0.5 text-faint-foreground text-xs tabular-nums">
          {time}
        </time>
      )}
    </>
  );
}

const rowLook = "group flex w-full items-center gap-3 rounded-lg px-2 py-1.5 text-left";

interface LearnedRowProps {
  readonly agent: AgentRecord;
  readonly item: Extract<ActivityItem, { kind: "learned" }>;
  readonly time: string;
}

function LearnedRow({ agent, item, time }: LearnedRowProps) {
  const text = useAgentText();
  const startSession = useStartAgentSession();
  return (
    <div className={rowLook}>
      <Row
        icon={Sparkles}
        tinted
        time={time}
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
    </div>
  );
}

interface SessionItemProps {
  readonly agent: AgentRecord;
  readonly session: TopicSession;
  readonly time: string;
}

function SessionItem({ agent, session, time }: SessionItemProps) {
  const { t } = useI18n();
  const openSession = useOpenAgentSession();
  const errorText = useTurnErrorText();
  const { id, title, preview, preview_error, running, has_unread, owned_by_me, initiator_name } =
    session;
  const author = initiator_name
    ? t("settings.chat.topic_by", { name: initiator_name })
    : t("settings.chat.topic_readonly");
  return (
    <button
      type="button"
      onClick={() => openSession(agent.id, id)}
      className={mergeClassNames(rowLook, "hover:bg-accent/60")}
    >
      <Row
        icon={MessageSquare}
        time={time}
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
    </button>
  );
}

function RunRow({ task, time }: { readonly task: ScheduledTask; readonly time: string }) {
  const { t } = useI18n();
  const text = useAgentText();
  const { last_status: status } = task;
  const error = useRunError(task.last_error);
  return (
    <div className={rowLook}>
      <Row
        icon={CalendarClock}
        time={time}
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
    </div>
  );
}

function AgentActivityEmpty({ agent }: { readonly agent: AgentRecord }) {
  const text = useAgentText();
  const startSession = useStartAgentSession();
  const name = agent.callsign;
  if (!agent.can.edit)
    return (
      <p className="rounded-xl border border-dashed px-5 py-6 text-center text-muted-foreground">
        {text("page_activity_empty_viewer", { name })}
      </p>
    );
  return (
    <div className="flex flex-col items-start gap-3">
      <p className="wrap-anywhere text-muted-foreground">{text("page_activity_empty", { name })}</p>
      <div
        aria-hidden="true"
        className="pointer-events-none w-full select-none rounded-xl border border-dashed p-2 opacity-50"
      >
        <div className={rowLook}>
          <Row
            icon={Sparkles}
            tinted
            title={`${text("page_learned_rule")} · ${text("page_ghost_rule")}`}
            more={text("page_learned_you")}
          />
        </div>
        <div className={rowLook}>
          <Row
            icon={MessageSquare}
            title={text("page_ghost_chat")}
            more={text("page_ghost_chat_sub")}
          />
        </div>
      </div>
      <Button variant="outline" onClick={() => startSession(agent.id)}>
        {text("page_activity_go")}
      </Button>
    </div>
  );
}
