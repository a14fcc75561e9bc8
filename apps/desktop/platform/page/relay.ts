// Runs in a world of its own inside every document, before the page's scripts, and
// is the only one there that can speak to the host. In the main frame it passes texts
// on between the host and the page's bridge, both ways, tells the host what happens to
// the window, and draws the host's menus and questions. In other frames it only listens
// to keys and links.

import { FRAME_INTERRUPTS, LISTENED_TO } from "@orvane/protocol/bridge";
import { endActivation, keepFocus } from "./activation.ts";
import {
  copyClickedImage,
  isOnText,
  replaceClickedWord,
  watchContextMenu,
} from "./context-menu.ts";
import { showDialog } from "./dialogs.ts";
import { DraggedFile } from "./dragged-file.ts";
import { PageKeys } from "./keys.ts";
import { keepListening } from "./lasting-listeners.ts";
import { Layer, whenRooted } from "./layer.ts";
import { watchLinks } from "./links.ts";
import { PageMenus } from "./menus.ts";
import { watchFloods } from "./message-floods.ts";
import { PageNotices } from "./notices.ts";
import { onPdfRead } from "./pdf-read.ts";
import { followPdfZoom } from "./pdf-zoom.ts";
import {
  type CallParts,
  type Deeds,
  type DeliveryPart,
  type HostOrder,
  obey,
  type PressedKey,
  type RelayReport,
} from "./relay-messages.ts";
import { restCaret } from "./resting-caret.ts";
import { followTrail, returnToPlace, tellScrollPlace } from "./scroll-place.ts";
import { PageViews } from "./views.ts";
import { watchWheel } from "./wheel-zoom.ts";

declare global {
  /** Installed by the host in this world alone. */
  function orvaneReport(text: string): void;
  function orvaneDeliver(part: string, ends: DeliveryPart["ends"]): void;
  function orvaneOrder(order: HostOrder): void;
  function orvaneFile(id: number): File | undefined;
  function orvaneOfferFile(name: string): HTMLInputElement;
  function orvaneCopyImage(): Promise<void>;
  function orvaneReplaceWord(replacement: string): void;
  function orvaneIsCalled(view: string): boolean;
  function orvaneTakeKeys(view?: string): readonly PressedKey[] | Promise<readonly PressedKey[]>;
  function orvaneEnter(): void;
  function orvaneLetFocusGo(times: number): void;
}

/** A page that has loaded may yet ask for what it shows. */
const WORDLESS_MS = 1000;

const BRIDGE_KEY = "ORVANE_BRIDGE_KEY";

function report(message: RelayReport): void {
  orvaneReport(JSON.stringify(message));
}

function connectPage(): void {
  const files = new Map<number, File>();
  let lastFile = 0;

  addEventListener(`${BRIDGE_KEY} call`, (event) => {
    // Between two worlds, each look at it makes a copy.
    const { text, files: handed } = (event as MessageEvent<CallParts>).data;
    const ids = handed.map((file) => {
      lastFile += 1;
      files.set(lastFile, file);
      return lastFile;
    });
    report({ kind: "call", text, files: ids });
  });
  globalThis.orvaneDeliver = (part, ends) => {
    const data: DeliveryPart = { part, ends };
    dispatchEvent(new MessageEvent(`${BRIDGE_KEY} answer`, { data }));
  };
  globalThis.orvaneFile = (id) => {
    const file = files.get(id);
    files.delete(id);
    return file;
  };
}

function watchWindow(): void {
  let last = "";
  const tellBounds = () => {
    const bounds = { x: screenX, y: screenY, width: outerWidth, height: outerHeight };
    const text = JSON.stringify(bounds);
    if (text !== last) report({ kind: "bounds", bounds });
    last = text;
  };
  let focused = false;
  const tellFocus = () => {
    if (document.hasFocus() === focused) return;
    focused = !focused;
    report({ kind: "focus", focused });
  };
  // A switch of the browser's has it raise the second.
  for (const change of ["resize", "move"]) addEventListener(change, tellBounds);
  addEventListener("focus", tellFocus);
  // Focus may only have gone into a frame of the page.
  addEventListener("blur", () => setTimeout(tellFocus));
  const onPress = ({ isTrusted }: Event) => isTrusted && report({ kind: "pressed", by: "mouse" });
  addEventListener("pointerdown", onPress, { capture: true });
  tellFocus();
  tellBounds();
  addEventListener("load", ({ timeStamp }) => {
    // What nobody sees is never painted, but can be ready all the same.
    const next = (step: () => void) =>
      document.hidden ? setTimeout(step, 50) : requestAnimationFrame(step);
    const look = () => {
      const hasWords = document.body?.textContent.trim() !== "";
      if (!hasWords && performance.now() - timeStamp < WORDLESS_MS) next(look);
      else next(() => report({ kind: "painted" }));
    };
    next(look);
  });
}

