// A file beside the conversation that it came from.

import { FILES_PATH, MEDIA_FILES_PREFIX } from "@orvane/protocol/origins";
import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import { type KeyboardEvent, memo, useEffect, useMemo, useRef, useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useHostComputerId } from "../../data/host-status.ts";
import { useLatest } from "../../data/latest.ts";
import { useWorkbenchActions, useWorkbenchState } from "../../data/store/workbench-store.tsx";
import { openWebPage } from "../../data/web-page.ts";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { useCopied } from "../../design/copied.ts";
import { artifactKindOf } from "../../design/files/kinds.ts";
import {
  fileNameWithExtension,
  isHtmlName,
  isMarkdownName,
  isSvgFile,
  withMediaMode,
} from "../../design/files/names.ts";
import { focusComposer } from "../../design/focus.ts";
import { matchesKeyCombo } from "../../design/keys.ts";
import { isFreeEscape } from "../../design/panel-escape.ts";
import { usePanelResize } from "../../design/panel-resize.ts";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { FilePreviewTrackerContext, useFilePreviewTelemetry } from "../files/preview-telemetry.ts";
import { onlyBeside, takesAll } from "../panel-room.ts";
import { delimitedKindOf } from "./delimited.ts";
import { DocumentPreview } from "./document-preview.tsx";
import { MediaPreview } from "./media-preview.tsx";
import { PanelHeader } from "./panel-header.tsx";
import { type PanelAction, panelMenu } from "./panel-menu.ts";
import { UnsupportedPreview } from "./preview-states.tsx";
import { SvgArtifactPreview, TextArtifactPreview, type TextPreviewProps } from "./text-preview.tsx";

const DEFAULT_WIDTH = 480;
const MIN_WIDTH = 360;
const MAX_WIDTH = 920;
const EXPANDED_WIDTH = 760;
const WINDOW_SHARE = 0.62;
/** What is drawn in the panel itself, and answers keys. */
const FILE_TEXT = "section[tabindex='0']";

interface ArtifactHostProps {
  readonly workspaceId: string;
  readonly standaloneWindow: boolean;
}

export function ArtifactHost(props: ArtifactHostProps) {
  const activeRightPanel = useWorkbenchState((state) => state.activeRightPanel);
  const { popArtifact } = useWorkbenchActions();
  const { artifact, threadRootId } = activeRightPanel;
  const hasThread = threadRootId !== undefined;
  return (
    artifact && (
      <ArtifactPanel {...props} file={artifact} hasBackToThread={hasThread} onClose={popArtifact} />
    )
  );
}

interface ArtifactPanelProps extends ArtifactHostProps {
  readonly file: AttachmentOpenRequest;
  /** Closing uncovers the thread that the file was opened from. */
  readonly hasBackToThread: boolean;
  readonly onClose: () => void;
}

interface FileView {
  /** The file that the rest belongs to. */
  readonly of: string;
  readonly htmlMode: "run" | "source";
  readonly showSource: boolean;
  readonly text: string | null;
}

/** The service's own address of a file, for the browser. */
function useMediaWebUrl(url: string): string | null {
  const origin = useWorkspaceIdentity()?.origin;
  if (!origin || !url.startsWith(MEDIA_FILES_PREFIX)) return null;
  return origin + FILES_PATH + url.slice(MEDIA_FILES_PREFIX.length);
}

