// Files on their way into a message. The core uploads them and lists them with the
// draft; the page keeps what it can show at once.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import {
  ATTACHMENT_BYTES_LIMIT,
  ATTACHMENT_LIMIT,
  type StagedAttachment,
  type UploadSource,
} from "@orvane/protocol/records/drafts";
import { useState } from "react";
import { useCoreCommand } from "../../data/hooks.ts";
import { toUploadSource } from "../../data/upload-source.ts";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";

export interface LocalPreview {
  readonly blobUrl: string | null;
  readonly snippet: string | null;
}

const localAttachmentPreviews = new Map<
  string,
  { readonly convStreamId: ConvStreamId; readonly preview: LocalPreview }
>();

export function stagedPreviewsOf(convStreamId: ConvStreamId): ReadonlyMap<string, LocalPreview> {
  const own = [...localAttachmentPreviews].filter(
    ([, entry]) => entry.convStreamId === convStreamId,
  );
  return new Map(own.map(([localId, { preview }]) => [localId, preview]));
}

function release({ blobUrl }: LocalPreview): void {
  if (blobUrl) URL.revokeObjectURL(blobUrl);
}

export function dropStagedPreviews(localIds: readonly string[]): void {
  for (const localId of localIds) {
    const entry = localAttachmentPreviews.get(localId);
    if (entry) release(entry.preview);
    localAttachmentPreviews.delete(localId);
  }
}

interface ReadableFile {
  readonly source: UploadSource;
  readonly preview: LocalPreview;
}

interface StagingOptions {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  readonly staged: readonly StagedAttachment[];
}

export type StageFiles = (
  files: readonly File[],
  snippets?: ReadonlyMap<string, string>,
) => Promise<void>;

export function useStaging({ workspaceId, convStreamId, staged }: StagingOptions) {
  const { t } = useI18n();
  const toast = useToast();
  // The toast names the files.
  const { execute: stage } = useCoreCommand("conv.stageAttachment", {
    failed: t("settings.threads.upload_failed"),
    shownHere: true,
  });
  const { execute: retryStaged } = useCoreCommand("conv.retryStagedAttachment");
  const { execute: cancelStaged } = useCoreCommand("conv.cancelStagedAttachment");
  const [localPreviews, setLocalPreviews] = useState(() => stagedPreviewsOf(convStreamId));
  const refresh = () => setLocalPreviews(stagedPreviewsOf(convStreamId));

  /** Within the limits; each file that isn't is named. */
  const accepted = (files: readonly File[]): readonly File[] => {
    const free = ATTACHMENT_LIMIT - staged.length;
    if (files.length > free)
      toast.error(t("settings.threads.attachment_limit", { limit: ATTACHMENT_LIMIT }));
    return files.slice(0, Math.max(0, free)).filter((file) => {
      const fits = file.size <= ATTACHMENT_BYTES_LIMIT;
      const limit = ATTACHMENT_BYTES_LIMIT / 1024 / 1024;
      if (!fits)
        toast.error(t("settings.threads.attachment_too_large", { name: file.name, limit }));
      return fits;
    });
  };

  const stageReadable = async (files: readonly ReadableFile[]): Promise<void> => {
    const result = await stage({
      workspaceId,
      convStreamId,
      files: files.map(({ source }) => source),
    });
    if (!result.ok && result.error.code === "file_unreadable" && files.length > 1) {
      // One of them has gone or changed meanwhile. The others can do without it.
      for (const file of files) await stageReadable([file]);
      return;
    }
    if (!result.ok) {
      for (const { preview } of files) release(preview);
      toast.error(result.problem ?? t("settings.threads.upload_failed"), {
        description: files.map(({ source }) => source.name).join(", "),
      });
      return;
    }
    for (const [index, { local_id: localId }] of result.data.entries()) {
      const preview = files[index]?.preview;
      if (preview?.blobUrl || preview?.snippet)
        localAttachmentPreviews.set(localId, { convStreamId, preview });
    }
  };

  const stageFiles: StageFiles = async (files, snippets) => {
    const readable: ReadableFile[] = [];
    for (const file of accepted(files)) {
      const source = await toUploadSource(file).catch(() => undefined);
      if (!source) {
        toast.error(t("settings.threads.upload_failed"), { description: file.name });
        continue;
      }
      const blobUrl = file.type.startsWith("image/") ? URL.createObjectURL(file) : null;
      readable.push({ source, preview: { blobUrl, snippet: snippets?.get(file.name) ?? null } });
    }
    if (readable.length > 0) await stageReadable(readable);
    refresh();
  };
  return {
    localPreviews,
    stageFiles,
    drop: (localIds: readonly string[]) => {
      dropStagedPreviews(localIds);
      refresh();
    },
    retry: (localId: string) => void retryStaged({ workspaceId, convStreamId, localId }),
    remove: (localId: string) => {
      dropStagedPreviews([localId]);
      refresh();
      void cancelStaged({ workspaceId, convStreamId, localId });
    },
  };
}
