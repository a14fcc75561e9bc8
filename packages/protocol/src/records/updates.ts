/** The lines of the notes in each language, by its code. */
export type ReleaseNotes = Readonly<Record<string, readonly string[]>>;

export interface UpdateState {
  readonly channel: string;
  readonly current_version: string;
  readonly status: "idle" | "checking" | "available" | "downloading" | "downloaded" | "error";
  readonly available_version: string | null;
  readonly download_percent: number;
  readonly release_notes: ReleaseNotes | null;
  readonly error_message: string | null;
  /** Nobody has vouched for the news about releases for long: there may be newer ones. */
  readonly feed_expired: boolean;
  /** A copy without a feed never hears of releases. */
  readonly has_feed: boolean;
}
