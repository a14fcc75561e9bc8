// What a window shows. Quick Ask is to be there at once, so it doesn't bring the workbench.

import { useEffect, useState } from "react";
import { useDraftsRead } from "../conversation/composer/drafts.ts";
import { usePreloadQueries } from "../data/hooks.ts";
import { useReadLastPlace } from "../data/last-place.ts";
import { conversationPreloadSpecs, workspacePreloadSpecs } from "../data/preload.ts";
import { late } from "./late.ts";
import { QuickAskWindow } from "./quick-ask.tsx";
import type { SurfaceProps } from "./workbench-surfaces.tsx";

const loadWorkbench = () => import("./workbench-surfaces.tsx");

/** Begins to load what the window will show, while the core is asked who is signed in. */
export function prepareSurface(surface: string): void {
  if (surface !== "quick-ask") void loadWorkbench();
}

export function SurfaceSwitch(props: SurfaceProps) {
  return props.surface === "quick-ask" ? (
    <QuickAskWindow initialWorkspaceId={props.initialWorkspaceId} />
  ) : (
    <WorkbenchSwitch {...props} />
  );
}

const useWorkbench = late(loadWorkbench);

/** The workbench's views hold their queries by then. */
const DRAWN_MS = 10_000;

function WorkbenchSwitch(props: SurfaceProps) {
  const { surface, initialWorkspaceId: workspaceId } = props;
  const readLastPlace = useReadLastPlace();
  const [conversation] = useState(() => props.initialConvStreamId ?? readLastPlace(workspaceId));
  const preload = usePreloadQueries();
  const areDraftsRead = useDraftsRead();
  const workbench = useWorkbench();
  // The core answers while the workbench is made ready, which then begins with all it shows.
  useEffect(() => {
    if (workspaceId === "") return undefined;
    const isAlone = surface === "detached" && conversation !== null;
    const specs = [
      ...(isAlone ? [] : workspacePreloadSpecs(workspaceId)),
      ...(conversation ? conversationPreloadSpecs(workspaceId, conversation) : []),
    ];
    const { release } = preload(specs, DRAWN_MS);
    const drawn = setTimeout(release, DRAWN_MS);
    return () => {
      clearTimeout(drawn);
      release();
    };
  }, [preload, surface, workspaceId, conversation]);
  return workbench && areDraftsRead ? (
    <workbench.default {...props} initialConvStreamId={conversation} />
  ) : (
    <div className="h-screen bg-background" />
  );
}
