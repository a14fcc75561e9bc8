// Pictures and films of a conversation, over the whole window.

import { Check, ChevronLeft, ChevronRight, Copy, Download, Forward, Scan, X } from "lucide-react";
import { Fragment, type MouseEvent, type ReactNode, useEffect, useRef, useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { useLatest } from "../../data/latest.ts";
import { useShowPicture } from "../../data/outside-pictures.ts";
import type { MediaItem } from "../../data/store/media.ts";
import { useWorkbenchActions, useWorkbenchState } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { useCopied } from "../../design/copied.ts";
import { fileNameWithExtension } from "../../design/files/names.ts";
import { formatFileSize } from "../../design/files/sizes.ts";
import { isComposingEvent, matchesShortcut } from "../../design/keys.ts";
import { useMenuKeys } from "../../design/panel-hotkey.ts";
import { useToast } from "../../design/toast.tsx";
import type { PlainTextKey } from "../../i18n/catalogs/en.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { probeFile, reasonOf } from "../artifact/file-probe.ts";
import { copyImageToClipboard } from "./clipboard-image.ts";
import { useDownload } from "./download.ts";
import { hearOnly } from "./one-sound.ts";
import {
  type FilePreviewTracker,
  reportMediaError,
  useFilePreviewTelemetry,
} from "./preview-telemetry.ts";
import { ZoomableImage } from "./zoom-images.tsx";

/**
 * The speed button goes through these in order and starts again after the last. The first entry is
 * also the speed at which every film begins.
 */
const SPEEDS = [1, 1.25, 1.5, 2];

interface MediaViewerProps {
  readonly standaloneWindow?: boolean;
}

export function MediaViewer({ standaloneWindow = false }: MediaViewerProps) {
  const mediaViewer = useWorkbenchState((state) => state.mediaViewer);
  // An index outside the list gives undefined here, and the viewer then shows nothing instead of
  // failing.
  const item = mediaViewer?.items[mediaViewer.index];
  if (!mediaViewer || !item) return null;
  const { items, index } = mediaViewer;
  // The hooks for keys, focus and telemetry live in a component of their own, so they run only
  // while there is an item to show.
  return <OpenViewer {...{ items, index, item, standaloneWindow }} />;
}

interface OpenViewerProps {
  readonly items: readonly MediaItem[];
  readonly index: number;
  readonly item: MediaItem;
  readonly standaloneWindow: boolean;
}

const round =
  "flex size-9 shrink-0 items-center justify-center rounded-full bg-white/10 text-white hover:bg-white/20 [&_svg]:size-5";

function OpenViewer({ items, index, item, standaloneWindow }: OpenViewerProps) {
  const { t } = useI18n();
  const { openMediaViewer, closeMediaViewer } = useWorkbenchActions();
  const forwardTarget = useWorkbenchState((state) => state.forwardTarget);
  const tracker = useFilePreviewTelemetry(item.name, item.url);
  const dialog = useRef<HTMLDivElement>(null);
  const hasMany = items.length > 1;
  // The length is added before the remainder so that a step back from the first never goes below
  // zero. With 3 items, index 0 and distance -1 give (0 - 1 + 3) % 3 = 2, the last; index 2 and
  // distance 1 give 6 % 3 = 0, the first.
  const step = (distance: number) =>
    openMediaViewer(items, (index + distance + items.length) % items.length);
  const onKey = useLatest((event: KeyboardEvent) => {
    // Keys that belong to text being composed are left alone. While a forward target is set,
    // Escape, the arrows and Tab are left alone too, so Escape doesn't close the viewer
    // underneath.
    if (isComposingEvent(event) || forwardTarget) return;
    // Any key but the two arrows finds no direction here and falls through to the Tab check.
    const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (event.key === "Escape") {
      event.preventDefault();
      // The listener sits on the window in the capture phase, so stopping the event here keeps
      // Escape from the handlers of elements further down.
      event.stopPropagation();
      closeMediaViewer();
    } else if (direction && hasMany) {
      event.preventDefault();
      step(direction);
    } else if (event.key === "Tab") keepFocusIn(dialog.current, event);
  });
  // They would search, or leave, the conversation that nobody sees meanwhile.
  useMenuKeys(
    (event) => {
      // Back closes the viewer. The shortcuts in the list below do nothing here, but they return
      // true just as back does, which claims them.
      const isBack = matchesShortcut(event, "back");
      if (isBack) closeMediaViewer();
      const hidden = ["forward", "findInConversation", "findNext", "findPrevious"] as const;
      return isBack || hidden.some((id) => matchesShortcut(event, id));
    },
    { claims: true },
  );
  // The focused element must be read before the dialog takes the focus, or there would be nothing
  // to return to. The effect depends only on the key handler, so stepping to another item doesn't
  // move the focus again as long as that handler stays the same.
  useEffect(() => {
    const before = document.activeElement;
    dialog.current?.focus({ preventScroll: true });
    addEventListener("keydown", onKey, true);
    return () => {
      removeEventListener("keydown", onKey, true);
      // The element may have left the page while the viewer was open, and then the focus isn't
      // given back.
      if (before instanceof HTMLElement && before.isConnected)
        before.focus({ preventScroll: true });
    };
  }, [onKey]);
  // Clicks on a picture, a name or a button bubble up with another target, so only a click on the
  // bare surface closes. ShownMedia hangs the same handler on its own two rows, because a click on
  // their empty space has the row as its target and not the dialog.
  const onBackgroundClick = ({ target, currentTarget }: MouseEvent) => {
    if (target === currentTarget) closeMediaViewer();
  };
  // With a single item this gives false, which React draws as nothing, so neither arrow appears.
  const side = (label: PlainTextKey, distance: number, icon: ReactNode) =>
    hasMany && (
      <button
        type="button"
        aria-label={t(label)}
        title={t(label)}
        onClick={() => step(distance)}
        className={round}
      >
        {icon}
      </button>
    );
  // The key of ShownMedia joins index and address, so each step mounts a new one. Its speed, its
  // failure and its choice of the original picture therefore never carry over to the next item,
  // even when two items share an address.
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape does what a click beside the media does
    <div
      ref={dialog}
      role="dialog"
      aria-modal="true"
      aria-label={t("desktop.media.viewer_label")}
      tabIndex={-1}
      onClick={onBackgroundClick}
      className="fixed inset-0 z-40 flex animate-appear flex-col bg-black/85 text-white outline-none backdrop-blur-md"
    >
      <div className="flex h-14 shrink-0 items-center gap-3 px-4">
        {hasMany && (
          <span className="shrink-0 tabular-nums opacity-70">
            {index + 1} / {items.length}
          </span>
        )}
        <span title={item.name} className="truncate">
          {item.name}
        </span>
        <button
          type="button"
          aria-label={t("common.components.close")}
          title={t("common.components.close")}
          onClick={closeMediaViewer}
          className={`${round} ml-auto`}
        >
          <X />
        </button>
      </div>
      <ShownMedia
        key={`${index} ${item.url}`}
        {...{ item, tracker, standaloneWindow }}
        before={side("desktop.media.previous", -1, <ChevronLeft />)}
        after={side("desktop.media.next", 1, <ChevronRight />)}
        onBackgroundClick={onBackgroundClick}
      />
    </div>
  );
}

