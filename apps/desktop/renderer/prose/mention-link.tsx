// A mention in a message's text: a link to whom it names, or plain text where it
// names everyone.

import type { ResolvedLink } from "@orvane/protocol/app-links";
import type { ComponentProps, MouseEvent } from "react";
import { mergeClassNames } from "../design/class-names.ts";
import type { MentionKind } from "./mentions/ranges.ts";
import type { LinkNavigation } from "./prose-context.ts";

interface MentionTarget {
  readonly href: string;
  readonly resolved: ResolvedLink;
}

function mentionTarget(
  kind: MentionKind,
  id: string,
  workspaceId: string | null = null,
): MentionTarget | undefined {
  if (id === "" || kind === "all") return undefined;
  const segment = encodeURIComponent(id);
  const place = { workspaceId, canOpenDetached: true } as const;
  return kind === "agent"
    ? { href: `/app/members/${segment}`, resolved: { kind: "member_agent", agentId: id, ...place } }
    : {
        href: `/app/members/people/${segment}`,
        resolved: { kind: "member_person", userId: id, ...place },
      };
}

interface MentionLinkProps extends Omit<ComponentProps<"a">, "id"> {
  readonly kind: MentionKind;
  readonly mentionKindAttr?: string;
  readonly entityIndex: number;
  readonly id: string;
  readonly pill: boolean;
  readonly currentWorkspaceId?: string | undefined;
  readonly onNavigateLink?: ((navigation: LinkNavigation) => void) | undefined;
  /** The popover's own handler answers the click. */
  readonly popoverTrigger?: boolean;
}

export function MentionLink({
  kind,
  mentionKindAttr = kind === "user" ? "member" : kind,
  entityIndex,
  id,
  pill,
  currentWorkspaceId,
  onNavigateLink,
  popoverTrigger = false,
  onClick,
  className,
  children,
  ...rest
}: MentionLinkProps) {
  const target = mentionTarget(kind, id, currentWorkspaceId);
  const reacts = target !== undefined || onClick !== undefined;
  const shared = {
    ...rest,
    // Its mark stands before the name, whichever way the words around go.
    dir: "auto",
    "data-mention": kind,
    "data-mention-kind": mentionKindAttr,
    "data-mention-pill": pill,
    "data-entity-index": entityIndex,
    className: mergeClassNames(
      "align-baseline no-underline",
      pill
        ? "mx-0.5 inline-flex h-5.5 items-center rounded-full bg-mention-pill px-[7px] font-medium text-white"
        : "text-mention",
      reacts && "cursor-pointer",
      reacts && !pill && "hover:underline",
      className,
    ),
  };
  if (!target) {
    return (
      // biome-ignore lint/a11y: whoever hands in an action gives it a key as well
      <span {...shared} onClick={onClick}>
        {children}
      </span>
    );
  }

  const open = (event: MouseEvent<HTMLAnchorElement>) => {
    event.preventDefault();
    if (popoverTrigger) return onClick?.(event);
    event.stopPropagation();
    if (onClick) return onClick(event);
    const wantsWindow = event.metaKey || event.ctrlKey || event.button === 1;
    const { resolved } = target;
    onNavigateLink?.({ target: resolved, openDetached: wantsWindow && resolved.canOpenDetached });
  };
  return (
    <a
      {...shared}
      href={target.href}
      onClick={open}
      onAuxClick={(event) => {
        if (event.button !== 1) return;
        if (popoverTrigger) event.preventDefault();
        else open(event);
      }}
    >
      {children}
    </a>
  );
}
