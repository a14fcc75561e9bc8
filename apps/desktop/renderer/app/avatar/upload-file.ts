// Pictures go to the service through the core, which is told what they belong to.

import { useCallback } from "react";
import { useCoreTransport } from "../../data/core-provider.tsx";
import { toUploadSource } from "../../data/upload-source.ts";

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

/** Answers the address of the uploaded file. */
export function useUploadFile() {
  const transport = useCoreTransport();
  return useCallback(
    async (file: File, target: UploadTarget | null, workspaceId?: string): Promise<string> => {
      const source = await toUploadSource(file);
      const params = { ...source, ...(workspaceId && { workspaceId }), target };
      const result = await transport.command("transfer.upload", params);
      if (!result.ok) throw new Error(result.error.message);
      return (result.data as { readonly file_url: string }).file_url;
    },
    [transport],
  );
}
