// The whole vocabulary between pages and core: what each operation is given, what it
// answers. Queries read; commands change or start something. What `api.request` carries is
// in `web-routes.ts`, and what is told of changes in `core-events.ts`.

import type { QuickAskShortcutState } from "./bridge.ts";
import type { ConnectPage } from "./connect-page.ts";
import type { ConvStreamId } from "./conv-stream-id.ts";
import type { LanguageState } from "./core-protocol.ts";
import type { AgentRecord } from "./records/agents.ts";
import type { ComputerStatus, ConnectPrompt, HostStatus } from "./records/computers.ts";
import type { ConversationSnapshot } from "./records/conversation.ts";
import type {
  ComposerMention,
  DraftData,
  KeptDraft,
  ReplyTarget,
  StagedAttachment,
  StoredDraft,
  UploadSource,
} from "./records/drafts.ts";
import type { InboxSnapshot, SearchHit, TopicSession } from "./records/inbox.ts";
import type { InviteCheck, JoinedPlace } from "./records/members.ts";
import type { SpeechCapabilities, SpokenDraft } from "./records/speech.ts";
import type { TypedText } from "./records/typed-texts.ts";
import type { UpdateState } from "./records/updates.ts";
import type {
  BillingStatus,
  BootstrapData,
  MemberRecord,
  WorkspaceRecord,
  WorkspaceShell,
} from "./records/workspace.ts";
import type { ApiRequest, Done } from "./web-routes.ts";

interface Operation {
  readonly params: object;
  readonly answer: unknown;
  readonly errors?: string;
}

type Operations<Table extends Record<string, Operation>> = Table;

type Nothing = Readonly<Record<never, never>>;

interface InWorkspace {
  readonly workspaceId: string;
}

interface InConversation extends InWorkspace {
  readonly convStreamId: ConvStreamId;
}

/** Answered by the core. */
export type CoreQueries = Operations<{
  "auth.getBootstrap": { params: Nothing; answer: BootstrapData };
  "auth.getAccounts": { params: Nothing; answer: BootstrapData["accounts"] };
  /** Whether signing out would delete words or files that nobody else has. */
  "auth.hasUnsent": { params: { readonly accountKey?: string }; answer: boolean };
  "typed.get": { params: Nothing; answer: readonly TypedText[] };
  "settings.getLanguage": { params: Nothing; answer: LanguageState };
  "workspace.getShell": { params: Partial<InWorkspace>; answer: WorkspaceShell };
  "workspace.list": { params: Nothing; answer: readonly WorkspaceRecord[] };
  "members.get": {
    params: InWorkspace;
    answer: { readonly members: readonly MemberRecord[] };
  };
  "agents.get": {
    params: InWorkspace;
    answer: { readonly agents: readonly AgentRecord[] };
  };
  "billing.get": { params: InWorkspace; answer: BillingStatus };
  "conv.open": { params: InConversation; answer: ConversationSnapshot };
  "conv.getDraft": { params: InConversation; answer: DraftData };
  /** All that the account is writing, wherever that is. */
  "drafts.get": { params: { readonly accountKey: string }; answer: readonly KeptDraft[] };
  "conv.topics": {
    params: InWorkspace & { readonly agentId?: string; readonly cursor?: string };
    answer: { readonly sessions: readonly TopicSession[]; readonly next_cursor: string | null };
  };
  "inbox.open": { params: InWorkspace; answer: InboxSnapshot };
  "search.queryLocal": {
    params: InWorkspace & {
      readonly convStreamId?: ConvStreamId;
      readonly limit: number;
      readonly query: string;
    };
    answer: readonly SearchHit[];
  };
  "speech.getCapabilities": { params: InWorkspace; answer: SpeechCapabilities };
  "host.getStatus": {
    params: InWorkspace & { readonly withPermissions: boolean };
    answer: HostStatus;
  };
  "host.getConnectPrompt": { params: InWorkspace; answer: ConnectPrompt };
  "computer.getStatus": { params: Nothing; answer: ComputerStatus };
  "api.request": { params: ApiRequest; answer: unknown };
}>;

/** Answered by the shell in the core's place. */
export type ShellQueries = Operations<{
  "system.getUpdateState": { params: Nothing; answer: UpdateState };
  "system.getQuickAskShortcut": { params: Nothing; answer: QuickAskShortcutState };
}>;

