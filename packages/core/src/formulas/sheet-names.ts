/** Names of sheets that differ only in their letter case are the same: this is alike for them. */
export const sheetKey = (name: string): string => name.toLowerCase();

export const isSameSheet = (name: string, other: string): boolean =>
  sheetKey(name) === sheetKey(other);

/** The name as formulas have it before a range, whatever characters it holds. */
export const quotedSheet = (name: string): string => `'${name.replaceAll("'", "''")}'`;
