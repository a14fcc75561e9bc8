// What a comment says, and whether its thread is shown.

import type { Comment } from "@orvane/core/models/word-document";

export function isShownThread({ parentId, resolved }: Comment, includeResolved: boolean): boolean {
  return parentId === undefined && (includeResolved || !resolved);
}

export function commentText({ paragraphs, text }: Comment): string {
  return paragraphs?.join("\n") ?? text ?? "";
}
