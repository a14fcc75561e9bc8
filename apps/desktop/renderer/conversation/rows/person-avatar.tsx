import type { AvatarValue } from "@orvane/protocol/records/avatar";
import { Avatar } from "../../design/avatar/avatar.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { ConversationKindBadge } from "../../design/kind-badge.tsx";

const PARENTHESES = /[()（）]/g;
const EAST_ASIAN = /[\u3400-\u9fff\u3040-\u30ff\uac00-\ud7af]/;

/** Given names stand last in East Asian names, and first in others. */
export function personInitial(name: string): string {
  const called =
    name.replace(/\s*[(（][^()（）]*[)）]\s*$/, "").trim() ||
    name.replace(PARENTHESES, "").trim() ||
    name;
  const characters = [...called];
  const last = characters.at(-1) ?? "";
  return EAST_ASIAN.test(last) ? last : (characters[0]?.toUpperCase() ?? "?");
}

interface PersonAvatarProps {
  readonly name: string;
  readonly avatar?: AvatarValue | null | undefined;
  readonly size?: "xs" | "sm";
}

export function PersonAvatar({ name, avatar, size = "sm" }: PersonAvatarProps) {
  if (avatar) return <Avatar name={name} avatar={avatar} size={size} fallback="person" />;
  return (
    <span
      aria-hidden="true"
      className={mergeClassNames(
        "inline-grid shrink-0 place-items-center rounded-full bg-muted font-medium text-muted-foreground",
        size === "xs" ? "size-4 text-[9px]" : "size-8 text-[13px]",
      )}
    >
      {personInitial(name)}
    </span>
  );
}

export function SenderKindIcon({ kind }: { readonly kind: "local" | "human" }) {
  return <ConversationKindBadge kind={kind} />;
}
