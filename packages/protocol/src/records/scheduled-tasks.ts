export type RunStatus = "ok" | "error" | "silent";

export interface ScheduledTask {
  readonly id: string;
  readonly agent_id: string;
  readonly title: string;
  readonly prompt: string;
  /** Five fields, by the clocks of its time zone. */
  readonly schedule: string;
  /** The moment of what happens once. Earlier services only know its schedule. */
  readonly run_at?: number | null;
  readonly time_zone?: string;
  /** When it last should have run, while its application was closed. */
  readonly missed_at?: number | null;
  readonly enabled: boolean;
  readonly paused_by_admin: boolean;
  /** It waits until somebody restores its agent, and counts as paused meanwhile. */
  readonly agent_archived?: boolean;
  readonly next_run_at: number | null;
  readonly last_run_at: number | null;
  readonly last_status: RunStatus | null;
  readonly last_error: string | null;
  /** How often it runs in all; null means without end. */
  readonly repeat: number | null;
  readonly run_count: number;
}

export interface ScheduledTaskRun {
  readonly session_id: string;
  /** Empty when the run sent no message. */
  readonly preview: string;
  /** Why it failed. */
  readonly error?: string | null;
  /** Its answer is still on the way. */
  readonly running?: boolean;
  readonly created_at: number;
}

/** A task whose owner has left the workspace. */
export interface OrphanedTask {
  readonly id: string;
  readonly agent_callsign: string;
  readonly owner_name: string | null;
  readonly schedule: string;
  readonly run_at?: number | null;
  readonly time_zone?: string;
  readonly prompt: string;
}
