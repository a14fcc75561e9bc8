import type { CoreError } from "@orvane/protocol/core-protocol";
import { coreErrorText } from "../data/errors.ts";
import { useI18n } from "../i18n/provider.tsx";
import { Button } from "./button.tsx";
import { mergeClassNames } from "./class-names.ts";

interface LoadFailureProps {
  readonly query: { readonly error: CoreError | null; readonly refetch: () => Promise<void> };
  /** What could not be had, where the reason isn't known. */
  readonly failed?: string;
  readonly className?: string;
}

/** Stands where a list would, if nobody knows whether there is anything to list. */
export function LoadFailure({ query, failed, className }: LoadFailureProps) {
  const { t } = useI18n();
  return (
    <div
      role="alert"
      className={mergeClassNames(
        "flex flex-wrap items-center gap-3 text-muted-foreground",
        className,
      )}
    >
      {coreErrorText(t, query.error, failed ?? t("desktop.state.failed_title"))}
      <Button size="sm" variant="outline" onClick={() => void query.refetch()}>
        {t("settings.chat.activity_retry")}
      </Button>
    </div>
  );
}
