// Comments with their answers, and what of them a card shows.

export interface CommentRecord {
  readonly id: string;
  /** The comment that this one answers. */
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
  /**
   * The first comment of each answer's thread. Those that answer each other in a circle
   * have none.
   */
  const roots = new Map<Comment, Comment | undefined>();
  for (const comment of comments) {
    const path: Comment[] = [];
    let above: Comment | undefined = comment;
    while (above?.parentId !== undefined && !roots.has(above)) {
      roots.set(above, undefined);
      path.push(above);
      above = byId.get(above.parentId);
    }
    const root = above?.parentId === undefined ? above : roots.get(above);
    for (const answer of path) roots.set(answer, root);
    if (root && root !== comment) threads.get(root)?.push(comment);
  }
  return Array.from(threads, ([root, replies]) => ({ root, replies }));
}
