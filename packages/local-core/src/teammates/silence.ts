// In a group people talk among themselves. A teammate that listens may find that nothing of
// it is for it: then it writes a mark, and nobody learns that it has listened.

import type { Reply } from "./answers/reply.ts";
import type { Draft, TaskNote } from "./minds/mind.ts";

const MARK = "(silent)";
/** So many of the first letters tell whether an answer is the mark. */
const LOOKED_AT = 40;

/** The message may be for anybody. */
export const overheard: TaskNote = {
  listening: "overhears",
  text: `(People talk among themselves here, and this message names nobody. Answer only what is plainly meant for you, or asks for what you do. To all else write ${MARK} and not a word more: no greeting, no remark, no offer of help.)`,
};

/** The message follows what the teammate said, and may be the end of it. */
export const followed: TaskNote = {
  listening: "follows",
  text: `(This follows what you said last. If nothing of it is for you, write ${MARK} and not a word more.)`,
};

/** Some write it without its brackets, in bold, or with a dot or their reasons behind it. */
const isMark = (text: string) =>
  /^[^\p{L}\p{N}]*(?:\(silent\).*|(?:silent[^\p{L}\p{N}]*)?)$/isu.test(text.slice(0, LOOKED_AT));

/**
 * Nobody sees a teammate write before it is sure that it says something. This is asked at each
 * word of a long answer, whose beginning tells enough.
 */
export function heardDraft(draft: Draft, note: TaskNote | null): Draft {
  if (!note?.listening || draft.stage !== "responding") return draft;
  const text = draft.reply.text.slice(0, LOOKED_AT).trim().toLowerCase();
  const mayBeMark = isMark(text) || MARK.startsWith(text) || MARK.startsWith(`(${text}`);
  return mayBeMark ? { ...draft, stage: "working" } : draft;
}

/**
 * The mark is left out. Whatever keeps a teammate from overhearing something is nobody's
 * trouble.
 */
export function heardReply(reply: Reply, note: TaskNote | null): Reply {
  if (!note?.listening || !isMark(reply.text)) return reply;
  const { error, recoveryHint, paused, ...others } = reply;
  return { ...(note.listening === "overhears" ? others : reply), text: "" };
}
