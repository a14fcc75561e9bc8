/*
 * Maps an outbox attachment's snake_case fields to the camelCase open request, where a null path
 * or computer id becomes undefined.
 */
import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import type { OutboxAttachment } from "@orvane/protocol/records/messages";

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
