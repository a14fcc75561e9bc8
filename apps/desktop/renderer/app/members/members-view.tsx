// Who is in the workspace: its agents and its people. A click opens the conversation.

import type { ReactNode } from "react";
import { peerOf, useOpenDirect, useStartAgentSession } from "../../data/open-conversation.ts";
import {
  useWorkspaceAgents,
  useWorkspaceIdentity,
  useWorkspaceMembers,
} from "../../data/workspace.ts";
import { EntityAvatar } from "../../design/avatar/avatar.tsx";
import { useI18n } from "../../i18n/provider.tsx";

interface EntryProps {
  readonly face: ReactNode;
  readonly name: ReactNode;
  readonly about: string;
  readonly onOpen?: (() => void) | undefined;
}

function Entry({ face, name, about, onOpen }: EntryProps) {
  return (
    <li>
      <button
        type="button"
        disabled={!onOpen}
        onClick={onOpen}
        className="flex w-full items-center gap-3 rounded-xl border px-3 py-2.5 text-left enabled:hover:bg-accent/60"
      >
        {face}
        <span className="min-w-0">
          <span className="block truncate font-medium">{name}</span>
          <span className="block truncate text-muted-foreground text-xs">{about}</span>
        </span>
      </button>
    </li>
  );
}

export function MembersView() {
  const { t } = useI18n();
  const agents = useWorkspaceAgents().filter(({ archived }) => !archived);
  const members = useWorkspaceMembers();
  const viewer = useWorkspaceIdentity();
  const startSession = useStartAgentSession();
  const openDirect = useOpenDirect();
  const grid = "grid grid-cols-[repeat(auto-fill,minmax(240px,1fr))] gap-2";
  const heading = "mt-6 mb-2 text-muted-foreground text-xs";
  return (
    <section aria-label={t("settings.chat.nav_members")} className="min-w-0 grow overflow-y-auto">
      <div className="mx-auto max-w-4xl px-6 py-6">
        <h1 className="font-semibold text-lg">{t("settings.chat.nav_members")}</h1>
        <h2 className={heading}>{t("settings.agents.member_agents")}</h2>
        <ul className={grid}>
          {agents.map((agent) => (
            <Entry
              key={agent.id}
              face={<EntityAvatar kind="agent" name={agent.name} avatar={agent.avatar} size="md" />}
              name={agent.name}
              about={agent.summary}
              onOpen={() => void startSession(agent.id)}
            />
          ))}
        </ul>
        <h2 className={heading}>{t("settings.agents.directory_humans")}</h2>
        <ul className={grid}>
          {members.map((member) => {
            const isViewer = member.user_id === viewer?.user_id;
            const name = member.name || member.email;
            return (
              <Entry
                key={member.user_id}
                face={<EntityAvatar kind="person" name={name} src={member.image} size="md" />}
                name={isViewer ? `${name} ${t("settings.agents.directory_you")}` : name}
                about={`${t(`workspace.role.${member.role}`)} · ${member.email}`}
                onOpen={isViewer ? undefined : () => void openDirect(peerOf(member))}
              />
            );
          })}
        </ul>
      </div>
    </section>
  );
}
