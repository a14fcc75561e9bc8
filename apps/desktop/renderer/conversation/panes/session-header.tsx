/*
 * Draws the header of a conversation with an agent: the agent's face, a menu of its topics, the
 * search and window buttons, and two menus for facts and for actions. SessionHeader collects
 * topics and navigation and spreads its own props into the parts, adding what they lack. Deleting
 * passes through several of them: MoreMenu asks for it, a flag in SessionHeader opens the dialog,
 * and once the session is deleted the user is taken away from it. In a standalone window there is
 * no way to the profile, and with it go the settings and files entries.
 */
import { stripPreviewMarkup } from "@orvane/protocol/preview-text";
import type { SessionMeta } from "@orvane/protocol/records/conversation";
import { Brain, ChevronDown, Ellipsis, Info, Plus, Settings, Trash2 } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useComputersList } from "../../data/computers.ts";
import { LOCAL_DEFAULT_MODEL, useModelsQuery } from "../../data/models.ts";
import {
  useLeaveSession,
  useOpenAgentSession,
  useStartAgentSession,
} from "../../data/open-conversation.ts";
import { useGoTo, useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { useTopicPages } from "../../data/topic-pages.ts";
import { useLatestTopics, type WorkspaceAgent } from "../../data/workspace.ts";
import { AgentAvatar } from "../../design/avatar/avatar.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { CopyId } from "../../design/copy-id.tsx";
import { headerButton } from "../../design/icon-button.tsx";
import { shortcutText } from "../../design/keys.ts";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  DropdownMenuTrigger,
} from "../../design/menu.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "../../design/popover.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { AgentPopover } from "../../prose/people/agent-card.tsx";
import { DeleteSessionDialog } from "./delete-session.tsx";
import {
  ConversationHeaderActions,
  type HeaderActionsProps,
  HeaderBar,
  onlyWithRoom,
  unlessTight,
} from "./headers.tsx";

/**
 * The props of the header actions are included, so the whole set can be spread into
 * ConversationHeaderActions.
 */
interface SessionHeaderProps extends HeaderActionsProps {
  readonly workspaceId: string;
  readonly sessionId: string;
  readonly agent: SessionMeta["agent"];
  /**
   * With it the face opens a popover. Without it the face leads straight to the profile page,
   * where that can be opened.
   */
  readonly agentProfile: WorkspaceAgent | undefined;
  readonly canEditAgent: boolean;
  readonly archived: boolean;
  /**
   * Used only while the topic list has no title for this session.
   */
  readonly title: string | null;
  /**
   * When false, the delete entry stays in the menu but is disabled.
   */
  readonly deletable: boolean;
  readonly busy: boolean;
  /** How many messages are loaded. */
  readonly messageCount: number;
  /**
   * Marks the count as a lower bound: 50 loaded messages with older ones before them are shown as
   * "50+".
   */
  readonly hasOlder: boolean;
  readonly standaloneWindow: boolean;
}

