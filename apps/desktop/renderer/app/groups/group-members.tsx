/*
 * Shows who is in a group, with agents and people in separate sections, and lets the viewer remove
 * members or mute agents. The search filters the members from the record, and each one is drawn as
 * an agent row or a person row. What the viewer may do depends on the group's visibility, their
 * rights on it, and whether an agent runs on a computer of their own. Rows send their changes
 * themselves, while adding, inviting and leaving the view go to callbacks from the parent.
 */
import type { GroupMember, GroupMeta } from "@orvane/protocol/records/conversation";
import { nameFilter } from "@orvane/protocol/search-text";
import { ArrowLeft, Link, UserPlus, X } from "lucide-react";
import { type ReactElement, type ReactNode, useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useStartAgentSession } from "../../data/open-conversation.ts";
import { useGoTo, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useUnclearNames } from "../../data/unclear-names.ts";
import { useWish } from "../../data/wish.ts";
import {
  useAgentsById,
  useWorkspaceAgents,
  useWorkspaceIdentity,
  useWorkspaceRecord,
  type WorkspaceAgent,
} from "../../data/workspace.ts";
import { Avatar } from "../../design/avatar/avatar.tsx";
import { DialogTitle } from "../../design/dialog.tsx";
import { IconButton } from "../../design/icon-button.tsx";
import { SearchField } from "../../design/search-field.tsx";
import { SectionsInSight } from "../../design/sections-in-sight.tsx";
import { ToggleSwitch } from "../../design/switch.tsx";
import { TooltipHint } from "../../design/tooltip.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { AgentPopover } from "../../prose/people/agent-card.tsx";
import { usePersonActions } from "../../prose/people/person-actions.ts";
import { PersonPopover } from "../../prose/people/person-card.tsx";

/**
 * The title of a view inside the dialog, with a button that leads back. It only calls onBack, so
 * the caller decides what is shown next.
 */
export function BackTitle({
  onBack,
  children,
}: {
  readonly onBack: () => void;
  readonly children: ReactNode;
}) {
  const { t } = useI18n();
  return (
    <DialogTitle className="-ml-1.5 flex items-center gap-1.5">
      <IconButton label={t("settings.chat.aria_back")} onClick={onBack}>
        <ArrowLeft />
      </IconButton>
      {children}
    </DialogTitle>
  );
}

interface GroupMembersProps {
  readonly record: GroupMeta;
  readonly onBack: () => void;
  readonly onAdd: () => void;
  readonly onInvite: () => void;
  readonly onClose: () => void;
}

/**
 * Draws the roster from the record alone and keeps no copy of it, so a change appears once a new
 * record is passed in. The count in the title covers all members, whereas the counts over the
 * sections follow the search.
 */
