import { useWorkspaceId } from "./store/workbench-store.tsx";
import { openWebPage } from "./web-page.ts";
import { useWorkspaceIdentity } from "./workspace.ts";

/** Opens the service's pricing page; `suffix` is a place on it, as "#purchase-options". */
export function usePricingPageOpener(): (source: string, suffix?: string) => void {
  const activeWorkspaceId = useWorkspaceId();
  const origin = useWorkspaceIdentity()?.origin;
  return (source, suffix = "") => {
    if (!origin || !activeWorkspaceId) return;
    const query = new URLSearchParams({ billing_from: source });
    const address = `${origin}/app/w/${encodeURIComponent(activeWorkspaceId)}/pricing?${query}${suffix}`;
    openWebPage(address);
  };
}
