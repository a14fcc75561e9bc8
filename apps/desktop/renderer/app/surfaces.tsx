// What a window shows. Quick Ask is to be there at once, so it doesn't bring the workbench.

import { useState } from "react";
import { useDraftsRead } from "../conversation/composer/drafts.ts";
import { useReadLastPlace } from "../data/last-place.ts";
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

function WorkbenchSwitch(props: SurfaceProps) {
  const readLastPlace = useReadLastPlace();
  const [conversation] = useState(
    () => props.initialConvStreamId ?? readLastPlace(props.initialWorkspaceId),
  );
  const areDraftsRead = useDraftsRead();
  const workbench = useWorkbench();
  return workbench && areDraftsRead ? (
    <workbench.default {...props} initialConvStreamId={conversation} />
  ) : (
    <div className="h-screen bg-background" />
  );
}