/** After the last control comes the first, and nothing of the page behind. */
function keepFocusIn(dialog: HTMLElement | null, event: KeyboardEvent): void {
  // These are the focusable controls in document order. A film counts because its built-in
  // controls take the focus, and disabled buttons are left out because focusing them would do
  // nothing.
  const stops = [...(dialog?.querySelectorAll<HTMLElement>("button:enabled, video") ?? [])];
  const [first, last] = [stops[0], stops.at(-1)];
  const current = document.activeElement;
  const isInside = stops.some((stop) => stop === current);
  // Only the edges are handled. Tab on the last stop gives the first, Shift+Tab on the first gives
  // the last, and with the focus outside the stops, as right after opening when the dialog itself
  // has it, Tab enters at the first and Shift+Tab at the last.
  const next = event.shiftKey
    ? (!isInside || current === first) && last
    : (!isInside || current === last) && first;
  // Between the edges the browser moves the focus by itself. An empty list ends here too.
  if (!next) return;
  event.preventDefault();
  next.focus();
}

interface ShownMediaProps {
  readonly item: MediaItem;
  readonly tracker: FilePreviewTracker;
  readonly standaloneWindow: boolean;
  readonly before: ReactNode;
  readonly after: ReactNode;
  readonly onBackgroundClick: (event: MouseEvent) => void;
}