function serveWindow(): void {
  const layer = new Layer();
  const menus = new PageMenus(
    layer,
    (item) => report({ kind: "menuChosen", item, byAccelerator: false }),
    (isOpen) => report({ kind: "menuOpen", isOpen }),
  );
  const interrupt = (frame: HTMLIFrameElement) => {
    const view = views.nameOf(frame);
    // It would go on until the host has heard of it.
    if (view) views.close({ kind: "closeView", view });
    if (view) report({ kind: "interrupted", view });
    else frame.dispatchEvent(new Event(FRAME_INTERRUPTS));
  };
  const stop = (sender: Window) => {
    const inPage = [...document.querySelectorAll("iframe")];
    const frame =
      views.frameOf(sender) ?? inPage.find(({ contentWindow }) => contentWindow === sender);
    if (frame) interrupt(frame);
  };
  watchFloods(stop, (sender) => views.isStrange(sender));
  const views: PageViews = new PageViews((view) => report({ kind: "viewCalled", view }));
  const keys = new PageKeys(report, menus, views);
  const notices = new PageNotices(report);
  const dragged = new DraggedFile();
  const pointer = { x: 0, y: 0 };
  addEventListener(
    "pointerdown",
    ({ clientX, clientY }) => Object.assign(pointer, { x: clientX, y: clientY }),
    { capture: true },
  );
  connectPage();
  watchWindow();
  const letFocusGo = keepFocus(
    () => report({ kind: "activationEnded" }),
    (times) => report({ kind: "focusKept", times }),
    interrupt,
  );
  watchLinks(report);

  globalThis.orvaneOfferFile = (name) => dragged.offer(name);
  globalThis.orvaneCopyImage = copyClickedImage;
  globalThis.orvaneReplaceWord = replaceClickedWord;
  // News from before the press may still wait to be heard here, and come before this.
  globalThis.orvaneLetFocusGo = (times) =>
    void scheduler.postTask(() => letFocusGo(times), { priority: "background" });
  globalThis.orvaneIsCalled = (view) => {
    const isCalled = views.isCalled(view);
    if (isCalled) letFocusGo();
    return isCalled;
  };
  globalThis.orvaneTakeKeys = (view = "") => views.takeKeys(view);
  const deeds: Deeds<HostOrder> = {
    watchChord({ chord }) {
      keys.heldChord = chord;
    },
    watchKeys(order) {
      keys.watched = order;
    },
    watchContextMenu: () => watchContextMenu(report),
    listenedTo: ({ isListenedTo }) =>
      whenRooted(() => document.documentElement.toggleAttribute(LISTENED_TO, isListenedTo)),
    menuBar: ({ items }) => menus.showBar(items),
    menuKey: ({ key }) => menus.pressedInFrame(key),
    popup: ({ popup, items, x = pointer.x, y = pointer.y }) =>
      menus.popup(items, x, y, () => report({ kind: "popupClosed", popup })),
    dialog: ({ dialog, options }) =>
      showDialog(layer, options, (answer) => report({ kind: "dialogAnswered", dialog, ...answer })),
    notice: (order) => notices.show(order),
    closeNotice: (order) => notices.close(order),
    openView: (order) => views.open(order),
    viewReady: (order) => views.ready(order),
    placeView: (order) => views.place(order),
    zoomView: (order) => views.zoom(order),
    closeView: (order) => views.close(order),
    searchView: () => views.searched(),
  };
  globalThis.orvaneOrder = (order) => void obey(deeds, order);
}

