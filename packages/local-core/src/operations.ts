// Operations are found by their exact name, and by nothing else. One that pages know
// and nobody answers doesn't compile.

import type { CoreCommands, CoreQueries } from "@orvane/protocol/core-operations";
import * as account from "./account/operations.ts";
import * as typedTexts from "./account/typed-texts.ts";
import type { Call, Command, LastingCommand, Query } from "./call.ts";
import type { Changes } from "./changes.ts";
import * as thisComputer from "./computer/this-computer.ts";
import { type ConnectPages, openConnectPage } from "./connect-pages/connect-pages.ts";
import * as beginnings from "./conversation/beginnings.ts";
import * as drafts from "./conversation/drafts.ts";
import * as inbox from "./conversation/inbox.ts";
import * as outbox from "./conversation/outbox.ts";
import { toggleReaction } from "./conversation/reactions.ts";
import type { ReadWhenSeen } from "./conversation/read-when-seen.ts";
import { queryLocal } from "./conversation/search.ts";
import { sendMessage } from "./conversation/sending.ts";
import * as snapshot from "./conversation/snapshot.ts";
import * as speech from "./conversation/speech.ts";
import type { StagedFiles } from "./conversation/staged-files.ts";
import * as staging from "./conversation/staging.ts";
import * as attachments from "./files/attachments.ts";
import { type Arguments, text } from "./input.ts";
import { type ModelPages, openModelPage } from "./model-pages/model-pages.ts";
import { apiRequestCommand, apiRequestQuery, type WebNeeds } from "./routes/api-request.ts";
import type { SignIn } from "./sign-in/sign-in.ts";
import { answerAgain } from "./teammates/answer-again.ts";
import { setTimeZone } from "./teammates/person-place.ts";
import { stopAnswers } from "./teammates/stop-answers.ts";
import type { Teammates } from "./teammates/teammates.ts";
import type { Turns } from "./teammates/turns.ts";
import { getAgents } from "./workspace/agents.ts";
import { getBilling } from "./workspace/billing.ts";
import { getMembers } from "./workspace/members.ts";
import type { Reservations } from "./workspace/spending.ts";
import * as workspaces from "./workspace/workspaces.ts";

/** All services that operations touch. Each operation's type names its own. */
export interface OperationNeeds extends WebNeeds {
  /**
   * An operation that needs one more service can only be listed in the tables below once that
   * service is named here, because each table hands its handlers a call over OperationNeeds.
   */
  readonly connectPages: ConnectPages;
  readonly modelPages: ModelPages;
  readonly readWhenSeen: ReadWhenSeen;
  readonly recordings: speech.Recordings;
  readonly reservations: Reservations;
  readonly signIn: SignIn;
  readonly staged: StagedFiles;
  readonly teammates: Teammates;
  readonly turns: Turns;
}

/**
 * Each entry is typed with its own key, so a handler is checked against the one name it stands
 * under. A key that CoreQueries lacks is refused as well, since this is an object literal.
 * `api.request` stands here and among the slow commands, with a different handler in each.
 */
const answeredQueries: { readonly [Name in keyof CoreQueries]: Query<Name, OperationNeeds> } = {
  "auth.getBootstrap": account.getBootstrap,
  "auth.getAccounts": account.getAccounts,
  "auth.hasUnsent": account.hasUnsent,
  "typed.get": typedTexts.getTyped,
  "settings.getLanguage": ({ core }) => core.preferences.language,
  "workspace.getShell": workspaces.getShell,
  "workspace.list": workspaces.list,
  "members.get": getMembers,
  "agents.get": getAgents,
  "billing.get": getBilling,
  "conv.open": snapshot.open,
  "conv.getDraft": drafts.getDraft,
  "drafts.get": drafts.getDrafts,
  "conv.topics": inbox.topics,
  "inbox.open": inbox.open,
  "search.queryLocal": queryLocal,
  "speech.getCapabilities": speech.speechCapabilities,
  "host.getStatus": thisComputer.hostStatus,
  "host.getConnectPrompt": thisComputer.connectPrompt,
  "computer.getStatus": thisComputer.computerStatus,
  "api.request": apiRequestQuery,
};

/**
 * Accepts a call and does no work, answering with a new empty object each time. Names that need
 * nothing done here still require an entry, because the type of quickCommands asks for all of
 * them.
 */
const nothing = () => ({});

