/** A device on which the account is signed in. */
export interface AuthSessionRecord {
  /** Names the sign-in that is to end; it opens nothing. */
  readonly token: string;
  readonly userAgent: string | null;
  readonly current: boolean;
  readonly updatedAt: string;
  readonly ipAddress: string | null;
}

export interface AccountDeletionCheck {
  /** Owned workspaces that others still use: they must be handed over first. */
  readonly blocking_workspaces: readonly WorkspaceName[];
  readonly workspaces_to_delete: readonly WorkspaceName[];
}

export interface WorkspaceName {
  readonly id: string;
  readonly name: string;
}
