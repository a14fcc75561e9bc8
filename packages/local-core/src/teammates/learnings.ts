// What an agent wrote into its memory, line by line. A line that is there no more was
// forgotten, and with it that it was ever learned.

import { randomUUID } from "node:crypto";
import { cutText } from "@orvane/protocol/cut-text";
import type { AgentLearning } from "@orvane/protocol/records/agents";
import type { Store } from "../store/store.ts";

/** What an agent knows of people has a file of its own. */
export const PEOPLE_FILE = "USER.md";

const MOST_LINES = 20;
const LINE_CHARACTERS = 300;

const linesOf = (content: string) => content.split("\n").map((line) => line.trim());

export function newLines(before: string, after: string): readonly string[] {
  const known = new Set(linesOf(before));
  return linesOf(after).filter((line) => !known.has(line));
}

interface Lesson {
  readonly before: string;
  readonly after: string;
  /** Nobody but the teacher is told of it. */
  readonly isForTeacher?: boolean;
}

export function noteLearnings(
  store: Store,
  agentId: string,
  teacherId: string | undefined,
  { before, after, isForTeacher = false }: Lesson,
): void {
  const learned = newLines(before, after).filter((line) => /^[^#]*\p{L}/u.test(line));
  for (const line of learned.slice(0, MOST_LINES))
    store.insert("learnings", {
      id: randomUUID(),
      agent_id: agentId,
      text: cutText(line, LINE_CHARACTERS),
      taught_by: teacherId ?? null,
      reader_id: (isForTeacher && teacherId) || null,
      created_at: Date.now(),
    });
}

interface LearningRow {
  readonly text: string;
  readonly created_at: number;
  readonly reader_id: string | null;
  readonly teacher: string | null;
  readonly path: string;
}

/**
 * Without what it learned for others alone, also where somebody wrote the same into a file: they
 * may have guessed it.
 */
export function learningsOf(store: Store, agentId: string, readerId: string): AgentLearning[] {
  return store
    .all<LearningRow>(
      `SELECT l.text, l.created_at, l.reader_id, a.name AS teacher, (SELECT f.path FROM (
           SELECT path, content FROM person_notes WHERE agent_id = @agent AND account_id = @reader
           UNION ALL SELECT path, content FROM agent_files WHERE agent_id = @agent
         ) f WHERE instr(f.content, l.text) > 0 LIMIT 1) AS path
       FROM learnings l LEFT JOIN accounts a ON a.id = l.taught_by
       WHERE l.agent_id = @agent AND coalesce(l.reader_id, @reader) = @reader AND path IS NOT NULL
       ORDER BY l.created_at DESC LIMIT 100`,
      { agent: agentId, reader: readerId },
    )
    .map(({ text, created_at, reader_id, teacher, path }) => ({
      // What was kept for everybody is what the agent can do for them.
      kind: path === PEOPLE_FILE ? "person" : reader_id === null ? "skill" : "memory",
      text: text.replace(/^[-*]\s+/, ""),
      created_at,
      taught_by: teacher === null ? null : { name: teacher },
    }));
}
