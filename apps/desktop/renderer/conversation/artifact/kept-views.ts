// Documents that were closed a moment ago stay open out of sight: who goes back to one
// finds it as it was, at once. Pages that agents made are never kept, since they run; nor are
// PDFs, whose words the browser's search would count wherever else somebody looks for some.
// A document that somebody will probably open is opened there ahead, in a viewer that has
// started by then: that takes longer than most documents take to read. Where no document is in
// sight, the process of a viewer waits alone, which costs little and is half of its start.

import type { ArtifactViewBridge, ArtifactViewContent } from "@orvane/protocol/bridge";

/** The shell holds three views, and one of them is in sight. */
const MOST_KEPT = 2;
const KEPT_MS = 5 * 60_000;
/** What nobody opens for so long was pointed at in passing. */
const AHEAD_MS = 60_000;
/** A viewer starts once nobody has opened or looked for a document for so long. */
const CALM_MS = 2000;

interface KeptView {
  readonly slot: string;
  /** The theme that it was left in. */
  readonly dark: boolean;
  /** Nobody has seen it yet. */
  readonly isAhead: boolean;
  readonly timer: ReturnType<typeof setTimeout>;
}

/** Views by what they show. The latest come last. */
const kept = new Map<string, KeptView>();
/** What is in sight, by its slot. */
const shown = new Map<string, string | undefined>();
const EMPTY = { kind: "empty" } as const;

/** A viewer that waits for its document, and what it was opened with, or its process alone. */
let ready: { readonly slot: string; readonly viewer: string } | undefined;
/** Starts it, and later leaves its process alone. */
let readyTimer: ReturnType<typeof setTimeout> | undefined;
let isWatched = false;
/** This slot is taken as soon as the view in sight has been put aside. */
let wanted: string | undefined;

/**
 * The same document at the same address, in either theme; undefined where nothing tells that.
 */
function keyOf(content: ArtifactViewContent): string | undefined {
  if (content.kind === "pdf" || !("mediaUrl" in content) || !content.mediaUrl) return undefined;
  return JSON.stringify({ ...content, dark: undefined });
}

/** The content without its document: whatever differs in that alone has the same viewer. */
function viewerOf(content: ArtifactViewContent): ArtifactViewContent | undefined {
  if (content.kind !== "office") return undefined;
  const { kind, format, labels, dark } = content;
  return { kind, format, labels, dark };
}

/** A viewer shows documents of every format. */
function nameOfViewer(content: ArtifactViewContent): string {
  return JSON.stringify({ ...viewerOf(content), format: undefined });
}

const ONLY_PROCESS = nameOfViewer(EMPTY);

function slotReadyFor(content: ArtifactViewContent): string | undefined {
  if (content.kind !== "office" || !ready) return undefined;
  return [ONLY_PROCESS, nameOfViewer(content)].includes(ready.viewer) ? ready.slot : undefined;
}

function isDark(content: ArtifactViewContent): boolean {
  return "dark" in content && content.dark;
}

/**
 * The slot that shows the content, or waits for such a one. Until it is taken, no newer view
 * pushes it out.
 */
export function findKeptView(content: ArtifactViewContent): string | undefined {
  wanted = kept.get(keyOf(content) ?? "")?.slot ?? slotReadyFor(content);
  return wanted;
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

/**
 * Starts a viewer in the next calm moment, if there is room for it: a document like this one is
 * in sight, and somebody may open it.
 */
export function prepareViewer(bridge: ArtifactViewBridge, content: ArtifactViewContent): void {
  const viewer = viewerOf(content);
  if (!viewer) return;
  clearTimeout(readyTimer);
  readyTimer = setTimeout(() => {
    startReady(bridge, viewer);
    readyTimer = undefined;
    prepareProcess(bridge, KEPT_MS);
  }, CALM_MS);
}

/** In a calm moment, unless a viewer is there or about to start: that one keeps its time. */
export function prepareProcess(bridge: ArtifactViewBridge, ms = CALM_MS): void {
  readyTimer ??= setTimeout(() => {
    readyTimer = undefined;
    startReady(bridge, EMPTY);
  }, ms);
}

function startReady(bridge: ArtifactViewBridge, viewer: ArtifactViewContent): void {
  const name = nameOfViewer(viewer);
  if (ready?.viewer === name) return;
  // A viewer comes into the process that waits for it.
  const slot = ready?.viewer === ONLY_PROCESS ? ready.slot : crypto.randomUUID();
  if (ready?.slot !== slot) closeReady(bridge);
  if (kept.size >= MOST_KEPT) return;
  watch(bridge);
  ready = { slot, viewer: name };
  bridge.open(slot, viewer).catch((error: unknown) => {
    console.warn("[Files] a viewer could not be started ahead:", error);
  });
}

function closeReady(bridge: ArtifactViewBridge): void {
  if (!ready) return;
  bridge.close(ready.slot);
  ready = undefined;
}

/**
 * Opens what somebody will probably look at next. Only the last such document waits. The
 * browser's own viewer does not: it keeps the bars of the size in which it began.
 */
export function openAhead(bridge: ArtifactViewBridge, content: ArtifactViewContent): void {
  const key = content.kind === "office" ? keyOf(content) : undefined;
  if (key === undefined || kept.has(key) || [...shown.values()].includes(key)) return;
  for (const view of [...kept.values()])
    if (view.isAhead && view.slot !== wanted) close(bridge, view);
  const started = slotReadyFor(content);
  const slot = started && started !== wanted ? started : crypto.randomUUID();
  forget(slot);
  keep(bridge, slot, key, { dark: isDark(content), isAhead: true });
  bridge.open(slot, content).catch((error: unknown) => {
    console.warn("[Files] a document could not be opened ahead:", error);
  });
  // It has taken the viewer that waited, and somebody may go on to the next document.
  prepareViewer(bridge, content);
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
  keep(bridge, slot, key, { dark: isDark(content), isAhead: false });
}

/** What could not be read is read anew the next time. */
export function dropKeptView(bridge: ArtifactViewBridge, content: ArtifactViewContent): void {
  close(bridge, kept.get(keyOf(content) ?? ""));
}

function keep(
  bridge: ArtifactViewBridge,
  slot: string,
  key: string,
  facts: Pick<KeptView, "dark" | "isAhead">,
): void {
  watch(bridge);
  close(bridge, kept.get(key));
  const stay = facts.isAhead ? AHEAD_MS : KEPT_MS;
  const timer = setTimeout(() => close(bridge, kept.get(key)), stay);
  kept.set(key, { slot, ...facts, timer });
  const others = [...kept.values()].filter((view) => view.slot !== wanted);
  if (others.length >= MOST_KEPT && ready?.slot !== wanted) closeReady(bridge);
  if (others.length > MOST_KEPT) close(bridge, others[0]);
}

function watch(bridge: ArtifactViewBridge): void {
  if (!isWatched) bridge.onStopped(forget);
  isWatched = true;
}

function close(bridge: ArtifactViewBridge, view: KeptView | undefined): void {
  if (!view) return;
  forget(view.slot);
  bridge.close(view.slot);
}

function forget(slot: string): void {
  if (ready?.slot === slot) ready = undefined;
  shown.delete(slot);
  for (const [key, view] of kept) {
    if (view.slot !== slot) continue;
    clearTimeout(view.timer);
    kept.delete(key);
  }
}
