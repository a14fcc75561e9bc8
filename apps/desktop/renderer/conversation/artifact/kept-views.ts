// The views that the shell holds for this page: what is in sight, and what may soon be. A document
// that was closed a moment ago stays open: who goes back to it finds it as it was, at once. Pages
// that agents made never stay, since they run; nor do PDFs, whose words the browser's search would
// count wherever else somebody looks for some. A document that somebody will probably open is opened
// ahead, in a viewer that has started by then: that takes longer than most documents take to read.
// Where no document is in sight, the process of a viewer waits alone, which costs little and is half
// of its start.

import type { ArtifactViewBridge, ArtifactViewContent } from "@orvane/protocol/bridge";

/** The shell holds no more. */
const MOST_VIEWS = 3;
/** A viewer starts once nobody has opened or looked for a document for so long. */
const CALM_MS = 2000;

/** "ready" are those without a document yet. */
type Use = "shown" | "left" | "ahead" | "ready";

/** How long nobody may want a view. What was opened ahead was often pointed at in passing. */
const STAYS_MS: Readonly<Record<Exclude<Use, "shown">, number>> = {
  left: 5 * 60_000,
  ahead: 60_000,
  ready: 5 * 60_000,
};

interface HeldView {
  readonly slot: string;
  readonly use: Use;
  readonly content: ArtifactViewContent;
  readonly timer?: ReturnType<typeof setTimeout> | undefined;
}

/** The latest come last. */
let views: readonly HeldView[] = [];
/** Until the next viewer starts. */
let calm: ReturnType<typeof setTimeout> | undefined;
let isWatched = false;

/** The same document at the same address, in either theme; undefined where nothing tells that. */
function documentIn(content: ArtifactViewContent): string | undefined {
  if (content.kind === "pdf" || !("mediaUrl" in content) || !content.mediaUrl) return undefined;
  return JSON.stringify({ ...content, dark: undefined });
}

/** A viewer in the same theme and language. It shows documents of every format. */
function viewerOf(content: ArtifactViewContent): string | undefined {
  return "dark" in content
    ? JSON.stringify([content.kind, content.labels, content.dark])
    : undefined;
}

function shows(view: HeldView, content: ArtifactViewContent): boolean {
  const wanted = documentIn(content);
  return wanted !== undefined && documentIn(view.content) === wanted;
}

function findReady(): HeldView | undefined {
  return views.find(({ use }) => use === "ready");
}

/** A viewer that waits for documents like this one, or the process of any. */
function findViewer(content: ArtifactViewContent): HeldView | undefined {
  const ready = findReady();
  if (!ready || content.kind !== "office") return undefined;
  const isFit = ready.content.kind === "empty" || viewerOf(ready.content) === viewerOf(content);
  return isFit ? ready : undefined;
}

function findOpen(content: ArtifactViewContent): HeldView | undefined {
  return views.find((view) => view.use !== "shown" && shows(view, content));
}

/** The slot that has the content out of sight, or waits for such a one. */
export function findView(content: ArtifactViewContent): string | undefined {
  return (findOpen(content) ?? findViewer(content))?.slot;
}

export function showView(
  bridge: ArtifactViewBridge,
  slot: string,
  content: ArtifactViewContent,
): void {
  const kept = findOpen(content);
  hold(bridge, { slot, use: "shown", content });
  const isThere = kept?.slot === slot && viewerOf(kept.content) === viewerOf(content);
  if (!isThere) open(bridge, slot, content);
}

/** Called in place of closing the view. */
export function leaveView(bridge: ArtifactViewBridge, slot: string): void {
  const view = views.find((each) => each.slot === slot);
  if (view && documentIn(view.content) !== undefined) {
    bridge.place(slot, null);
    hold(bridge, { ...view, use: "left" });
  } else close(bridge, slot);
}

/** What could not be read is read anew the next time. */
export function dropView(bridge: ArtifactViewBridge, content: ArtifactViewContent): void {
  const view = findOpen(content);
  if (view) close(bridge, view.slot);
}

/**
 * Opens what somebody will probably look at next. Only the last such document waits. The
 * browser's own viewer does not: it keeps the bars of the size in which it began.
 */
export function openAhead(bridge: ArtifactViewBridge, content: ArtifactViewContent): void {
  const isDocument = content.kind === "office" && documentIn(content) !== undefined;
  if (!isDocument || views.some((view) => shows(view, content))) return;
  for (const { slot, use } of views) if (use === "ahead") close(bridge, slot);
  const slot = findViewer(content)?.slot ?? crypto.randomUUID();
  hold(bridge, { slot, use: "ahead", content });
  open(bridge, slot, content);
  // It has taken the viewer that waited, and somebody may go on to the next document.
  prepareViewer(bridge, content);
}

/** Starts a viewer in the next calm moment, if there is room for it. */
export function prepareViewer(bridge: ArtifactViewBridge, content: ArtifactViewContent): void {
  if (content.kind !== "office") return;
  const { kind, format, labels, dark } = content;
  clearTimeout(calm);
  prepareLater(bridge, { kind, format, labels, dark });
}

/** In a calm moment, unless a viewer is there or about to start: that one keeps its time. */
export function prepareProcess(bridge: ArtifactViewBridge): void {
  if (!findReady() && calm === undefined) prepareLater(bridge, { kind: "empty" });
}

function prepareLater(bridge: ArtifactViewBridge, content: ArtifactViewContent): void {
  calm = setTimeout(() => {
    calm = undefined;
    prepare(bridge, content);
  }, CALM_MS);
}

function prepare(bridge: ArtifactViewBridge, content: ArtifactViewContent): void {
  const ready = findReady();
  const isThere = ready !== undefined && viewerOf(ready.content) === viewerOf(content);
  // A viewer comes into the process that waits for it.
  const isReached = isThere || ready?.content.kind === "empty";
  if (ready && !isReached) close(bridge, ready.slot);
  if (!ready && views.length >= MOST_VIEWS) return;
  const slot = ready && isReached ? ready.slot : crypto.randomUUID();
  hold(bridge, { slot, use: "ready", content });
  if (!isThere) open(bridge, slot, content);
}

function open(bridge: ArtifactViewBridge, slot: string, content: ArtifactViewContent): void {
  bridge.open(slot, content).catch((error: unknown) => {
    console.warn("[Files] a view could not be opened:", error);
  });
}

/** Where there are too many, the viewer that waits goes first, then what was left longest ago. */
function hold(bridge: ArtifactViewBridge, view: HeldView): void {
  if (!isWatched) bridge.onStopped(forget);
  isWatched = true;
  forget(view.slot);
  const spare = [findReady(), ...views].find((each) => each && each.use !== "shown");
  if (spare && views.length >= MOST_VIEWS) close(bridge, spare.slot);
  const { slot, use, content } = view;
  const isLasting = use === "shown" || content.kind === "empty";
  const timer = isLasting ? undefined : setTimeout(() => expire(bridge, view), STAYS_MS[use]);
  views = [...views, { slot, use, content, timer }];
}

/** Nobody has come. */
function expire(bridge: ArtifactViewBridge, { slot, use }: HeldView): void {
  close(bridge, slot);
  if (use === "ready") prepare(bridge, { kind: "empty" });
}

function close(bridge: ArtifactViewBridge, slot: string): void {
  forget(slot);
  bridge.close(slot);
}

function forget(slot: string): void {
  clearTimeout(views.find((view) => view.slot === slot)?.timer);
  views = views.filter((view) => view.slot !== slot);
}
