import type { FailureTexts } from "../../data/failures.ts";
import { useI18n } from "../../i18n/provider.tsx";

/** What was sent may be gone by now, and so may a picture of the web. */
export function useFileFailures(): FailureTexts<"not_found"> {
  const { t } = useI18n();
  return { reasons: { not_found: t("desktop.state.gone_title") } };
}