function ArtifactPanel(props: ArtifactPanelProps) {
  const { workspaceId, standaloneWindow, hasBackToThread, onClose } = props;
  const { t } = useI18n();
  const toast = useToast();
  const { setRightPanelWidth, openForwardDialog } = useWorkbenchActions();
  const { execute: download } = useCoreCommand("system.downloadAttachment");
  const { execute: openOutside } = useCoreCommand("system.openAttachmentExternal");
  const { execute: reveal } = useCoreCommand("host.revealWorkspaceFile");
  const thisComputer = useHostComputerId(workspaceId);
  const webUrl = useMediaWebUrl(props.file.url);
  const panel = useRef<HTMLElement>(null);
  const { copied, copy } = useCopied();

  const file = useMemo(
    () => ({ ...props.file, name: fileNameWithExtension(props.file) }),
    [props.file],
  );
  const { url, name, sizeBytes, mimeType, localPath, computerId } = file;
  const kind = artifactKindOf(file);
  const isHtml = isHtmlName(name);
  const isSvg = isSvgFile(file);
  const hasSource = isMarkdownName(name) || delimitedKindOf(name) !== undefined || isSvg;

  const fresh: FileView = { of: `${url} ${name}`, htmlMode: "run", showSource: false, text: null };
  const [kept, setKept] = useState(fresh);
  const view = kept.of === fresh.of ? kept : fresh;
  const change = (next: Partial<FileView>) => setKept({ ...view, ...next });
  const [wrapLines, setWrapLines] = useState(false);
  const [refreshNonce, setRefreshNonce] = useState(0);
  const [attempt, setAttempt] = useState(0);

  const [expanded, setExpanded] = useState(false);
  const { width, isMoving, separatorProps } = usePanelResize({
    storageKey: "orvane.chat.artifact-width",
    initial: DEFAULT_WIDTH,
    min: MIN_WIDTH,
    max: Math.max(MIN_WIDTH, Math.min(MAX_WIDTH, Math.floor(innerWidth * WINDOW_SHARE))),
    edge: "left",
    atLeast: expanded ? EXPANDED_WIDTH : 0,
    onResize: () => setExpanded(false),
  });
  useEffect(() => {
    if (!isMoving) setRightPanelWidth(width);
  }, [isMoving, width, setRightPanelWidth]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every file takes the focus
  useEffect(() => {
    // One that comes back with its conversation leaves it to the composer, if that is in sight.
    const composer = document.activeElement?.closest("textarea[data-composer]");
    if (!composer?.checkVisibility()) panel.current?.focus({ preventScroll: true });
  }, [fresh.of]);

  const goBack = useLatest(() => {
    onClose();
    focusComposer(hasBackToThread ? "thread" : "main");
  });
  const onKeyDown = (event: KeyboardEvent) => {
    const text =
      event.target === panel.current && panel.current.querySelector<HTMLElement>(FILE_TEXT);
    // Keys that scroll act on what has the focus by the end of their event.
    if (text && /^(?:Arrow.*|Page.*|Home|End| )$/.test(event.key)) text.focus();
    if (text && matchesKeyCombo(event.nativeEvent, "Mod+A")) {
      event.preventDefault();
      text.focus();
      text.dispatchEvent(new window.KeyboardEvent("keydown", event.nativeEvent));
    }
    if (!isFreeEscape(event)) return;
    event.preventDefault();
    goBack();
  };
  const saveAs = useLatest(() => void download({ url, suggestedName: name }));
  const openDefault = useLatest(() => void openOutside({ url, name }));
  const retry = useLatest(() => setAttempt(attempt + 1));
  const onTextLoaded = useLatest((text: string | null) => change({ text }));
  const actions: Record<PanelAction, () => void> = {
    refresh: () => setRefreshNonce(refreshNonce + 1),
    open_browser: () => {
      if (webUrl) openWebPage(withMediaMode(webUrl, "html"));
    },
    toggle_source: () => change({ showSource: !view.showSource }),
    toggle_wrap: () => setWrapLines(!wrapLines),
    copy_all: () => {
      if (view.text === null) return;
      void copy(view.text).then((done) => done && toast.success(t("desktop.preview.copied")));
    },
    forward: () => openForwardDialog({ url, name, mimeType, sizeBytes }),
    open_default: openDefault,
    reveal_finder: () => {
      const owner = computerId ?? thisComputer;
      if (owner && localPath) void reveal({ computerId: owner, filePath: localPath });
    },
    save_as: saveAs,
  };
  const isHere = !computerId || !thisComputer || computerId === thisComputer;
  const menu = panelMenu(
    {
      isRunningPage: isHtml && view.htmlMode === "run",
      hasWebAddress: webUrl !== null,
      hasSource,
      showSource: view.showSource,
      canWrap: isHtml ? view.htmlMode === "source" : hasSource ? view.showSource : kind === "text",
      wrapLines,
      canCopy: (kind === "text" || isSvg) && view.text !== null,
      copied,
      canForward: !standaloneWindow,
      canReveal: Boolean(localPath && (computerId ?? thisComputer)) && isHere,
    },
    t,
  );
  const { htmlMode, showSource } = view;
  const textView = useMemo(
    () => ({ htmlMode, showSource, wrapLines, refreshNonce }),
    [htmlMode, showSource, wrapLines, refreshNonce],
  );
  return (
    <aside
      ref={panel}
      data-artifact-panel=""
      aria-label={name}
      tabIndex={-1}
      onKeyDown={onKeyDown}
      style={{ width }}
      className={`relative flex max-w-[62%] shrink-0 flex-col border-l outline-none ${takesAll}`}
    >
      <div
        {...separatorProps}
        title={t("desktop.ui.resize_hint")}
        className={`absolute inset-y-0 -left-1 z-20 w-2 cursor-col-resize touch-none ${onlyBeside}`}
      />
      <PanelHeader
        file={file}
        htmlMode={isHtml ? view.htmlMode : null}
        expanded={expanded}
        menu={menu}
        onBackToThread={hasBackToThread ? goBack : undefined}
        onHtmlMode={(mode) => change({ htmlMode: mode })}
        onToggleExpanded={() => setExpanded(!expanded)}
        onSaveAs={saveAs}
        onMenu={(id) => actions[id as PanelAction]()}
        onClose={goBack}
      />
      <Preview
        key={attempt}
        file={file}
        view={textView}
        workspaceId={workspaceId}
        standaloneWindow={standaloneWindow}
        onTextLoaded={onTextLoaded}
        onEscape={goBack}
        onOpenDefaultApp={openDefault}
        onSaveAs={saveAs}
        onRetry={retry}
      />
    </aside>
  );
}

interface PreviewProps extends TextPreviewProps, ArtifactHostProps {
  readonly onEscape: () => void;
}

/** Drawn again only for its file, not while the panel is being resized. */
const Preview = memo(function Preview(props: PreviewProps) {
  const tracker = useFilePreviewTelemetry(props.file.name, props.file.url);
  return (
    <FilePreviewTrackerContext value={tracker}>
      <Routed {...props} />
    </FilePreviewTrackerContext>
  );
});

function Routed(props: PreviewProps) {
  const { file, view, onEscape, onOpenDefaultApp, onSaveAs, onRetry } = props;
  const kind = artifactKindOf(file);
  if (isSvgFile(file)) return <SvgArtifactPreview {...props} />;
  switch (kind) {
    case "pdf":
    case "model3d":
    case "office":
      return (
        <DocumentPreview
          key={`${file.url} ${view.refreshNonce}`}
          {...{ file, kind, onEscape, onOpenDefaultApp, onSaveAs, onRetry }}
        />
      );
    case "text":
      return <TextArtifactPreview {...props} />;
    case "audio":
    case "video":
    case "image":
      return <MediaPreview {...{ file, kind, onOpenDefaultApp, onSaveAs, onRetry }} />;
    case "none": {
      const reason = file.sizeBytes === 0 ? "empty" : "unsupported";
      return <UnsupportedPreview {...{ file, reason, onOpenDefaultApp, onSaveAs, onRetry }} />;
    }
  }
}
