// Operations are found by their exact name, and by nothing else.

import type { Command, LastingCommand, Query } from "../core.ts";
import { apiRequestCommand, apiRequestQuery } from "../web/routes.ts";
import * as account from "./account.ts";
import * as attachments from "./attachments.ts";
import * as conversations from "./conversations.ts";
import * as drafts from "./drafts.ts";
import * as inbox from "./inbox.ts";
import * as machine from "./machine.ts";
import { queryLocal } from "./search.ts";
import * as workspace from "./workspace.ts";

/**
 * Queries answer without being handed a changes object, so they have no way to announce a change
 * through it. The language and the billing record are answered in place: billing is a fixed record
 * that reads no state and reports itself as not enabled. "api.request" stands in this map and
 * among the commands with different handlers, so a name alone doesn't settle which one runs; the
 * map has to be chosen first.
 */
export const queries: ReadonlyMap<string, Query> = new Map<string, Query>([
  ["auth.getBootstrap", account.getBootstrap],
  ["auth.getAccounts", account.getAccounts],
  ["settings.getLanguage", ({ core }) => core.preferences.language],
  ["workspace.getShell", workspace.getShell],
  ["workspace.list", workspace.list],
  ["members.get", workspace.getMembers],
  ["agents.get", workspace.getAgents],
  [
    "billing.get",
    () => ({ enabled: false, plan: "local", balance: "0", depleted: false, member_limit: null }),
  ],
  ["conv.open", conversations.open],
  ["conv.getDraft", drafts.getDraft],
  ["conv.topics", inbox.topics],
  ["inbox.open", inbox.open],
  ["search.queryLocal", queryLocal],
  ["speech.getCapabilities", machine.speechCapabilities],
  ["host.getStatus", machine.hostStatus],
  ["host.getConnectPrompt", machine.hostMissing],
  ["computer.getStatus", machine.computerStatus],
  ["api.request", apiRequestQuery],
]);

/**
 * Accepts a command and does nothing, answering with an empty object. The caller gets a normal
 * result where hostMissing and speechMissing would give it a failure.
 */
const nothing: Command = () => ({});

/**
 * Commands also receive changes, through which they tell others what they altered. Connecting a
 * host or starting speech fails with a reason, while finishing, cancelling or reporting speech
 * succeeds without effect, so a caller can wind down after a failed start without meeting a second
 * error. The failing handlers take no arguments and never return, which lets hostMissing serve
 * both here and as a query.
 */
export const commands: ReadonlyMap<string, Command> = new Map<string, Command>([
  ["auth.setPendingInviteCode", account.setPendingInviteCode],
  ["auth.checkInviteCode", account.checkInviteCode],
  ["auth.signOut", account.signOut],
  ["settings.setAppearance", account.setAppearance],
  ["workspace.activate", workspace.activate],
  ["conv.loadOlder", conversations.loadOlder],
  ["conv.close", conversations.close],
  ["conv.prepareSession", conversations.prepareSession],
  ["conv.prepareDirect", conversations.prepareDirect],
  ["conv.sendMessage", conversations.sendMessage],
  ["conv.toggleReaction", conversations.toggleReaction],
  ["conv.retryOutbox", conversations.retryOutbox],
  ["conv.deleteOutbox", conversations.deleteOutbox],
  ["conv.saveDraft", drafts.saveDraft],
  ["conv.cancelStagedAttachment", attachments.cancelStaged],
  ["inbox.loadMore", inbox.loadMore],
  ["inbox.setPreference", inbox.setPreference],
  ["computer.setPaused", machine.setPaused],
  ["host.connectSpace", machine.hostMissing],
  ["host.setComputerUse", machine.hostMissing],
  ["host.disconnectSpace", machine.hostMissing],
  ["host.setKeepAwakeOnAc", machine.hostMissing],
  ["host.openPermissionSettings", nothing],
  ["host.revealWorkspaceFile", nothing],
  ["speech.start", machine.speechMissing],
  ["speech.transcribeFile", machine.speechMissing],
  ["speech.finish", nothing],
  ["speech.cancel", nothing],
  ["speech.report", nothing],
  ["analytics.screen", nothing],
  ["analytics.record", nothing],
  ["api.request", apiRequestCommand],
]);

/**
 * These have a handler type of their own and so can't be registered among the plain commands. No
 * name here occurs in the other two maps; keep it so, as a name in two maps would depend on which
 * is looked up first.
 */
export const lastingCommands: ReadonlyMap<string, LastingCommand> = new Map<string, LastingCommand>(
  [
    ["auth.startBrowserSignIn", account.startBrowserSignIn],
    ["conv.stageAttachment", attachments.stage],
    ["conv.retryStagedAttachment", attachments.retryStaged],
    ["transfer.upload", attachments.upload],
    ["system.quickLookAttachment", attachments.localCopy],
    ["system.downloadAttachment", attachments.download],
  ],
);
