import type { OutboxAttachment } from "../../../shared/records/messages.ts";
import type { RowFile } from "./row-callbacks.ts";

export function outboxFile({
  url,
  name,
  mime_type,
  size_bytes,
  local_path,
  computer_id,
}: OutboxAttachment): RowFile {
  return {
    url,
    name,
    mimeType: mime_type,
    sizeBytes: size_bytes,
    ...(local_path && { localPath: local_path }),
    ...(computer_id && { computerId: computer_id }),
  };
}
