// What the core does in the same step as the yes: it looks into a folder for a script, or adds
// somebody from the catalogue.

import type { Call } from "../call.ts";
import type { Changes } from "../changes.ts";
import { answerAhead } from "../computer/allowed.ts";
import { folderList } from "../computer/folder-list.ts";
import { isPaused } from "../computer/installation.ts";
import { conversationById } from "../conversation/access.ts";
import type { CoreBase } from "../core-base.ts";
import { notFound } from "../failure.ts";
import type { Reply } from "./answers/reply.ts";
import type { ApprovalRecord, ApprovalRecords } from "./approval-cards.ts";
import type { ApprovalRow, Kept } from "./approvals.ts";
import { addEntry, findEntry } from "./catalogue.ts";
import type { Asking } from "./grants.ts";
import { personLocale, say, together } from "./spoken/spoken.ts";
import type { ComputerWish } from "./wish.ts";

interface Done {
  readonly status: "done" | "failed";
  readonly shown: ApprovalRecord;
  readonly reply: Reply;
}

/** Undefined for all that takes its time. */
export function carryOutAtOnce(
  call: Call,
  { conversation_id: conversationId }: ApprovalRow,
  { wish, shown }: Kept,
  changes: Changes,
): Done | undefined {
  const { core, store, account } = call;
  if (wish.kind === "computer" && wish.isScripted) {
    const reply = lookAround(core, wish, account.id);
    return { shown, reply, status: reply.quoted ? "done" : "failed" };
  }
  if (wish.kind !== "marketplace") return undefined;
  const { workspace_id: workspaceId } = conversationById(store, conversationId);
  const locale = personLocale(core, account.id);
  const entry = findEntry(wish.entryId, locale) ?? notFound("The entry");
  const target = addEntry(core, workspaceId, account, entry, { name: entry.name, locale }, changes);
  const place =
    target.kind === "agent"
      ? `${encodeURIComponent(target.agent_id)}/${encodeURIComponent(target.session_id)}`
      : `group/${encodeURIComponent(target.group_id)}`;
  const link = `/app/w/${encodeURIComponent(workspaceId)}/chat/${place}`;
  return {
    status: "done",
    shown: { ...(shown as ApprovalRecords["marketplace"]), link },
    reply: { text: say(locale, "done.here", { name: entry.name, link }) },
  };
}

/** What was allowed ahead is not asked again: the teammate goes on at once. */
export function withoutAllowedWish(core: CoreBase, asking: Asking, reply: Reply): Reply {
  const { wish } = reply;
  if (wish?.kind !== "computer" || answerAhead(core, asking, wish) !== true) return reply;
  const { text, ...found } = lookAround(core, wish, asking.ownerId);
  return {
    ...found,
    text: together(say(personLocale(core, asking.ownerId), "done.allowed"), text),
  };
}

/** The one thing that a script does on a computer: it reads the names in a folder. */
function lookAround(core: CoreBase, { input }: ComputerWish, personId: string): Reply {
  const path = String(input.path);
  const locale = personLocale(core, personId);
  if (isPaused(core)) return { text: say(locale, "done.off") };
  try {
    return { text: say(locale, "done.found"), quoted: { source: path, text: folderList(path) } };
  } catch (error) {
    return { text: say(locale, "done.failed", { reason: (error as Error).message }) };
  }
}
