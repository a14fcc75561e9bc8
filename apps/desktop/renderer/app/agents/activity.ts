// What an agent did and learned, as one list, newest first.

import { withCodeBlank } from "@orvane/protocol/fenced-code";
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { AgentLearning } from "@orvane/protocol/records/agents";
import type { TopicSession } from "@orvane/protocol/records/inbox";
import type { ScheduledTask } from "@orvane/protocol/records/scheduled-tasks";

export type ActivityItem =
  | {
      readonly kind: "learned";
      readonly at: number;
      readonly learned: AgentLearning["kind"];
      readonly text: string;
      readonly teacher: string | undefined;
    }
  | { readonly kind: "session"; readonly at: number; readonly session: TopicSession }
  | { readonly kind: "run"; readonly at: number; readonly task: ScheduledTask };

interface ActivitySources {
  readonly learnings: readonly AgentLearning[];
  readonly sessions: readonly TopicSession[];
  readonly tasks: readonly ScheduledTask[];
  /** Skills are for everybody; what an agent knows of people is for those who keep it. */
  readonly showPersonal: boolean;
}

/** Items of one moment keep the order learned, session, run. */
export function activityItems({
  learnings,
  sessions,
  tasks,
  showPersonal,
}: ActivitySources): readonly ActivityItem[] {
  const items: ActivityItem[] = [
    ...learnings
      .filter(({ kind }) => showPersonal || kind === "skill")
      .map(({ created_at, kind, text, taught_by }) => ({
        kind: "learned" as const,
        at: created_at,
        learned: kind,
        text,
        teacher: taught_by?.name || undefined,
      })),
    ...sessions.map((session) => ({
      kind: "session" as const,
      at: session.last_activity_at,
      session,
    })),
    ...tasks.flatMap((task) =>
      task.last_run_at === null ? [] : [{ kind: "run" as const, at: task.last_run_at, task }],
    ),
  ];
  return items.toSorted((one, other) => other.at - one.at);
}

/** One line of plain text, without the code in it. */
export function stripMarkdown(text: string): string {
  const words = stripPreviewMarkup(withCodeBlank(text));
  return /[^#>*_~`\s]/.test(words) ? words : "";
}
