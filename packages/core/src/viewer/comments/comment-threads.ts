// Comments with their answers, and what of them a card shows.

export interface CommentRecord {
  readonly id: string;
  /** Of the comment that this one answers. */
  readonly parentId?: string | undefined;
}

export interface CommentThread<Comment> {
  readonly root: Comment;
  /** Answers to answers among them, in the document's order. */
  readonly replies: readonly Comment[];
}

export interface CommentMessage {
  readonly author?: string | undefined;
  /** ISO 8601. */
  readonly date?: string | undefined;
  readonly text: string;
}

/** Answers that lead to no first comment are left out. */
export function buildCommentThreads<Comment extends CommentRecord>(
  comments: readonly Comment[],
): CommentThread<Comment>[] {
  const byId = new Map(comments.map((comment) => [comment.id, comment]));
  const threads = new Map<Comment, Comment[]>();
  for (const comment of comments) if (comment.parentId === undefined) threads.set(comment, []);
  for (const comment of comments) {
    let root: Comment | undefined = comment;
    // As many steps as there are comments, in case they answer each other in a circle.
    for (let step = 0; root?.parentId !== undefined && step < comments.length; step++) {
      root = byId.get(root.parentId);
    }
    if (root && root !== comment) threads.get(root)?.push(comment);
  }
  return Array.from(threads, ([root, replies]) => ({ root, replies }));
}
