/*
 * Draws the row that tells of a new member in a group. The translated sentence comes with tags
 * around the names, which are cut out and set in bold, so each language can place them where it
 * likes. GroupMessageRow hands over here for messages with a system event.
 */
import type { GroupMessage, GroupSystemEvent } from "@orvane/protocol/records/messages";
import { UserPlus } from "lucide-react";
import { mergeClassNames } from "../../design/class-names.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { RowTime, rowGap } from "./row-frame.tsx";

/** Names in a text stand between tags, and are set apart. */
function renderNameTags(text: string) {
  // The brackets in the pattern make split keep the tagged names as pieces of their own, so
  // joining all pieces gives back the full sentence.
  return text.split(/(<name>.*?<\/name>)/).map((piece, index) => {
    const name = /^<name>(.*)<\/name>$/.exec(piece)?.[1];
    return name === undefined ? (
      piece
    ) : (
      <b
        // biome-ignore lint/suspicious/noArrayIndexKey: a piece is its place
        key={index}
        dir="auto"
        className="font-medium text-foreground"
      >
        {name}
      </b>
    );
  });
}

interface MemberJoinedRowProps {
  readonly message: GroupMessage;
  readonly event: GroupSystemEvent;
  readonly flush: boolean;
}

export function MemberJoinedRow({ message, event, flush }: MemberJoinedRowProps) {
  const { t } = useI18n();
  const { member, added_by: adder } = event;
  const isAgent = member.kind === "agent";
  const former = t("settings.chat.group_former_member");
  // A person whose adder has the same id joined by themselves. For an agent any adder with an id
  // counts as an invitation, and without one both kinds simply joined.
  const invited = Boolean(adder?.id) && (isAgent || adder?.id !== member.id);
  // Both names are always passed, although an adder who is missing shows up here only as the
  // fallback.
  const text = t(
    invited ? "settings.chat.group_member_invited" : "settings.chat.group_member_joined",
    { member: member.name || former, actor: adder?.name || former },
  );
  return (
    <div
      data-message-id={message.id}
      data-system-event="member_joined"
      className={mergeClassNames(
        "flex gap-3 pb-3 text-muted-foreground text-ui",
        rowGap(flush ? "flush" : "group-turn"),
      )}
    >
      <span className="flex w-8 shrink-0 justify-center pt-px">
        <UserPlus className="size-4" />
      </span>
      <div className="min-w-0">
        <div className="flex items-center gap-2">
          <span>{renderNameTags(text)}</span>
          {isAgent && (
            <span className="rounded bg-muted px-1.5 text-xs">
              {t("settings.chat.badge_agent")}
            </span>
          )}
          <RowTime at={message.created_at} />
        </div>
        {isAgent && member.tagline && <p>{member.tagline}</p>}
      </div>
    </div>
  );
}
