// Pictures go to the service through the core, which is told what they belong to.

import { useCoreCommand } from "../../data/hooks.ts";
import { useLatest } from "../../data/latest.ts";
import { toUploadSource } from "../../data/upload-source.ts";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";

/** What an uploaded picture belongs to. */
export interface PictureOwner {
  readonly agentId?: string;
  readonly groupId?: string;
  readonly computerId?: string;
  readonly workspaceId?: string;
}

interface UploadTarget {
  readonly kind: "agent" | "group" | "computer" | "workspace";
  readonly id: string;
}

export function uploadTargetOf(owner: PictureOwner): UploadTarget | null {
  for (const kind of ["agent", "group", "computer", "workspace"] as const) {
    const id = owner[`${kind}Id`];
    if (id) return { kind, id };
  }
  return null;
}

/** Some pictures are for other programs only: those of telephones, for one. */
async function canBeShown(file: File): Promise<boolean> {
  const image = new Image();
  const url = URL.createObjectURL(file);
  const isLoaded = new Promise<boolean>((resolve) => {
    image.onload = () => resolve(true);
    image.onerror = () => resolve(false);
  });
  image.src = url;
  return isLoaded.finally(() => URL.revokeObjectURL(url));
}

/** Answers the address of the uploaded picture; undefined when that failed, which has been told. */
export function useUploadFile(failed: string) {
  const toast = useToast();
  const { t } = useI18n();
  const { execute, pending } = useCoreCommand("transfer.upload", failed);
  const upload = useLatest(
    async (file: File, target: UploadTarget | null, workspaceId?: string) => {
      if (!(await canBeShown(file))) {
        toast.error(t("desktop.media.image_failed"), { description: file.name });
        return undefined;
      }
      const source = await toUploadSource(file).catch(() => undefined);
      if (!source) {
        toast.error(failed, { description: file.name });
        return undefined;
      }
      const params = { ...source, ...(workspaceId && { workspaceId }), target };
      const result = await execute(params);
      return result.ok ? result.data.file_url : undefined;
    },
  );
  return { upload, isUploading: pending };
}