/** One picture or film, and what can be done with it. */
function ShownMedia(props: ShownMediaProps) {
  const { item, tracker, standaloneWindow, before, after, onBackgroundClick } = props;
  const { t } = useI18n();
  const { closeMediaViewer, openForwardDialog } = useWorkbenchActions();
  const download = useDownload();
  const { execute: openOutside, pending: isOpeningApp } = useCoreCommand(
    "system.openAttachmentExternal",
  );
  // Null for pictures, and again once a failure has replaced the player.
  const player = useRef<HTMLVideoElement>(null);
  const [original, setOriginal] = useState(false);
  const [speed, setSpeed] = useState(1);
  const isVideo = item.kind === "video";
  /** Films in some formats can't be played. */
  const [failure, setFailure] = useState<ReturnType<typeof reasonOf>>();
  // The report goes out before the probe is awaited. If the viewer moves on during the probe, the
  // tracker is closed by then and would drop a later report.
  const onFilmError = async (error: MediaError | null) => {
    reportMediaError(tracker, error);
    // A probe without a result still goes through reasonOf, as an empty object. Once the reason is
    // set, the message takes the place of the player and the speed button is disabled.
    setFailure(reasonOf((await probeFile(item.url)) ?? {}));
  };
  const faster = () => {
    // From 1 the next is 1.25. From 2, at position 3, (3 + 1) % 4 = 0 leads back to 1. The
    // remainder keeps the position inside the list, so the fallback is there for the type.
    const next = SPEEDS[(SPEEDS.indexOf(speed) + 1) % SPEEDS.length] ?? 1;
    // The rate is a property of the element and not something React renders, so it is set by hand.
    // The state beside it feeds the label and the handler for loaded metadata.
    if (player.current) player.current.playbackRate = next;
    setSpeed(next);
  };
  // An item without a type is forwarded as MP4 or PNG, according to its kind.
  const forward = () =>
    openForwardDialog({
      url: item.url,
      name: fileNameWithExtension(item),
      mimeType: item.mimeType ?? (isVideo ? "video/mp4" : "image/png"),
      sizeBytes: item.sizeBytes,
    });
  // The filter removes the false that stands for forwarding in a standalone window. Left in, it
  // would still get a dot in front of it, as each entry after the first does.
  const actions = [
    isVideo ? (
      <button
        key="speed"
        type="button"
        disabled={failure !== undefined}
        title={t("desktop.media.speed")}
        aria-label={t("desktop.media.speed")}
        onClick={faster}
        className={action}
      >
        {speed}x
      </button>
    ) : (
      <Fragment key="picture">
        <OriginalButton item={item} shown={original} onShow={() => setOriginal(true)} />
        <CopyButton url={item.url} />
      </Fragment>
    ),
    !standaloneWindow && (
      <button key="forward" type="button" onClick={forward} className={action}>
        <Forward /> {t("desktop.media.forward")}
      </button>
    ),
    <button
      key="download"
      type="button"
      onClick={() => download(item.url, fileNameWithExtension(item))}
      className={action}
    >
      <Download /> {t("desktop.media.download")}
    </button>,
  ].filter(Boolean);
  // A failure comes before the kind of media. Only unsupported and too large files offer another
  // app. The picture's key changes with the original flag, so asking for the original mounts a
  // fresh ZoomableImage.
  return (
    <>
      {/* biome-ignore lint/a11y: Escape does what a click beside the media does */}
      <div
        onClick={onBackgroundClick}
        className="flex min-h-0 grow items-center justify-between gap-3 px-4"
      >
        {before}
        {failure ? (
          <div className="mx-auto flex max-w-xs flex-col items-center gap-3 rounded-xl bg-muted p-3 text-center text-muted-foreground text-ui">
            {t(
              failure === "offline"
                ? "desktop.error.offline"
                : failure === "failed"
                  ? "desktop.error.generic"
                  : `desktop.preview.fallback_${failure}`,
            )}
            {(failure === "unsupported" || failure === "too_large") && (
              <Button
                loading={isOpeningApp}
                onClick={() =>
                  void openOutside({ url: item.url, name: fileNameWithExtension(item) })
                }
              >
                {t("desktop.preview.open_default_app")}
              </Button>
            )}
          </div>
        ) : isVideo ? (
          // biome-ignore lint/a11y/useMediaCaption: what people send has no captions
          <video
            ref={player}
            controls
            autoPlay
            src={item.url}
            onPlay={({ currentTarget }) => hearOnly(currentTarget)}
            onLoadedMetadata={({ currentTarget }) => {
              // Loading a source puts the rate back to the default, so the chosen speed is set
              // again once the film's metadata is in.
              currentTarget.playbackRate = speed;
            }}
            onCanPlay={() => tracker.loaded()}
            onError={({ currentTarget }) => void onFilmError(currentTarget.error)}
            className="mx-auto max-h-full min-w-0 max-w-full"
          />
        ) : (
          <ZoomableImage
            key={String(original)}
            item={item}
            original={original}
            onBackgroundClick={closeMediaViewer}
            onLoad={() => tracker.loaded()}
            onError={() => tracker.failed("render", "render_error")}
          />
        )}
        {after}
      </div>
      {/* biome-ignore lint/a11y: Escape does what a click beside the buttons does */}
      <div onClick={onBackgroundClick} className="flex h-16 shrink-0 items-center justify-end px-4">
        <div className="flex items-center rounded-full bg-white/10 p-1">
          {actions.map((group, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the groups keep their places
            <Fragment key={index}>
              {index > 0 && <span className="opacity-40">·</span>}
              {group}
            </Fragment>
          ))}
        </div>
      </div>
    </>
  );
}