interface StagedFile extends InConversation {
  readonly localId: string;
}

/** How words that are saved, or leave with a message, go on from others. */
export interface GoingOn {
  /** The version that its writer has seen there and gone on from. Later words of others stay. */
  readonly replaces?: string;
  /** What another computer, or a page, calls these words. */
  readonly version?: string;
  /**
   * The words of that version. Where another window has written since, only what was changed in them
   * is changed there. Without them, the draft becomes what is said.
   */
  readonly from?: StoredDraft;
}

interface OutgoingMessage extends InConversation, GoingOn {
  /** A random UUID of the sender's: sent twice, the message arrives once. */
  readonly messageId?: string;
  readonly content: string;
  readonly entities: readonly ComposerMention[];
  readonly attachmentIds: readonly string[];
  readonly replyTo?: ReplyTarget | null;
  readonly threadRootId?: string | null;
  readonly hasVoiceInput?: boolean;
  readonly clearDraft?: true;
  /** The version of the draft that it was. Another computer may have sent these words meanwhile. */
  readonly draftVersion?: string;
  /** Those that come from another computer beside the message, each by its handle. */
  readonly files?: readonly UploadSource[];
}

interface DraftToKeep extends InConversation, GoingOn {
  readonly text: string;
  readonly entities: readonly ComposerMention[];
  readonly quote?: string | null;
  readonly replyTo?: ReplyTarget | null;
}

interface SpeechStream {
  readonly streamId: string;
}

type SpeechErrors =
  | "speech_cancelled"
  | "speech_scope_changed"
  | "speech_too_short"
  | "speech_interrupted"
  | "speech_failed"
  | "speech_rate_limited"
  | "speech_concurrency_limited"
  | "speech_no_speech"
  | "speech_audio_too_large"
  | "speech_disabled"
  | "credits_depleted"
  | "budget_exceeded";

type HostErrors = "in_use" | "host_not_running" | "host_unresponsive";

