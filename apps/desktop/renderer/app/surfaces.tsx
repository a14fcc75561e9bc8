// What a window shows. Quick Ask is to be there at once, so it doesn't bring the workbench.

import { lazy, Suspense } from "react";
import { QuickAskWindow } from "./quick-ask.tsx";
import type { SurfaceProps } from "./workbench-surfaces.tsx";

const loadWorkbench = () => import("./workbench-surfaces.tsx");
const WorkbenchSurface = lazy(loadWorkbench);

/** Begins to load what the window will show, while the core is asked who is signed in. */
export function prepareSurface(surface: string): void {
  if (surface !== "quick-ask") void loadWorkbench();
}

export function SurfaceSwitch(props: SurfaceProps) {
  if (props.surface === "quick-ask") return <QuickAskWindow />;
  return (
    <Suspense fallback={<div className="h-screen bg-background" />}>
      <WorkbenchSurface {...props} />
    </Suspense>
  );
}
