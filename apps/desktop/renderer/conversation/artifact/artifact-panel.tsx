// A file beside the conversation that it came from.

import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import { type KeyboardEvent, memo, useEffect, useMemo, useRef, useState } from "react";
import { useLatest } from "../../data/latest.ts";
import { useWorkbenchActions, useWorkbenchState } from "../../data/store/workbench-store.tsx";
import { artifactKindOf } from "../../design/files/kinds.ts";
import { fileNameWithExtension, isSvgFile } from "../../design/files/names.ts";
import { leaveBy } from "../../design/focus.ts";
import { takePressAlong } from "../../design/held-keys.ts";
import { matchesKeyCombo } from "../../design/keys.ts";
import { isFreeEscape } from "../../design/panel-escape.ts";
import { usePanelResize } from "../../design/panel-resize.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { FilePreviewTrackerContext, useFilePreviewTelemetry } from "../files/preview-telemetry.ts";
import { onlyBeside, takesAll } from "../panel-room.ts";
import { DocumentPreview } from "./document-preview.tsx";
import { FileFrame } from "./file-frame.tsx";
import { prepareProcess } from "./kept-views.ts";
import { MediaPreview } from "./media-preview.tsx";
import { useNewerFile } from "./newer-file.ts";
import { PanelHeader } from "./panel-header.tsx";
import { PreviewNews, UnsupportedPreview } from "./preview-states.tsx";
import { useShownFile } from "./shown-file.ts";
import { SvgArtifactPreview, TextArtifactPreview, type TextPreviewProps } from "./text-preview.tsx";

const DEFAULT_WIDTH = 480;
const MIN_WIDTH = 360;
const MAX_WIDTH = 920;
const EXPANDED_WIDTH = 760;
/**
 * A window of 1000 px allows 620. At 1600 the share would be 992, so `MAX_WIDTH` holds it to 920;
 * at 500 it would be 310, so `MIN_WIDTH` takes over and the upper limit never falls below the
 * lower one. The `max-w-[62%]` of the panel repeats this number and has to change with it.
 */
const WINDOW_SHARE = 0.62;
/** What is drawn in the panel itself, and answers keys. */
const FILE_TEXT = "section[tabindex='0']";

interface ArtifactHostProps {
  readonly workspaceId: string;
  readonly standaloneWindow: boolean;
}

/**
 * Draws the artifact that the workbench state holds, and nothing without one. The panel gets no
 * key, so its width and expansion stay when one file takes the place of another.
 */
