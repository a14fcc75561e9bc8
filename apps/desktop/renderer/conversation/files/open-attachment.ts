/*
 * Gives a function that opens an attachment in the place that suits its kind. It converts the
 * address and completes the name first, since the kind and the SVG check are judged from these,
 * and then passes the file to one of two workbench actions.
 */
import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import { useLatest } from "../../data/latest.ts";
import { toMediaUrl } from "../../data/media-url.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { artifactKindOf } from "../../design/files/kinds.ts";
import { fileNameWithExtension, isSvgFile } from "../../design/files/names.ts";

/** Pictures and films open over the window, everything else beside the conversation. */
export function useOpenAttachment(
  convStreamId?: ConvStreamId,
): (file: AttachmentOpenRequest) => void {
  const { openMediaItem, openArtifact } = useWorkbenchActions();
  return useLatest((file) => {
    const url = toMediaUrl(file.url);
    const name = fileNameWithExtension(file);
    const kind = artifactKindOf({ ...file, url });
    const { sizeBytes, mimeType } = file;
    // An SVG is an image by kind but opens as an artifact, like documents do.
    if (kind === "video" || (kind === "image" && !isSvgFile({ url, name, mimeType })))
      openMediaItem({ url, name: file.name || name, kind, sizeBytes, mimeType }, convStreamId);
    else openArtifact({ ...file, url, name });
  });
}
