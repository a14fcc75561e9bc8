/*
 * Translates the labels that Streamdown puts on code, tables and diagrams, such as those for
 * copying, saving and zooming.
 */
import { useMemo } from "react";
import type { StreamdownTranslations } from "streamdown";
import { useI18n } from "../i18n/provider.tsx";

/** The renderer's own few texts; the same record until the language changes. */
export function useProseTexts(): Partial<StreamdownTranslations> {
  const { t } = useI18n();
  // Made again only with a new t, since a fresh record in each render would look like a change to
  // whatever compares it. One text serves for copying both code and tables.
  return useMemo(() => {
    const copy = t("settings.threads.code_copy");
    return {
      copyCode: copy,
      copyTable: copy,
      copied: t("settings.threads.code_copied"),
      downloadFile: t("desktop.markdown.code_save"),
      downloadTable: t("desktop.markdown.table_save"),
      close: t("common.components.close"),
      exitFullscreen: t("common.components.close"),
      viewFullscreen: t("desktop.markdown.full_screen"),
      mermaidAriaLabel: t("desktop.markdown.diagram"),
      errorMermaid: t("desktop.markdown.diagram_failed"),
      zoomIn: t("settings.threads.zoom_in"),
      zoomOut: t("settings.threads.zoom_out"),
      resetView: t("settings.threads.zoom_reset"),
    };
  }, [t]);
}
