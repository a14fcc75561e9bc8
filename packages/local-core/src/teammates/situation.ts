import { isPaused } from "../computer/installation.ts";
import { linkOf } from "../computer/linked-computers.ts";
import type { CoreBase } from "../core-base.ts";
import type { ConversationRow } from "../store/rows.ts";

/** What a teammate has at hand where it answers, whoever thinks for it. */
export const situationOf = (
  core: CoreBase,
  { kind, workspace_id: workspaceId }: ConversationRow,
  personId: string,
) => ({
  inGroup: kind === "group",
  atService: core.config.isShared === true,
  hasComputer: linkOf(core.store, workspaceId)?.account_id === personId && !isPaused(core),
});
