// The form that a file takes among messages: pictures in a grid, sound and film to
// play, models as cards, and anything else as a chip.

import type { ArtifactKind, AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import type { MessageBlock, OutboxAttachment } from "@orvane/protocol/records/messages";
import { useState } from "react";
import { toMediaUrl } from "../../data/media-url.ts";
import { artifactKindOf, isPicture } from "../../design/files/kinds.ts";
import { AudioChip } from "./audio-chip.tsx";
import { FileChip } from "./file-chip.tsx";
import { type GridImage, ImageGrid } from "./image-grid.tsx";
import { ModelFileCard } from "./model-card.tsx";
import { VideoCard } from "./video-card.tsx";

/**
 * An opener may return a promise. Only the plain chip waits for it, to show that it is busy.
 */
type OpenFile = (file: AttachmentOpenRequest) => void | Promise<void>;

type AttachmentBlock = Extract<MessageBlock, { readonly type: "attachment" }>;

/**
 * Both callers turn away blocks without an address first, so the empty default only satisfies the
 * type.
 */
function blockFile({ url = "", name, kind }: Omit<AttachmentBlock, "type">) {
  // A block has a kind but no exact type, so an image gets a wildcard for isPicture to judge by.
  const mimeType = kind === "image" ? "image/*" : undefined;
  return { url: toMediaUrl(url), name, mimeType };
}

/** The picture in a block; undefined for any other block. */
export function pictureOfBlock(block: MessageBlock | undefined): GridImage | undefined {
  if (block?.type !== "attachment" || !block.url) return undefined;
  const file = blockFile(block);
  const { sizeBytes } = block;
  return isPicture(file) ? { url: file.url, name: file.name, sizeBytes } : undefined;
}

interface AttachmentBlockProps {
  readonly block: Omit<AttachmentBlock, "type">;
  readonly variant: "agent" | "human";
  readonly onOpen?: OpenFile | undefined;
  readonly onDownload?: ((file: AttachmentOpenRequest) => void) | undefined;
}

export function AttachmentBlockView({ block, variant, onOpen, onDownload }: AttachmentBlockProps) {
  const [busy, setBusy] = useState(false);
  const { name, size: sizeLabel, sizeBytes } = block;
  // Without an address the chip gets neither an open nor a download handler.
  if (!block.url) return <FileChip name={name} sizeBytes={sizeBytes} sizeLabel={sizeLabel} />;

  const { url, mimeType } = blockFile(block);
  const file = { url, name, sizeBytes };
  // Without an opener this gives undefined and not an idle function, so the children can tell that
  // nothing can be opened. The kind already found travels with the request.
  const openAs = (kind: ArtifactKind) => onOpen && (() => void onOpen({ ...file, kind }));
  if (isPicture({ ...file, mimeType }))
    return <ImageGrid images={[file]} onOpenImage={openAs("image")} />;

  // The download handler follows the same rule: it is missing when the caller gave none.
  const facts = {
    ...file,
    sizeLabel,
    onDownload: onDownload && (() => onDownload(file)),
  };
  // Pictures have returned by now. The kind is judged from name and address, as this object holds
  // no type.
  const kind = artifactKindOf(file);
  switch (kind) {
    case "audio":
      return <AudioChip {...facts} />;
    case "video":
      return <VideoCard name={name} url={url} onOpen={openAs(kind)} />;
    case "model3d":
      return <ModelFileCard {...facts} variant={variant} onOpen={openAs(kind)} />;
    default: {
      // The chip is busy until the opener's promise settles, and the finally block ends that even
      // when opening fails.
      const open = async () => {
        setBusy(true);
        try {
          await onOpen?.(file);
        } finally {
          setBusy(false);
        }
      };
      return <FileChip {...facts} busy={busy} onOpen={onOpen && (() => void open())} />;
    }
  }
}

interface OutboxPreviewsProps {
  readonly attachments: readonly OutboxAttachment[];
  readonly localMachineComputerId?: string | null;
  readonly onOpenAttachment?: ((file: OutboxAttachment) => void) | undefined;
  readonly onDownloadAttachment?: ((file: OutboxAttachment) => void) | undefined;
  readonly onRevealLocalFile?: ((file: OutboxAttachment) => void) | undefined;
}

export function OutboxAttachmentPreviews({ attachments, ...actions }: OutboxPreviewsProps) {
  if (attachments.length === 0) return null;
  // The same test splits the list in two, so each attachment lands in exactly one half and keeps
  // its order there.
  const isImage = ({ name, url, mime_type: mimeType }: OutboxAttachment) =>
    isPicture({ name, url, mimeType });
  const images = attachments.filter(isImage);
  const files = attachments.filter((file) => !isImage(file));
  // The grid reports a position, which fits the filtered images because its list is mapped from
  // them one to one. An image that has no address yet doesn't open.
  return (
    <>
      <ImageGrid
        images={images.map(({ id, url, name, size_bytes: sizeBytes }) => ({
          id,
          url,
          name,
          sizeBytes,
        }))}
        onOpenImage={(_, index) => images[index]?.url && actions.onOpenAttachment?.(images[index])}
      />
      {files.length > 0 && (
        <div className="flex flex-wrap gap-2">
          {files.map((file) => (
            <OutboxFile key={file.id} file={file} {...actions} />
          ))}
        </div>
      )}
    </>
  );
}

interface OutboxFileProps extends Omit<OutboxPreviewsProps, "attachments"> {
  readonly file: OutboxAttachment;
}

function OutboxFile({
  file,
  localMachineComputerId,
  onOpenAttachment,
  onDownloadAttachment,
  onRevealLocalFile,
}: OutboxFileProps) {
  const { name, url, mime_type: mimeType, size_bytes: sizeBytes, computer_id: computerId } = file;
  // The kind comes from name and address alone; the type gets its say in the next step.
  const kind = artifactKindOf({ name, url });
  // Either sign is enough: a file named "voice" with the type "audio/ogg" has no telling ending
  // but is still played as sound. Sound is tested before film, so it wins if the two signs
  // disagree.
  const isType = (type: "audio" | "video") => kind === type || mimeType.startsWith(`${type}/`);
  const onOpen = onOpenAttachment && (() => onOpenAttachment(file));
  const onDownload = onDownloadAttachment && (() => onDownloadAttachment(file));
  const facts = { name, url, sizeBytes, onDownload };
  if (isType("audio")) return <AudioChip {...facts} />;
  if (isType("video")) return <VideoCard name={name} url={url} onOpen={onOpen} />;
  if (kind === "model3d") return <ModelFileCard {...facts} variant="human" onOpen={onOpen} />;
  // A file counts as being here unless both computers are known and differ. With "a" on the file
  // and "b" for this machine it can't be revealed; with either one missing it can.
  const isHere = !computerId || !localMachineComputerId || computerId === localMachineComputerId;
  // Revealing needs a local path, this machine and a handler, all three.
  const canReveal = file.local_path && isHere && onRevealLocalFile;
  return (
    <FileChip
      {...facts}
      mimeType={mimeType}
      onOpen={onOpen}
      onRevealInFinder={canReveal ? () => onRevealLocalFile(file) : undefined}
    />
  );
}
