// Everything that agents do for the user by the clock, grouped by agent.

import type { AgentRecord } from "@orvane/protocol/records/agents";
import type { ScheduledTask } from "@orvane/protocol/records/scheduled-tasks";
import type { ReactNode } from "react";
import { useGoTo, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useAgentsQuery } from "../../data/workspace.ts";
import { AgentAvatar } from "../../design/avatar/avatar.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { PageHeader } from "../../design/settings.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { useNamespacedT } from "../../i18n/provider.tsx";
import { useScheduledTasks } from "./scheduled-tasks.ts";
import { TaskCard } from "./task-card.tsx";

/**
 * One section of the page. For an agent the workspace doesn't know, the name is the bare id and
 * the avatar is null. The tasks are never empty, as groupByAgent drops agents without one.
 */
interface TaskGroup {
  readonly id: string;
  readonly name: string;
  readonly avatar: AgentRecord["avatar"];
  readonly tasks: readonly ScheduledTask[];
}

/**
 * Tasks stand in the order of the agents. Those whose agent the workspace no longer knows
 * come last.
 */
function groupByAgent(
  tasks: readonly ScheduledTask[],
  agents: readonly Pick<AgentRecord, "id" | "callsign" | "avatar">[],
): readonly TaskGroup[] {
  // Map.groupBy keeps the order of the input: tasks within a group stay as the service sent them,
  // and unknown agents follow the order of their first task.
  const byAgent = Map.groupBy(tasks, (task) => task.agent_id);
  const known = agents.map(({ id, callsign, avatar }) => ({ id, name: callsign, avatar }));
  const knownIds = new Set(known.map(({ id }) => id));
  const unknown = [...byAgent.keys()]
    .filter((id) => !knownIds.has(id))
    .map((id) => ({ id, name: id, avatar: null }));
  // With Fern and Moss as agents and tasks of "gone", Moss and Fern, in that order, the result is
  // Fern, Moss, gone. Agents without tasks yield an empty array, which flatMap drops, so no groups
  // at all means no tasks at all.
  return [...known, ...unknown].flatMap((agent) => {
    const own = byAgent.get(agent.id);
    return own ? [{ ...agent, tasks: own }] : [];
  });
}

/**
 * The title and description stand outside TaskGroups, so they show while the lists load. The empty
 * strip on top is a handle for dragging the window.
 */
export function ScheduledTasksPage() {
  const text = useNamespacedT("settings.scheduled");
  return (
    <section aria-label={text("title")} className="min-w-0 grow overflow-y-auto">
      <div className="h-6 [-webkit-app-region:drag]" />
      <div className="mx-auto flex max-w-3xl flex-col gap-6 px-6 pb-10">
        <PageHeader title={text("title")} description={text("description")} />
        <TaskGroups />
      </div>
    </section>
  );
}

/**
 * Waits for both lists, then shows a failure, the empty notice or the groups.
 */
function TaskGroups() {
  const text = useNamespacedT("settings.scheduled");
  const activeWorkspaceId = useWorkspaceId();
  const tasks = useScheduledTasks();
  const agents = useAgentsQuery(activeWorkspaceId);
  // An error ends the wait as data does. If data is there beside an error, the list stays up and
  // no failure is shown.
  const isLoading = !tasks.data && !tasks.isError;
  // Drawing before the agents have settled would head the groups with ids and reorder them a
  // moment later. Agents that fail to load don't block the page: the tasks then stand under the
  // ids of their agents.
  if (isLoading || !(agents.data || agents.isError)) return <TaskSkeleton />;
  if (!tasks.data) return <Notice className="text-destructive">{text("load_failed")}</Notice>;
  const groups = groupByAgent(tasks.data.tasks, agents.data?.agents ?? []);
  if (groups.length === 0) return <Notice>{text("empty")}</Notice>;
  return groups.map((group) => <AgentTasks key={group.id} group={group} />);
}

/**
 * The number beside the name counts the fetched tasks of this agent.
 */
function AgentTasks({ group: { id, name, avatar, tasks } }: { readonly group: TaskGroup }) {
  const text = useNamespacedT("settings.scheduled");
  const goTo = useGoTo();
  return (
    <section aria-label={name}>
      <header className="mb-2.5 flex items-center gap-2.5">
        <AgentAvatar name={name} avatar={avatar} />
        <h2 className="min-w-0 truncate font-medium text-sm">{name}</h2>
        <span className="font-mono text-faint-foreground text-xs">{tasks.length}</span>
        <button
          type="button"
          onClick={() => goTo({ page: { kind: "agent-detail", agentId: id } })}
          className="ml-auto shrink-0 text-link hover:underline"
        >
          {text("view_profile")}
        </button>
      </header>
      <ul className="flex flex-col gap-2.5">
        {tasks.map((task) => (
          <TaskCard key={task.id} job={task} />
        ))}
      </ul>
    </section>
  );
}

interface NoticeProps {
  readonly className?: string;
  readonly children: ReactNode;
}

/**
 * The empty list and the failed load share this box; className tells the failure apart by its
 * colour.
 */
function Notice({ className, children }: NoticeProps) {
  return (
    <p
      className={mergeClassNames(
        "rounded-xl border border-dashed px-6 py-10 text-center text-muted-foreground",
        className,
      )}
    >
      {children}
    </p>
  );
}

/**
 * Stands in for one agent with two cards. It is hidden from screen readers, since the shapes carry
 * no text.
 */
function TaskSkeleton() {
  return (
    <div aria-hidden="true" className="flex flex-col gap-2.5">
      <div className="flex items-center gap-2.5">
        <Skeleton className="size-8 rounded-full" />
        <Skeleton className="h-3.5 w-28" />
      </div>
      <Skeleton className="h-32 rounded-xl" />
      <Skeleton className="h-32 rounded-xl" />
    </div>
  );
}