export function SessionHeader(props: SessionHeaderProps) {
  const { workspaceId, sessionId, agent, agentProfile, archived, busy, standaloneWindow } = props;
  const { t } = useI18n();
  const goTo = useGoTo();
  const openSession = useOpenAgentSession();
  const leaveSession = useLeaveSession();
  const startSession = useStartAgentSession();
  // Kept here because two children share it: MoreMenu sets it, and the dialog changes it through
  // onOpenChange.
  const [deleting, setDeleting] = useState(false);
  const latest = useLatestTopics(workspaceId, agent.id);
  // The items can be undefined, and the empty list then lets the searches and the menu below work
  // without a check.
  const { items: topics = [], hasMore, loading, loadMore } = useTopicPages(agent.id, latest);
  const untitled = t("settings.threads.untitled");
  const titleOf = (given: string | null | undefined) => stripPreviewMarkup(given ?? "");
  const known = topics.find(({ id }) => id === sessionId)?.title;
  // The list's title goes before the one from the props, and the general word comes last. An empty
  // string has to fall through like a missing title, hence || and not ??. With null in the list
  // and "Plans" in the props, the result is "Plans".
  const title = titleOf(known) || titleOf(props.title) || untitled;
  // Undefined in a standalone window. The face, InfoMenu and MoreMenu each decide by this value
  // what they offer.
  const openProfile = standaloneWindow
    ? undefined
    : () => goTo({ page: { kind: "agent-detail", agentId: agent.id } });
  const openTexts = () =>
    goTo({ page: { kind: "agent-detail", agentId: agent.id, atTexts: true } });

  // As the trigger of the popover the button has no click handler of its own, or one click would
  // open the popover and the page together. With neither a profile nor a way to the page it is
  // disabled.
  const face = (
    <button
      type="button"
      disabled={!agentProfile && !openProfile}
      onClick={agentProfile ? undefined : openProfile}
      className="flex min-w-0 items-center gap-2 rounded-lg py-1 pr-2 pl-1 hover:bg-accent data-popup-open:bg-accent"
    >
      <AgentAvatar
        name={agent.name}
        avatar={agent.avatar}
        size="sm"
        busy={busy && !archived}
        className={archived ? "opacity-65 grayscale" : ""}
      />
      <span
        className={mergeClassNames("truncate font-semibold", archived && "text-muted-foreground")}
      >
        {agent.name}
      </span>
      {archived && (
        <span className="rounded bg-muted px-1.5 text-muted-foreground text-xs">
          {t("settings.agents.badge_archived")}
        </span>
      )}
    </button>
  );
  // The face takes at most half of the bar, less when it gets narrow. In the tightest bar the
  // topic button shrinks to its arrow, and its title attribute still tells the topic. Loading more
  // topics leaves the menu open, so the new ones appear in place. After a deletion the first
  // loaded topic other than the deleted one is offered as the next place, or undefined if there is
  // none.
  return (
    <HeaderBar standaloneWindow={standaloneWindow}>
      <h1 className="flex @max-3xs/header:max-w-none @max-xs/header:max-w-2/5 max-w-1/2 @max-3xs/header:shrink shrink-0">
        {agentProfile ? (
          <AgentPopover agent={agentProfile} trigger={face} onOpenAgentProfile={openProfile} />
        ) : (
          face
        )}
      </h1>
      <DropdownMenu>
        <DropdownMenuTrigger
          title={title}
          className="flex h-7 @max-3xs/header:shrink-0 min-w-0 items-center gap-1 rounded-full bg-muted @max-3xs/header:px-1.5 px-3 text-muted-foreground text-xs hover:bg-accent data-popup-open:bg-accent"
        >
          <span className={`truncate ${unlessTight}`}>{title}</span>
          <ChevronDown className="size-3.5 shrink-0" />
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start" className="w-72 scroll-pb-10">
          {topics.map((topic) => (
            <DropdownMenuItem
              key={topic.id}
              aria-current={topic.id === sessionId || undefined}
              onClick={() => openSession(agent.id, topic.id)}
              className={mergeClassNames(
                topic.has_unread && "font-semibold",
                topic.id === sessionId && "bg-accent/60",
              )}
            >
              <span className="truncate">{titleOf(topic.title) || untitled}</span>
            </DropdownMenuItem>
          ))}
          {hasMore && (
            <DropdownMenuItem
              closeOnClick={false}
              disabled={loading}
              onClick={() => void loadMore()}
              className="text-muted-foreground"
            >
              {t("settings.chat.load_more")}
            </DropdownMenuItem>
          )}
          {topics.length > 0 && <DropdownMenuSeparator />}
          <DropdownMenuItem
            disabled={agentProfile?.can_talk === false}
            onClick={() => startSession(agent.id, "")}
            className="sticky bottom-0 bg-popover data-disabled:static"
          >
            <Plus /> {t("settings.chat.new_topic")}
            {!standaloneWindow && (
              <DropdownMenuShortcut>{shortcutText("new")}</DropdownMenuShortcut>
            )}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <span className="ml-auto" />
      <ConversationHeaderActions {...props} />
      <InfoMenu {...props} title={title} openProfile={openProfile} />
      <MoreMenu
        {...props}
        openTexts={openProfile && openTexts}
        onDelete={() => setDeleting(true)}
      />
      <DeleteSessionDialog
        open={deleting}
        onOpenChange={setDeleting}
        workspaceId={workspaceId}
        sessionId={sessionId}
        title={title}
        onDeleted={() =>
          leaveSession(agent.id, sessionId, topics.find(({ id }) => id !== sessionId)?.id)
        }
      />
    </HeaderBar>
  );
}

interface MenuProps extends SessionHeaderProps {
  /**
   * When undefined, the agent's name is plain text instead of a link.
   */
  readonly openProfile: (() => void) | undefined;
}

