// Documents that were closed a moment ago stay open out of sight: who goes back to one
// finds it as it was, at once. Pages that agents made are never kept, since they run.

import type { ArtifactViewBridge, ArtifactViewContent } from "@orvane/protocol/bridge";

/** The shell holds three views, and one of them is in sight. */
const MOST_KEPT = 2;
const KEPT_MS = 5 * 60_000;

interface KeptView {
  readonly slot: string;
  readonly timer: ReturnType<typeof setTimeout>;
}

/** By what they show, the latest last. */
const kept = new Map<string, KeptView>();
let isWatched = false;

/** The same document at the same address; undefined where nothing tells that. */
function keyOf(content: ArtifactViewContent): string | undefined {
  if (content.kind === "html" || content.mediaUrl === undefined) return undefined;
  return JSON.stringify(content);
}

export function findKeptView(content: ArtifactViewContent): string | undefined {
  return kept.get(keyOf(content) ?? "")?.slot;
}

/** Whether the slot shows this already. It belongs to the caller again. */
export function takeKeptView(slot: string, content: ArtifactViewContent): boolean {
  if (findKeptView(content) !== slot) return false;
  forget(slot);
  return true;
}

/** In place of closing it. */
export function keepView(
  bridge: ArtifactViewBridge,
  slot: string,
  content: ArtifactViewContent,
): void {
  const key = keyOf(content);
  if (key === undefined) {
    bridge.close(slot);
    return;
  }
  if (!isWatched) bridge.onStopped(forget);
  isWatched = true;
  const close = (view: KeptView | undefined) => {
    if (!view) return;
    forget(view.slot);
    bridge.close(view.slot);
  };
  close(kept.get(key));
  bridge.place(slot, null);
  kept.set(key, { slot, timer: setTimeout(() => close(kept.get(key)), KEPT_MS) });
  if (kept.size > MOST_KEPT) close(kept.values().next().value);
}

function forget(slot: string): void {
  for (const [key, view] of kept) {
    if (view.slot !== slot) continue;
    clearTimeout(view.timer);
    kept.delete(key);
  }
}