export function GroupMembers({ record, onBack, onAdd, onInvite, onClose }: GroupMembersProps) {
  const { t } = useI18n();
  const { group, members } = record;
  // Stays false as long as there is no workspace record, so the invite row is hidden until the
  // right is known.
  const canInvite = useWorkspaceRecord()?.can.invite ?? false;
  const [search, setSearch] = useState("");
  const isWanted = nameFilter(search);
  const shown = members.filter(({ name }) => isWanted(name));
  const agents = shown.filter(({ kind }) => kind === "agent");
  // Any kind other than "agent" counts as a person, so no member falls between the two sections.
  const people = shown.filter(({ kind }) => kind !== "agent");
  const isPrivate = group.visibility === "private";
  const unclearNames = useUnclearNames();
  // Passed to both kinds of row: the record for rights and seats, onClose for when a popover leads
  // elsewhere.
  const shared = { record, onClose };
  // Compares ids only and looks at all members, not just those shown, so the search can't change
  // who may be added.
  const isOutside = ({ id }: WorkspaceAgent) => !members.some((member) => member.id === id);
  // Everybody is in a public group, but for agents on people's own computers.
  const isAnyOutside = useWorkspaceAgents().some((agent) => agent.can_talk && isOutside(agent));
  const isOwnOutside = useOwnComputersAgents().some(isOutside);
  // An editor can always add to a private group, but to a public one only while some agent that
  // can talk is outside. Others need an agent of their own outside. For example, with one such
  // agent that is already a member, a viewer without edit rights sees no add row.
  const canAdd = group.can.edit ? isPrivate || isAnyOutside : isOwnOutside;
  return (
    <>
      <BackTitle onBack={onBack}>
        {t("settings.chat.group_manage_members")} · {members.length}
      </BackTitle>
      <SearchField
        placeholder={t("settings.chat.group_member_search")}
        value={search}
        onValueChange={setSearch}
      />
      <div className="-mx-2">
        {!isPrivate && (
          <p className="px-2 pb-2 text-muted-foreground text-xs">
            {t("settings.chat.group_public_roster_hint")}
          </p>
        )}
        {!search.trim() && canAdd && (
          <ActionRow icon={<UserPlus />} onClick={onAdd}>
            {t("settings.chat.group_add_members")}
          </ActionRow>
        )}
        {!search.trim() && canInvite && (
          <ActionRow icon={<Link />} onClick={onInvite}>
            {t("settings.chat.group_invite_link")}
          </ActionRow>
        )}
      </div>
      {shown.length === 0 ? (
        <p className="grow py-10 text-center text-muted-foreground">
          {t("settings.chat.group_member_no_match")}
        </p>
      ) : (
        <SectionsInSight
          className="-mx-2 grow"
          rowHeight={ROW_HEIGHT}
          sections={[
            {
              key: "agents",
              title: (
                <>
                  {`${t("settings.chat.group_pick_agents")} · ${agents.length}`}
                  <TooltipHint content={t("settings.chat.group_seat_hint")}>
                    <span>{t("settings.chat.group_seat_label")}</span>
                  </TooltipHint>
                </>
              ),
              rows: agents,
            },
            {
              key: "people",
              title: `${t("settings.chat.group_pick_members")} · ${people.length}`,
              rows: people,
            },
          ]}
          drawRow={(member) =>
            member.kind === "agent" ? (
              <AgentRow key={member.id} member={member} {...shared} />
            ) : (
              <PersonRow
                key={member.id}
                member={member}
                address={unclearNames.get(member.id)}
                {...shared}
              />
            )
          }
        />
      )}
    </>
  );
}

interface ActionRowProps {
  readonly icon: ReactElement;
  readonly onClick: () => void;
  readonly children: ReactNode;
}

function ActionRow({ icon, onClick, children }: ActionRowProps) {
  return (
    <button
      type="button"
      onClick={onClick}
      className="flex h-9 w-full items-center gap-2.5 rounded-md px-2 text-left text-link hover:bg-accent/60 [&_svg]:size-4"
    >
      {icon}
      {children}
    </button>
  );
}

interface MemberRowProps {
  readonly member: GroupMember;
  readonly record: GroupMeta;
  readonly onClose: () => void;
}

/**
 * In pixels, and equal to the h-10 in memberRow at the usual root size: 10 × 4 = 40.
 * SectionsInSight is told this height instead of the rows' classes, so change both together.
 */
const ROW_HEIGHT = 40;
const memberRow = "flex h-10 items-center gap-2.5 rounded-md px-2";

/**
 * Draws nothing unless the viewer may remove this member. The request names the member by
 * member_id, not by the id of the agent or person, which serves only to find the viewer's own
 * agents.
 */
function RemoveButton({ member, record: { group } }: Omit<MemberRowProps, "onClose">) {
  const { t } = useI18n();
  const workspaceId = useWorkspaceId();
  const { execute: remove, pending } = useCoreCommand(
    "DELETE /api/app/groups/{id}/members/{memberId}",
    t("settings.chat.action_failed"),
  );
  const { member_id: memberId, name } = member;
  // Whoever has the agent on their own computer may take it out, whatever the group's visibility
  // and without the right to manage members.
  const isOwnComputers = useOwnComputersAgents().some(({ id }) => id === member.id);
  // The right to manage members counts only in a private group, as everybody in the workspace
  // belongs to a public one.
  const canRemove = group.visibility === "private" && group.can.manage_members;
  // Without a member_id there is nothing to name in the request. This return has to stay below the
  // hooks, which must run in the same order on every render.
  if (!memberId || !(canRemove || isOwnComputers)) return null;
  const label = t("settings.chat.group_remove_member_named", { name });
  return (
    <IconButton
      label={label}
      title={label}
      disabled={pending}
      onClick={() => void remove({ id: group.id, memberId, workspaceId })}
    >
      <X />
    </IconButton>
  );
}

