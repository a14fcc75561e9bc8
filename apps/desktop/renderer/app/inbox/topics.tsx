// Conversations with agents by topic, one section for each agent.

import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { TopicSession } from "@orvane/protocol/records/inbox";
import { Archive } from "lucide-react";
import { type ReactNode, useEffect, useId, useState } from "react";
import { AgentAvatar } from "../../design/avatar/avatar.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { Collapsible } from "../../design/collapsible.tsx";
import { FoldArrow } from "../../design/fold.tsx";
import { ConversationKindBadge } from "../../design/kind-badge.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { useShortTimeLabel } from "../../i18n/short-time.ts";
import { RowMarks } from "./row-frame.tsx";
import { ArchivedBadge } from "./rows.tsx";

/**
 * The sessions of one agent, in the order they were handed in. The list has at least one entry,
 * because groupTopics makes a group only from sessions it has met.
 */
interface TopicGroup {
  readonly agent: TopicSession["agent"];
  readonly topics: readonly TopicSession[];
}

/**
 * Map.groupBy keeps its keys in the order they are first met, so the order of the sessions decides
 * the order of the agents: sessions of agents B, A, B give B with two topics, then A with one.
 * Nothing is sorted here. The name and avatar of a section come from the agent record of its first
 * session.
 */
function groupTopics(topics: readonly TopicSession[]): TopicGroup[] {
  const byAgent = Map.groupBy(topics, ({ agent }) => agent.id);
  return [...byAgent.values()].flatMap((group) =>
    group[0] ? [{ agent: group[0].agent, topics: group }] : [],
  );
}

/** The Archived section unfolds for what is shown in it, and folds only by hand. */
export function useArchivedOpen(
  activeAgentId: string | null,
  archivedAgentIds: ReadonlySet<string>,
) {
  // With no active agent the answer is false, and the section is left as it stands.
  const isArchived = activeAgentId !== null && archivedAgentIds.has(activeAgentId);
  const [open, setOpen] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each other archived agent unfolds it again
  useEffect(() => {
    // Only ever sets true, so moving on to an agent that isn't archived leaves the section open.
    // Folded by hand, it stays folded while the same archived agent is active, since neither
    // dependency changes. Going from archived agent A to archived agent B leaves isArchived true
    // throughout, and only the changed id runs this again.
    if (isArchived) setOpen(true);
  }, [activeAgentId, isArchived]);
  // The setter goes out too, so that the caller can fold by hand. The const assertion makes this a
  // pair of fixed types, not an array of either.
  return [open, setOpen] as const;
}

interface ArchivedSectionProps {
  readonly open: boolean;
  readonly onToggle: () => void;
  /**
   * Shown as it is given. TopicSections passes the number of archived agents, not of their topics.
   */
  readonly count: number;
  /** Whether something stands above. */
  readonly ruled: boolean;
  readonly children: ReactNode;
}

/**
 * Holds no state of its own: the caller owns open and changes it in onToggle. The id from useId
 * ties the button's aria-controls to the region it folds, and stays unique if several sections are
 * on the page.
 */
export function ArchivedSection({ open, onToggle, count, ruled, children }: ArchivedSectionProps) {
  const { t } = useI18n();
  const region = useId();
  return (
    <section className={mergeClassNames(ruled && "mt-2 border-t pt-2")}>
      <button
        type="button"
        aria-expanded={open}
        aria-controls={region}
        onClick={onToggle}
        className="flex h-8 w-full items-center gap-2 rounded-lg px-2 text-left text-muted-foreground hover:bg-accent/60"
      >
        <FoldArrow open={open} className="size-3.5 text-faint-foreground" />
        <Archive className="size-4" />
        {t("settings.chat.archived_section")}
        <span className="ml-auto text-xs tabular-nums">{count}</span>
      </button>
      <Collapsible id={region} open={open} lazy>
        {children}
      </Collapsible>
    </section>
  );
}

interface TopicSectionsProps {
  readonly topics: readonly TopicSession[];
  /** Any agent may have older ones that aren't read yet. */
  readonly hasMore: boolean;
  readonly activeSessionId: string | null;
  readonly activeAgentId: string | null;
  readonly archivedAgentIds: ReadonlySet<string>;
  readonly onOpen: (sessionId: string, agentId: string) => void;
}

/**
 * Splits the topics by whether their agent is archived, groups each part by agent, and draws the
 * active agents first. The archived ones go into a section of their own, which is left out when
 * there are none. Both parts are drawn by the same function, so an agent's folding works alike in
 * either.
 */
