// Follows links that lead into the application.

import type { ResolvedLink } from "@orvane/protocol/app-links";
import { useCoreTransport } from "../../data/core-provider.tsx";
import { useLatest } from "../../data/latest.ts";
import {
  resolveDirectConversation,
  useActivateWorkspace,
  useOpenConversation,
  useOpenDetached,
} from "../../data/open-conversation.ts";
import type { MainView } from "../../data/store/main-view.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import type { LinkNavigation } from "../../prose/prose-context.ts";
import { useOpenAttachment } from "../files/open-attachment.ts";

type LinkTo<Kind extends ResolvedLink["kind"]> = Extract<ResolvedLink, { readonly kind: Kind }>;

/** A window of one conversation opens others beside it, and nothing of the workbench. */
export function useLinkOpener(
  workspaceId: string,
  detachedOnly = false,
): (link: LinkNavigation) => void {
  const transport = useCoreTransport();
  const { openSettings, setMainView } = useWorkbenchActions();
  const activateWorkspace = useActivateWorkspace();
  const openInWorkbench = useOpenConversation();
  const openDetachedWindow = useOpenDetached();
  const openAttachment = useOpenAttachment();

  const openConversation = async (link: LinkTo<"conversation">, inWindow: boolean) => {
    const place = link.workspaceId || workspaceId;
    if (inWindow) {
      const found = await resolveDirectConversation(transport, place, link.convStreamId);
      openDetachedWindow(place, found);
    } else {
      await openInWorkbench(place, link.convStreamId, link.messageId);
    }
  };
  const openFile = ({ filePath, fileName }: LinkTo<"file_attachment">) => {
    const segment = filePath.split("/").at(-1) ?? "";
    const name = fileName ?? decoded(segment);
    openAttachment({ url: filePath, name });
  };
  return useLatest(({ target, openDetached }) => {
    if (target.kind === "conversation") void openConversation(target, detachedOnly || openDetached);
    if (target.kind === "file_attachment") openFile(target);
    if (detachedOnly) return;
    if (target.kind === "settings") openSettings(target.tab);
    const view = viewOf(target);
    if (!view || !("workspaceId" in target)) return;
    void activateWorkspace(target.workspaceId ?? "").then((active) => active && setMainView(view));
  });
}

function viewOf(target: ResolvedLink): MainView | undefined {
  switch (target.kind) {
    case "member_agent":
      return { kind: "agent-detail", agentId: target.agentId };
    case "member_person":
      return { kind: "person-detail", userId: target.userId };
    case "marketplace":
      return { kind: "marketplace" };
    default:
      return undefined;
  }
}

function decoded(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    return segment;
  }
}
