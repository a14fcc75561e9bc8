/** With what else was typed and not saved, under names that begin so. */
export const LEFT_WORDS = "left words/";

/** What somebody wrote where they may no longer be. Nobody got it, and it is still theirs. */
export interface LeftWords {
  readonly words: string;
  /** The name of the conversation, or of the workspace; empty where neither is known. */
  readonly where: string;
  /** What was written first comes first. */
  readonly order: number;
}
