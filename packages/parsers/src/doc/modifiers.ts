// What a file states about letters, paragraphs, tables and sections: a row of modifiers,
// each a code and what it sets. The code tells how many bytes follow.

import { StreamBytes } from "../compound/stream-bytes.ts";

interface Modifier {
  readonly code: number;
  readonly value: StreamBytes;
}

const sizes = [1, 1, 2, 4, 2, 2, undefined, 3] as const;

const CHANGE_TABS = 0xc615;
const DEFINE_TABLE = 0xd608;

export function* readModifiers(bytes: Uint8Array): Generator<Modifier, void> {
  const stored = new StreamBytes(bytes);
  for (let at = 0; at + 2 < stored.length; ) {
    const code = stored.word(at);
    const start = at + 2;
    const fixed = sizes[code >> 13];
    const [from, size] = fixed === undefined ? variable(code, stored, start) : [start, fixed];
    yield { code, value: stored.part(from, size) };
    at = from + size;
  }
}

function variable(code: number, stored: StreamBytes, start: number): [from: number, size: number] {
  // Only this one counts in two bytes, of which it counts one.
  if (code === DEFINE_TABLE) return [start + 2, Math.max(0, stored.word(start) - 1)];
  const size = stored.byte(start);
  if (code !== CHANGE_TABS || size !== 255) return [start + 1, size];
  const removed = stored.byte(start + 1);
  const added = stored.byte(start + 2 + 4 * removed);
  return [start + 1, 2 + 4 * removed + 3 * added];
}

export function joinModifiers(
  first: Uint8Array | undefined,
  second: Uint8Array | undefined,
): Uint8Array {
  if (!first?.length) return second ?? new Uint8Array();
  if (!second?.length) return first;
  const joined = new Uint8Array(first.length + second.length);
  joined.set(first);
  joined.set(second, first.length);
  return joined;
}
