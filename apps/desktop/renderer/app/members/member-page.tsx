// Who a person is, and which of their computers and agents work in this workspace.

import type { MemberView } from "@orvane/protocol/records/members";
import type { MemberRecord, WorkspaceRecord } from "@orvane/protocol/records/workspace";
import { Bot, type LucideIcon, MessageSquare, Monitor } from "lucide-react";
import type { ReactNode } from "react";
import { imageAvatar } from "../../data/avatar-image.ts";
import { unlessGone, useApiQuery } from "../../data/hooks.ts";
import { peerOf, useOpenDirect } from "../../data/open-conversation.ts";
import { useGoTo, useWorkbenchActions, useWorkspaceId } from "../../data/store/workbench-store.tsx";
import {
  useWorkspaceIdentity,
  useWorkspaceMembers,
  useWorkspaceRecord,
} from "../../data/workspace.ts";
import { AgentAvatar, Avatar, EntityAvatar } from "../../design/avatar/avatar.tsx";
import { RoleBadge } from "../../design/badge.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { LoadFailure } from "../../design/load-failure.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { useMemberActions } from "../settings/member-actions.tsx";
import { displayNameOf } from "./directory-groups.ts";

/**
 * Shows a person's profile: a header with name, roles and actions, then cards for their computers
 * and agents. The header can be drawn from the workspace's member list before the detailed view
 * has arrived, with a skeleton below it meanwhile. The body tests for data before it tests for an
 * error, so a view that is at hand stays on screen when fetching it again fails. The actions are
 * left out on the viewer's own page, and removal also needs the right to invite and a person who
 * is not the owner.
 */
export function MemberPage({ userId }: { readonly userId: string }) {
  const { t } = useI18n();
  const workspaceId = useWorkspaceId();
  const viewerId = useWorkspaceIdentity()?.user_id;
  const workspace = useWorkspaceRecord();
  const openDirect = useOpenDirect();
  const known = useWorkspaceMembers().find(({ user_id }) => user_id === userId);
  // The request is switched off for an empty userId, which could name nobody in the path.
  const query = unlessGone(
    useApiQuery(
      "GET /api/app/views/member/{userId}",
      { userId, workspaceId },
      { enabled: userId !== "", topics: ["list:/api/app/computers"] },
    ),
  );
  // The fetched member wins over the one from the list, which fills in until the view is there.
  const person = query.data?.member ?? known;
  // With the person in neither source nothing is drawn. The return has to stay below the hooks,
  // because React needs them to run in the same order on each render.
  if (!person) return null;
  const name = displayNameOf(person);
  const isViewer = person.user_id === viewerId;
  return (
    <article className="mx-auto flex max-w-[760px] flex-col gap-8 px-6 py-10">
      <header className="flex @xl:flex-row flex-col items-center gap-5 @xl:text-left text-center">
        <EntityAvatar kind="person" name={name} src={person.image} size="xl" />
        <div className="min-w-0 max-w-full grow">
          <div className="flex flex-wrap items-center @xl:justify-start justify-center gap-2">
            <h1 className="wrap-anywhere min-w-0 font-semibold text-xl">{name}</h1>
            {isViewer && <RoleBadge label={t("settings.agents.directory_you")} />}
            <RoleBadge label={t(`workspace.role.${person.role}`)} />
          </div>
          <p className="wrap-anywhere mt-0.5 select-text text-muted-foreground">{person.email}</p>
        </div>
        {!isViewer && (
          <div className="flex flex-wrap justify-center gap-2">
            {workspace?.can.invite && person.role !== "owner" && (
              <RemoveMember member={person} workspace={workspace} />
            )}
            <Button onClick={() => openDirect(peerOf(person))}>
              <MessageSquare /> {t("settings.agents.profile_start_thread")}
            </Button>
          </div>
        )}
      </header>
      {query.data ? (
        <Belongings view={query.data} />
      ) : query.isError ? (
        <LoadFailure query={query} />
      ) : (
        <Skeleton className="h-40 rounded-xl" />
      )}
    </article>
  );
}

/**
 * The workspace is required here. MemberPage draws the button only after it has found the record
 * and its right to invite, so the undefined case is settled before.
 */
interface RemoveMemberProps {
  readonly member: MemberRecord;
  readonly workspace: WorkspaceRecord;
}

/**
 * A component of its own because useMemberActions needs a workspace record, and a hook cannot be
 * called under a condition in MemberPage. The click only asks; the question element that the hook
 * returns has to be rendered beside the button for that.
 */
