import { useState } from "react";

/** What somebody writes in a field; until they do, what holds, whoever changes that. */
export function useWritten<T extends string | null>(
  held: T,
): readonly [shown: T, write: (value: T) => void] {
  const [written, setWritten] = useState<T>();
  if (written !== undefined && written === held) setWritten(undefined);
  return [written === undefined ? held : written, setWritten];
}
