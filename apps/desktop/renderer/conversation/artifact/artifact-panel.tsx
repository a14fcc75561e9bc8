// A file beside the conversation that it came from.

import { Download, File, X } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useEffect, useRef } from "react";
import { focusComposer } from "../../app/shell/focus.ts";
import { useCoreCommand } from "../../data/hooks.ts";
import { toMediaUrl } from "../../data/media-url.ts";
import type { ArtifactFile } from "../../data/store/right-panel.ts";
import { useWorkbenchStore } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { isComposingEvent } from "../../design/keys.ts";
import { Spinner } from "../../design/message-status.tsx";
import { usePanelResize } from "../../design/panel-resize.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { fencedCode } from "../blocks/message-markdown.ts";
import { fileKindOf } from "../files/kinds.ts";
import { extensionOf } from "../files/names.ts";
import { formatAttachmentSize } from "../files/sizes.ts";
import { headerButton } from "../panes/headers.tsx";
import { MessageProse } from "../prose/message-prose.tsx";
import { useTextPreview } from "./text-preview.ts";

const texts = new Set(
  "c cpp cs css csv diff go h html ini java js json jsx kt log lua md php py rb rs sh sql svg swift toml ts tsx txt xml yaml yml".split(
    " ",
  ),
);

export function ArtifactHost() {
  const { activeRightPanel } = useWorkbenchStore();
  const { artifact } = activeRightPanel;
  return artifact ? <ArtifactPanel key={artifact.url} file={artifact} /> : null;
}

function ArtifactPanel({ file }: { readonly file: ArtifactFile }) {
  const { t } = useI18n();
  const { popArtifact, setRightPanelWidth, activeRightPanel } = useWorkbenchStore();
  const { execute: download } = useCoreCommand("system.downloadAttachment");
  const panel = useRef<HTMLElement>(null);
  const { width, separatorProps } = usePanelResize({
    storageKey: "orvane.chat.artifact-width",
    initial: 480,
    min: 320,
    max: Math.max(320, Math.round(innerWidth * 0.6)),
    edge: "left",
  });
  useEffect(() => setRightPanelWidth(width), [width, setRightPanelWidth]);
  useEffect(() => panel.current?.focus({ preventScroll: true }), []);
  const goBack = () => {
    const toThread = activeRightPanel.threadRootId !== undefined;
    popArtifact();
    focusComposer(toThread ? "thread" : "main");
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const isTaken = event.defaultPrevented || isComposingEvent(event.nativeEvent);
    const isBusy = getSelection()?.toString() || document.querySelector("[data-popup-open]");
    if (event.key !== "Escape" || isTaken || isBusy) return;
    event.preventDefault();
    goBack();
  };
  const save = () => void download({ url: file.url, suggestedName: file.name });
  const facts = [
    extensionOf(file.name).toUpperCase(),
    file.sizeBytes === undefined ? "" : formatAttachmentSize(file.sizeBytes),
  ];
  return (
    <aside
      ref={panel}
      data-artifact-panel=""
      aria-label={file.name}
      tabIndex={-1}
      onKeyDown={onKeyDown}
      style={{ width }}
      className="relative flex max-w-[62%] shrink-0 flex-col border-l outline-none"
    >
      <div
        {...separatorProps}
        title={t("desktop.ui.resize_hint")}
        className="absolute inset-y-0 -left-1 z-10 w-2 cursor-col-resize touch-none"
      />
      <header className="flex h-12 shrink-0 items-center gap-1 border-b px-3 [-webkit-app-region:drag] [&_button]:[-webkit-app-region:no-drag]">
        <span title={file.name} className="truncate font-medium">
          {file.name}
        </span>
        <span className="ml-1 shrink-0 text-muted-foreground text-xs">
          {facts.filter(Boolean).join(" · ")}
        </span>
        <button
          type="button"
          aria-label={t("settings.threads.attachment_download")}
          onClick={save}
          className={`${headerButton} ml-auto`}
        >
          <Download />
        </button>
        <button
          type="button"
          aria-label={t("desktop.preview.close")}
          onClick={popArtifact}
          className={headerButton}
        >
          <X />
        </button>
      </header>
      <Preview file={file} onSave={save} />
    </aside>
  );
}

interface PreviewProps {
  readonly file: ArtifactFile;
  readonly onSave: () => void;
}

function Preview({ file, onSave }: PreviewProps) {
  const url = toMediaUrl(file.url);
  const kind = fileKindOf(file.name, file.mimeType);
  const extension = extensionOf(file.name);
  if (kind === "image") {
    return (
      <div className="flex min-h-0 grow items-center justify-center p-6">
        <img src={url} alt={file.name} className="max-h-full max-w-full object-contain" />
      </div>
    );
  }
  if (texts.has(extension) || file.mimeType?.startsWith("text/")) {
    return <TextArtifact url={url} extension={extension} file={file} onSave={onSave} />;
  }
  return <UnsupportedPreview reason="unsupported" file={file} onSave={onSave} />;
}

function TextArtifact({
  url,
  extension,
  file,
  onSave,
}: PreviewProps & { readonly url: string; readonly extension: string }) {
  const preview = useTextPreview(url);
  if (preview.state === "loading") {
    return (
      <Centered>
        <Spinner size={20} />
      </Centered>
    );
  }
  if (preview.state !== "ready") {
    const reason = preview.state === "too_large" ? "too_large" : "unsupported";
    return <UnsupportedPreview reason={reason} file={file} onSave={onSave} />;
  }
  const content =
    extension === "md"
      ? preview.text
      : fencedCode(preview.text, extension === "txt" ? "" : extension);
  return (
    <div className="min-h-0 grow select-text overflow-auto p-5 text-prose">
      <MessageProse content={content} variant="agent" />
    </div>
  );
}

function UnsupportedPreview({
  file,
  reason,
  onSave,
}: PreviewProps & { readonly reason: "too_large" | "unsupported" }) {
  const { t } = useI18n();
  const { execute: openOutside } = useCoreCommand("system.openAttachmentExternal");
  return (
    <Centered>
      <span className="flex size-18 items-center justify-center rounded-2xl bg-muted text-muted-foreground">
        <File className="size-8" strokeWidth={1.5} />
      </span>
      <h2 className="mt-2 font-medium text-sm">{t("desktop.preview.fallback_title")}</h2>
      <p className="max-w-xs text-muted-foreground">{t(`desktop.preview.fallback_${reason}`)}</p>
      <div className="mt-2 flex gap-2">
        <Button onClick={() => void openOutside({ url: file.url, name: file.name })}>
          {t("desktop.preview.open_default_app")}
        </Button>
        <Button variant="outline" onClick={onSave}>
          {t("desktop.preview.save_as")}
        </Button>
      </div>
    </Centered>
  );
}

function Centered({ children }: { readonly children: ReactNode }) {
  return (
    <div className="flex min-h-0 grow flex-col items-center justify-center gap-2 p-8 text-center">
      {children}
    </div>
  );
}