export function ArtifactHost(props: ArtifactHostProps) {
  const activeRightPanel = useWorkbenchState((state) => state.activeRightPanel);
  const { popArtifact } = useWorkbenchActions();
  const { artifact, threadRootId } = activeRightPanel;
  const hasThread = threadRootId !== undefined;
  const isFree = artifact === undefined;
  // Runs at the start and whenever the panel empties or fills, but prepares only while no file is
  // open. Without the bridge nothing happens.
  useEffect(() => {
    const bridge = window.orvane?.artifactView;
    if (bridge && isFree) prepareProcess(bridge);
  }, [isFree]);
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

/**
 * Holds what outlasts a single file, and hands the rest down by keys: another `url` mounts a new
 * frame with all that is in it, another `attempt` only the preview.
 */
function ArtifactPanel(props: ArtifactPanelProps) {
  const { workspaceId, standaloneWindow, hasBackToThread, onClose } = props;
  const { t } = useI18n();
  const { setRightPanelWidth } = useWorkbenchActions();
  const panel = useRef<HTMLElement>(null);
  // The object has to stay the same between renders: `Preview` is memoized, and a new one each
  // time would draw it again at every step of a resize.
  const file = useMemo(
    () => ({ ...props.file, name: fileNameWithExtension(props.file) }),
    [props.file],
  );
  const { url, name } = file;
  const shown = useShownFile(file, props);
  // Serves as the key of `Preview`, so raising it by one drops the failed preview together with
  // its state.
  const [attempt, setAttempt] = useState(0);

  /** What the panel was expanded to; 0 while it isn't. */
  const [expandedTo, setExpandedTo] = useState(0);
  const { width, isMoving, separatorProps } = usePanelResize({
    storageKey: "orvane.chat.artifact-width",
    initial: DEFAULT_WIDTH,
    min: MIN_WIDTH,
    max: Math.max(MIN_WIDTH, Math.min(MAX_WIDTH, Math.floor(innerWidth * WINDOW_SHARE))),
    edge: "left",
    atLeast: expandedTo,
    // Without this, `expandedTo` would go on being the least width after the user has chosen
    // another.
    onResize: () => setExpandedTo(0),
  });
  // The store hears of a width only when the move is over, not at each step of it.
  useEffect(() => {
    if (!isMoving) setRightPanelWidth(width);
  }, [isMoving, width, setRightPanelWidth]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every file takes the focus
  useEffect(() => {
    // One that comes back with its conversation leaves it to the composer, if that is in sight.
    const composer = document.activeElement?.closest("textarea[data-composer]");
    // With no composer in focus, or a hidden one, the condition holds and the panel takes the
    // focus, so that keys reach `onKeyDown` at once.
    if (!composer?.checkVisibility()) panel.current?.focus({ preventScroll: true });
  }, [props.file]);

  // At a width of 480 a press asks for 760, at 800 for 920; the next one goes back to 0, whatever
  // `wider` is then.
  const toggleExpanded = () => {
    // Who has drawn it wide gets what room there is.
    const wider = width < EXPANDED_WIDTH ? EXPANDED_WIDTH : MAX_WIDTH;
    setExpandedTo(expandedTo === 0 ? wider : 0);
  };
  // The click is optional because Escape has none to hand on to `leaveBy`.
  const goBack = useLatest((click?: Pick<UIEvent, "detail">) => leaveBy(onClose, click));
  const onKeyDown = (event: KeyboardEvent) => {
    // An element only if the panel itself has the focus and a text is drawn in it. Keys that
    // bubble up from a button or from the text give false, and pass by the next two steps.
    const text =
      event.target === panel.current && panel.current.querySelector<HTMLElement>(FILE_TEXT);
    // Keys that scroll act on what has the focus by the end of their event.
    if (text && /^(?:Arrow.*|Page.*|Home|End| )$/.test(event.key)) {
      text.focus();
      // The key is the text's, also while it is held or pressed again at once.
      takePressAlong();
    }
    // The default is prevented because the browser would select the whole page. The text gets a
    // copy of the key instead, and the copy bubbles like the first one, so it comes through here
    // again; its target is then the text, which keeps it from being sent on in a circle.
    if (text && matchesKeyCombo(event.nativeEvent, "Mod+A")) {
      event.preventDefault();
      text.focus();
      text.dispatchEvent(new window.KeyboardEvent("keydown", event.nativeEvent));
    }
    // Unlike the keys above, Escape counts from anywhere within the panel.
    if (!isFreeEscape(event)) return;
    event.preventDefault();
    goBack();
  };
  const retry = useLatest(() => setAttempt(attempt + 1));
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
        htmlMode={shown.htmlMode}
        expanded={expandedTo > 0}
        menu={shown.menu}
        onBackToThread={hasBackToThread ? goBack : undefined}
        onHtmlMode={shown.setHtmlMode}
        onToggleExpanded={toggleExpanded}
        onSaveAs={shown.saveAs}
        onMenu={shown.act}
        onClose={goBack}
      />
      <NewerVersion workspaceId={workspaceId} file={file} />
      <FileFrame key={url} address={url}>
        <Preview
          key={attempt}
          file={file}
          view={shown.view}
          workspaceId={workspaceId}
          standaloneWindow={standaloneWindow}
          onTextLoaded={shown.onTextLoaded}
          onEscape={goBack}
          onOpenDefaultApp={shown.openDefault}
          isOpeningApp={shown.isOpeningApp}
          onSaveAs={shown.saveAs}
          onRetry={retry}
        />
      </FileFrame>
    </aside>
  );
}

interface NewerVersionProps {
  readonly workspaceId: string;
  readonly file: AttachmentOpenRequest;
}

/**
 * Takes no room until there is a newer file, which the button then hands to `openArtifact`.
 */
function NewerVersion({ workspaceId, file }: NewerVersionProps) {
  const { t } = useI18n();
  const { openArtifact } = useWorkbenchActions();
  const newer = useNewerFile(workspaceId, file);
  if (!newer) return null;
  return (
    <PreviewNews
      text={t("desktop.preview.newer")}
      action={t("desktop.preview.show_newer")}
      onAct={() => openArtifact(newer)}
    />
  );
}

interface PreviewProps extends TextPreviewProps, ArtifactHostProps {
  readonly onEscape: () => void;
}

/** Drawn again only for its file, not while the panel is being resized. */
const Preview = memo(function Preview(props: PreviewProps) {
  // Given by context, so that whichever viewer `Routed` picks can reach the tracker without a
  // prop.
  const tracker = useFilePreviewTelemetry(props.file.name, props.file.url);
  return (
    <FilePreviewTrackerContext value={tracker}>
      <Routed {...props} />
    </FilePreviewTrackerContext>
  );
});

function Routed(props: PreviewProps) {
  const { file, view } = props;
  const kind = artifactKindOf(file);
  // Asked before the switch, so an SVG gets its own viewer whatever its kind is.
  if (isSvgFile(file)) return <SvgArtifactPreview {...props} />;
  switch (kind) {
    case "pdf":
    case "model3d":
    case "office":
      // A raised `refreshNonce` changes the key and mounts the document anew. The other viewers
      // get `view` without such a key.
      return <DocumentPreview key={`${file.url} ${view.refreshNonce}`} {...props} kind={kind} />;
    case "text":
      return <TextArtifactPreview {...props} />;
    case "audio":
    case "video":
    case "image":
      return <MediaPreview {...props} kind={kind} />;
    // A size of 0 matters only here: an empty file of a known kind still goes to its viewer. An
    // unknown size counts as unsupported.
    case "none":
      return (
        <UnsupportedPreview {...props} reason={file.sizeBytes === 0 ? "empty" : "unsupported"} />
      );
  }
}
