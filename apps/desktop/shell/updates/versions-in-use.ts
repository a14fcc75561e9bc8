// Several people may share one installation. Each holds a lock on the version that runs,
// and whoever looks after the installation clears away what nobody holds.

import type { Installation } from "./installation.ts";

/** Whoever began with an older version has its lock by then. */
const CLEAR_AFTER_MS = 60_000;

export async function holdVersion({ inUse }: Installation): Promise<void> {
  try {
    const { lockShared } = await import("@orvane/local-core/store/file-lock");
    const lock = lockShared(inUse);
    process.once("exit", () => lock?.release());
  } catch (error) {
    console.warn("[updater] an update may clear away the version that runs:", error);
  }
}

/** Keeps the version that runs, now that its window is there. */
export function settleVersion(installation: Installation): void {
  if (!installation.isWritable) return;
  try {
    installation.settle();
  } catch (error) {
    console.error("[updater] the release could not take its place:", error);
  }
  setTimeout(() => {
    clearVersions(installation).catch((error) =>
      console.warn("[updater] older versions were not cleared away:", error),
    );
  }, CLEAR_AFTER_MS).unref();
}

async function clearVersions(installation: Installation): Promise<void> {
  const { lockAlone } = await import("@orvane/local-core/store/file-lock");
  await installation.clear((file) => {
    const lock = lockAlone(file, 0);
    lock?.release();
    return lock !== undefined;
  });
}
