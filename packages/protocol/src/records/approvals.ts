// What a card in a message asks for, and how its question stands. The notice in the
// message only names the record; the record is read by its id.

import type { GroupVisibility } from "./groups.ts";

export type ApprovalStatus =
  "pending" | "running" | "done" | "failed" | "stopped" | "rejected" | "expired";

/** The same was done before, or may have been, for the same request: how often, and by whom last. */
export interface DoneBefore {
  readonly agent_name: string;
  readonly count: number;
}

export interface ComputerApprovalNotice {
  readonly id: string;
  readonly tool: string;
  /** Display name of the computer or browser. */
  readonly computer: string;
}

export interface ComputerApproval {
  readonly tool: string;
  readonly computer_name: string;
  readonly agent_name?: string;
  readonly status: ApprovalStatus;
  /** What a command does, in plain words. */
  readonly summary?: string | null;
  readonly input: Readonly<Record<string, unknown>>;
  /** Somebody's own computer asks them, and takes nobody else's answer. */
  readonly waits_for?: string;
  /** It still runs, though the answer that it was for is whole. */
  readonly outlives_answer?: boolean;
  /** Who asked the agent of a lent computer for it, empty for a scheduled job, and in which group. */
  readonly asked_by?: string;
  readonly asked_in?: string;
  /**
   * A yes reaches no further than this: others can ask this agent, too, or it is about a place
   * that agents ask about every time.
   */
  readonly reach?: "once" | "same" | "protected";
  readonly before?: DoneBefore;
}

export interface MarketplaceApprovalNotice {
  readonly id: string;
  readonly kind: "agent" | "group";
  /** The entry's name in the catalogue. */
  readonly entry: string;
  /** The name that the entry gets in this workspace. */
  readonly name: string;
}

export interface MarketplaceApproval {
  readonly kind: "agent" | "group";
  /** Null once the entry has left the catalogue. */
  readonly entry: string | null;
  readonly name: string;
  readonly members: readonly string[];
  /** How many agents the workspace gains. */
  readonly slots: number;
  readonly status: ApprovalStatus;
  /** Leads to the new conversation. */
  readonly link?: string | null;
}

export interface ConnectorApprovalNotice {
  readonly id: string;
  readonly title: string;
  readonly connector: string;
  /** Its person always allows it, and nobody was asked. */
  readonly allowed?: true;
}

export interface ConnectorApproval {
  readonly status: ApprovalStatus;
  readonly tool: string;
  readonly input: Readonly<Record<string, unknown>>;
  readonly account_name: string;
  readonly place: {
    readonly kind: "group" | "agent";
    readonly name: string;
    /** False: the account may not be used there yet. */
    readonly allowed: boolean;
    readonly creator_name?: string;
    /** Who last changed what the agent is told, where that is neither its maker nor the reader. */
    readonly changed_by?: string;
  } | null;
  /** Each is asked about for itself. */
  readonly reach?: "once";
  /**
   * What "Always allow" goes for: the first thing that is done for words of a person, or whatever comes
   * up. Tools that only look, and services of earlier releases, leave it out.
   */
  readonly covers?: "first" | "all";
  readonly before?: DoneBefore;
  /** The group that a post is for, by the name that it has now. */
  readonly group?: string;
  /** Who reads the post or note: other groups may have the same name. */
  readonly readers?: { readonly visibility: GroupVisibility; readonly people: number };
}

export interface ConnectorRequestNotice {
  readonly id: string;
  readonly kind: "connect" | "access" | "reconnect" | "add_server";
  readonly title: string;
  readonly connector: string;
  /** The host of the service that is to be added. */
  readonly host?: string | null;
}

export type ConnectorRequestStatus =
  "requested" | "pending" | "connected" | "granted" | "expired" | "cancelled" | "error";

export interface ConnectorRequest {
  readonly status: ConnectorRequestStatus;
  readonly place: { readonly kind: "group" | "agent"; readonly name: string } | null;
  readonly error_code?: string | null;
}

/** Several agents of a group may ask for the same. Services of earlier releases don't tell who does. */
type AskedInGroup<Notice> = Notice & {
  readonly agent_name?: string;
  /** Whom the agent does it for, where that is somebody else than the reader. */
  readonly asked_by?: string;
};

/** The cards of a whole group. */
export interface GroupConnectorCards {
  readonly approvals: readonly AskedInGroup<ConnectorApprovalNotice>[];
  readonly requests: readonly AskedInGroup<ConnectorRequestNotice>[];
  /** Those of members' own computers, which all see. */
  readonly computers?: readonly AskedInGroup<ComputerApprovalNotice>[];
}

/** "browser", or anything else for a computer. */
export interface SetupRequestNotice {
  readonly kind: string;
}
