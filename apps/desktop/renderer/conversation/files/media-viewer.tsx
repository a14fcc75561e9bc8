// Pictures and films of a conversation, over the whole window.

import { Check, ChevronLeft, ChevronRight, Copy, Download, X } from "lucide-react";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import type { MediaItem } from "../../data/store/main-view.ts";
import { useWorkbenchOverlays, useWorkbenchStore } from "../../data/store/workbench-store.tsx";
import { isComposingEvent } from "../../design/keys.ts";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { useLatest } from "../rows/latest.ts";
import { copyImageToClipboard } from "./clipboard-image.ts";
import { useImageZoom } from "./zoom.ts";

const SPEEDS = [1, 1.25, 1.5, 2, 0.5];

export function MediaViewer() {
  const { mediaViewer } = useWorkbenchOverlays();
  const item = mediaViewer?.items[mediaViewer.index];
  if (!mediaViewer || !item) return null;
  return <OpenViewer items={mediaViewer.items} index={mediaViewer.index} item={item} />;
}

interface OpenViewerProps {
  readonly items: readonly MediaItem[];
  readonly index: number;
  readonly item: MediaItem;
}

const round =
  "flex size-9 items-center justify-center rounded-full bg-white/10 text-white hover:bg-white/20 [&_svg]:size-5";

function OpenViewer({ items, index, item }: OpenViewerProps) {
  const { t } = useI18n();
  const { openMediaViewer, closeMediaViewer } = useWorkbenchStore();
  const dialog = useRef<HTMLDivElement>(null);
  const hasMany = items.length > 1;
  const step = (distance: number) =>
    openMediaViewer(items, (index + distance + items.length) % items.length);
  const onKey = useLatest((event: KeyboardEvent) => {
    const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (isComposingEvent(event) || (event.key !== "Escape" && !(direction && hasMany))) return;
    event.preventDefault();
    event.stopPropagation();
    if (direction) step(direction);
    else closeMediaViewer();
  });
  useEffect(() => {
    const before = document.activeElement;
    const controls = window.orvane?.windowControls;
    controls?.setTrafficLightsVisible(false);
    dialog.current?.focus({ preventScroll: true });
    addEventListener("keydown", onKey, true);
    return () => {
      removeEventListener("keydown", onKey, true);
      controls?.setTrafficLightsVisible(true);
      if (before instanceof HTMLElement && before.isConnected)
        before.focus({ preventScroll: true });
    };
  }, [onKey]);
  const side = (label: string, distance: number, icon: ReactNode) =>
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
  return (
    <div
      ref={dialog}
      role="dialog"
      aria-modal="true"
      aria-label={t("desktop.media.viewer_label")}
      tabIndex={-1}
      className="fixed inset-0 z-60 flex animate-appear flex-col bg-black/85 text-white outline-none backdrop-blur-md"
    >
      <div className="flex h-14 items-center gap-3 px-4">
        {hasMany && (
          <span className="tabular-nums opacity-70">
            {index + 1} / {items.length}
          </span>
        )}
        <span className="truncate">{item.name}</span>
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
      <div className="flex min-h-0 grow items-center gap-3 px-4">
        {side("desktop.media.previous", -1, <ChevronLeft />)}
        <Media key={item.url} item={item} onClose={closeMediaViewer} />
        {side("desktop.media.next", 1, <ChevronRight />)}
      </div>
      <ViewerActions key={item.url} item={item} />
    </div>
  );
}

function Media({ item, onClose }: { readonly item: MediaItem; readonly onClose: () => void }) {
  const { t } = useI18n();
  const stage = useRef<HTMLDivElement>(null);
  const { scale, containerProps, imageStyle } = useImageZoom(stage);
  const [failed, setFailed] = useState(false);
  if (item.kind === "video") {
    return (
      // biome-ignore lint/a11y/useMediaCaption: what people send has no captions
      <video
        controls
        autoPlay
        src={item.url}
        className="mx-auto max-h-full min-w-0 max-w-full"
        data-media=""
      />
    );
  }
  if (failed) return <p className="mx-auto opacity-80">{t("desktop.media.image_failed")}</p>;
  return (
    // biome-ignore lint/a11y: Escape and the close button do what a click beside the picture does
    <div
      ref={stage}
      {...containerProps}
      onClick={(event) => event.target === event.currentTarget && scale <= 1 && onClose()}
      className="flex h-full min-w-0 grow touch-none items-center justify-center overflow-hidden"
    >
      <img
        src={item.url}
        alt={item.name}
        draggable={false}
        onError={() => setFailed(true)}
        style={imageStyle}
        className="max-h-full max-w-full select-none object-contain"
      />
    </div>
  );
}

function ViewerActions({ item }: { readonly item: MediaItem }) {
  const { t } = useI18n();
  const toast = useToast();
  const { execute: download } = useCoreCommand("system.downloadAttachment");
  const [copied, setCopied] = useState(false);
  const [speed, setSpeed] = useState(1);
  const copy = async () => {
    const isCopied = await copyImageToClipboard(item.url).catch(() => false);
    if (!isCopied) {
      toast.error(t("desktop.preview.copy_failed"));
      return;
    }
    toast.success(t("desktop.preview.copied"));
    setCopied(true);
    setTimeout(() => setCopied(false), 1400);
  };
  const faster = () => {
    const next = SPEEDS[(SPEEDS.indexOf(speed) + 1) % SPEEDS.length] ?? 1;
    const player = document.querySelector<HTMLVideoElement>("video[data-media]");
    if (player) player.playbackRate = next;
    setSpeed(next);
  };
  const button = "flex h-8 items-center gap-1.5 rounded-full px-3 hover:bg-white/15 [&_svg]:size-4";
  return (
    <div className="flex h-16 items-center justify-end px-4">
      <div className="flex items-center rounded-full bg-white/10 p-1">
        {item.kind === "video" ? (
          <button
            type="button"
            title={t("desktop.media.speed")}
            aria-label={t("desktop.media.speed")}
            onClick={faster}
            className={button}
          >
            {speed}x
          </button>
        ) : (
          <button type="button" onClick={() => void copy()} className={button}>
            {copied ? <Check /> : <Copy />}
            {t(copied ? "desktop.preview.copied" : "desktop.media.copy")}
          </button>
        )}
        <button
          type="button"
          onClick={() => void download({ url: item.url, suggestedName: item.name })}
          className={button}
        >
          <Download /> {t("desktop.media.download")}
        </button>
      </div>
    </div>
  );
}
