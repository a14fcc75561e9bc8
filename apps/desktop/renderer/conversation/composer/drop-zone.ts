import { type DragEvent, useCallback, useEffect, useRef, useState } from "react";

export function isFileDrag({ dataTransfer }: Pick<DragEvent, "dataTransfer">): boolean {
  return dataTransfer.types.includes("Files");
}

interface DropZoneOptions {
  readonly disabled?: boolean;
  /** For a zone inside another. */
  readonly stopPropagation?: boolean;
  readonly onDropFiles: (files: readonly File[]) => void;
}

export function useFileDropZone({
  disabled = false,
  stopPropagation = false,
  onDropFiles,
}: DropZoneOptions) {
  const [isDragOver, setIsDragOver] = useState(false);
  /** Enters less leaves: moving between children fires both. */
  const depth = useRef(0);
  const reset = useCallback(() => {
    depth.current = 0;
    setIsDragOver(false);
  }, []);
  if (disabled && isDragOver) setIsDragOver(false);

  useEffect(() => {
    if (!isDragOver) return undefined;
    addEventListener("dragend", reset);
    addEventListener("drop", reset);
    return () => {
      removeEventListener("dragend", reset);
      removeEventListener("drop", reset);
    };
  }, [isDragOver, reset]);

  const handle = (run: (event: DragEvent) => void) => (event: DragEvent) => {
    if (disabled || !isFileDrag(event)) return;
    if (stopPropagation) event.stopPropagation();
    run(event);
  };
  const dropZoneProps = {
    onDragEnter: handle((event) => {
      event.preventDefault();
      // What was left while the zone was switched off doesn't count.
      depth.current = isDragOver ? depth.current + 1 : 1;
      setIsDragOver(true);
    }),
    onDragOver: handle((event) => {
      event.preventDefault();
      event.dataTransfer.dropEffect = "copy";
    }),
    onDragLeave: handle(() => {
      depth.current = Math.max(0, depth.current - 1);
      if (depth.current === 0) setIsDragOver(false);
    }),
    onDrop: handle((event) => {
      event.preventDefault();
      reset();
      const files = [...event.dataTransfer.files];
      if (files.length > 0) onDropFiles(files);
    }),
  };
  return { isDragOver, dropZoneProps };
}