/** They wait for files or people, and make their own transactions. */
const slowCommands = {
  "api.request": apiRequestCommand,
  "auth.startBrowserSignIn": account.startBrowserSignIn,
  "auth.checkInviteCode": account.checkInviteCode,
  "connectors.openPage": openConnectPage,
  "conv.sendMessage": sendMessage,
  "conv.stageAttachment": staging.stage,
  "conv.retryStagedAttachment": staging.retryStaged,
  "speech.start": speech.startSpeech,
  "speech.transcribeFile": speech.transcribeFile,
  "transfer.upload": attachments.upload,
  "system.quickLookAttachment": attachments.localCopy,
  "system.downloadAttachment": attachments.download,
  "host.revealWorkspaceFile": thisComputer.revealFile,
  "host.openModelPage": openModelPage,
  "host.findModels": thisComputer.findModels,
} satisfies { readonly [Name in keyof CoreCommands]?: LastingCommand<Name, OperationNeeds> };

/**
 * The rest of CoreCommands once the slow ones are taken out. This depends on slowCommands using
 * `satisfies`: its type then keeps just the keys written there. With a type annotation instead,
 * `keyof typeof` would give all command names and nothing would be left for this type.
 */
type QuickCommand = Exclude<keyof CoreCommands, keyof typeof slowCommands>;

/**
 * A command stands in exactly one of the two tables. Take `conv.sendMessage` out of slowCommands
 * and this table no longer compiles until it is added here. Moving one also changes what it is
 * given: handlers here get a Changes as third argument, while the slow ones get only the call and
 * its arguments.
 */
const quickCommands: { readonly [Name in QuickCommand]: Command<Name, OperationNeeds> } = {
  "auth.setPendingInviteCode": account.setPendingInviteCode,
  "auth.useAccount": account.useAccount,
  "auth.signOut": account.signOut,
  "settings.setAppearance": account.setAppearance,
  "settings.setTimeZone": setTimeZone,
  "workspace.activate": (call, args, changes) => {
    // Both steps report into the same Changes. If activating throws, the host is not told about
    // the workspace.
    workspaces.activate(call, args, changes);
    thisComputer.tellHost(call, text(args, "workspaceId"), changes);
  },
  "typed.keep": typedTexts.keepTyped,
  "system.dismissStoreLoss": ({ core }) => {
    // The braces matter: whatever setState returns is not passed on as the command's answer. The
    // same holds for the handler below.
    core.setState("store_loss", null);
  },
  "system.forgetLastAnswers": ({ core }) => {
    // With no services, or none active, this does nothing and the command still succeeds.
    core.services?.active?.forgetLastAnswers();
  },
  "conv.loadOlder": snapshot.loadOlder,
  "conv.close": snapshot.close,
  "conv.tellInSight": snapshot.tellInSight,
  "conv.prepareSession": beginnings.prepareSession,
  "conv.prepareDirect": beginnings.prepareDirect,
  "conv.answerAgain": answerAgain,
  "conv.stopAnswers": stopAnswers,
  "conv.toggleReaction": toggleReaction,
  "conv.retryOutbox": outbox.retryOutbox,
  "conv.deleteOutbox": outbox.deleteOutbox,
  "conv.saveDraft": drafts.saveDraft,
  "conv.cancelStagedAttachment": staging.cancelStaged,
  "inbox.loadMore": inbox.loadMore,
  "inbox.setPreference": inbox.setPreference,
  "computer.setPaused": thisComputer.setPaused,
  "host.connectSpace": thisComputer.connectSpace,
  "host.setComputerUse": thisComputer.screenMissing,
  "host.disconnectSpace": thisComputer.disconnectSpace,
  "host.setKeepAwakeOnAc": thisComputer.setKeepAwake,
  "host.openPermissionSettings": thisComputer.screenMissing,
  "speech.finish": speech.finishSpeech,
  "speech.cancel": speech.cancelSpeech,
  "speech.report": nothing,
  "analytics.screen": nothing,
  "analytics.record": nothing,
};

/**
 * The types per name end here. A caller looks an operation up by a string at run time, so all it
 * knows of the result is `unknown`.
 */
type Answer = (call: Call<OperationNeeds>, args: Arguments) => unknown;
/**
 * The same, with the Changes that the caller has to supply and that the handler reports into.
 */
type Change = (call: Call<OperationNeeds>, args: Arguments, changes: Changes) => unknown;

/**
 * A Map rather than the table itself, because a plain object also answers to inherited names:
 * looking up "constructor" there finds a function, while here it gives undefined.
 */
export const queries: ReadonlyMap<string, Answer> = new Map(Object.entries(answeredQueries));
/**
 * Whoever runs one of these must bring a Changes along, which sets them apart from the other two
 * maps.
 */
export const commands: ReadonlyMap<string, Change> = new Map(Object.entries(quickCommands));
/**
 * The name alone doesn't say which map to use, as `api.request` is in this one and in `queries`.
 * The caller has to know whether it is asking or commanding.
 */
export const lastingCommands: ReadonlyMap<string, Answer> = new Map(Object.entries(slowCommands));
