// What crosses the boundary of the core with every query and command. A larger revision is
// newer; a result carries the revision of the state that it was read from.

export type CoreErrorCategory =
  | "internal"
  | "not_found"
  | "permission"
  | "validation"
  | "conflict"
  | "auth"
  | "quota"
  | "rate_limit";

export interface CoreError {
  readonly category: CoreErrorCategory;
  /** Machine-readable reason; pages choose their text by it. */
  readonly code: string;
  /** An explanation in English for logs. Nobody parses it. */
  readonly message: string;
  /** The same call may succeed later. */
  readonly retryable: boolean;
}

export interface CoreSuccess<T = unknown> {
  readonly ok: true;
  readonly rev: number;
  readonly data: T;
}

export interface CoreFailure {
  readonly ok: false;
  readonly error: CoreError;
}

export type CoreResult<T = unknown> = CoreSuccess<T> | CoreFailure;

export interface CallerContext {
  /** "main", or "wc:" and the number of the calling page. */
  readonly windowId: string;
  /** A fresh random UUID for every call. */
  readonly traceId: string;
  /**
   * The account that the page was drawn for, which needn't be in use any more. It alone may be
   * the one that acts. Absent: the one in use.
   */
  readonly forAccount?: string;
}

/** Events with a longer topic are never delivered. Lengths count UTF-16 units. */
export const TOPIC_LIMIT = 200;

export interface LanguageState {
  /** What the person chose: "system", or a language by its code. */
  readonly preference: string;
  /**
   * The language that results from it. Texts of the system are in `launch_locale` until the
   * next start.
   */
  readonly locale: string;
  readonly launch_locale: string;
}

/** What a `navigate_to` event asks a workbench to show. */
export interface NavigateToPayload {
  /** Whose place it is, where that is known. Otherwise the workspace tells. */
  readonly accountKey?: string;
  /** An empty text means the workspace that is shown. */
  readonly workspaceId: string;
  readonly convStreamId?: string;
  readonly messageId?: string;
  readonly settingsTab?: string;
  readonly panel?: string;
}

export function coreFailure(
  category: CoreErrorCategory,
  code: string,
  message: string,
  retryable = false,
): CoreFailure {
  return { ok: false, error: { category, code, message, retryable } };
}