function InfoMenu(props: MenuProps) {
  // This title is the resolved one: SessionHeader passes it after the spread, where it replaces
  // the raw title of the props.
  const { agent, sessionId, title, messageCount, hasOlder, openProfile } = props;
  const { t, formatNumber } = useI18n();
  // Each key picks the row's label, as "model" gives "settings.threads.info_model", and is the
  // row's React key too. A new key needs a text in the catalogue.
  const rows: readonly (readonly [
    key: "agent" | "model" | "session" | "messages",
    value: ReactNode,
  ])[] = [
    [
      "agent",
      openProfile ? (
        <button
          key="agent"
          type="button"
          onClick={openProfile}
          className="text-end text-link hover:underline"
        >
          {agent.name}
        </button>
      ) : (
        agent.name
      ),
    ],
    ["model", <ModelInUse key="model" {...props} />],
    ["session", <CopyId key="id" id={sessionId} />],
    ["messages", `${formatNumber(messageCount)}${hasOlder ? "+" : ""}`],
  ];
  return (
    <Popover>
      <PopoverTrigger
        aria-label={t("settings.threads.header_action_info")}
        title={t("settings.threads.header_action_info")}
        className={mergeClassNames(headerButton, onlyWithRoom)}
      >
        <Info />
      </PopoverTrigger>
      <PopoverContent
        align="end"
        aria-label={t("settings.threads.header_action_info")}
        className="w-80"
      >
        <p className="wrap-anywhere mb-2 select-text font-medium">{title}</p>
        <dl className="flex flex-col gap-1.5">
          {rows.map(([key, value]) => (
            <div key={key} className="flex justify-between gap-4">
              <dt className="text-muted-foreground">{t(`settings.threads.info_${key}`)}</dt>
              <dd className="wrap-anywhere min-w-0 select-text text-end">{value}</dd>
            </div>
          ))}
        </dl>
      </PopoverContent>
    </Popover>
  );
}

/** An agent without a model of its own answers by the workspace's. */
function ModelInUse({ agentProfile }: SessionHeaderProps) {
  const { t } = useI18n();
  // False as well when there is no profile, which is why the next line checks for the profile too.
  const isLocal = agentProfile?.runtime_kind === "local";
  // At most one of the two sources is asked for: the catalogue for a known agent that isn't local,
  // the computers for a local one. Both hooks are still called each time, as hooks can't be
  // conditional.
  const catalogue = useModelsQuery(agentProfile !== undefined && !isLocal);
  const { data } = useComputersList(isLocal);
  // The marker stands for the program's own choice and gets a fixed text, so neither list has to
  // be read for it.
  if (agentProfile?.model_id === LOCAL_DEFAULT_MODEL) return t("settings.computers.default_model");
  const computer = data?.computers.find(({ id }) => id === agentProfile?.computer_id);
  // For a local agent the models of all programs on its computer form one list, and the first with
  // a matching id gives the name.
  const models = isLocal
    ? computer?.capabilities.agents.flatMap((program) => program.models)
    : catalogue?.models;
  const model = agentProfile?.model_id ?? catalogue?.default_model_id;
  // Falls back from the name to the id and then to a dash. While the list is still loading, an
  // agent with the model "m1" shows "m1", and the name replaces it later.
  return models?.find(({ id }) => id === model)?.name ?? model ?? "—";
}

interface MoreMenuProps extends SessionHeaderProps {
  /**
   * Decides about both upper entries: without it the settings entry is missing too, even for
   * somebody who may edit the agent.
   */
  readonly openTexts: (() => void) | undefined;
  readonly onDelete: () => void;
}

function MoreMenu({ agent, canEditAgent, deletable, openTexts, onDelete }: MoreMenuProps) {
  const { t } = useI18n();
  const { setEditAgentId } = useWorkbenchActions();
  // One key gives two texts: "files" reads header_action_files for the label and
  // header_action_files_hint for the line below it.
  const text = (key: "settings" | "files") => (
    <span className="flex flex-col py-0.5">
      {t(`settings.threads.header_action_${key}`)}
      <span className="text-muted-foreground text-xs">
        {t(`settings.threads.header_action_${key}_hint`)}
      </span>
    </span>
  );
  // Choosing delete only calls onDelete. The dialog that asks again is rendered by SessionHeader,
  // outside this menu, so it doesn't depend on the menu staying open.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger
        aria-label={t("settings.threads.header_action_more")}
        title={t("settings.threads.header_action_more")}
        className={headerButton}
      >
        <Ellipsis />
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="w-64">
        {/* Nobody else sees what is behind either. */}
        {openTexts && canEditAgent && (
          <>
            <DropdownMenuItem onClick={() => setEditAgentId(agent.id)} className="h-auto">
              <Settings /> {text("settings")}
            </DropdownMenuItem>
            <DropdownMenuItem onClick={openTexts} className="h-auto">
              <Brain /> {text("files")}
            </DropdownMenuItem>
            <DropdownMenuSeparator />
          </>
        )}
        <DropdownMenuItem variant="destructive" disabled={!deletable} onClick={onDelete}>
          <Trash2 /> {t("settings.threads.action_delete")}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
