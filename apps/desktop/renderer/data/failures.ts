// How a page tells that something failed: why, if that is known, or else what could not be
// done. Never both: "Try again" is no advice where a name is taken. The toasts are its voice.

import type { CoreError } from "@orvane/protocol/core-protocol";
import { createContext, useCallback, useContext } from "react";
import { type TextFunction, useI18n } from "../i18n/provider.tsx";
import { coreErrorText } from "./errors.ts";

export interface FailureTexts<Code extends string = string> {
  /** The sentence that tells what could not be done, where nobody knows why. */
  readonly failed?: string;
  /** What refusals mean here, by code or else category. Null: nothing to tell, or the caller goes on from there. */
  readonly reasons?:
    | { readonly [Refusal in Code]?: string | null }
    | ((error: CoreError) => string | null | undefined);
  /** No toast: the caller shows `problem` where the person looks. */
  readonly shownHere?: boolean;
}

/** Whoever declines a question of the system needs no second message. */
const ownDecisions = ["DOWNLOAD_CANCELLED", "HOST_CONNECT_CANCELLED"];

function noticeOf(
  t: TextFunction,
  error: CoreError,
  { failed, reasons = {} }: FailureTexts,
): string | null {
  if (ownDecisions.includes(error.code)) return null;
  const meaning =
    typeof reasons === "function"
      ? reasons(error)
      : reasons[[error.code, error.category].find((key) => Object.hasOwn(reasons, key)) ?? ""];
  return meaning === undefined ? coreErrorText(t, error, failed) : meaning;
}

const NoticeContext = createContext<(notice: string) => void>((notice) =>
  console.error("[Page] nobody shows this failure:", notice),
);

/** Whoever shows notices to the person. */
export const FailureNoticeProvider = NoticeContext.Provider;

/** Tells a failure, unless the caller shows it, and answers its text. */
export function useTellFailure(): (error: CoreError, texts: FailureTexts) => string | null {
  const { t } = useI18n();
  const show = useContext(NoticeContext);
  return useCallback(
    (error, texts) => {
      const notice = noticeOf(t, error, texts);
      if (notice && !texts.shownHere) show(notice);
      return notice;
    },
    [t, show],
  );
}
