// Where a viewer's units are painted: on the page's thread, or in a worker that sends
// bitmaps.

export type ViewerMode = "main" | "worker";

/** A borrowed document can only be painted where it was prepared to be. */
export function resolveViewerMode(
  viewerName: string,
  mode: ViewerMode | undefined,
  borrowed?: { readonly mode?: ViewerMode | undefined },
): ViewerMode {
  const prepared = borrowed?.mode;
  if (prepared && mode && mode !== prepared) {
    throw new Error(
      `${viewerName} cannot use mode "${mode}": the document was loaded with mode "${prepared}"`,
    );
  }
  return prepared ?? mode ?? "main";
}
