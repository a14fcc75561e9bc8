// What whoever asked for something hears of it.

const MOST_REMARKS = 10;

/** As many remarks as anybody reads at once. */
export function listed(remarks: readonly string[]): string {
  const more = remarks.length - MOST_REMARKS;
  return [...remarks.slice(0, MOST_REMARKS), ...(more > 0 ? [`And ${more} more.`] : [])]
    .map((remark) => `- ${remark}`)
    .join("\n");
}

/** What is wrong isn't guessed right, and nothing is done before whoever asked has mended it. */
export function mendFirst(troubles: readonly string[]): void {
  if (troubles.length > 0)
    throw new Error(`Mend this and send it whole again:\n${listed(troubles)}`);
}
