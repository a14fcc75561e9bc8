// A fresh answer in which everything that did not change is the very value that
// was there before: views that compare by identity draw only what changed.

import { useRef } from "react";

type PlainRecord = Readonly<Record<string, unknown>>;

function isPlainRecord(value: unknown): value is PlainRecord {
  if (typeof value !== "object" || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

function idOf(value: unknown): string | undefined {
  return isPlainRecord(value) && typeof value.id === "string" ? value.id : undefined;
}

export function mergePreservingIdentity<T>(old: unknown, fresh: T): T {
  if (old === fresh) return fresh;
  if (Array.isArray(old) && Array.isArray(fresh)) return mergeLists(old, fresh) as T;
  if (isPlainRecord(old) && isPlainRecord(fresh)) return mergeRecords(old, fresh) as T;
  return fresh;
}

/** The very value of the last drawing, for as long as its content is the same. */
export function useSame<T>(value: T): T {
  const last = useRef(value);
  last.current = mergePreservingIdentity(last.current, value);
  return last.current;
}

function mergeLists(old: readonly unknown[], fresh: readonly unknown[]): readonly unknown[] {
  const byId =
    idOf(fresh[0]) === undefined
      ? undefined
      : new Map(old.map((element) => [idOf(element), element]));
  let same = old.length === fresh.length;
  const merged = fresh.map((element, index) => {
    const id = idOf(element);
    // Several may share an id, as mentions of one person do.
    const before = byId && idOf(old[index]) !== id ? byId.get(id) : old[index];
    const result = mergePreservingIdentity(before, element);
    same &&= result === old[index];
    return result;
  });
  return same ? old : merged;
}

function mergeRecords(old: PlainRecord, fresh: PlainRecord): PlainRecord {
  const keys = Object.keys(fresh);
  let same = Object.keys(old).length === keys.length;
  const merged: Record<string, unknown> = {};
  for (const key of keys) {
    merged[key] = mergePreservingIdentity(old[key], fresh[key]);
    same &&= merged[key] === old[key] && Object.hasOwn(old, key);
  }
  return same ? old : merged;
}
