import type { AttachmentOpenRequest } from "../../../shared/records/attachments.ts";
import type { OutboxAttachment } from "../../../shared/records/messages.ts";

export function outboxFile(file: OutboxAttachment): AttachmentOpenRequest {
  return {
    url: file.url,
    name: file.name,
    mimeType: file.mime_type,
    sizeBytes: file.size_bytes,
    localPath: file.local_path ?? undefined,
    computerId: file.computer_id ?? undefined,
  };
}
