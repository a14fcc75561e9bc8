/** A file that somebody asked for, and in words what of their wish it doesn't hold. */
export interface WrittenFile {
  readonly bytes: Uint8Array;
  readonly leftOut: readonly string[];
}

const MOST_REMARKS = 10;

/** As many remarks as anybody reads at once. */
export function listed(remarks: readonly string[]): string {
  const more = remarks.length - MOST_REMARKS;
  return [...remarks.slice(0, MOST_REMARKS), ...(more > 0 ? [`And ${more} more.`] : [])]
    .map((remark) => `- ${remark}`)
    .join("\n");
}
