/*
 * Shows a card about a person when its trigger is clicked. What the trigger and the member list
 * know is drawn at once, and the loaded profile takes its place when it arrives. The card is a
 * child of the popover, and its actions close the popover through onNavigate before they go
 * anywhere. Somebody who can't be found gets a short notice with the name and image that the
 * trigger knew.
 */
import { type ReactElement, useEffect, useState } from "react";
import { EntityAvatar } from "../../design/avatar/avatar.tsx";
import { RoleBadge } from "../../design/badge.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import type { PersonActions, PersonProfile } from "./person-actions.ts";
import { ProfileCardLayout, ProfilePopover } from "./profile-popover.tsx";

interface PersonCardProps {
  readonly userId: string;
  /** What the place of the trigger knows already. */
  readonly name: string;
  readonly image?: string | null | undefined;
  readonly actions: PersonActions;
  readonly onNavigate?: () => void;
}

/**
 * Unlike the card, the popover takes a missing userId, so that callers needn't check for one.
 */
interface PersonPopoverProps extends Omit<PersonCardProps, "userId"> {
  readonly userId?: string | null | undefined;
  readonly trigger: ReactElement;
  readonly className?: string;
}

export function PersonPopover({
  userId,
  trigger,
  className,
  onNavigate,
  ...card
}: PersonPopoverProps) {
  const [open, setOpen] = useState(false);
  // Without an id the trigger stays as it was given, with no card behind it. The state above has
  // to come before this return, since hooks must run in the same order in each render.
  if (!userId) return trigger;
  const leave = () => {
    setOpen(false);
    onNavigate?.();
  };
  return (
    <ProfilePopover
      open={open}
      onOpenChange={setOpen}
      trigger={trigger}
      {...(className && { className })}
    >
      <PersonProfileCard {...card} userId={userId} onNavigate={leave} />
    </ProfilePopover>
  );
}

/**
 * Gives the best profile known so far, and whether the answer for this person is still to come. A
 * failed load counts as an answer of null, so that loading ends and the member list decides. The
 * effect depends on loadPersonProfile: a new function on each render would load again each time.
 */
function useProfile(userId: string, { lookupPerson, loadPersonProfile }: PersonActions) {
  const [loaded, setLoaded] = useState<{
    readonly userId: string;
    readonly profile: PersonProfile | null;
  }>();
  useEffect(() => {
    // Dropped when the person changes or the card goes away. A late answer for the one before
    // would otherwise replace that of the one shown now.
    let wanted = true;
    loadPersonProfile(userId)
      .catch(() => null)
      .then((profile) => wanted && setLoaded({ userId, profile }));
    return () => {
      wanted = false;
    };
  }, [userId, loadPersonProfile]);
  // After a change from u1 to u2 the state still holds u1's answer. It is ignored by its id, and
  // the card counts as loading until u2's arrives.
  const answer = loaded?.userId === userId ? loaded : undefined;
  // A profile marked as unavailable is an object and not null, so it wins over the member list.
  return { profile: answer?.profile ?? lookupPerson(userId), loading: !answer };
}

const roles = ["owner", "admin", "member"] as const;

function PersonProfileCard({ userId, name, image, actions, onNavigate }: PersonCardProps) {
  const { t, formatDateTime, formatList } = useI18n();
  const { profile, loading } = useProfile(userId, actions);
  // The skeleton is only for people of whom nothing is known yet. A member from the list is shown
  // while the rest loads.
  if (!profile && loading) return <PersonSkeleton />;
  // Here loading is over, or the profile says that the person is gone. An empty name leaves out
  // the avatar as well.
  if (!profile || profile.unavailable) {
    return (
      <div className="flex items-center gap-3 p-4">
        {name && <EntityAvatar kind="person" name={name} src={image ?? null} size={48} />}
        <span>
          {name && <span className="block font-semibold text-sm">{name}</span>}
          <span className="text-muted-foreground">
            {t("settings.agents.preview_member_unavailable")}
          </span>
        </span>
      </div>
    );
  }
  // Empty strings are passed over too: the profile's name first, then its email, then the name
  // that the trigger had.
  const shownName = profile.name || profile.email || name;
  const isViewer = profile.userId === actions.viewerUserId;
  const { onOpenPersonProfile } = actions;
  // As long as the viewer's id is unknown, this could be the viewer's own card, so no message is
  // offered.
  const canMessage =
    actions.viewerUserId !== undefined && !isViewer && !actions.hideDirectMessageAction;
  const peer = {
    user_id: userId,
    name: shownName,
    email: profile.email ?? "",
    image: profile.image ?? null,
  };
  // The role becomes part of a text's key, so one that isn't in the list gets no badge.
  const role = roles.find((known) => known === profile.role);
  const lists = [
    ["settings.agents.member_agents", profile.agents],
    ["settings.agents.member_computers", profile.computers],
  ] as const;
  return (
    <ProfileCardLayout
      onMessage={
        canMessage
          ? () => {
              onNavigate?.();
              actions.onMessagePerson(peer);
            }
          : undefined
      }
      onOpenProfile={
        onOpenPersonProfile &&
        (() => {
          onNavigate?.();
          onOpenPersonProfile(userId);
        })
      }
      header={
        <>
          <EntityAvatar
            kind="person"
            name={shownName}
            src={profile.image ?? image ?? null}
            size={48}
          />
          <span className="min-w-0">
            <span className="flex items-center gap-1.5 font-semibold text-sm">
              <span className="truncate">{shownName}</span>
              {isViewer && (
                <span className="font-normal text-muted-foreground">
                  {t("settings.agents.directory_you")}
                </span>
              )}
            </span>
            {profile.email && (
              <span className="wrap-anywhere block text-muted-foreground">{profile.email}</span>
            )}
          </span>
        </>
      }
      body={
        <>
          <p className="flex items-center gap-2 text-muted-foreground">
            {role && <RoleBadge>{t(`workspace.role.${role}`)}</RoleBadge>}
            {profile.createdAt !== undefined &&
              t("settings.agents.member_joined", {
                date: formatDateTime(profile.createdAt, {
                  year: "numeric",
                  month: "short",
                  day: "numeric",
                }),
              })}
          </p>
          {lists.map(([label, items]) => {
            // Agents and computers come only with the loaded profile. Until then the list is
            // empty, and an empty text leaves out its row.
            const text = formatList(items ?? []);
            return (
              text && (
                <p key={label} className="flex gap-3">
                  <span className="shrink-0 text-muted-foreground">{t(label)}</span>
                  <span className="truncate" title={text}>
                    {text}
                  </span>
                </p>
              )
            );
          })}
        </>
      }
    />
  );
}

/**
 * Hidden from screen readers, as the bars have nothing to say.
 */
function PersonSkeleton() {
  const bar = (className: string) => <Skeleton className={className} />;
  return (
    <div className="flex flex-col gap-3 p-4" aria-hidden="true">
      <div className="flex items-center gap-3">
        {bar("size-12 rounded-full")}
        <div className="flex grow flex-col gap-2">
          {bar("h-3.5 w-1/2")}
          {bar("h-3 w-3/4")}
        </div>
      </div>
      {bar("h-3 w-1/3")}
      {bar("h-7 w-full")}
    </div>
  );
}