/**
 * This stands below the component that uses it, which works because it is read during rendering,
 * after the whole module has run.
 */
const action =
  "flex h-8 items-center gap-1.5 rounded-full px-3 hover:bg-white/15 disabled:opacity-50 [&_svg]:size-4";

interface OriginalButtonProps {
  readonly item: MediaItem;
  readonly shown: boolean;
  readonly onShow: () => void;
}

/**
 * The change goes one way: once the original is shown the button is disabled, and only a newly
 * mounted ShownMedia starts with the smaller picture again.
 */
function OriginalButton({ item, shown, onShow }: OriginalButtonProps) {
  const { t, formatNumber } = useI18n();
  // When no size text comes back, the label falls back to the wording without one.
  const size = formatFileSize(item.sizeBytes, formatNumber);
  const label = shown
    ? t("desktop.media.original_loaded")
    : size
      ? t("desktop.media.view_original_sized", { size })
      : t("desktop.media.view_original");
  return (
    <button type="button" disabled={shown} onClick={onShow} className={action}>
      <Scan /> {label}
    </button>
  );
}

function CopyButton({ url }: { readonly url: string }) {
  const { t } = useI18n();
  const toast = useToast();
  const { copied, copy } = useCopied();
  const show = useShowPicture();
  // The address to copy from is asked for on the click and not while rendering. Without one the
  // click ends quietly, with no copy and no toast.
  const copyPicture = async () => {
    const address = await show(url);
    if (address === undefined) return;
    // The copying is handed over as a function, so that copy runs it and its result decides
    // whether the toast appears.
    if (await copy(() => copyImageToClipboard(address))) toast.success(t("desktop.preview.copied"));
  };
  return (
    <button type="button" onClick={() => void copyPicture()} className={action}>
      {copied ? <Check /> : <Copy />}
      {t(copied ? "desktop.preview.copied" : "desktop.media.copy")}
    </button>
  );
}
