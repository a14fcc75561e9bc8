// Takes files into the next message. The core uploads them and lists them with the draft.

import { ATTACHMENT_BYTES_LIMIT, ATTACHMENT_LIMIT } from "@orvane/protocol/records/drafts";
import { useEffect, useMemo, useRef, useSyncExternalStore } from "react";
import { useWriterTransport } from "../../data/core-provider.tsx";
import { useCoreCommand } from "../../data/hooks.ts";
import { useObjection } from "../../data/objection.ts";
import { say } from "../../design/spoken.ts";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { type ChosenFile, chosenFilesOf, type DraftFile, draftFiles } from "./chosen-files.ts";
import type { DraftPlace } from "./draft-content.ts";
import { useFilesBeside } from "./drafts.ts";
import { outgoingOf } from "./outgoing.ts";

/**
 * Gives those that are taken. A long pasted text shows as its first line. `onRefused` is called where
 * the core takes none of it.
 */
export type StageFiles = (
  files: readonly File[],
  snippets?: ReadonlyMap<string, string>,
  onRefused?: () => void,
) => readonly DraftFile[];

/** Whoever comes back from the system's dialog for files has heard of the window by then. */
const BACK_MS = 1000;

/** The files beside the draft, without those that left with a message. */
function useDraftFiles({ convStreamId }: DraftPlace): readonly DraftFile[] {
  const staged = useFilesBeside(convStreamId);
  const transport = useWriterTransport();
  const chosenFiles = chosenFilesOf(transport);
  const outgoing = outgoingOf(transport);
  const chosen = useSyncExternalStore(chosenFiles.subscribe, chosenFiles.getSnapshot);
  const sent = useSyncExternalStore(outgoing.subscribe, outgoing.getSentFiles);
  useEffect(() => chosenFiles.see(staged), [chosenFiles, staged]);
  return useMemo(
    () =>
      draftFiles(convStreamId, staged, chosen).filter(({ local_id }) => !sent.includes(local_id)),
    [convStreamId, staged, chosen, sent],
  );
}

export function useStaging(place: DraftPlace) {
  const { t } = useI18n();
  const toast = useToast();
  const chosenFiles = chosenFilesOf(useWriterTransport());
  const files = useDraftFiles(place);
  // The toast names the files.
  const { execute: stageInCore, pending } = useCoreCommand("conv.stageAttachment", {
    failed: t("settings.threads.upload_failed"),
    shownHere: true,
  });
  // Files that the core has not answered for are in this page only.
  useObjection(pending);
  const { execute: retryStaged } = useCoreCommand("conv.retryStagedAttachment", {
    failed: t("settings.threads.upload_failed"),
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

  const tellFailed = (failed: readonly DraftFile[]) => tellLost(failed.map(({ name }) => name));

  /** Files that were chosen here, as they were last heard of. */
  const awaited = useRef(new Map<string, DraftFile["status"]>());
  // biome-ignore lint/correctness/useExhaustiveDependencies: only what becomes of a file is news
  useEffect(() => {
    const news = files.filter(({ local_id: id, status }) => {
      const last = awaited.current.get(id);
      if (last === undefined || last === status) return false;
      awaited.current.set(id, status);
      return status !== "uploading";
    });
    const failed = news.filter(({ status }) => status === "failed");
    if (failed.length > 0) tellFailed(failed);
    for (const { name } of news.filter((file) => !failed.includes(file)))
      say(
        t("desktop.message.row", { name, text: t("desktop.composer.attachment_ready") }),
        BACK_MS,
      );
  }, [files]);

  const upload = async (files: readonly ChosenFile[], onRefused?: () => void): Promise<void> => {
    const sources = files.map(({ key: localId, name, mimeType, content: file }) => ({
      localId,
      name,
      mimeType,
      file,
    }));
    const result = await stageInCore({ ...place, files: sources });
    if (result.ok) return;
    chosenFiles.drop(files.map(({ key }) => key));
    tellLost(
      files.map(({ name }) => name),
      result.problem,
    );
    onRefused?.();
  };

  const stage = (free: number, ...[given, snippets, onRefused]: Parameters<StageFiles>) => {
    const chosen = accepted(given, free).map(
      (file): ChosenFile => ({
        key: crypto.randomUUID(),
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
    if (chosen.length > 0) {
      for (const { key } of chosen) awaited.current.set(key, "uploading");
      chosenFiles.add(chosen);
      void upload(chosen, onRefused);
    } else onRefused?.();
    return draftFiles(place.convStreamId, [], chosen);
  };
  const stageFiles: StageFiles = (...given) => stage(ATTACHMENT_LIMIT - files.length, ...given);
  const remove = ({ local_id: localId }: DraftFile) => {
    chosenFiles.drop([localId]);
    void cancelStaged({ ...place, localId });
  };
  const retry = async (file: DraftFile) => {
    awaited.current.set(file.local_id, file.status);
    const result = await retryStaged({ ...place, localId: file.local_id });
    if (result.ok) return;
    const chosen = chosenFiles.getSnapshot().find(({ key }) => key === file.local_id);
    if (result.error.code !== "file_unreadable" || !chosen) {
      tellLost([file.name], result.problem);
      return;
    }
    const { content, preview } = chosen;
    remove(file);
    stage(1, [content], new Map(preview.snippet ? [[content.name, preview.snippet]] : []));
  };
  return { files, stageFiles, retry: (file: DraftFile) => void retry(file), remove, tellFailed };
}