export type CoreCommands = Operations<{
  /**
   * Shows the person's browser where to connect an account, unless the page is of a service that
   * isn't in use.
   */
  "connectors.openPage": { params: ConnectPage; answer: { readonly is_ours: boolean } };
  "auth.startBrowserSignIn": {
    params: { readonly origin: string; readonly inviteCode?: string | null };
    /** Where the browser was sent, for those whose browser did not open. */
    answer: {
      readonly address?: string;
      /** Nobody had to be sent: an account at that service joined, and belongs here. */
      readonly joined?: JoinedPlace;
    };
  };
  "auth.setPendingInviteCode": {
    params: { readonly code: string | null };
    answer: { readonly code: string | null };
  };
  "auth.checkInviteCode": {
    params: { readonly code: string };
    answer: InviteCheck;
  };
  "auth.useAccount": { params: { readonly accountKey: string }; answer: Done };
  "auth.signOut": {
    params: {
      readonly accountKey?: string;
      /** An account at a service waits here, with all that is kept of it, for `auth.useAccount`. */
      readonly keepsWayBack?: boolean;
    };
    answer: Done;
  };
  "settings.setAppearance": {
    params: {
      readonly theme?: string;
      readonly locale?: string;
      /** What a service is told: the person's choice, where an application has one. */
      readonly choice?: string;
      readonly choiceAgeMs?: number;
    };
    answer: { readonly theme: string; readonly locale: string };
  };
  /** Where the person is: their reminders go by the clocks there. */
  "settings.setTimeZone": { params: { readonly timeZone: string }; answer: Done };
  "workspace.activate": { params: InWorkspace; answer: Done };
  "typed.keep": { params: TypedText; answer: Done };
  "system.dismissStoreLoss": { params: Nothing; answer: Done };
  /** A page could draw nothing of what it was told last. A service's answers may be to blame. */
  "system.forgetLastAnswers": { params: Nothing; answer: Done };

  /**
   * With the first or last message that shows, what stands before or after it is added. With
   * any other, the messages around it show. Null leads back to the latest.
   */
  "conv.loadOlder": {
    params: InConversation & { readonly around?: string | null };
    answer: Done;
  };
  "conv.close": { params: { readonly convStreamId: ConvStreamId }; answer: Done };
  /**
   * Which conversations stand on the window's screen: only there, what comes counts as seen. A window
   * that never says so shows all that it has open.
   */
  "conv.tellInSight": {
    params: {
      readonly convStreamIds: readonly ConvStreamId[];
      /** Services are told of the window in front, and the latest revision that was heard by then. */
      readonly heardRev?: number;
    };
    answer: Done;
  };
  "conv.prepareSession": {
    params: InWorkspace & {
      readonly sessionId: string;
      readonly agent: { readonly id: string };
    };
    answer: { readonly convStreamId: ConvStreamId };
  };
  "conv.prepareDirect": {
    params: InWorkspace & {
      readonly peer: { readonly user_id: string };
    };
    answer: { readonly convStreamId: ConvStreamId };
  };
  "conv.sendMessage": {
    params: OutgoingMessage;
    /** The names that files from another computer have by now. */
    answer: { readonly files?: readonly string[] };
    errors:
      | "too_many_attachments"
      | "empty_message"
      | "message_too_long"
      | "agent_archived"
      | "sent_elsewhere";
  };
  /** Called for a question whose answer failed: the latest one, where none is named. */
  "conv.answerAgain": {
    params: InConversation & { readonly question?: string };
    answer: Done;
    errors: "not_found";
  };
  /**
   * Stops the agents at work there, or one of them, or its answer to one message (null for one that
   * nobody asked for). What stands by then stays.
   */
  "conv.stopAnswers": {
    params: InConversation & { readonly agentId?: string; readonly replyToId?: string | null };
    answer: Done;
  };
  "conv.saveDraft": { params: DraftToKeep; answer: Done; errors: "message_too_long" };
  "conv.stageAttachment": {
    params: InConversation & { readonly files: readonly UploadSource[] };
    answer: readonly StagedAttachment[];
    errors: "too_many_attachments" | "file_too_large" | "file_unreadable";
  };
  "conv.retryStagedAttachment": {
    params: StagedFile;
    answer: Done;
    errors: "file_unreadable" | "upload_failed";
  };
  "conv.cancelStagedAttachment": { params: StagedFile; answer: Done };
  "conv.toggleReaction": {
    params: InConversation & {
      readonly messageId: string;
      readonly emoji: string;
      readonly source: "bar" | "panel" | "chip";
    };
    answer: Done;
  };
  "conv.retryOutbox": { params: InWorkspace & { readonly localId: string }; answer: Done };
  "conv.deleteOutbox": { params: InWorkspace & { readonly localId: string }; answer: Done };
  "inbox.loadMore": { params: InWorkspace; answer: Done };
  "inbox.setPreference": {
    params: InWorkspace & {
      readonly rowKey: string;
      readonly pinned?: boolean;
      readonly muted?: boolean;
    };
    answer: Done;
  };

  "speech.start": {
    params: InConversation & SpeechStream & { readonly language: string };
    answer: { readonly draft: SpokenDraft };
    errors: SpeechErrors;
  };
  "speech.finish": { params: SpeechStream; answer: Done };
  "speech.cancel": {
    params: SpeechStream & { readonly why?: "user" | "interrupted" };
    answer: Done;
  };
  "speech.transcribeFile": {
    params: InConversation &
      SpeechStream & {
        readonly mimeType: string;
        /** The recording in Base64. A service gets long recordings as it gets files. */
        readonly data?: string;
        readonly fileHandle?: string;
        readonly durationMs: number;
        readonly language: string;
      };
    answer: { readonly draft: SpokenDraft };
    errors: SpeechErrors;
  };
  "speech.report": {
    params: InConversation & {
      readonly transport: "realtime" | "file";
      readonly stage: "record" | "validate" | "upload";
      readonly reason?: string;
      readonly durationMs?: number;
      readonly waitMs?: number;
    };
    answer: Done;
  };

  "transfer.upload": {
    params: UploadSource & {
      readonly workspaceId?: string;
      readonly target: {
        readonly kind: "agent" | "group" | "computer" | "workspace";
        readonly id: string;
      } | null;
    };
    answer: { readonly file_url: string };
    errors: "file_too_large" | "file_unreadable";
  };
  "system.downloadAttachment": {
    /** The shell asks where, and adds `destPath`. */
    params: { readonly url: string; readonly suggestedName: string; readonly destPath?: string };
    answer: Done;
    errors: "DOWNLOAD_CANCELLED" | "file_not_written" | "not_found";
  };
  "system.quickLookAttachment": {
    params: {
      readonly url: string;
      readonly name: string;
      /** It is to be changed where it arrives, and so is no copy to open. */
      readonly toDrag?: boolean;
      readonly isAhead?: boolean;
    };
    answer: { readonly path: string };
  };
  "host.revealWorkspaceFile": {
    params: { readonly computerId: string; readonly filePath: string };
    answer: Done;
    errors: "not_found";
  };
  /** Shows the page in the person's browser on which they lend a model. */
  "host.openModelPage": { params: object; answer: Done };
  "host.findModels": { params: object; answer: Done };

  "host.connectSpace": {
    params: InWorkspace & { readonly computerUse: boolean };
    answer: Done;
    errors: HostErrors | "HOST_CONNECT_CANCELLED";
  };
  "host.setComputerUse": {
    params: InWorkspace & { readonly enabled: boolean };
    answer: Done;
    errors: HostErrors;
  };
  "host.disconnectSpace": { params: InWorkspace; answer: Done; errors: HostErrors };
  "host.openPermissionSettings": {
    params: { readonly kind: "accessibility" | "screen_recording" };
    answer: Done;
    errors: HostErrors;
  };
  "host.setKeepAwakeOnAc": {
    params: InWorkspace & { readonly enabled: boolean };
    answer: Done;
    errors: HostErrors;
  };
  "computer.setPaused": { params: { readonly paused: boolean }; answer: Done };

  "analytics.screen": { params: { readonly screen: string }; answer: Done };
  "analytics.record": {
    params: { readonly event: string; readonly properties: Readonly<Record<string, unknown>> };
    answer: Done;
  };
  "api.request": { params: ApiRequest; answer: unknown };
}>;

