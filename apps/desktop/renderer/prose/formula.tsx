import type { ReactNode } from "react";

interface FormulaProps {
  readonly "data-picture"?: string;
  readonly "data-source"?: string;
  readonly children?: ReactNode;
}

/**
 * The formula shows as it was written until what typesets formulas is there, and where that
 * can't read it.
 */
export function Formula({
  "data-picture": picture,
  "data-source": source,
  children,
}: FormulaProps) {
  if (picture === undefined) return children;
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the typesetter's own markup
  return <span data-formula={source} dangerouslySetInnerHTML={{ __html: picture }} />;
}
