// Follows links that lead into the application.

import type { ResolvedLink } from "@orvane/protocol/app-links";
import { unescaped } from "@orvane/protocol/unescaped";
import { useCoreCalls } from "../../data/hooks.ts";
import { useLatest } from "../../data/latest.ts";
import {
  resolveDirectConversation,
  useOpenConversation,
  useOpenDetached,
  useOpenWorkspace,
} from "../../data/open-conversation.ts";
import type { Page } from "../../data/store/place.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import type { LinkNavigation } from "../../prose/prose-context.ts";
import { useOpenAttachment } from "../files/open-attachment.ts";

/**
 * The one member of the union with this kind, so that each helper can read the fields that only
 * its links have.
 */
type LinkTo<Kind extends ResolvedLink["kind"]> = Extract<ResolvedLink, { readonly kind: Kind }>;

/** A window of one conversation opens others beside it, and nothing of the workbench. */
export function useLinkOpener(
  workspaceId: string,
  detachedOnly = false,
): (link: LinkNavigation) => void {
  const core = useCoreCalls();
  const { openSettings } = useWorkbenchActions();
  const openWorkspace = useOpenWorkspace();
  const openInWorkbench = useOpenConversation();
  const openDetachedWindow = useOpenDetached();
  const openAttachment = useOpenAttachment();

  const openConversation = async (link: LinkTo<"conversation">, inWindow: boolean) => {
    // A link that names no workspace is taken to mean the one this opener was made for.
    const place = link.workspaceId || workspaceId;
    if (inWindow) {
      // A window of its own gets the conversation that this call finds, so it must be awaited
      // first. The workbench takes the link's id as it is, along with the message to go to.
      const found = await resolveDirectConversation(core, place, link.convStreamId);
      openDetachedWindow(place, found);
    } else {
      openInWorkbench(place, link.convStreamId, link.messageId);
    }
  };
  const openFile = ({ filePath, fileName }: LinkTo<"file_attachment">) => {
    // Without a name in the link, the last part of the path serves, unescaped for display:
    // "a/b/c.png" gives "c.png".
    const segment = filePath.split("/").at(-1) ?? "";
    const name = fileName ?? unescaped(segment);
    openAttachment({ url: filePath, name });
  };
  return useLatest(({ target, openDetached }) => {
    // In a window of one conversation, links open another window whether or not they ask for it.
    if (target.kind === "conversation") void openConversation(target, detachedOnly || openDetached);
    if (target.kind === "file_attachment") openFile(target);
    // Conversations and files are dealt with by now. Settings and pages belong to the workbench,
    // so this must stay ahead of them.
    if (detachedOnly) return;
    if (target.kind === "settings") openSettings(target.tab);
    const page = pageOf(target);
    if (page && "workspaceId" in target) void openWorkspace(target.workspaceId ?? "", page);
  });
}

/**
 * The workbench page for a link, or undefined where there is none: conversations, files and
 * settings have their own ways above, and for the last two kinds the opener does nothing.
 */
function pageOf(target: ResolvedLink): Page | undefined {
  switch (target.kind) {
    case "member_agent":
      return { kind: "agent-detail", agentId: target.agentId };
    case "member_person":
      return { kind: "person-detail", userId: target.userId };
    case "marketplace":
    case "scheduled":
      return { kind: target.kind };
    case "conversation":
    case "file_attachment":
    case "settings":
    case "external_browser":
    case "unsupported":
      return undefined;
    // A kind added to ResolvedLink without a case here fails the type check at this line.
    default:
      return target satisfies never;
  }
}
