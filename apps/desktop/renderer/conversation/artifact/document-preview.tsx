// Documents and models, in the shell's viewers. The page only asks how large a file
// is; the shell reads it itself.

import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import { useEffect, useState } from "react";
import { officeFormatOf } from "../../design/files/kinds.ts";
import { useI18n } from "../../i18n/provider.tsx";
import {
  type PreviewFetchFailure,
  reportPreviewFetchFailure,
  useFilePreviewTracker,
} from "../files/preview-telemetry.ts";
import { type DocumentKind, useDocumentContent } from "./document-content.ts";
import { probeFile, reasonOf } from "./file-probe.ts";
import { dropView, findView, openAhead } from "./kept-views.ts";
import { NativeArtifactPreview } from "./native-view.tsx";
import {
  type FileExits,
  LoadingState,
  type MissingReason,
  UnsupportedPreview,
} from "./preview-states.tsx";

const MIB = 1024 * 1024;
/**
 * Checked twice with "larger than": against the size in the request, and against the one that the
 * probe learns. An office file of exactly 52,428,800 bytes is still shown.
 */
const mostBytes = { pdf: 100 * MIB, office: 50 * MIB, model3d: 50 * MIB };

interface DocumentPreviewProps extends FileExits {
  readonly file: AttachmentOpenRequest;
  readonly kind: DocumentKind;
  readonly onEscape: () => void;
}

/**
 * Anything but the first two is a failure, and is handed to UnsupportedPreview as its reason.
 */
type DocumentState = "loading" | "ok" | MissingReason;

/** Virtual machines and remote desktops often can't. */
function canDraw3d(): boolean {
  const context = new OffscreenCanvas(1, 1).getContext("webgl2");
  // Browsers allow only so many live contexts, so this one is given up at once and not left to
  // garbage collection.
  context?.getExtension("WEBGL_lose_context")?.loseContext();
  return context !== null;
}

export function DocumentPreview(props: DocumentPreviewProps) {
  // Tried once, when the preview appears. PDFs and office files create no context for it.
  const [isDrawn] = useState(() => props.kind !== "model3d" || canDraw3d());
  if (!isDrawn) return <UnsupportedPreview {...props} reason="no_3d" />;
  // An office file of unknown format is turned away before anything is asked or opened.
  if (props.kind !== "office" || officeFormatOf(props.file)) return <ProbedDocument {...props} />;
  return <UnsupportedPreview {...props} reason="unsupported" />;
}

function ProbedDocument({ file, kind, onEscape, ...exits }: DocumentPreviewProps) {
  const { t } = useI18n();
  const tracker = useFilePreviewTracker();
  // An unknown size passes the first check as 0, and the probe decides.
  const { sizeBytes = 0 } = file;
  const content = useDocumentContent(file, kind);
  const { mediaUrl } = content;
  // A kept or fitting viewer is shown without a loading state. The probe still runs, and can
  // replace it with a reason.
  const [state, setState] = useState<DocumentState>(() => (findView(content) ? "ok" : "loading"));
  // Opens the view while the probe below is still asking, so both waits overlap. A failure closes
  // that view again; after "ok" NativeArtifactPreview has it.
  useEffect(() => {
    const bridge = window.orvane?.artifactView;
    if (!bridge || state === "ok") return;
    if (state === "loading") openAhead(bridge, content);
    else dropView(bridge, content);
  }, [content, state]);
  useEffect(() => {
    const stop = new AbortController();
    const prepare = async () => {
      const isKnownTooLarge = sizeBytes > mostBytes[kind];
      const failure: PreviewFetchFailure | undefined = isKnownTooLarge
        ? { tooLarge: true }
        : await probeFile(mediaUrl, {
            mostBytes: mostBytes[kind],
            isOffice: kind === "office",
            signal: stop.signal,
          });
      // probeFile doesn't throw when aborted but answers with status 0, which would be reported
      // and shown as "offline".
      if (stop.signal.aborted) return;
      if (failure) reportPreviewFetchFailure(tracker, failure);
      else tracker?.loaded();
      setState(failure ? reasonOf(failure) : "ok");
    };
    void prepare();
    return () => stop.abort();
  }, [mediaUrl, kind, sizeBytes, tracker]);

  if (state === "loading")
    return (
      <LoadingState
        label={t("settings.threads.preview_loading")}
        awaits={kind === "pdf" ? "browser" : "viewer"}
      />
    );
  if (state === "ok")
    return <NativeArtifactPreview content={content} name={file.name} onEscape={onEscape} />;
  return <UnsupportedPreview file={file} reason={state} {...exits} />;
}
