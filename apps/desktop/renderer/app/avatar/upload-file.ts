// Pictures go to the service through the core, which is told what they belong to.

import { copyOf } from "../../conversation/files/smaller-copy.ts";
import { useCoreCommand } from "../../data/hooks.ts";
import { useLatest } from "../../data/latest.ts";
import { toUploadSource } from "../../data/upload-source.ts";
import { isSvgFile } from "../../design/files/names.ts";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { pictureFacts } from "../../sandbox/picture-facts.ts";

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

/** No face is shown any wider. */
const MOST_WIDTH = 960;
/** The shell shows no larger picture that moves. */
const MOST_MOVING = 2 ** 21;

/**
 * Everybody in a workspace can fetch its faces, and a photo tells where it was taken: a copy shows
 * the same without a word. Undefined for what can't be shown, such as some pictures of telephones.
 */
async function asFace(file: File): Promise<File | undefined> {
  // The shell draws it. A page would wait for one that never ends.
  if (isSvgFile({ url: "", name: file.name, mimeType: file.type })) return file;
  const copy = await copyOf(file, MOST_WIDTH);
  // A copy doesn't move. No camera writes such pictures.
  const moves = file.type === "image/gif" && (await pictureFacts(file)).pixels <= MOST_MOVING;
  if (!copy || moves) return copy && file;
  return new File([copy], file.name.replace(/(?:\.\w+)?$/, ".webp"), { type: copy.type });
}

/** Answers the address of the uploaded picture; undefined when that failed, which has been told. */
export function useUploadFile(failed: string) {
  const toast = useToast();
  const { t } = useI18n();
  const { execute, pending } = useCoreCommand("transfer.upload", failed);
  const upload = useLatest(
    async (file: File, target: UploadTarget | null, workspaceId?: string) => {
      const face = await asFace(file);
      if (!face) {
        toast.error(t("desktop.media.image_failed"), { description: file.name });
        return undefined;
      }
      const source = await toUploadSource(face).catch(() => undefined);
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
