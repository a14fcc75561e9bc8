// How a page tells that something failed: what could not be done, and why if that is
// known. The toasts are its voice.

import type { CoreError } from "@orvane/protocol/core-protocol";
import { createContext, useCallback, useContext } from "react";
import { type TextFunction, useI18n } from "../i18n/provider.tsx";
import { coreErrorText, knownReason } from "./errors.ts";

export interface FailureTexts<Code extends string = string> {
  /** The sentence that tells what could not be done. */
  readonly failed?: string;
  /** What refusals mean here, by code or else category. Null: nothing to tell, or the caller goes on from there. */
  readonly reasons?:
    | { readonly [Refusal in Code]?: string | null }
    | ((error: CoreError) => string | null | undefined);
  /** No toast: the caller shows `problem` where the person looks. */
  readonly shownHere?: boolean;
}

export interface FailureNotice {
  readonly failed: string;
  readonly reason?: string;
}

/** Whoever declines a question of the system needs no second message. */
const ownDecisions = ["DOWNLOAD_CANCELLED", "HOST_CONNECT_CANCELLED"];

function noticeOf(
  t: TextFunction,
  error: CoreError,
  { failed, reasons = {} }: FailureTexts,
): FailureNotice | null {
  if (ownDecisions.includes(error.code)) return null;
  const meaning =
    typeof reasons === "function"
      ? reasons(error)
      : reasons[[error.code, error.category].find((key) => Object.hasOwn(reasons, key)) ?? ""];
  if (meaning === null) return null;
  if (failed === undefined) return { failed: meaning ?? coreErrorText(t, error) };
  const reason = meaning ?? knownReason(t, error);
  return reason === undefined ? { failed } : { failed, reason };
}

const NoticeContext = createContext<(notice: FailureNotice) => void>(({ failed, reason }) =>
  console.error("[Page] nobody shows this failure:", failed, reason),
);

/** Whoever shows notices to the person. */
export const FailureNoticeProvider = NoticeContext.Provider;

/** Tells a failure, unless the caller shows it, and answers its text in one line. */
export function useTellFailure(): (error: CoreError, texts: FailureTexts) => string | null {
  const { t } = useI18n();
  const show = useContext(NoticeContext);
  return useCallback(
    (error, texts) => {
      const notice = noticeOf(t, error, texts);
      if (notice && !texts.shownHere) show(notice);
      return notice && (notice.reason ?? notice.failed);
    },
    [t, show],
  );
}
