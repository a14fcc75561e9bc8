// What the shell is asked to show of a document: its address, and the viewer's own texts
// and theme.

import type { ArtifactViewContent } from "@orvane/protocol/bridge";
import type { ArtifactKind, AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import { useEffect, useMemo, useRef } from "react";
import { toMediaUrl } from "../../data/media-url.ts";
import { officeFormatOf } from "../../design/files/kinds.ts";
import { modelViewUrl, withMediaMode } from "../../design/files/names.ts";
import { useTheme } from "../../design/theme.tsx";
import { type TextFunction, useI18n } from "../../i18n/provider.tsx";
import { openAhead, prepareViewer } from "./kept-views.ts";

/** Who only passes by is gone sooner. */
const AIMING_MS = 40;
/** Larger files are fetched for those alone who open them. */
const MOST_BYTES_AHEAD = 10 * 1024 * 1024;

export type DocumentKind = Extract<ArtifactKind, "pdf" | "office" | "model3d">;

/**
 * The part of a request that names the file. Size is left out, since useOpenAhead takes it
 * separately.
 */
type DocumentFile = Pick<AttachmentOpenRequest, "url" | "name">;

/**
 * mediaUrl is required here, because ProbedDocument asks the file's size at it and the kept views
 * compare documents by it.
 */
type DocumentContent = Exclude<ArtifactViewContent, { readonly kind: "html" }> & {
  readonly mediaUrl: string;
};

/**
 * The object must stay the same between renders while nothing in it changes. Effects here and in
 * ProbedDocument depend on it, and a fresh one on each render would restart the wait for a viewer
 * every time.
 */
export function useDocumentContent(
  { url: fileUrl, name }: DocumentFile,
  kind: DocumentKind,
): DocumentContent {
  // Files are known by this address once they are open.
  const url = toMediaUrl(fileUrl);
  const { t, locale } = useI18n();
  const { resolvedTheme } = useTheme();
  const dark = resolvedTheme === "dark";
  // The browser's own viewer looks the same in both themes, and has texts of its own.
  const pdf = useMemo(
    () => ({ kind: "pdf", name, mediaUrl: withMediaMode(url, "inline") }) as const,
    [url, name],
  );
  // For a PDF this gives back the inner object, so a change of theme or language leaves its
  // identity alone. Other kinds get a new object then. A kept view still counts as the same
  // document in the other theme, but not with other labels.
  return useMemo(
    () => (kind === "pdf" ? pdf : contentOf({ url, name }, kind, dark, t, locale)),
    [url, name, kind, pdf, dark, t, locale],
  );
}

/** What to listen to on a file's button: who points at it will probably open the document. */
export function useOpenAhead(file: DocumentFile, sizeBytes = Number.POSITIVE_INFINITY) {
  // Taken as "office" whatever the file is, since hooks can't be skipped. For other files the
  // bridge below is undefined, and this content goes nowhere.
  const content = useDocumentContent(file, "office");
  // Undefined outside the shell and for files without an office format. The handlers are returned
  // all the same, but then do nothing.
  const bridge = officeFormatOf(file) ? window.orvane?.artifactView : undefined;
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const open = () => {
    // A press within the 40 ms cancels the pending call, so that the document is opened by the
    // press alone.
    clearTimeout(timer.current);
    // An unknown size counts as infinite and is never fetched ahead; exactly 10 MiB (10,485,760
    // bytes) still is. The limit holds for the document only: an empty viewer is prepared for
    // larger files, too.
    if (bridge && sizeBytes <= MOST_BYTES_AHEAD) openAhead(bridge, content);
  };
  const aim = () => {
    clearTimeout(timer.current);
    // Who arrives at 0 ms and leaves at 25 ms opens nothing; who is still there at 40 ms does.
    timer.current = setTimeout(open, AIMING_MS);
  };
  // Takes back only an opening that is still pending. A document already opened ahead stays until
  // kept-views lets it go.
  const leave = () => {
    clearTimeout(timer.current);
    // Starts the calm wait of 2 seconds anew, so no viewer starts while somebody moves along a row
    // of files.
    if (bridge) prepareViewer(bridge, content);
  };
  // Runs when the button appears and when theme or language change, so that the waiting viewer
  // fits them. All buttons share one timer in kept-views: a list of twenty leads to one viewer,
  // not twenty. Nothing is undone here, as the wait belongs to no single button.
  useEffect(() => {
    if (bridge) prepareViewer(bridge, content);
  }, [bridge, content]);
  // A button that goes away within the 40 ms must not open its document afterwards.
  useEffect(() => () => clearTimeout(timer.current), []);
  // Focus waits like the pointer does, so that tabbing quickly through a list opens nothing on the
  // way.
  return {
    onPointerEnter: aim,
    onPointerLeave: leave,
    // The click comes when the button is let go, which takes as long again.
    onPointerDown: open,
    onFocus: aim,
    onBlur: leave,
  };
}

/**
 * Labels may depend on the language alone. kept-views compares them as JSON to tell whether a
 * waiting viewer fits a document, so a label with the file's name in it would make each viewer fit
 * one file only.
 */
function contentOf(
  file: DocumentFile,
  kind: Exclude<DocumentKind, "pdf">,
  dark: boolean,
  t: TextFunction,
  lang: string,
): DocumentContent {
  const { url, name } = file;
  const labels = {
    lang,
    loading: t("settings.threads.preview_loading"),
    failed: t("settings.threads.preview_unavailable"),
  };
  // Models carry neither name nor format, and their address goes through modelViewUrl, while
  // office files keep the plain one.
  if (kind === "model3d") {
    const resetView = t("settings.threads.preview_reset_view");
    return { kind, mediaUrl: modelViewUrl(url), labels: { ...labels, resetView }, dark };
  }
  // The fallback is reached from useOpenAhead, which builds content for any file but sends none
  // without a format. DocumentPreview turns such files away earlier.
  const format = officeFormatOf(file) ?? "docx";
  // Each placeholder is filled with itself, so "{number}" comes out of the translation as
  // "{number}" again. The viewer has to put in the values, which are not known here.
  const raw = {
    number: "{number}",
    count: "{count}",
    period: "{period}",
    cell: "{cell}",
    last: "{last}",
    shown: "{shown}",
    address: "{address}",
  };
  // The order of keys counts as well, since documents and viewers are compared as JSON strings.
  // Building them in this one literal keeps it the same from call to call.
  return {
    kind,
    format,
    name,
    mediaUrl: url,
    labels: {
      ...labels,
      page: t("settings.threads.preview_page", raw),
      previousPage: t("settings.threads.preview_previous_page"),
      nextPage: t("settings.threads.preview_next_page"),
      slide: t("settings.threads.preview_slide", raw),
      previousSlide: t("settings.threads.preview_previous_slide"),
      nextSlide: t("settings.threads.preview_next_slide"),
      copyAgain: t("settings.threads.preview_copy_again"),
      otherAddress: t("settings.threads.preview_other_address", raw),
      zoomIn: t("settings.threads.zoom_in"),
      zoomOut: t("settings.threads.zoom_out"),
      zoomReset: t("settings.threads.zoom_reset"),
      zoom: t("settings.threads.zoom"),
      trackedChanges: t("settings.threads.preview_tracked_changes"),
      find: t("settings.threads.preview_find"),
      findNext: t("desktop.menu.find_next"),
      findPrevious: t("desktop.menu.find_previous"),
      close: t("common.components.close"),
      cutSheet: t("settings.threads.preview_cut_sheet", raw),
      endlessSheet: t("settings.threads.preview_endless_sheet", raw),
      cutCopy: t("settings.threads.preview_cut_copy", raw),
      filteredRows: t("settings.threads.preview_filtered_rows", raw),
      hiddenRows: t("settings.threads.preview_hidden_rows", raw),
      hiddenCell: t("settings.threads.preview_hidden_cell", raw),
      emptyPivot: t("settings.threads.preview_empty_pivot", raw),
      locked: t("settings.threads.preview_locked"),
      wrongPassword: t("settings.threads.preview_wrong_password"),
      unlock: t("settings.agents.page_open"),
      tooOld: t("settings.threads.preview_too_old"),
      loadingSlide: t("settings.threads.preview_loading_slide"),
      playVideo: t("settings.threads.preview_play_video"),
      playAudio: t("settings.threads.preview_play_audio"),
      unplayable: t("settings.threads.preview_unplayable"),
      noData: t("settings.threads.preview_no_data"),
      unsupportedChart: t("settings.threads.preview_unsupported_chart"),
      crowdedChart: t("settings.threads.preview_crowded_chart"),
      chartTitle: t("settings.threads.preview_chart_title"),
      axisTitle: t("settings.threads.preview_axis_title"),
      hundreds: t("settings.threads.preview_hundreds"),
      thousands: t("settings.threads.preview_thousands"),
      millions: t("settings.threads.preview_millions"),
      billions: t("settings.threads.preview_billions"),
      trillions: t("settings.threads.preview_trillions"),
      unavailableEquation: t("settings.threads.preview_unavailable_equation"),
      picture: t("settings.threads.preview_picture"),
      series: t("settings.threads.preview_series", raw),
      otherSlices: t("settings.threads.preview_other_slices"),
      linearTrend: t("settings.threads.preview_linear_trend"),
      exponentialTrend: t("settings.threads.preview_exponential_trend"),
      logarithmicTrend: t("settings.threads.preview_logarithmic_trend"),
      polynomialTrend: t("settings.threads.preview_polynomial_trend"),
      powerTrend: t("settings.threads.preview_power_trend"),
      movingAverage: t("settings.threads.preview_moving_average", raw),
    },
    dark,
  };
}