function serveFrame(): void {
  const listenAgain = keepListening();
  // A key is let go of wherever the focus has gone meanwhile.
  const up = ({ isTrusted }: Event) => isTrusted && report({ kind: "keyUp" });
  addEventListener("keyup", up, { capture: true });
  endActivation(() => report({ kind: "activationEnded" }));
  keepPace();
  const keys = new PageKeys(report);
  // Strangers wrote this document, and its scripts can act a press or a click. As in a
  // browser, one press of the person's opens one link.
  let mayOpen = false;
  // Presses in a PDF go to a frame inside that of its viewer, which opens the links.
  const isPdfViewer = location.protocol === "chrome-extension:";
  const follow = (link: RelayReport) => {
    if (!isPdfViewer && !(mayOpen && navigator.userActivation.isActive)) return;
    mayOpen = false;
    report(link);
  };
  watchLinks(follow);
  if (window.parent === window.top) stayHere(follow);
  const isOfView = () => keys.escape !== undefined;
  watchWheel(isOfView, (step) => keys.escape?.isSearched && report({ kind: "zoom", step }));
  const zoomPdf = isPdfViewer ? followPdfZoom() : undefined;
  if (isPdfViewer) onPdfRead(() => report({ kind: "pdfRead" }));
  // The pages of a PDF are scrolled in that frame, too.
  const isPdf = [...location.ancestorOrigins].some((origin) =>
    origin.startsWith("chrome-extension:"),
  );
  const isOutermost = window.parent === window.top;
  const isScrolled = isPdf || (isOutermost && document.contentType !== "application/pdf");
  if (isScrolled) keys.goBack = followTrail(isPdf);
  if (isScrolled) tellScrollPlace((top) => report({ kind: "scrolled", top }), isPdf);
  for (const type of ["focus", "blur"])
    addEventListener(type, ({ isTrusted }) => {
      if (isTrusted) report({ kind: "focus", focused: type === "focus" });
    });
  const pressed = (by: "mouse" | "key") => (event: Event) => {
    if (!event.isTrusted) return;
    mayOpen = true;
    report({ kind: "pressed", by });
  };
  addEventListener("pointerdown", pressed("mouse"), { capture: true });
  addEventListener("keydown", pressed("key"), { capture: true });
  // What the browser's own menu offers can only fail here, but for what it does with text.
  addEventListener("contextmenu", (event) => {
    if (keys.escape || !isOnText(event)) event.preventDefault();
  });
  globalThis.orvaneEnter = () => {
    keys.holdKeys();
    // Only where the pages of a PDF have the focus can they be copied.
    (isPdf ? (document.embeds[0] as HTMLElement) : window).focus();
  };
  globalThis.orvaneTakeKeys = () => keys.takeLateKeys();
  globalThis.orvaneOrder = (order) => {
    if (order.kind === "watchChord") keys.heldChord = order.chord;
    if (order.kind === "watchKeys") keys.watched = order;
    if (order.kind === "watchEscape") keys.escape = order;
    if (order.kind === "menuOpen") keys.isMenuOpen = order.isOpen;
    if (order.kind === "scrollTo" && isScrolled) returnToPlace(order.top, isPdf);
    if (order.kind === "zoomPdf") zoomPdf?.(order.step);
    if (order.kind === "writtenAnew") listenAgain();
  };
}

/**
 * What a page of ours holds in a frame never leads itself elsewhere. The browser would put a
 * sign of its own in its place.
 */
function stayHere(follow: (link: RelayReport) => void): void {
  navigation.addEventListener("navigate", (event) => {
    const { url } = event.destination;
    const { origin, protocol } = new URL(url);
    if (origin === location.origin && protocol === location.protocol) return;
    event.preventDefault();
    follow({ kind: "link", url, newWindow: false });
  });
}

/**
 * Each step that a page takes within itself, such as to a new "#fragment", is work for the browser.
 * What is typed overtakes a click that waits behind it: the letters would go to where the focus was.
 * So the page waits, too. The browser answers this only once it is done with the steps before.
 */
function keepPace(): void {
  const wait = () => URL.revokeObjectURL(URL.createObjectURL(new Blob()));
  navigation.addEventListener("navigate", wait);
  // Pages without an origin, such as those in cards, hear of nothing else.
  addEventListener("hashchange", wait, { capture: true });
}

restCaret();
if (window === window.top) serveWindow();
else serveFrame();
