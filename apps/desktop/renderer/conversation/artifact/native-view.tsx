// A file in a view of its own, which the shell lays over a place in the page.

import { type ArtifactViewContent, AWAITS_VIEW, VIEW_SLOT } from "@orvane/protocol/bridge";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useLatest } from "../../data/latest.ts";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { dispatchInertBackdropClick } from "../../design/outside-click.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { findView, leaveView, showView } from "./kept-views.ts";
import { centered, LoadingState } from "./preview-states.tsx";

interface NativeArtifactPreviewProps {
  /** Another record opens the view anew. */
  readonly content: ArtifactViewContent;
  readonly name: string;
  /** Out of sight, but running. */
  readonly hidden?: boolean;
  readonly onEscape?: () => void;
  readonly onOutside?: () => void;
}

interface NativeArtifactViewProps extends NativeArtifactPreviewProps {
  /** This is shown where there is no shell. */
  readonly unavailable: ReactNode;
  /** This is shown after the shell stopped the view. */
  readonly stopped: (rerun: () => void, reason: string) => ReactNode;
}

/**
 * Lays an empty element into the page and keeps the shell informed of where it is. Effects run in
 * the order written, so the listeners are in place before the view is opened, and an early stop is
 * not missed.
 */
function NativeArtifactView({
  content,
  name,
  hidden = false,
  unavailable,
  stopped,
  onEscape,
  onOutside,
}: NativeArtifactViewProps) {
  const bridge = window.orvane?.artifactView;
  // Chosen once per mounted component: the slot of a kept view that fits the content, or else a
  // new id. Later content is shown in the same slot.
  const [slot] = useState(() => findView(content) ?? crypto.randomUUID());
  const [runs, setRuns] = useState(0);
  const [stopReason, setStopReason] = useState<string>();
  // An empty reason still means stopped; only undefined means running. That is why the listener
  // below turns a lacking reason into "".
  const isStopped = stopReason !== undefined;
  const host = useRef<HTMLDivElement>(null);
  const tellEscape = useLatest(() => onEscape?.());
  const tellOutside = useLatest(() => onOutside?.());

  useEffect(() => {
    if (!bridge) return undefined;
    // The bridge reports events with the id of the view they concern, so those of other slots are
    // dropped here.
    const ours = (act: (reason?: string) => void) => (id: string, reason?: string) => {
      if (id === slot) act(reason);
    };
    const offs = [
      bridge.onStopped(ours((reason = "") => setStopReason(reason))),
      bridge.onEscape(ours(tellEscape)),
      bridge.onOutside(ours(tellOutside)),
      bridge.onPointerDown(ours(dispatchInertBackdropClick)),
    ];
    return () => {
      for (const off of offs) off();
      // Leaving hands the view over to the kept ones, which decide whether it is closed.
      leaveView(bridge, slot);
    };
  }, [bridge, slot, tellEscape, tellOutside]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: every run opens the view again
  useEffect(() => {
    // New content or another run clears the stop. The element is then rendered again, and the
    // change of isStopped makes the effect below report its place.
    setStopReason(undefined);
    if (bridge) showView(bridge, slot, content);
  }, [bridge, slot, content, runs]);

  // A ResizeObserver also calls back once when it starts to observe, which gives the first
  // placement. A new name runs the effect again and so reaches the shell too.
  useEffect(() => {
    const place = host.current;
    if (!bridge || !place || isStopped) return undefined;
    const tell = () => {
      const { x, y, width, height } = place.getBoundingClientRect();
      // A hidden element has no size, so null withdraws the view without closing it.
      bridge.place(slot, width > 0 && height > 0 ? { x, y, width, height, name } : null);
    };
    // It fills what room the panel has left, and goes with the edge of the window.
    const sizes = new ResizeObserver(tell);
    sizes.observe(place);
    // A window that changes size can move the element without resizing it.
    sizes.observe(document.documentElement);
    return () => sizes.disconnect();
  }, [bridge, slot, name, isStopped]);

  if (!bridge) return hidden ? null : unavailable;
  // Raising the count runs the opening effect again, even though the content is the same.
  if (isStopped) return hidden ? null : stopped(() => setRuns(runs + 1), stopReason);
  return (
    <div
      ref={host}
      {...{ [AWAITS_VIEW]: "dark" in content ? "viewer" : "browser", [VIEW_SLOT]: slot }}
      className={mergeClassNames("relative min-h-0 grow", hidden && "hidden")}
    />
  );
}

export function NativeArtifactPreview(props: NativeArtifactPreviewProps) {
  const { t } = useI18n();
  return (
    <NativeArtifactView
      {...props}
      unavailable={
        <LoadingState label={t("settings.threads.preview_unavailable")} spinner={false} />
      }
      stopped={(rerun, reason) => (
        <div className={centered}>
          <p className="max-w-xs text-muted-foreground">
            {t(reason === "interrupts" ? "desktop.guest.interrupts" : "desktop.artifact.stopped")}
          </p>
          <Button size="sm" variant="outline" onClick={rerun}>
            {t("desktop.artifact.rerun")}
          </Button>
        </div>
      )}
    />
  );
}
