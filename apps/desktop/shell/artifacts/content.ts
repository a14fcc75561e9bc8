/*
 * Decides whether an unknown value may be treated as artifact content, so that later code can rely
 * on its type. The kind picks which fields must be there, and an unknown kind is refused.
 */
import type { ArtifactViewContent } from "@orvane/protocol/bridge";
import { isRecord } from "@orvane/protocol/raw-record";
import { normalizeMediaPath } from "../schemes/trusted-urls.ts";

const officeFormats = ["docx", "xlsx", "pptx"];

export function isValidArtifactContent(content: unknown): content is ArtifactViewContent {
  if (!isRecord(content)) return false;
  const { kind, html, name, bytes, mediaUrl, labels, format } = content;
  // An address counts only if normalizeMediaPath accepts it, and a typed array is no ArrayBuffer.
  const hasSource = bytes instanceof ArrayBuffer || normalizeMediaPath(mediaUrl) !== null;
  switch (kind) {
    case "empty":
      return true;
    case "html":
      return typeof html === "string";
    case "pdf":
      return hasSource && (name === undefined || typeof name === "string");
    case "model3d":
      return hasSource && isRecord(labels);
    // An address that is given but not accepted fails here too, for only undefined means waiting.
    case "office":
      // A viewer without a source waits for it.
      return (
        (hasSource || (bytes === undefined && mediaUrl === undefined)) &&
        (name === undefined || typeof name === "string") &&
        isRecord(labels) &&
        officeFormats.includes(String(format))
      );
    default:
      return false;
  }
}
