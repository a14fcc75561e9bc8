// Pictures, films and sounds. Their elements only tell that one can't be shown; why, the
// address of the file tells.

import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import { useState } from "react";
import { toMediaUrl } from "../../data/media-url.ts";
import { pictureAddress } from "../../data/outside-pictures.ts";
import { reportMediaError, useFilePreviewTracker } from "../files/preview-telemetry.ts";
import { ImageZoomViewer } from "../files/zoom-images.tsx";
import { probeFile, reasonOf } from "./file-probe.ts";
import { type FileExits, type MissingReason, UnsupportedPreview } from "./preview-states.tsx";

interface MediaPreviewProps extends FileExits {
  readonly kind: "image" | "audio" | "video";
  readonly file: AttachmentOpenRequest;
}

export function MediaPreview(props: MediaPreviewProps) {
  // The key gives another address a fresh component. Without it, the reason found for the former
  // file would still hide the new one, and a late probe of the former could set it.
  return <Media key={props.file.url} {...props} />;
}

function Media({ kind, file, ...exits }: MediaPreviewProps) {
  const tracker = useFilePreviewTracker();
  const [reason, setReason] = useState<MissingReason>();
  const url = toMediaUrl(file.url);
  const fail = async () => {
    // If the file can be fetched after all, the probe returns no failure, and the element's
    // refusal must be down to the format: "unsupported".
    const failure = await probeFile(pictureAddress(url) ?? url);
    setReason(failure ? reasonOf(failure) : "unsupported");
  };
  if (reason) return <UnsupportedPreview {...{ file, reason }} {...exits} />;
  if (kind === "image") return <ImageZoomViewer src={file.url} alt={file.name} onError={fail} />;
  // JSX takes a capitalised variable as the element to make, so "audio" renders an audio element.
  // Images have returned above.
  const Player = kind;
  return (
    <div className="flex min-h-0 grow items-center justify-center p-6">
      <Player
        controls
        src={file.url}
        onCanPlay={() => tracker?.loaded()}
        onError={({ currentTarget }) => {
          // The element's error is read before the probe starts, while the event still has its
          // currentTarget.
          reportMediaError(tracker, currentTarget.error);
          void fail();
        }}
        className={kind === "video" ? "max-h-full max-w-full" : "w-full max-w-md"}
      />
    </div>
  );
}
