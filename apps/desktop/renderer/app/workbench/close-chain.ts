// Closing, layer by layer: the close key first takes what lies on top of where the
// user works, and the window only when nothing is left to close there.

import { useEffect, useRef } from "react";
import type { Workbench } from "../../data/store/workbench.ts";
import {
  useWorkbenchActions,
  useWorkbenchState,
  useWorkspaceId,
} from "../../data/store/workbench-store.tsx";
import {
  dismissFrontDialog,
  type FocusZone,
  focusComposer,
  focusZoneOf,
} from "../../design/focus.ts";

const interceptors = new Set<() => void>();

/** Whoever records keys gets the close key, too, instead of losing the window. */
export function registerCloseKeyInterceptor(intercept: () => void): () => void {
  interceptors.add(intercept);
  return () => interceptors.delete(intercept);
}

/** True when something was closed and the window stays. */
function handleCloseRequest(workbench: Workbench, zone: { current: FocusZone }): boolean {
  if (interceptors.size > 0) {
    for (const intercept of interceptors) intercept();
    return true;
  }
  const { mediaViewer, inlineGalleryOpen, page, activeRightPanel } = workbench.getState();
  if (mediaViewer) {
    workbench.closeMediaViewer();
    return true;
  }
  if (inlineGalleryOpen) {
    workbench.setInlineGalleryOpen(false);
    return true;
  }
  if (dismissFrontDialog()) return true;
  if (page) return false;
  const { threadRootId, artifact } = activeRightPanel;
  const hasThread = threadRootId !== undefined;
  if (artifact && zone.current === "artifact") {
    workbench.popArtifact();
    zone.current = hasThread ? "thread" : null;
    focusComposer(hasThread ? "thread" : "main");
    return true;
  }
  if (hasThread && !artifact && zone.current === "thread") {
    workbench.closeThread();
    zone.current = null;
    focusComposer("main");
    return true;
  }
  return false;
}

function follow(zone: { current: FocusZone }, element: Element | null): void {
  const next = focusZoneOf(element);
  if (next !== "keep") zone.current = next;
}

/** Draws nothing. */
export function CloseRequestChain() {
  const workbench = useWorkbenchActions();
  const zone = useRef<FocusZone>(null);

  useEffect(() => {
    const onEvent = ({ target }: Event) => follow(zone, target instanceof Element ? target : null);
    follow(zone, document.activeElement);
    document.addEventListener("focusin", onEvent, true);
    document.addEventListener("pointerdown", onEvent, true);
    const offs = [
      window.orvane?.artifactView.onPointerDown(() => {
        zone.current = "artifact";
      }),
      window.orvane?.windowControls.onCloseRequest(() => handleCloseRequest(workbench, zone)),
    ];
    return () => {
      document.removeEventListener("focusin", onEvent, true);
      document.removeEventListener("pointerdown", onEvent, true);
      for (const off of offs) off?.();
    };
  }, [workbench]);

  const workspaceId = useWorkspaceId();
  const convStreamId = useWorkbenchState((state) => state.activeConvStreamId);
  const page = useWorkbenchState((state) => state.page?.kind);
  const { threadRootId, artifact } = useWorkbenchState((state) => state.activeRightPanel);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new place is what ends the zone
  useEffect(() => {
    zone.current = null;
    // The thread that was chosen may have the focus already.
    follow(zone, document.activeElement);
  }, [workspaceId, convStreamId, page]);
  useEffect(() => {
    const hasThread = threadRootId !== undefined;
    if (zone.current === "artifact" && !artifact) zone.current = hasThread ? "thread" : null;
    if (zone.current === "thread" && !hasThread) zone.current = null;
  }, [threadRootId, artifact]);
  return null;
}