/** In a shared workspace, whose agent works on a computer of theirs decides where it answers. */
export function useOwnComputersAgents(): readonly WorkspaceAgent[] {
  const agents = useWorkspaceAgents();
  // Strictly true is required, so a missing identity counts as not shared and gives an empty list.
  const isShared = useWorkspaceIdentity()?.at_service === true;
  // Outside a shared workspace the list is empty, even if local agents exist. Inside one, an agent
  // that is local but can't be talked to is left out as well.
  return isShared ? agents.filter((one) => one.runtime_kind === "local" && one.can_talk) : [];
}

interface NameButtonProps {
  readonly member: GroupMember;
  readonly face: ReactNode;
  /** Where the name looks like another one. */
  readonly address?: string | undefined;
}

/**
 * Draws a span and no button of its own. The rows wrap it in one where there is a popover to open,
 * and AgentRow also uses it bare.
 */
function NameButton({ member: { name }, face, address }: NameButtonProps) {
  return (
    <span className="mr-auto flex min-w-0 items-center gap-2.5">
      {face}
      <span className="truncate">{name}</span>
      {address && <span className="truncate text-muted-foreground text-xs">{address}</span>}
    </span>
  );
}

/**
 * An agent with its popover, a remove button and the switch for speaking up. The switch needs the
 * right to edit the group, while RemoveButton checks its own conditions.
 */
function AgentRow({ member, record, onClose }: MemberRowProps) {
  const { t } = useI18n();
  const goTo = useGoTo();
  const startSession = useStartAgentSession();
  // May find nothing for a member, in which case the name is drawn without a popover.
  const agent = useAgentsById().get(member.id);
  const workspaceId = useWorkspaceId();
  const { execute: seat } = useCoreCommand(
    "PUT /api/app/groups/{id}/seats/{agentId}",
    t("settings.chat.action_failed"),
  );
  // An agent without an entry in seats counts as not muted, so its switch is on.
  const isMuted = record.seats.some(({ agent_id: id, muted }) => id === member.id && muted);
  // The switch says "speaks up" while the record stores "muted", so the value is turned around in
  // both directions. Switching off gives next = false and sends muted: true. The callback returns
  // whether the request succeeded, which lets useWish tell a kept choice from a failed one.
  const [speaksUp, choose] = useWish(!isMuted, async (next) => {
    const which = { id: record.group.id, agentId: member.id, workspaceId };
    return (await seat({ ...which, body: { muted: !next } })).ok;
  });
  const face = <Avatar name={member.name} avatar={member.avatar} size="sm" fallback="agent" />;
  const name = <NameButton member={member} face={face} />;
  return (
    <div className={memberRow}>
      {agent ? (
        <AgentPopover
          agent={agent}
          onNavigate={onClose}
          onMessageAgent={(id) => startSession(id, "")}
          onOpenAgentProfile={(agentId) => goTo({ page: { kind: "agent-detail", agentId } })}
          trigger={
            <button type="button" className="mr-auto min-w-0">
              {name}
            </button>
          }
        />
      ) : (
        name
      )}
      <RemoveButton member={member} record={record} />
      <ToggleSwitch
        size="sm"
        aria-label={t("settings.chat.group_seat_control", { name: member.name })}
        checked={speaksUp}
        disabled={!record.group.can.edit}
        onCheckedChange={(next) => void choose(next)}
      />
    </div>
  );
}

/**
 * A person with their popover. The viewer's own row carries a note in place of the remove button,
 * so nobody takes themselves out from here. The address appears only if useUnclearNames has one
 * for this member.
 */
function PersonRow({
  member,
  address,
  record,
  onClose,
}: MemberRowProps & Pick<NameButtonProps, "address">) {
  const { t } = useI18n();
  const activeWorkspaceId = useWorkspaceId();
  const viewer = useWorkspaceIdentity();
  const actions = usePersonActions(activeWorkspaceId, {
    standaloneWindow: false,
    hideDirectMessageAction: false,
  });
  const face = <Avatar name={member.name} avatar={member.avatar} size="sm" fallback="person" />;
  return (
    <div className={memberRow}>
      <PersonPopover
        userId={member.id}
        name={member.name}
        image={member.avatar?.kind === "image" ? member.avatar.value : null}
        actions={actions}
        onNavigate={onClose}
        trigger={
          <button type="button" className="mr-auto min-w-0">
            <NameButton member={member} face={face} address={address} />
          </button>
        }
      />
      {member.id === viewer?.user_id ? (
        <span className="text-muted-foreground text-xs">{t("settings.chat.group_me")}</span>
      ) : (
        <RemoveButton member={member} record={record} />
      )}
    </div>
  );
}