function RemoveMember({ member: { user_id, name }, workspace }: RemoveMemberProps) {
  const { t } = useI18n();
  const goTo = useGoTo();
  const { ask, question } = useMemberActions(workspace, () => goTo({ page: { kind: "members" } }));
  return (
    <>
      <Button variant="outline" onClick={() => ask({ kind: "remove", userId: user_id, name })}>
        {t("workspace.remove_member")}
      </Button>
      {question}
    </>
  );
}

/** The computers and agents that somebody has here. */
function Belongings({ view: { computers, agents } }: { readonly view: MemberView }) {
  // The line below a name is the first text that is not empty. A computer without a description
  // shows its hostname, then its platform. An agent without tagline and description shows its
  // runtime, where "local" has its own label and every other kind takes the cloud one.
  const { t } = useI18n();
  const goTo = useGoTo();
  // A computer's card opens the computers settings as a whole, without its id, whereas an agent's
  // card goes to the page of that agent.
  const { openSettings } = useWorkbenchActions();
  return (
    <>
      <MemberSection
        icon={Monitor}
        title={t("settings.agents.member_computers")}
        aside={computers.length}
      >
        <Cards empty={t("settings.agents.member_computers_empty")}>
          {computers.map(({ id, name, logo_url, state, description, hostname, platform }) => (
            <Card
              key={id}
              face={<Avatar name={name} avatar={imageAvatar(logo_url)} />}
              name={name}
              sign={
                <span
                  aria-hidden="true"
                  className={mergeClassNames(
                    "size-2 shrink-0 rounded-full",
                    state === "online" ? "bg-success" : "bg-strong",
                  )}
                />
              }
              about={description || hostname || platform}
              onOpen={() => openSettings("computers")}
            />
          ))}
        </Cards>
      </MemberSection>
      <MemberSection icon={Bot} title={t("settings.agents.member_agents")} aside={agents.length}>
        <Cards empty={t("settings.agents.member_agents_empty")}>
          {agents.map(({ id, callsign, avatar, tagline, description, runtime_kind: kind }) => (
            <Card
              key={id}
              face={<AgentAvatar name={callsign} avatar={avatar} />}
              name={callsign}
              about={
                tagline ||
                description ||
                t(`settings.agents.profile_runtime_${kind === "local" ? kind : "cloud"}`)
              }
              onOpen={() => goTo({ page: { kind: "agent-detail", agentId: id } })}
            />
          ))}
        </Cards>
      </MemberSection>
    </>
  );
}

interface MemberSectionProps {
  readonly icon: LucideIcon;
  readonly title: string;
  /**
   * Drawn without a condition, so a section with nothing in it shows 0.
   */
  readonly aside: number;
  readonly children: ReactNode;
}

/**
 * The icon is renamed with a capital because JSX reads a lower-case tag as an HTML element.
 */
function MemberSection({ icon: Icon, title, aside, children }: MemberSectionProps) {
  return (
    <section>
      <header className="mb-2.5 flex items-center gap-2">
        <Icon className="size-4 text-muted-foreground" />
        <h2 className="grow font-semibold text-sm">{title}</h2>
        <span className="text-muted-foreground text-xs tabular-nums">{aside}</span>
      </header>
      {children}
    </section>
  );
}

/**
 * The children must be an array, because its length decides between the list and the empty text.
 * The result of a map fits, also with one element or none; a single element written by hand does
 * not.
 */
function Cards({ empty, children }: { readonly empty: string; readonly children: ReactNode[] }) {
  if (children.length === 0)
    return (
      <p className="rounded-xl border border-dashed px-4 py-5 text-center text-muted-foreground">
        {empty}
      </p>
    );
  // The children become direct items of this ul, which is why Card has an li as its root.
  return <ul className="grid @xl:grid-cols-2 grid-cols-1 gap-2">{children}</ul>;
}

interface CardProps {
  readonly face: ReactNode;
  readonly name: string;
  /** Stands behind the name. */
  readonly sign?: ReactNode;
  /**
   * Cut to one line on the card, so a long description does not make it higher.
   */
  readonly about: string;
  readonly onOpen: () => void;
}

/**
 * The whole card is the button, hence spans inside it: HTML allows no block elements in a button.
 * The min-w-0 on the li lets the grid cell get narrower than its text; without it a long name
 * would widen the column instead of being truncated.
 */
function Card({ face, name, sign, about, onOpen }: CardProps) {
  return (
    <li className="min-w-0">
      <button
        type="button"
        onClick={onOpen}
        className="flex w-full items-center gap-3 rounded-xl border bg-card px-3 py-2.5 text-left hover:bg-accent/50"
      >
        {face}
        <span className="min-w-0 grow">
          <span className="flex items-center gap-2 font-medium">
            <span className="truncate">{name}</span>
            {sign}
          </span>
          <span className="block truncate text-muted-foreground text-xs">{about}</span>
        </span>
      </button>
    </li>
  );
}
