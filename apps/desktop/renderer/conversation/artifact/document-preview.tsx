// Documents and models, in the shell's viewers. The page only asks how large a file
// is; the shell reads it itself.

import type { ArtifactViewContent } from "@orvane/protocol/bridge";
import type { ArtifactKind, AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import { useEffect, useMemo, useState } from "react";
import { officeFormatOf } from "../../design/files/kinds.ts";
import { candidateExtensions, modelViewUrl, withMediaMode } from "../../design/files/names.ts";
import { useTheme } from "../../design/theme.tsx";
import { type TextFunction, useI18n } from "../../i18n/provider.tsx";
import {
  type PreviewFetchFailure,
  reportPreviewFetchFailure,
  useFilePreviewTracker,
} from "../files/preview-telemetry.ts";
import { findKeptView } from "./kept-views.ts";
import { NativeArtifactPreview } from "./native-view.tsx";
import { type FileExits, LoadingState, UnsupportedPreview } from "./preview-states.tsx";

export type DocumentKind = Extract<ArtifactKind, "pdf" | "office" | "model3d">;

const MIB = 1024 * 1024;
/** What the shell's viewer of office documents reads. */
const shownOfficeFiles: readonly string[] = ["docx", "pptx", "xlsx"];
const mostBytes = { pdf: 100 * MIB, office: 50 * MIB, model3d: 50 * MIB };

interface DocumentPreviewProps extends FileExits {
  readonly file: AttachmentOpenRequest;
  readonly kind: DocumentKind;
  readonly onEscape: () => void;
}

type DocumentState = "loading" | "ok" | "too_large" | "unsupported" | "missing";

export function DocumentPreview(props: DocumentPreviewProps) {
  const isShown =
    props.kind !== "office" ||
    candidateExtensions(props.file).some((extension) => shownOfficeFiles.includes(extension));
  if (isShown) return <ProbedDocument {...props} />;
  return <UnsupportedPreview {...props} reason="unsupported" />;
}

function ProbedDocument({ file, kind, onEscape, ...exits }: DocumentPreviewProps) {
  const { t } = useI18n();
  const { resolvedTheme } = useTheme();
  const tracker = useFilePreviewTracker();
  const { url, name, sizeBytes = 0 } = file;
  // The browser's own viewer looks the same in both themes.
  const dark = kind !== "pdf" && resolvedTheme === "dark";
  const content = useMemo(
    () => contentOf({ url, name }, kind, dark, t),
    [url, name, kind, dark, t],
  );
  const { mediaUrl } = content;
  const [state, setState] = useState<DocumentState>(findKeptView(content) ? "ok" : "loading");
  useEffect(() => {
    const stop = new AbortController();
    const prepare = async () => {
      const isKnownTooLarge = sizeBytes > mostBytes[kind];
      const failure: PreviewFetchFailure | undefined = isKnownTooLarge
        ? { tooLarge: true }
        : await probe(mediaUrl, mostBytes[kind], stop.signal);
      if (stop.signal.aborted) return;
      if (failure) reportPreviewFetchFailure(tracker, failure);
      else tracker?.loaded();
      setState(failure ? reasonOf(failure) : "ok");
    };
    void prepare();
    return () => stop.abort();
  }, [mediaUrl, kind, sizeBytes, tracker]);

  if (state === "loading") return <LoadingState label={t("settings.threads.preview_loading")} />;
  if (state === "ok") return <NativeArtifactPreview content={content} onEscape={onEscape} />;
  return <UnsupportedPreview file={file} reason={state} {...exits} />;
}

function reasonOf({ tooLarge, status }: PreviewFetchFailure) {
  if (tooLarge) return "too_large";
  return status === 404 ? "missing" : "unsupported";
}

/** Asks for one byte, whose answer tells the size of the whole. */
async function probe(
  url: string,
  most: number,
  signal: AbortSignal,
): Promise<PreviewFetchFailure | undefined> {
  const response = await fetch(url, { headers: { Range: "bytes=0-0" }, signal }).catch(() => null);
  if (!response) return {};
  void response.body?.cancel();
  if (response.status === 413) return { tooLarge: true };
  if (!response.ok) return { status: response.status };
  const total = /\/(\d+)$/.exec(response.headers.get("Content-Range") ?? "")?.[1];
  const size = Number(total ?? response.headers.get("Content-Length") ?? 0);
  return size > most ? { tooLarge: true } : undefined;
}

type DocumentContent = Exclude<ArtifactViewContent, { readonly kind: "html" }> & {
  readonly mediaUrl: string;
};

function contentOf(
  file: Pick<AttachmentOpenRequest, "url" | "name">,
  kind: DocumentKind,
  dark: boolean,
  t: TextFunction,
): DocumentContent {
  const { url, name } = file;
  if (kind === "pdf") return { kind, name, mediaUrl: withMediaMode(url, "inline") };
  const labels = {
    loading: t("settings.threads.preview_loading"),
    failed: t("settings.threads.preview_unavailable"),
  };
  if (kind === "model3d") {
    const resetView = t("settings.threads.preview_reset_view");
    return { kind, mediaUrl: modelViewUrl(url), labels: { ...labels, resetView }, dark };
  }
  return {
    kind,
    format: officeFormatOf(file) ?? "docx",
    mediaUrl: url,
    labels: {
      ...labels,
      zoomIn: t("settings.threads.zoom_in"),
      zoomOut: t("settings.threads.zoom_out"),
      zoomReset: t("settings.threads.zoom_reset"),
    },
    dark,
  };
}
