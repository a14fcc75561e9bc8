export type RunStatus = "ok" | "error" | "silent";

export interface ScheduledTask {
  readonly id: string;
  readonly agent_id: string;
  readonly title: string;
  readonly prompt: string;
  /** Shown as it stands. */
  readonly schedule: string;
  readonly enabled: boolean;
  readonly paused_by_admin: boolean;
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
  readonly created_at: number;
}

/** A task whose owner has left the workspace. */
export interface OrphanedTask {
  readonly id: string;
  readonly agent_callsign: string;
  readonly owner_name: string | null;
  readonly schedule: string;
  readonly prompt: string;
}
