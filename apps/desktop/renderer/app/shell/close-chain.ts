// Closing, layer by layer: the close key first takes what lies on top of where the
// user works, and the window only when nothing is left to close there.

import { useEffect, useRef } from "react";
import type { WorkbenchOverlays, WorkbenchStore } from "../../data/store/workbench-store.tsx";
import { useWorkbenchOverlays, useWorkbenchStore } from "../../data/store/workbench-store.tsx";
import { type FocusZone, focusComposer, focusZoneOf } from "../../design/focus.ts";

/**
 * Shared by the whole renderer, outside React. A Set knows a function by identity: registering the
 * same one twice keeps one entry, and the first removal takes it out.
 */
const interceptors = new Set<() => void>();

/** Whoever records keys gets the close key, too, instead of losing the window. */
export function registerCloseKeyInterceptor(intercept: () => void): () => void {
  interceptors.add(intercept);
  return () => interceptors.delete(intercept);
}

interface CloseRequest {
  readonly store: WorkbenchStore;
  readonly overlays: WorkbenchOverlays;
  /**
   * Read and also written: closing a layer moves the zone on to what lay beneath it.
   */
  readonly zoneRef: { current: FocusZone };
  readonly standaloneWindow?: boolean;
  readonly focusTargetComposer?: typeof focusComposer;
}

/** True when something was closed and the window stays. */
export function handleCloseRequest({
  store,
  overlays,
  zoneRef,
  standaloneWindow = false,
  focusTargetComposer = focusComposer,
}: CloseRequest): boolean {
  // While somebody is registered, each interceptor is called and nothing gets closed, neither a
  // layer nor the window.
  if (interceptors.size > 0) {
    for (const intercept of interceptors) intercept();
    return true;
  }
  if (overlays.mediaViewer) {
    store.closeMediaViewer();
    return true;
  }
  if (store.inlineGalleryOpen) {
    store.setInlineGalleryOpen(false);
    return true;
  }
  // Outside a conversation the right panel has no say, and the request goes on to the window. A
  // standalone window skips this check.
  if (!standaloneWindow && store.mainView.kind !== "conversation") return false;
  const { threadRootId, artifact } = store.activeRightPanel;
  const hasThread = threadRootId !== undefined;
  // With a thread and one artifact open and the user in the artifact, the first request takes the
  // artifact and moves to the thread, the second closes the thread, and the third returns false.
  if (artifact && zoneRef.current === "artifact") {
    store.popArtifact();
    zoneRef.current = hasThread ? "thread" : null;
    focusTargetComposer(hasThread ? "thread" : "main");
    return true;
  }
  // A thread stays open while an artifact is there, even with the user in the thread zone.
  if (hasThread && !artifact && zoneRef.current === "thread") {
    store.closeThread();
    zoneRef.current = null;
    focusTargetComposer("main");
    return true;
  }
  return false;
}

export function useCloseRequestChain({ standaloneWindow = false } = {}): void {
  const store = useWorkbenchStore();
  const overlays = useWorkbenchOverlays();
  const zoneRef = useRef<FocusZone>(null);
  // The listeners below are set up once, so they would keep the values of the first render.
  // Through this ref they read those of the latest one.
  const latest = useRef({ store, overlays, standaloneWindow });
  latest.current = { store, overlays, standaloneWindow };

  useEffect(() => {
    const follow = (element: Element | null) => {
      const zone = focusZoneOf(element);
      // "keep" means the element doesn't decide, so the earlier zone stands.
      if (zone !== "keep") zoneRef.current = zone;
    };
    const onEvent = ({ target }: Event) => follow(target instanceof Element ? target : null);
    follow(document.activeElement);
    // Listening in the capture phase also catches events whose handlers further down stop them
    // from bubbling.
    document.addEventListener("focusin", onEvent, true);
    document.addEventListener("pointerdown", onEvent, true);
    const offs = [
      window.orvane?.artifactView.onPointerDown(() => {
        // Presses in the artifact view are reported over the bridge, so they set the zone
        // directly, with no element to look up.
        zoneRef.current = "artifact";
      }),
      window.orvane?.windowControls.onCloseRequest(() =>
        handleCloseRequest({ ...latest.current, zoneRef }),
      ),
    ];
    return () => {
      document.removeEventListener("focusin", onEvent, true);
      document.removeEventListener("pointerdown", onEvent, true);
      // Without the bridge the entries are undefined, hence the optional call.
      for (const off of offs) off?.();
    };
  }, []);

  const { activeWorkspaceId, activeConvStreamId, mainView, activeRightPanel } = store;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new place is what ends the zone
  useEffect(() => {
    zoneRef.current = null;
  }, [activeWorkspaceId, activeConvStreamId, mainView.kind]);
  // The panel may also change by other means than the close key. A zone whose layer is gone falls
  // back from artifact to thread, or to null, so that a later request doesn't act on it.
  useEffect(() => {
    const hasThread = activeRightPanel.threadRootId !== undefined;
    if (zoneRef.current === "artifact" && !activeRightPanel.artifact)
      zoneRef.current = hasThread ? "thread" : null;
    if (zoneRef.current === "thread" && !hasThread) zoneRef.current = null;
  }, [activeRightPanel]);
}
