// The text that names a conversation: its kind, a colon, and identifiers that
// hold no colon themselves. Nobody else takes such a text apart.

export type ConvStreamId = string;

export type ConversationRef =
  | { readonly kind: "session"; readonly id: string }
  | { readonly kind: "group"; readonly id: string }
  | { readonly kind: "direct"; readonly id: string }
  | { readonly kind: "thread"; readonly groupId: string; readonly rootMessageId: string };

export function makeConvStreamId(ref: ConversationRef): ConvStreamId {
  return ref.kind === "thread"
    ? `thread:${ref.groupId}:${ref.rootMessageId}`
    : `${ref.kind}:${ref.id}`;
}

export function parseConvStreamId(text: ConvStreamId): ConversationRef | undefined {
  const [kind, id, rootMessageId, ...rest] = text.split(":");
  if (!id || rest.length > 0) return undefined;
  if (kind === "thread") {
    return rootMessageId ? { kind, groupId: id, rootMessageId } : undefined;
  }
  if (rootMessageId !== undefined) return undefined;
  return kind === "session" || kind === "group" || kind === "direct" ? { kind, id } : undefined;
}

/** A thread folds to its group; every other conversation stays as it is. */
export function containingConversation(text: ConvStreamId): ConvStreamId {
  const ref = parseConvStreamId(text);
  return ref?.kind === "thread" ? `group:${ref.groupId}` : text;
}
