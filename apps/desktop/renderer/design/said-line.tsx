import type { ReactNode } from "react";

interface SaidLineProps {
  readonly name: ReactNode;
  readonly children: ReactNode;
}

/**
 * Who says something, and the beginning of what they say. Each goes its own way: in one text,
 * words that are read from the right would begin where the line is cut off. The name gives up
 * nothing while there are words.
 */
export function SaidLine({ name, children }: SaidLineProps) {
  return (
    <span className="flex min-w-0 gap-1">
      <span className="truncate">{name}</span>
      <span className="shrink-99999 truncate">{children}</span>
    </span>
  );
}
