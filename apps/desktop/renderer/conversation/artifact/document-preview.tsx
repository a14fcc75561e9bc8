// Documents and models, in the shell's viewers. The page only asks how large a file
// is; the shell reads it itself.

import { useEffect, useState } from "react";
import type { ArtifactViewContent } from "../../../shared/bridge.ts";
import type { ArtifactKind, AttachmentOpenRequest } from "../../../shared/records/attachments.ts";
import { type TextFunction, useI18n } from "../../i18n/provider.tsx";
import { officeFormatOf } from "../files/kinds.ts";
import { modelViewUrl, withMediaMode } from "../files/names.ts";
import {
  type PreviewFetchFailure,
  reportPreviewFetchFailure,
  useFilePreviewTracker,
} from "../files/preview-telemetry.ts";
import { useLatest } from "../rows/latest.ts";
import { NativeArtifactPreview } from "./native-view.tsx";
import { type FileExits, LoadingState, UnsupportedPreview } from "./preview-states.tsx";

export type DocumentKind = Extract<ArtifactKind, "pdf" | "office" | "model3d">;

const MIB = 1024 * 1024;
/** What the shell has a viewer for. */
const shownKinds: readonly ArtifactKind[] = ["pdf"];
const mostBytes = { pdf: 100 * MIB, office: 50 * MIB, model3d: 50 * MIB };

interface DocumentPreviewProps extends FileExits {
  readonly file: AttachmentOpenRequest;
  readonly kind: DocumentKind;
  readonly onEscape: () => void;
}

type DocumentState =
  | { readonly status: "loading" }
  | { readonly status: "ok"; readonly content: ArtifactViewContent }
  | { readonly status: "error"; readonly tooLarge: boolean };

export function DocumentPreview(props: DocumentPreviewProps) {
  if (shownKinds.includes(props.kind)) return <ProbedDocument {...props} />;
  return <UnsupportedPreview {...props} reason="unsupported" />;
}

function ProbedDocument({ file, kind, onEscape, ...exits }: DocumentPreviewProps) {
  const { t } = useI18n();
  const tracker = useFilePreviewTracker();
  const [state, setState] = useState<DocumentState>({ status: "loading" });
  const { url, name, sizeBytes = 0 } = file;
  const describe = useLatest(() => contentOf(file, kind, t));
  // biome-ignore lint/correctness/useExhaustiveDependencies: another name describes another file
  useEffect(() => {
    const stop = new AbortController();
    setState({ status: "loading" });
    const prepare = async () => {
      const content = describe();
      const isKnownTooLarge = sizeBytes > mostBytes[kind];
      const failure: PreviewFetchFailure | undefined = isKnownTooLarge
        ? { tooLarge: true }
        : await probe(content.mediaUrl, mostBytes[kind], stop.signal);
      if (stop.signal.aborted) return;
      if (failure) {
        reportPreviewFetchFailure(tracker, failure);
        setState({ status: "error", tooLarge: failure.tooLarge ?? false });
      } else {
        tracker?.loaded();
        setState({ status: "ok", content });
      }
    };
    void prepare();
    return () => stop.abort();
  }, [url, name, kind, sizeBytes, tracker, describe]);

  if (state.status === "loading")
    return <LoadingState label={t("settings.threads.preview_loading")} />;
  if (state.status === "ok")
    return <NativeArtifactPreview content={state.content} onEscape={onEscape} />;
  const reason = state.tooLarge ? "too_large" : "unsupported";
  return <UnsupportedPreview file={file} reason={reason} {...exits} />;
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
  file: AttachmentOpenRequest,
  kind: DocumentKind,
  t: TextFunction,
): DocumentContent {
  const { url, name } = file;
  if (kind === "pdf") return { kind, name, mediaUrl: withMediaMode(url, "inline") };
  const dark = document.documentElement.classList.contains("dark");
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
