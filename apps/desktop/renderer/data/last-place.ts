// Where somebody is in each workspace. The core knows it, so that they go on writing there after the
// page, the browser or the application has ended, however that came about.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { useEffect } from "react";
import { isGone } from "./errors.ts";
import { useCoreSelection } from "./hooks.ts";
import { placeIn } from "./preload.ts";
import { conversationInFront } from "./store/right-panel.ts";
import { useWorkbenchActions, useWorkbenchState } from "./store/workbench-store.tsx";
import { useReadTyped, useTypedTexts } from "./typed-texts.ts";

export function useReadLastPlace(): (workspaceId: string) => ConvStreamId | null {
  const read = useReadTyped();
  return (workspaceId) => read(placeIn(workspaceId)).convStreamId ?? null;
}

/** Tells the core at once: the page may be about to end. */
export function useKeepLastPlace(): (workspaceId: string, convStreamId: ConvStreamId) => void {
  const { keep, flush } = useTypedTexts();
  return (workspaceId, convStreamId) => {
    keep(placeIn(workspaceId), { convStreamId });
    void flush(placeIn(workspaceId));
  };
}

/** Draws nothing. */
export function LastPlaceKeeper(): null {
  const keepPlace = useKeepLastPlace();
  const workspaceId = useWorkbenchState((state) => state.activeWorkspaceId);
  const convStreamId = useWorkbenchState((state) =>
    conversationInFront(state.activeConvStreamId, state.rightInspector),
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: told once for each place
  useEffect(() => {
    if (convStreamId) keepPlace(workspaceId, convStreamId);
  }, [workspaceId, convStreamId]);

  // Somebody may have deleted it before the page began.
  const { leave, getChoices } = useWorkbenchActions();
  const isLost = useCoreSelection(
    [`conv:${convStreamId}`],
    "conv.open",
    { workspaceId, convStreamId: convStreamId ?? "" },
    ({ data, error }) => !data && isGone(error),
    { enabled: convStreamId !== null },
  );
  useEffect(() => {
    if (isLost && convStreamId && getChoices() === 0)
      leave(convStreamId, { workspaceId, page: null });
  }, [isLost, convStreamId, workspaceId, getChoices, leave]);
  return null;
}
