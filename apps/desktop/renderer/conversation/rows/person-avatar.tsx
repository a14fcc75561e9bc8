/*
 * Wraps the shared avatar and kind badge for the rows of a conversation, with the avatar's
 * fallback fixed to a person.
 */
import type { AvatarValue } from "@orvane/protocol/records/avatar";
import { Avatar } from "../../design/avatar/avatar.tsx";
import { ConversationKindBadge } from "../../design/kind-badge.tsx";

interface PersonAvatarProps {
  readonly name: string;
  readonly avatar?: AvatarValue | null | undefined;
  readonly size?: "xs" | "sm";
}

/** The avatar stands beside a message that names its author in words. */
export function PersonAvatar({ name, avatar, size = "sm" }: PersonAvatarProps) {
  // The span hides the avatar from screen readers, which would otherwise come upon the author's
  // name twice.
  return (
    <span aria-hidden="true" className="inline-grid shrink-0">
      <Avatar name={name} avatar={avatar} size={size} fallback="person" />
    </span>
  );
}

export function SenderKindIcon({ kind }: { readonly kind: "local" | "human" }) {
  return <ConversationKindBadge kind={kind} />;
}
