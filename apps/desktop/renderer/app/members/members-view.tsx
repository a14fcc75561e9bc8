// The pages of the members: the directory beside whoever was chosen from it.

import { ChevronLeft, UsersRound } from "lucide-react";
import { useGoTo } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { AgentProfilePage } from "../agents/profile-page.tsx";
import { MemberPage } from "./member-page.tsx";
import { type DirectoryChoice, MembersDirectory } from "./members-directory.tsx";

/**
 * The two ids come from the directory's own type, so the very choice that picks the page on the
 * right also goes back to the directory on the left.
 */
interface MembersViewProps extends DirectoryChoice {
  /** Whether the agent's page opens at the texts that it reads. */
  readonly atTexts?: boolean | undefined;
}

/** Where there is no room for both, whoever was chosen takes the place of the directory. */
export function MembersView({ activeAgentId, activePersonId, atTexts }: MembersViewProps) {
  const { t } = useI18n();
  const goTo = useGoTo();
  // An agent's id wins over a person's, in the same order as the branches below, and an empty id
  // counts as no choice. This is also the key of the section: going from one agent to another
  // remounts the page, so its scroll position and local state don't carry over. The directory is
  // outside that key and stays mounted.
  const chosen = activeAgentId || activePersonId;
  // In a narrow container CSS hides one of the two panes and neither is unmounted, so what is
  // typed into the directory outlasts a visit to a page.
  return (
    <div className="@container/members flex h-full min-w-0 grow">
      <MembersDirectory
        {...{ activeAgentId, activePersonId }}
        className={mergeClassNames(
          "w-[276px] shrink-0 border-r",
          chosen ? "@max-xl/members:hidden" : "@max-xl/members:w-full",
        )}
      />
      <section
        key={chosen}
        className={mergeClassNames(
          "@container min-w-0 grow overflow-y-auto",
          !chosen && "@max-xl/members:hidden",
        )}
      >
        <Button
          variant="ghost"
          className="m-2 @max-xl/members:inline-flex hidden"
          onClick={() => goTo({ page: { kind: "members" } })}
        >
          <ChevronLeft /> {t("settings.agents.profile_back")}
        </Button>
        {activeAgentId ? (
          <AgentProfilePage agentId={activeAgentId} atTexts={atTexts === true} />
        ) : activePersonId ? (
          <MemberPage userId={activePersonId} />
        ) : (
          <NobodyChosen />
        )}
      </section>
    </div>
  );
}

/**
 * Seen only beside the directory, since the section around it is hidden in a narrow container
 * while nobody is chosen.
 */
function NobodyChosen() {
  const { t } = useI18n();
  return (
    <div className="flex h-full flex-col items-center justify-center gap-3 p-8 text-center text-muted-foreground">
      <UsersRound className="size-8 text-faint-foreground" strokeWidth={1.5} />
      <p>{t("settings.agents.directory_pick")}</p>
    </div>
  );
}
