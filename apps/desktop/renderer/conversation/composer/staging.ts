// Takes files into the next message. The core uploads them and lists them with the draft.

import {
  ATTACHMENT_BYTES_LIMIT,
  ATTACHMENT_LIMIT,
  type StagedAttachment,
} from "@orvane/protocol/records/drafts";
import { useEffect, useMemo, useSyncExternalStore } from "react";
import { useWriterTransport } from "../../data/core-provider.tsx";
import { useCoreCommand } from "../../data/hooks.ts";
import { toUploadSource } from "../../data/upload-source.ts";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { type ChosenFile, chosenFilesOf, type DraftFile, draftFiles } from "./chosen-files.ts";
import type { DraftPlace } from "./draft-content.ts";
import { outgoingOf } from "./outgoing.ts";

/** A long pasted text shows as its first line. `onRefused` is called where the core takes none of it. */
export type StageFiles = (
  files: readonly File[],
  snippets?: ReadonlyMap<string, string>,
  onRefused?: () => void,
) => void;

interface ReadableFile {
  readonly key: string;
  readonly source: Awaited<ReturnType<typeof toUploadSource>>;
}

/** The files beside the draft, without those that left with a message. */
function useDraftFiles(
  { convStreamId }: DraftPlace,
  staged: readonly StagedAttachment[],
): readonly DraftFile[] {
  const transport = useWriterTransport();
  const chosenFiles = chosenFilesOf(transport);
  const outgoing = outgoingOf(transport);
  const chosen = useSyncExternalStore(chosenFiles.subscribe, chosenFiles.getSnapshot);
  const sent = useSyncExternalStore(outgoing.subscribe, outgoing.getSnapshot);
  useEffect(() => chosenFiles.see(staged), [chosenFiles, staged]);
  return useMemo(() => {
    const gone = new Set(sent.flatMap(({ files }) => files.map(({ key }) => key)));
    return draftFiles(convStreamId, staged, chosen).filter(
      ({ key, local_id }) => !gone.has(key) && !outgoing.sentFiles.has(local_id),
    );
  }, [convStreamId, staged, chosen, sent, outgoing]);
}

export function useStaging(place: DraftPlace, staged: readonly StagedAttachment[]) {
  const { t } = useI18n();
  const toast = useToast();
  const chosenFiles = chosenFilesOf(useWriterTransport());
  const files = useDraftFiles(place, staged);
  // The toast names the files.
  const { execute: stageInCore } = useCoreCommand("conv.stageAttachment", {
    failed: t("settings.threads.upload_failed"),
    shownHere: true,
  });
  const { execute: retryStaged } = useCoreCommand("conv.retryStagedAttachment", {
    shownHere: true,
  });
  const { execute: cancelStaged } = useCoreCommand("conv.cancelStagedAttachment");

  /** Only files within the limits are taken. Each file that isn't is named. */
  const accepted = (given: readonly File[], free: number): readonly File[] => {
    if (given.length > free)
      toast.error(t("settings.threads.attachment_limit", { limit: ATTACHMENT_LIMIT }));
    return given.slice(0, Math.max(0, free)).filter((file) => {
      const fits = file.size <= ATTACHMENT_BYTES_LIMIT;
      const limit = ATTACHMENT_BYTES_LIMIT / 1024 / 1024;
      if (!fits)
        toast.error(t("settings.threads.attachment_too_large", { name: file.name, limit }));
      return fits;
    });
  };
  const tellLost = (names: readonly string[], reason?: string | null) =>
    toast.error(reason ?? t("settings.threads.upload_failed"), { description: names.join(", ") });

  const stageReadable = async (
    readable: readonly ReadableFile[],
    onRefused?: () => void,
  ): Promise<void> => {
    const result = await stageInCore({ ...place, files: readable.map(({ source }) => source) });
    if (!result.ok && result.error.code === "file_unreadable" && readable.length > 1) {
      // One of them has gone or changed meanwhile. The others can do without it.
      for (const file of readable) await stageReadable([file]);
      return;
    }
    if (!result.ok) {
      chosenFiles.drop(readable.map(({ key }) => key));
      tellLost(
        readable.map(({ source }) => source.name),
        result.problem,
      );
      onRefused?.();
      return;
    }
    for (const [index, { local_id: localId }] of result.data.entries()) {
      const key = readable[index]?.key;
      if (key !== undefined && !chosenFiles.name(key, localId))
        void cancelStaged({ ...place, localId });
    }
  };

  const upload = async (
    taken: readonly { readonly file: File; readonly key: string }[],
    onRefused?: () => void,
  ): Promise<void> => {
    const readable: ReadableFile[] = [];
    for (const { file, key } of taken) {
      const source = await toUploadSource(file).catch(() => undefined);
      if (source) readable.push({ key, source });
      else {
        chosenFiles.drop([key]);
        tellLost([file.name]);
      }
    }
    if (readable.length > 0) await stageReadable(readable, onRefused);
    else onRefused?.();
  };

  const stage = (free: number, ...[given, snippets, onRefused]: Parameters<StageFiles>): void => {
    const taken = accepted(given, free).map((file) => ({ file, key: crypto.randomUUID() }));
    const chosen = taken.map(
      ({ file, key }): ChosenFile => ({
        key,
        convStreamId: place.convStreamId,
        name: file.name,
        mimeType: file.type || "application/octet-stream",
        size: file.size,
        preview: {
          // The shell looks at drawings first: some would keep the window busy for ever.
          blobUrl: /^image\/(?!svg)/i.test(file.type) ? URL.createObjectURL(file) : null,
          snippet: snippets?.get(file.name) ?? null,
        },
        content: file,
      }),
    );
    chosenFiles.add(chosen);
    void upload(taken, onRefused);
  };
  const stageFiles: StageFiles = (...given) => stage(ATTACHMENT_LIMIT - files.length, ...given);
  const remove = ({ key, local_id: localId }: DraftFile) => {
    chosenFiles.drop([key]);
    // One that the core has no name for yet is cancelled as soon as it has.
    if (localId !== key || staged.some((item) => item.local_id === localId))
      void cancelStaged({ ...place, localId });
  };
  const retry = async (file: DraftFile) => {
    const result = await retryStaged({ ...place, localId: file.local_id });
    if (result.ok) return;
    const chosen = chosenFiles.getSnapshot().find(({ key }) => key === file.key);
    if (result.error.code !== "file_unreadable" || !chosen) {
      tellLost([file.name], result.problem);
      return;
    }
    const { content, preview } = chosen;
    remove(file);
    stage(1, [content], new Map(preview.snippet ? [[content.name, preview.snippet]] : []));
  };
  return { files, stageFiles, retry: (file: DraftFile) => void retry(file), remove };
}
