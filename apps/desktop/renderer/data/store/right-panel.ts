// One thing may be open beside each conversation: a thread, or a file, which may cover a
// thread. A thread's own conversation is its group.

import {
  type ConvStreamId,
  containingConversation,
  makeConvStreamId,
} from "@orvane/protocol/conv-stream-id";
import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";

/**
 * Both may be set at once: the file is then in front, and the thread waits beneath it.
 */
export interface RightPanelEntry {
  readonly threadRootId?: string;
  readonly artifact?: AttachmentOpenRequest;
}

/**
 * Keyed by rightPanelKey. The reducer removes an entry that becomes empty instead of storing it.
 */
export type RightPanels = ReadonlyMap<string, RightPanelEntry>;

export type RightInspector =
  | { readonly kind: "none" }
  | { readonly kind: "thread"; readonly rootId: string }
  | {
      readonly kind: "artifact";
      readonly file: AttachmentOpenRequest;
      readonly backThreadRootId?: string;
    };

export type RightPanelAction = { readonly convStreamId: ConvStreamId | null } & (
  | { readonly kind: "forget" | "close_thread" | "pop_artifact" }
  | { readonly kind: "open_thread"; readonly rootId: string }
  | { readonly kind: "open_artifact"; readonly file: AttachmentOpenRequest }
);

/**
 * A thread shares the key of its group, so both find the same panel. Without a conversation there
 * is one common key.
 */
export function rightPanelKey(convStreamId: ConvStreamId | null): string {
  return convStreamId ? containingConversation(convStreamId) : "__default__";
}

export function rightInspectorOf({ threadRootId, artifact }: RightPanelEntry): RightInspector {
  // The file is asked for first, as it covers the thread. The thread's root goes along so that
  // there is a way back.
  if (artifact) {
    return {
      kind: "artifact",
      file: artifact,
      ...(threadRootId !== undefined && { backThreadRootId: threadRootId }),
    };
  }
  return threadRootId === undefined ? { kind: "none" } : { kind: "thread", rootId: threadRootId };
}

/** The conversation that somebody follows: of a group, the thread that is open beside it. */
export function conversationInFront(
  convStreamId: ConvStreamId | null,
  inspector: RightInspector,
): ConvStreamId | null {
  // With a file in front the group itself is followed, even if a thread lies beneath the file.
  if (!convStreamId?.startsWith("group:") || inspector.kind !== "thread") return convStreamId;
  // For "group:g1" with the root m9 this names the thread m9 of g1.
  const groupId = convStreamId.slice("group:".length);
  return makeConvStreamId({ kind: "thread", groupId, rootMessageId: inspector.rootId });
}

function nextEntry(entry: RightPanelEntry, action: RightPanelAction): RightPanelEntry {
  const { threadRootId, artifact } = entry;
  switch (action.kind) {
    case "open_thread":
      // Leaves out the file, which would otherwise cover the thread just opened.
      return { threadRootId: action.rootId };
    case "open_artifact":
      // Keeps the thread, so that pop_artifact can uncover it.
      return { ...entry, artifact: action.file };
    case "close_thread":
      // A file that covers the thread stays open, and then has nothing to go back to.
      return artifact ? { artifact } : {};
    case "pop_artifact":
      return threadRootId === undefined ? {} : { threadRootId };
    case "forget":
      return {};
  }
}

export function rightPanelReducer(panels: RightPanels, action: RightPanelAction): RightPanels {
  const key = rightPanelKey(action.convStreamId);
  const before = panels.get(key);
  const after = nextEntry(before ?? {}, action);
  const isEmpty = after.threadRootId === undefined && !after.artifact;
  // The same map comes back, so closing what was never open counts as no change.
  if (isEmpty && !before) return panels;
  // A copy, since whoever holds the earlier map must not see it change.
  const next = new Map(panels);
  if (isEmpty) next.delete(key);
  else next.set(key, after);
  return next;
}
