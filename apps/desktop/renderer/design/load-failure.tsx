import type { CoreError } from "@orvane/protocol/core-protocol";
import { coreErrorText, knownReason } from "../data/errors.ts";
import { useI18n } from "../i18n/provider.tsx";
import { Button } from "./button.tsx";
import { mergeClassNames } from "./class-names.ts";
import { EmptyState } from "./states.tsx";

interface FailedQuery {
  readonly error: CoreError | null;
  readonly refetch: () => Promise<void>;
}

interface LoadFailureProps {
  readonly query: FailedQuery;
  /** What could not be had, where the reason isn't known. */
  readonly failed?: string;
  /** What could not be had, said in any case. The reason follows it, where that is known. */
  readonly title?: string;
  readonly retry?: string;
  readonly className?: string;
}

/** What is made of several answers fails as one, and is tried again as one. */
export function asOneQuery(queries: readonly FailedQuery[]): FailedQuery {
  return {
    error: queries.find(({ error }) => error)?.error ?? null,
    refetch: async () => void (await Promise.all(queries.map(({ refetch }) => refetch()))),
  };
}

/** Stands where a list would, if nobody knows whether there is anything to list. */
export function LoadFailure({ query, failed, title, retry, className }: LoadFailureProps) {
  const { t } = useI18n();
  const reason = query.error && knownReason(t, query.error);
  return (
    <div
      role="alert"
      className={mergeClassNames(
        "flex flex-wrap items-center gap-3 text-muted-foreground",
        className,
      )}
    >
      {title ? (
        <>
          <span>{title}</span>
          {reason && <span>{reason}</span>}
        </>
      ) : (
        coreErrorText(t, query.error, failed ?? t("desktop.state.failed_title"))
      )}
      <Button size="sm" variant="outline" onClick={() => void query.refetch()}>
        {retry ?? t("settings.chat.activity_retry")}
      </Button>
    </div>
  );
}

interface FailedPlaceProps {
  readonly query: FailedQuery;
  readonly compact?: boolean;
  readonly className?: string;
}

/** Fills a whole place whose content can't be had, and says why where that is known. */
export function FailedPlace({ query: { error, refetch }, ...look }: FailedPlaceProps) {
  const { t } = useI18n();
  const isOffline = error?.code === "offline";
  const reason = error && !isOffline ? knownReason(t, error) : undefined;
  return (
    <EmptyState
      kind={isOffline ? "offline" : "failed"}
      description={reason}
      onRetry={() => void refetch()}
      {...look}
    />
  );
}
