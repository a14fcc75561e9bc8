/*
 * Makes an element a target for dragged files and turns away files dropped anywhere else on the
 * page. A zone's handlers cancel the event on its way up, and the window listeners, which come
 * after them, take a cancelled event as claimed. Drags that carry no files, such as selected text,
 * pass through both untouched. Dropped files go through the folder filter before the caller gets
 * them.
 */
import { type DragEvent, useEffect, useState } from "react";
import { useWithoutFolders } from "./folders.ts";

function isFileDrag({ dataTransfer }: Pick<DragEvent, "dataTransfer">): boolean {
  return dataTransfer.types.includes("Files");
}

/** The browser would open a file that is dropped beside the zones in a window of its own. */
export function refuseStrayFiles(): () => void {
  const refuse = (event: globalThis.DragEvent) => {
    const { defaultPrevented, dataTransfer } = event;
    // Only an event that no handler has cancelled is refused, so a zone keeps its own copy effect.
    if (defaultPrevented || !dataTransfer || !isFileDrag({ dataTransfer })) return;
    event.preventDefault();
    dataTransfer.dropEffect = "none";
  };
  addEventListener("dragover", refuse);
  addEventListener("drop", refuse);
  return () => {
    removeEventListener("dragover", refuse);
    removeEventListener("drop", refuse);
  };
}

interface DropZoneOptions {
  readonly disabled?: boolean;
  /** A zone inside another one keeps what is dropped to itself. */
  readonly stopPropagation?: boolean;
  readonly onDropFiles: (files: readonly File[]) => void;
}

/**
 * Only enabled zones carry this attribute, so a search for the nearest zone passes over disabled
 * ones.
 */
const ZONE = "data-drop-zone";

export function useFileDropZone({
  disabled = false,
  stopPropagation = false,
  onDropFiles,
}: DropZoneOptions) {
  const withoutFolders = useWithoutFolders();
  const [isDragOver, setIsDragOver] = useState(false);
  // The handlers do nothing once disabled, so none of them would clear the mark. Setting it while
  // rendering makes React render again before anything is painted.
  if (disabled && isDragOver) setIsDragOver(false);

  useEffect(() => {
    // A drag can end without a leave or a drop at this zone. The window is listened to only while
    // the mark is shown.
    if (!isDragOver) return undefined;
    const end = () => setIsDragOver(false);
    addEventListener("dragend", end);
    addEventListener("drop", end);
    return () => {
      removeEventListener("dragend", end);
      removeEventListener("drop", end);
    };
  }, [isDragOver]);

  const handle = (run: (event: DragEvent) => void) => (event: DragEvent) => {
    if (disabled || !isFileDrag(event)) return;
    if (stopPropagation) event.stopPropagation();
    run(event);
  };
  const dropZoneProps = {
    [ZONE]: disabled ? undefined : "",
    onDragEnter: handle((event) => {
      event.preventDefault();
      setIsDragOver(true);
    }),
    onDragOver: handle((event) => {
      // Browsers allow a drop only where dragover is cancelled.
      event.preventDefault();
      event.dataTransfer.dropEffect = "copy";
    }),
    // Moving on inside the zone leaves one child for another.
    onDragLeave: handle(({ currentTarget, relatedTarget: entered }) => {
      // Entering an enabled zone nested in this one finds that zone first, so the outer mark goes.
      // Leaving the window gives null, which counts as outside.
      const isInside = entered instanceof Element && entered.closest(`[${ZONE}]`) === currentTarget;
      if (!isInside) setIsDragOver(false);
    }),
    onDrop: handle((event) => {
      event.preventDefault();
      setIsDragOver(false);
      const files = withoutFolders(event.dataTransfer, [...event.dataTransfer.files]);
      // A drop of nothing but folders never reaches the caller.
      if (files.length > 0) onDropFiles(files);
    }),
  };
  return { isDragOver, dropZoneProps };
}