/** Answered by the shell, which may ask the core for a part of it. */
export type ShellCommands = Operations<{
  "conv.forwardAttachment": {
    params: InConversation & {
      readonly url: string;
      readonly name: string;
      readonly mimeType: string;
    };
    answer: readonly StagedAttachment[];
    errors: "too_many_attachments" | "file_too_large" | "file_unreadable" | "not_found";
  };
  /** The person wants to see a picture that lies elsewhere: its address for this page. */
  "system.showPicture": {
    params: { readonly url: string };
    answer: { readonly address: string };
  };
  "system.openAttachmentExternal": {
    params: { readonly url: string; readonly name: string };
    answer: { readonly opened: boolean };
    errors: "not_found";
  };
  /** It goes along when the page lets it be dragged out of its window. */
  "system.offerAttachment": {
    params: {
      readonly url: string;
      readonly name: string;
      /** Somebody may be about to drag it, or not: only what comes in a moment is fetched. */
      readonly isAhead?: boolean;
    };
    answer: Done;
    errors: "not_found";
  };
  /** What a page has made itself. */
  "system.saveText": {
    params: { readonly suggestedName: string; readonly text: string };
    answer: Done;
    errors: "DOWNLOAD_CANCELLED" | "file_not_written";
  };
  "system.checkForUpdate": { params: { readonly manual: boolean }; answer: UpdateState };
  "system.installUpdate": {
    params: Nothing;
    answer: { readonly restarting: true };
    errors: "UPDATE_INSTALL_UNAVAILABLE";
  };
  "system.setQuickAskShortcut": {
    params: { readonly keys?: string; readonly enabled?: boolean };
    answer: QuickAskShortcutState;
    errors: "INVALID_SHORTCUT" | "SHORTCUT_TAKEN";
  };
  "system.openMicrophoneSettings": { params: Nothing; answer: { readonly opened: boolean } };
  "window.openDetached": {
    params: {
      readonly targetKey: ConvStreamId;
      /** Whose conversation it is. While another account is in use, its window only says so. */
      readonly accountKey?: string;
      readonly workspaceId: string;
      readonly route: string;
      readonly title?: string;
    };
    answer: { readonly windowId: string };
  };
  "window.toggleQuickAsk": { params: Nothing; answer: { readonly visible: boolean } };
  "window.openDesignGallery": { params: Nothing; answer: { readonly opened: boolean } };
  "diagnostics.reportFault": {
    params: {
      readonly name: string;
      readonly message: string;
      readonly stack?: string;
      readonly componentStack?: string;
    };
    answer: null;
  };
}>;

export type PageQueries = CoreQueries & ShellQueries;
export type PageCommands = CoreCommands & ShellCommands;