export function TopicSections({
  topics,
  hasMore,
  activeSessionId,
  activeAgentId,
  archivedAgentIds,
  onOpen,
}: TopicSectionsProps) {
  // Holds the folded agents, not the open ones, so an agent that turns up later starts unfolded
  // without an entry here.
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set());
  const [archivedOpen, setArchivedOpen] = useArchivedOpen(activeAgentId, archivedAgentIds);
  // The order of [true, false] has to match the names on the left: the first pass keeps the
  // archived agents, the second the rest. The cast is needed because map returns a plain array,
  // whose length the type doesn't tell.
  const [archived, active] = [true, false].map((wanted) =>
    groupTopics(topics.filter(({ agent }) => archivedAgentIds.has(agent.id) === wanted)),
  ) as [TopicGroup[], TopicGroup[]];
  const toggle = (agentId: string) => {
    // React compares state by identity, so the change is made to a copy; altering the old set in
    // place would draw nothing anew.
    const next = new Set(closed);
    // The delete call tells whether the id was there: a folded agent is taken out, and one that
    // wasn't in the set is added.
    if (!next.delete(agentId)) next.add(agentId);
    setClosed(next);
  };
  const section = (group: TopicGroup) => (
    <TopicSection
      key={group.agent.id}
      group={group}
      hasMore={hasMore}
      open={!closed.has(group.agent.id)}
      archived={archivedAgentIds.has(group.agent.id)}
      activeSessionId={activeSessionId}
      onToggle={() => toggle(group.agent.id)}
      onOpen={onOpen}
    />
  );
  return (
    <>
      {active.map(section)}
      {archived.length > 0 && (
        <ArchivedSection
          open={archivedOpen}
          onToggle={() => setArchivedOpen(!archivedOpen)}
          count={archived.length}
          ruled={active.length > 0}
        >
          {archived.map(section)}
        </ArchivedSection>
      )}
    </>
  );
}

/**
 * The picked props go through from TopicSections unchanged; the rest is worked out there for each
 * agent.
 */
interface TopicSectionProps
  extends Pick<TopicSectionsProps, "hasMore" | "activeSessionId" | "onOpen"> {
  readonly group: TopicGroup;
  readonly open: boolean;
  readonly archived: boolean;
  readonly onToggle: () => void;
}

/**
 * One agent's heading with its topics below. The number beside the name counts the topics at hand,
 * and hasMore adds a plus: 12 becomes "12+". A topic whose title is missing, or empty once its
 * markup is stripped, shows the untitled label. Its time is that of the last reply, or of the last
 * activity where there is no reply time.
 */
function TopicSection({
  group,
  hasMore,
  open,
  archived,
  activeSessionId,
  onToggle,
  onOpen,
}: TopicSectionProps) {
  const { t } = useI18n();
  const timeLabel = useShortTimeLabel();
  const region = useId();
  const { agent, topics } = group;
  return (
    <section>
      <button
        type="button"
        aria-expanded={open}
        aria-controls={region}
        onClick={onToggle}
        className="flex h-8 w-full items-center gap-2 rounded-lg px-2 text-left hover:bg-accent/60"
      >
        <FoldArrow open={open} className="size-3.5 text-faint-foreground" />
        <AgentAvatar
          name={agent.name}
          avatar={agent.avatar}
          size="xs"
          className={archived ? "opacity-60 grayscale" : ""}
        />
        <span
          className={mergeClassNames("truncate font-medium", archived && "text-muted-foreground")}
        >
          {agent.name}
        </span>
        {archived && <ArchivedBadge />}
        <span className="ml-auto text-faint-foreground text-xs tabular-nums">
          {topics.length}
          {hasMore && "+"}
        </span>
      </button>
      <Collapsible id={region} open={open}>
        {topics.map((topic) => {
          // Topics of an archived agent are never drawn as unread, neither by bold type nor by the
          // mark, whatever their record says.
          const unread = topic.has_unread && !archived;
          const isActive = topic.id === activeSessionId;
          return (
            <button
              key={topic.id}
              type="button"
              aria-current={isActive ? "page" : undefined}
              onClick={() => onOpen(topic.id, agent.id)}
              className={mergeClassNames(
                "flex h-8 w-full items-center gap-1.5 rounded-lg pr-2 pl-7.5 text-left",
                isActive ? "bg-accent" : "hover:bg-accent/60",
              )}
            >
              <span
                className={mergeClassNames(
                  "truncate",
                  unread && "font-semibold",
                  archived && "text-muted-foreground",
                )}
              >
                {stripPreviewMarkup(topic.title ?? "") || t("settings.threads.untitled")}
              </span>
              {topic.channel === "feishu" && <ConversationKindBadge kind="human" />}
              <time className="ml-auto shrink-0 text-faint-foreground text-xs tabular-nums">
                {timeLabel(topic.last_reply_at || topic.last_activity_at)}
              </time>
              <RowMarks pinned={false} muted={false} unread={unread} compact />
            </button>
          );
        })}
      </Collapsible>
    </section>
  );
}
