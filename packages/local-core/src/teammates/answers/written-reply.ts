import { DOCUMENT_TYPE } from "../../office/office-types.ts";
import type { Reply } from "./reply.ts";

/** The reply gets its document as a file. What writes it is large, and comes only then. */
export async function writtenReply({ document, ...reply }: Reply): Promise<Reply> {
  if (!document) return reply;
  const { textDocument } = await import("../../office/documents/document.ts");
  const { name, ...content } = document;
  const { bytes } = await textDocument({
    ...content,
    author: "",
    personLanguages: [],
  });
  const file = { name, mimeType: DOCUMENT_TYPE, bytes };
  return { ...reply, files: [...(reply.files ?? []), file] };
}
