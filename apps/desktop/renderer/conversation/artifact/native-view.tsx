// A file in a view of its own, which the shell lays over a place in the page.

import { type ArtifactViewContent, AWAITS_VIEW, VIEW_SLOT } from "@orvane/protocol/bridge";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { useLatest } from "../../data/latest.ts";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { dispatchInertBackdropClick } from "../../design/outside-click.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { findKeptView, keepView, takeKeptView } from "./kept-views.ts";
import { centered, LoadingState } from "./preview-states.tsx";
import { type StillImage, ViewPlacement } from "./view-placement.ts";

interface NativeArtifactPreviewProps {
  /** Another record opens the view anew. */
  readonly content: ArtifactViewContent;
  readonly name: string;
  /** Out of sight, but running. */
  readonly hidden?: boolean;
  readonly onEscape?: () => void;
}

interface NativeArtifactViewProps extends NativeArtifactPreviewProps {
  /** This is shown where there is no shell. */
  readonly unavailable: ReactNode;
  /** This is shown after the shell stopped the view. */
  readonly stopped: (rerun: () => void, reason: string) => ReactNode;
}

function NativeArtifactView({
  content,
  name,
  hidden = false,
  unavailable,
  stopped,
  onEscape,
}: NativeArtifactViewProps) {
  const bridge = window.orvane?.artifactView;
  const [slot] = useState(() => findKeptView(content) ?? crypto.randomUUID());
  const [runs, setRuns] = useState(0);
  const [stopReason, setStopReason] = useState<string>();
  const isStopped = stopReason !== undefined;
  const [still, setStill] = useState<StillImage | null>(null);
  const host = useRef<HTMLDivElement>(null);
  const placement = useRef<ViewPlacement>(null);
  const tellEscape = useLatest(() => onEscape?.());
  /** What the shell shows in the slot, unless it was stopped. */
  const shown = useRef<ArtifactViewContent>(null);

  useEffect(() => {
    if (!bridge) return undefined;
    const ours = (act: (reason?: string) => void) => (id: string, reason?: string) => {
      if (id === slot) act(reason);
    };
    const offs = [
      bridge.onStopped(
        ours((reason = "") => {
          shown.current = null;
          setStopReason(reason);
        }),
      ),
      bridge.onEscape(ours(tellEscape)),
      bridge.onPointerDown(ours(dispatchInertBackdropClick)),
    ];
    return () => {
      for (const off of offs) off();
      if (shown.current) keepView(bridge, slot, shown.current);
      else bridge.close(slot);
    };
  }, [bridge, slot, tellEscape]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: every run opens the view again
  useEffect(() => {
    setStopReason(undefined);
    shown.current = content;
    if (takeKeptView(slot, content)) return;
    bridge?.open(slot, content).catch((error: unknown) => {
      console.warn("[Files] a view could not be opened:", error);
    });
  }, [bridge, slot, content, runs]);

  useEffect(() => {
    setStill(null);
    if (!bridge || isStopped || !host.current) return undefined;
    if (hidden) {
      bridge.place(slot, null);
      return undefined;
    }
    const current = new ViewPlacement(bridge, slot, host.current, name, setStill);
    placement.current = current;
    return () => current.stop();
  }, [bridge, slot, name, hidden, isStopped]);

  if (!bridge) return hidden ? null : unavailable;
  if (isStopped) return hidden ? null : stopped(() => setRuns(runs + 1), stopReason);
  return (
    <div
      ref={host}
      {...{ [AWAITS_VIEW]: "dark" in content ? "viewer" : "browser", [VIEW_SLOT]: slot }}
      className={mergeClassNames("relative min-h-0 grow", hidden && "hidden")}
    >
      {still && (
        <img
          src={still.src}
          alt=""
          onLoad={() => placement.current?.stillPainted(still.token)}
          className="absolute inset-0 size-full"
        />
      )}
    </div>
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
