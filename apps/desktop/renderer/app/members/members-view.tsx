// The pages of the members: the directory beside whoever was chosen from it.

import { UsersRound } from "lucide-react";
import type { ReactNode } from "react";
import { useI18n } from "../../i18n/provider.tsx";
import { AgentProfilePage } from "../agents/profile-page.tsx";
import { type DirectoryChoice, MembersDirectory } from "./members-directory.tsx";

interface DirectoryLayoutProps extends DirectoryChoice {
  readonly children: ReactNode;
}

export function DirectoryLayout({ children, ...choice }: DirectoryLayoutProps) {
  return (
    <div className="flex h-full min-w-0 grow">
      <MembersDirectory {...choice} className="w-[276px] shrink-0 border-r" />
      <section className="@container min-w-0 grow overflow-y-auto">{children}</section>
    </div>
  );
}

export function MembersView() {
  const { t } = useI18n();
  return (
    <DirectoryLayout>
      <div className="flex h-full flex-col items-center justify-center gap-3 p-8 text-center text-muted-foreground">
        <UsersRound className="size-8 text-faint-foreground" strokeWidth={1.5} />
        <p>{t("settings.agents.directory_pick")}</p>
      </div>
    </DirectoryLayout>
  );
}

export function AgentDetailView({ agentId }: { readonly agentId: string }) {
  return (
    <DirectoryLayout activeAgentId={agentId}>
      <AgentProfilePage key={agentId} agentId={agentId} />
    </DirectoryLayout>
  );
}
