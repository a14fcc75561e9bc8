/*
 * Stands in for a view that opens only in the web application: it turns the view into a path there
 * and offers it as a link, with the host as its text.
 */
import { ExternalLink } from "lucide-react";
import type { MainView } from "../data/store/main-view.ts";
import { useWorkbenchStore } from "../data/store/workbench-store.tsx";
import { webOrigin } from "../data/web-origin.ts";
import { useWorkspaceIdentity } from "../data/workspace.ts";
import { useI18n } from "../i18n/provider.tsx";

function pathOf(view: MainView): string {
  switch (view.kind) {
    case "agent-detail":
      return `/app/members/${encodeURIComponent(view.agentId)}`;
    case "person-detail":
      return `/app/members/people/${encodeURIComponent(view.userId)}`;
    case "agent-form":
      // An agent not yet made has no id, so its form leads to the list of members.
      return view.agentId ? `/app/members/${encodeURIComponent(view.agentId)}` : "/app/members";
    default:
      return `/app/${view.kind}`;
  }
}

/** Leads to a page of the web application. */
export function WebOnlyView({ view }: { readonly view: MainView }) {
  const { t } = useI18n();
  const { activeWorkspaceId } = useWorkbenchStore();
  const origin = useWorkspaceIdentity()?.origin ?? webOrigin();
  // Puts the workspace into the path: `/app/members/a1` in workspace `w1` becomes
  // `/app/w/w1/members/a1`. Encoding keeps a slash in an id from adding a path segment, and a
  // dollar sign from being read as a replacement pattern.
  const path = pathOf(view).replace("/app/", `/app/w/${encodeURIComponent(activeWorkspaceId)}/`);
  return (
    <div className="flex grow flex-col items-center justify-center gap-3 p-8 text-center">
      <h2 className="font-medium text-sm">{t("desktop.card.unsupported_title")}</h2>
      <p className="max-w-sm text-muted-foreground">{t("desktop.card.unsupported_body")}</p>
      <a
        href={origin + path}
        target="_blank"
        rel="noopener noreferrer"
        className="flex items-center gap-1.5 text-link hover:underline"
      >
        {new URL(origin).host} <ExternalLink className="size-3.5" />
      </a>
    </div>
  );
}
