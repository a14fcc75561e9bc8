// Documents that were closed a moment ago stay open out of sight: who goes back to one
// finds it as it was, at once. Pages that agents made are never kept, since they run.
// Viewers of office documents, which take longer to start than most documents to read, may
// also wait there for a document that is about to be opened.

import type { ArtifactViewBridge, ArtifactViewContent } from "@orvane/protocol/bridge";

/** The shell holds three views, and one of them is in sight. */
const MOST_KEPT = 2;
const KEPT_MS = 5 * 60_000;

interface KeptView {
  readonly slot: string;
  /** The theme that it was left in. */
  readonly dark: boolean;
  readonly timer: ReturnType<typeof setTimeout>;
}

/** Views by what they show. The latest come last. */
const kept = new Map<string, KeptView>();
/** What is in sight, by its slot. */
const shown = new Map<string, string | undefined>();
let isWatched = false;
/** This slot is taken as soon as the view in sight has been put aside. */
let wanted: string | undefined;

/**
 * The same document at the same address, in either theme; undefined where nothing tells that.
 */
function keyOf(content: ArtifactViewContent): string | undefined {
  if (content.kind === "html" || content.mediaUrl === undefined) return undefined;
  return JSON.stringify({ ...content, dark: undefined });
}

function isDark(content: ArtifactViewContent): boolean {
  return "dark" in content && content.dark;
}

/** The content without its document: any that is shown in the same way may follow. */
function viewerOf(content: ArtifactViewContent): ArtifactViewContent | undefined {
  if (content.kind !== "office") return undefined;
  const { kind, format, labels, dark } = content;
  return { kind, format, labels, dark };
}

/**
 * The slot that shows the content, or whose viewer waits for such a one. Until it is taken,
 * no newer view pushes it out.
 */
export function findKeptView(content: ArtifactViewContent): string | undefined {
  wanted = slotFor(content);
  return wanted;
}

function slotFor(content: ArtifactViewContent): string | undefined {
  const view = kept.get(keyOf(content) ?? "") ?? kept.get(JSON.stringify(viewerOf(content)));
  return view?.slot;
}

/** Whether the slot shows this already. It belongs to the caller again. */
export function takeKeptView(slot: string, content: ArtifactViewContent): boolean {
  const key = keyOf(content);
  const view = kept.get(key ?? "");
  const isOpen = view?.slot === slot && view.dark === isDark(content);
  wanted = undefined;
  forget(slot);
  shown.set(slot, key);
  return isOpen;
}

/** Starts the viewer for what will probably be opened next. */
export function prepareView(bridge: ArtifactViewBridge, content: ArtifactViewContent): void {
  const viewer = viewerOf(content);
  if (!viewer || slotFor(content) || [...shown.values()].includes(keyOf(content))) return;
  const slot = crypto.randomUUID();
  keep(bridge, slot, JSON.stringify(viewer), viewer);
  bridge.open(slot, viewer).catch((error: unknown) => {
    console.warn("[Files] a viewer could not be prepared:", error);
  });
}

/** Called in place of closing the view. */
export function keepView(
  bridge: ArtifactViewBridge,
  slot: string,
  content: ArtifactViewContent,
): void {
  const key = keyOf(content);
  shown.delete(slot);
  if (key === undefined) {
    bridge.close(slot);
    return;
  }
  bridge.place(slot, null);
  keep(bridge, slot, key, content);
}

/** What could not be read is read anew the next time. */
export function dropKeptView(bridge: ArtifactViewBridge, content: ArtifactViewContent): void {
  close(bridge, kept.get(keyOf(content) ?? ""));
}

function keep(
  bridge: ArtifactViewBridge,
  slot: string,
  key: string,
  content: ArtifactViewContent,
): void {
  if (!isWatched) bridge.onStopped(forget);
  isWatched = true;
  close(bridge, kept.get(key));
  const timer = setTimeout(() => close(bridge, kept.get(key)), KEPT_MS);
  kept.set(key, { slot, dark: isDark(content), timer });
  const others = [...kept.values()].filter((view) => view.slot !== wanted);
  if (others.length > MOST_KEPT) close(bridge, others[0]);
}

function close(bridge: ArtifactViewBridge, view: KeptView | undefined): void {
  if (!view) return;
  forget(view.slot);
  bridge.close(view.slot);
}

function forget(slot: string): void {
  shown.delete(slot);
  for (const [key, view] of kept) {
    if (view.slot !== slot) continue;
    clearTimeout(view.timer);
    kept.delete(key);
  }
}
