/** Nothing is kept running for its sake. */
export const pause = (ms: number) =>
  new Promise<void>((resolve) => setTimeout(resolve, ms).unref());
