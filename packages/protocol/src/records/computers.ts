/** A computer that is linked to the workspace. */
export type ComputerState = "online" | "offline" | "pending" | "expired";

export interface ComputerRecord {
  readonly id: string;
  readonly name: string;
  readonly hostname: string;
  readonly description: string;
  readonly logo_url: string | null;
  readonly platform: string;
  readonly arch: string;
  readonly model: string;
  /** "online", "offline", or a state on the way there. */
  readonly state: ComputerState;
  readonly version: string;
  readonly client: {
    readonly name: string;
    readonly dev: boolean;
    readonly version: string;
  } | null;
  readonly vyn_update: string | null;
  readonly host_update: string | null;
  readonly last_seen_at: number | null;
  readonly created_at: number;
  /** Agents may act on this computer without asking. */
  readonly auto_allow: boolean;
  readonly machine_id: string;
  /** What the person who asks may do with the computer. */
  readonly can: {
    readonly edit: boolean;
    readonly delete: boolean;
    readonly bind_agent: boolean;
    readonly auto_allow: boolean;
  };
  readonly capabilities: { readonly agents: readonly LocalAgentProgram[] };
}

export interface ComputersAnswer {
  readonly computers: readonly ComputerRecord[];
  /** False means that only the computer on which the application runs can be connected. */
  readonly can_pair?: boolean;
}

/** An agent program that was found on a computer. */
export interface LocalAgentProgram {
  readonly id: string;
  readonly name: string;
  readonly version: string;
  readonly ready: boolean;
  readonly error: string | null;
  readonly models: readonly LocalModelEntry[];
  readonly default_model_id: string | null;
  readonly custom: boolean;
  /** What it asks about is up to the program: nothing else holds it. */
  readonly decides_itself?: boolean;
  /**
   * The piece that speaks with the program is still on its way to the computer. The first
   * answer waits for it.
   */
  readonly fetching?: boolean;
}

export interface LocalModelEntry {
  /** "__default__" stands for the program's own choice. */
  readonly id: string;
  readonly name: string;
  readonly description?: string;
  readonly supported_reasoning_efforts?: readonly string[];
  readonly default_reasoning_effort?: string | null;
}

/** What a computer needs to connect; the code works once. */
export interface PairingDetails {
  readonly server_url: string;
  readonly code: string;
}

export interface HostUpdateAnswer {
  readonly started?: boolean;
  readonly updated?: boolean;
  readonly latest?: string;
  readonly current?: string;
}

/** A computer of the account, whichever workspace it is linked to. */
export interface UserComputer {
  readonly id: string;
  readonly install_id: string;
  readonly name: string;
  readonly online: boolean;
  readonly auto_allow_read: boolean;
  readonly auto_allow_all: boolean;
  readonly screen_enabled: boolean;
}

export interface UserBrowser {
  readonly id: string;
  readonly name: string;
  readonly online: boolean;
  readonly auto_allow: boolean;
  /** Origins that are always allowed. */
  readonly sites: readonly string[];
}

/** This computer, as the core knows it. */
export interface ComputerStatus {
  readonly client_id: string;
  readonly install_id: string;
  readonly name: string;
  readonly online: boolean;
  readonly connecting: boolean;
  readonly paused: boolean;
  readonly auto_allow_read: boolean;
  readonly auto_allow_all: boolean;
  readonly screen_enabled: boolean;
  /** False means that no agent could use the screen here at all. */
  readonly can_use_screen?: boolean;
}

/** What a person is asked before this computer is linked. */
export interface ConnectPrompt {
  /** "none" needs no question, "confirm" takes over a link that exists. */
  readonly kind: string;
  readonly site: string;
  readonly workspace_name: string | null;
  /** Null where agents can't use the screen. */
  readonly computer_use: boolean | null;
}

/** The program that links this computer to a workspace. */
export interface HostStatus {
  readonly workspace_link: {
    readonly workspace_id: string;
    /** "linked", "connecting", "error", or anything else for not linked. */
    readonly state: string;
    readonly computer_id: string | null;
    readonly computer_use_enabled: boolean;
    readonly confirmed?: boolean;
    readonly active_computer_use: {
      readonly operator_name: string;
      readonly target_app: string;
    } | null;
  };
  readonly install_state: string;
  readonly machine_id: string;
  /** Null where the system can't be kept awake. */
  readonly keep_awake_on_ac: boolean | null;
  readonly permissions: Readonly<
    Partial<Record<"accessibility" | "screen_recording", "granted" | "denied">>
  >;
}

/** What teammates may do on this computer without asking, within one conversation. */
export interface ComputerGrant {
  readonly id: string;
  /**
   * The yes covers the whole computer, to know which accounts the person connected, or only the very
   * same thing again.
   */
  readonly kind: "computer" | "accounts" | "same";
  readonly name: string;
  /** The agent that may do it, and the conversation in which it may. */
  readonly agent: string;
  readonly title: string;
}

/** Something that an agent did on a lent computer after its owner's yes. */
export interface ComputerDeed {
  readonly id: number;
  readonly agent: string;
  readonly tool: string;
  /** The command, the file, or whatever else it was about. */
  readonly what: string;
  /** Whoever asked the agent for it, and the group in which they did; empty where nobody did. */
  readonly asked_by: string;
  readonly asked_in: string;
  readonly at: number;
}
