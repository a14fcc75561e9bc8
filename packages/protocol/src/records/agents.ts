import type { AvatarValue } from "./avatar.ts";

export interface AgentRecord {
  readonly id: string;
  /** The name by which people address the agent. */
  readonly callsign: string;
  readonly tagline: string;
  readonly summary: string;
  readonly description: string;
  /** The greeting may address the reader as "{userName}" or "{name}". */
  readonly greeting?: string | null;
  readonly starter_prompts?: readonly string[];
  readonly avatar: AvatarValue | null;
  readonly runtime_kind: "cloud" | "local";
  /** Null stands for the workspace's default model. */
  readonly model: string | null;
  readonly thinking_level: string | null;
  /**
   * An agent with the kind "local" works on this computer, with the program that
   * `local_agent_driver` names.
   */
  readonly local_runtime_id: string | null;
  readonly local_agent_driver: string | null;
  /** Whole credits; null means no limit, 0 pauses the agent. */
  readonly monthly_budget_credits: number | null;
  readonly archived_at: number | null;
  /** Some services keep no time of it, and only say that the agent is archived. */
  readonly archived?: boolean;
  /** The agent is built in. It can be neither archived nor deleted. */
  readonly system_owned: boolean;
  readonly created_by: string | null;
  readonly created_at: number;
  readonly can: {
    readonly edit: boolean;
    readonly talk: boolean;
    /** To archive, delete and limit it. Older services don't say: there it comes with `edit`. */
    readonly manage?: boolean;
  };
}

/** What a new agent is made of. */
export interface NewAgent {
  readonly callsign: string;
  readonly tagline?: string;
  readonly description?: string;
  readonly model?: string | null;
  readonly thinking_level?: string | null;
  readonly teammate_access?: boolean;
  readonly runtime_kind?: "cloud" | "local";
  readonly local_runtime_id?: string | null;
  readonly local_agent_driver?: string | null;
}

/** What can change of an agent; only the fields that are present do. */
export interface AgentChanges {
  readonly callsign?: string;
  readonly tagline?: string;
  readonly description?: string;
  readonly avatar?: AvatarValue | null;
  readonly model?: string | null;
  readonly thinking_level?: string | null;
  readonly local_runtime_id?: string | null;
  readonly local_agent_driver?: string | null;
  readonly monthly_budget_credits?: number | null;
  readonly archived?: boolean;
}

/** The texts that an agent reads at the start of every conversation. */
export interface AgentAssets {
  readonly soul: string;
  readonly agents: string;
  readonly user: string;
  readonly tools: string;
  readonly memory: string;
  readonly skills: readonly { readonly name?: string; readonly builtin: boolean }[];
  /** False where agents have no computer in the cloud. */
  readonly has_computer?: boolean;
  /** What its models have cost this month, in millionths of a credit. */
  readonly credits_used?: string;
}

export interface AgentLearning {
  readonly created_at: number;
  readonly kind: "skill" | "rule" | "memory" | "person";
  readonly text: string;
  readonly taught_by?: { readonly name: string } | null;
}

/** Longer names are cut, so nobody should be let type one. */
export const LONGEST_AGENT_NAME = 80;
export const LONGEST_AGENT_TAGLINE = 300;
export const LONGEST_AGENT_DESCRIPTION = 5000;

/** Stands in every catalogue: agents with it say what was written beforehand. */
export const SCRIPTED_MODEL = "orvane/scripted";

export interface ModelCatalogue {
  readonly default_model_id: string | null;
  readonly models: readonly ModelEntry[];
  /** Why servers that the person named lend nothing; only those at their computer learn it. */
  readonly troubles?: readonly ModelTroubleNote[];
}

export interface ModelTroubleNote {
  readonly kind: "unreadable" | "no_address" | "insecure" | "unreachable" | "refused_key" | "empty";
  /** The name of the server, or "" when the whole file with the servers can't be read. */
  readonly server: string;
}

export interface ModelEntry {
  /** The vendor and the name of the model, with a "/" between them. */
  readonly id: string;
  readonly name: string;
  /** The model accepts a thinking level. */
  readonly reasoning: boolean;
  /** How hard it thinks is its own affair, unless somebody chooses a level. */
  readonly picks_level?: boolean;
  /** Its server is out of reach, or refuses its key. */
  readonly is_out?: true;
}
