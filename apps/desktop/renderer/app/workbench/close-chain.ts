// Closing, layer by layer: the close key first takes what lies on top of where the
// user works, and the window only when nothing is left to close there.

import { useEffect } from "react";
import type { Workbench } from "../../data/store/workbench.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { dismissFrontDialog, leaveBy, worksBeside } from "../../design/focus.ts";

const interceptors = new Set<() => void>();

/** Whoever records keys gets the close key, too, instead of losing the window. */
export function registerCloseKeyInterceptor(intercept: () => void): () => void {
  interceptors.add(intercept);
  return () => interceptors.delete(intercept);
}

/** True when something was closed and the window stays. */
function handleCloseRequest(workbench: Workbench): boolean {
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
  const { threadRootId, artifact } = activeRightPanel;
  if (page || !worksBeside() || !(artifact || threadRootId)) return false;
  leaveBy(artifact ? workbench.popArtifact : workbench.closeThread);
  return true;
}

/** Draws nothing. */
export function CloseRequestChain() {
  const workbench = useWorkbenchActions();
  useEffect(
    () => window.orvane?.windowControls.onCloseRequest(() => handleCloseRequest(workbench)),
    [workbench],
  );
  return null;
}
