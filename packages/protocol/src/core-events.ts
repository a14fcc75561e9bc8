// What the core and the shell tell without being asked. An event reaches those who
// listen to its topic, and its kind says what its payload holds. Who shows the answer of a
// query asks again when its topic tells of a kind that it knows nothing better to do with.

import type { ConvStreamId } from "./conv-stream-id.ts";
import type { ConversationNews } from "./conversation-news.ts";
import type { LanguageState, NavigateToPayload } from "./core-protocol.ts";
import type { InboxNews } from "./list-news.ts";
import type { ComputerStatus, HostStatus } from "./records/computers.ts";
import type { KeptDraft } from "./records/drafts.ts";
import type { StreamingPreview } from "./records/messages.ts";
import type { TypedText } from "./records/typed-texts.ts";
import type { UpdateState } from "./records/updates.ts";
import type { MemberRecord, WorkspaceShell } from "./records/workspace.ts";

/** The part behind a colon names a workspace, a conversation or a path. */
export type CoreTopic =
  | PlainTopic
  | `${"inbox" | "topics" | "members" | "agents" | "billing" | "speech" | "conv" | "list"}:${string}`;

export type PlainTopic =
  | "auth"
  | "shell"
  | "settings"
  | "network"
  | "updater"
  | "host"
  | "computer"
  | "navigation"
  | "typed"
  | "drafts"
  | "resync"
  | "connectors"
  /** The shell alone shows these, outside its windows. */
  | "badge"
  | "notices"
  /** Computers that work for agents elsewhere listen to this. */
  | "work";

/** News that the person should hear of while they look elsewhere. */
export interface NotificationDue {
  /**
   * "many" conversations, a "mention", a "question" that needs a yes, one that was "unanswered", the
   * "failure" of an answer, or any other news.
   */
  readonly kind: string;
  readonly count?: number;
  readonly name?: string;
  /** The beginning of the message, as Markdown. */
  readonly preview?: string;
  /** Whose news they are: the notice may outlast their turn at this computer. */
  readonly accountKey?: string;
  readonly workspaceId: string;
  readonly convStreamId?: ConvStreamId;
  /** Of "many": which they are. */
  readonly conversations?: readonly {
    readonly workspaceId: string;
    readonly convStreamId: ConvStreamId;
  }[];
  /** Where to look there: a message of the conversation, or of a thread in it. */
  readonly message?: { readonly convStreamId: ConvStreamId; readonly messageId: string };
}

interface InConversation {
  readonly convStreamId: ConvStreamId;
}

/** The event says all by itself. */
type Nothing = Readonly<Record<string, never>>;

/** The payload of each kind of event. */
export interface CoreEvents {
  readonly auth_state_changed: { readonly state: "signed_in" | "signed_out" };
  /** Somebody comes back from the browser: the main window is to come forward, and show the place. */
  readonly window_wanted: { readonly place?: NavigateToPayload };
  readonly invite_code_changed: Nothing;
  readonly language_changed: LanguageState;
  readonly appearance_changed: { readonly theme: string };
  /** The person did something at another of their computers, or at this one after another. */
  readonly person_moved: Nothing;
  readonly network_changed: { readonly online: boolean };
  readonly shell_updated: WorkspaceShell;
  readonly host_status_changed: HostStatus;
  readonly computer_status_changed: ComputerStatus;
  readonly update_state_changed: UpdateState;
  readonly navigate_to: NavigateToPayload;
  readonly badge_changed: { readonly count: number };
  readonly notification_due: NotificationDue;
  /**
   * Somebody has read a conversation to its end, so a notice of it has done its work; or they may
   * read it no more, and none is to tell of it. Without a conversation, all of the workspace are meant.
   */
  readonly notification_over: Pick<NotificationDue, "accountKey" | "workspaceId"> & {
    readonly convStreamId?: string;
  };

  /** People had saved them among files of ours that are deleted, and find them here. */
  readonly files_moved: { readonly paths: readonly string[] };

  readonly conversation_changed: InConversation & ConversationNews;
  readonly preview_snapshot: InConversation & { readonly preview: StreamingPreview | null };
  readonly draft_changed: InConversation;
  readonly outbox_changed: Nothing;
  readonly typed_changed: TypedText;
  /** Where it names none, several may have gone. */
  readonly drafts_changed: { readonly kept?: KeptDraft };

  readonly inbox_changed: Nothing | InboxNews;
  readonly topics_changed: Nothing;
  readonly members_changed: Nothing | { readonly member: MemberRecord };
  readonly agents_changed: Nothing;
  readonly billing_changed: Nothing;
  readonly speech_changed: Nothing;
  readonly connectors_changed: Nothing;
  readonly list_changed: Nothing;
  readonly work_changed: Nothing;
  /** Events may have been missed. */
  readonly core_restarted: Nothing;
  readonly connected: Nothing;
}

export type CoreEventKind = keyof CoreEvents;

/** An event before it has its revision. */
export type CoreNews<Kind extends CoreEventKind = CoreEventKind> = {
  readonly [Each in Kind]: {
    readonly topic: CoreTopic;
    readonly kind: Each;
    readonly payload: CoreEvents[Each];
  };
}[Kind];

export type DomainEvent = CoreNews & { readonly rev: number };

/** What a teller adds to the kind: the payload, where there is something to say. */
export type PayloadOf<Kind extends CoreEventKind> = {
  [Each in Kind]: CoreEvents[Each] extends Nothing
    ? []
    : Nothing extends CoreEvents[Each]
      ? [payload?: CoreEvents[Each]]
      : [payload: CoreEvents[Each]];
}[Kind];

export function coreNews<Kind extends CoreEventKind>(
  topic: CoreTopic,
  kind: Kind,
  [payload]: PayloadOf<Kind>,
): CoreNews {
  return { topic, kind, payload: payload ?? {} } as CoreNews;
}
