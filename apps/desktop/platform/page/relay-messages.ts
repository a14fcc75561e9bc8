// What the relay in a page and the host tell each other.

import type { ZoomStep } from "@orvane/protocol/zoom-keys";
import type { KeyChord } from "../accelerators.ts";
import type { ContextMenuRequest, MessageOptions, Rect, ViewOptions } from "../host.ts";

interface Message {
  readonly kind: string;
}

/** The report or order of this kind. */
export type OfKind<All extends Message, Kind extends All["kind"]> = Extract<
  All,
  { readonly kind: Kind }
>;

/** What is done for each kind of message. All others mean nothing there. */
export type Deeds<All extends Message, More extends readonly unknown[] = []> = {
  readonly [Kind in All["kind"]]?: (message: OfKind<All, Kind>, ...more: More) => void;
};

/** False when nothing is done for messages of its kind. */
export function obey<All extends Message, More extends readonly unknown[]>(
  deeds: Deeds<All, More>,
  message: All,
  ...more: More
): boolean {
  const deed = deeds[message.kind as All["kind"]] as
    | ((message: All, ...more: More) => void)
    | undefined;
  deed?.(message, ...more);
  return deed !== undefined;
}

export type RelayReport =
  | { readonly kind: "call"; readonly text: string; readonly files: readonly number[] }
  | { readonly kind: "bounds"; readonly bounds: Rect }
  | { readonly kind: "focus"; readonly focused: boolean }
  | { readonly kind: "painted" }
  | { readonly kind: "chordRepeated" }
  | { readonly kind: "keyUp" }
  /** The view is to have the focus, and then the keys that wait for it. */
  | { readonly kind: "viewCalled"; readonly view: string }
  /** No script in the window may do what needs a click or a key before. */
  | { readonly kind: "activationEnded" }
  /** The window keeps it until all frames have heard so. */
  | { readonly kind: "focusKept"; readonly times: number }
  | { readonly kind: "menuChosen"; readonly item: number; readonly byAccelerator: boolean }
  | { readonly kind: "pressed"; readonly by: "mouse" | "key" }
  | { readonly kind: "escape" }
  /** Of the view that the key was pressed in. */
  | { readonly kind: "zoom"; readonly step: ZoomStep }
  /** All pages of a PDF are there. */
  | { readonly kind: "pdfRead" }
  /** The browser's search bar opens, for a view. */
  | { readonly kind: "search" }
  /** How far a view's page is scrolled down; in PDFs that is a share of all pages. */
  | { readonly kind: "scrolled"; readonly top: number }
  /** The view sends more messages than anybody can read. */
  | { readonly kind: "interrupted"; readonly view: string }
  | { readonly kind: "link"; readonly url: string; readonly newWindow: boolean }
  | { readonly kind: "menuOpen"; readonly isOpen: boolean }
  /** Pressed in a frame, while a menu was open. */
  | { readonly kind: "menuKey"; readonly key: string }
  | { readonly kind: "popupClosed"; readonly popup: number }
  | {
      readonly kind: "notice";
      readonly notice: number;
      readonly event: "clicked" | "closed";
    }
  | {
      readonly kind: "contextMenu";
      readonly request: Omit<ContextMenuRequest, "can" | "misspelled" | "suggestions">;
      /** The one at that place in a text field. */
      readonly word: string;
    }
  | {
      readonly kind: "dialogAnswered";
      readonly dialog: number;
      readonly button: number;
      readonly checked: boolean;
    };

/** A key on its way into a view, as the browser's protocol names it. */
export interface PressedKey {
  readonly key: string;
  readonly code: string;
  readonly windowsVirtualKeyCode: number;
  readonly autoRepeat: boolean;
  readonly modifiers: number;
}

/**
 * Where keys lie that the host presses. On the left, a keyboard has only Shift and its like, which
 * nobody takes to a view or a menu.
 */
export const PRESSED_BY_HOST = 1;

export type HostOrder =
  | { readonly kind: "watchChord"; readonly chord: KeyChord }
  | {
      readonly kind: "watchKeys";
      readonly keys: readonly MenuKey[];
      /** Keys of the browser that would lead out of the application. */
      readonly blocked: readonly KeyChord[];
      /** With these, the browser searches what it shows. */
      readonly find: readonly KeyChord[];
    }
  | {
      readonly kind: "watchEscape";
      readonly use: ViewOptions["escape"];
      readonly isSearched: boolean;
    }
  /** The browser is about to search a view, and nothing around it. */
  | { readonly kind: "searchView" }
  /** Its page scrolls there, once it is that long. */
  | { readonly kind: "scrollTo"; readonly top: number }
  | { readonly kind: "watchContextMenu" }
  /** Whether a screen reader may tell the person what has the focus. */
  | { readonly kind: "listenedTo"; readonly isListenedTo: boolean }
  /** The page has begun to write its document anew. */
  | { readonly kind: "writtenAnew" }
  | { readonly kind: "menuBar"; readonly items: readonly DrawnMenuItem[] }
  /** Keys are the menu's until it is closed, in whichever frame they are pressed. */
  | { readonly kind: "menuOpen"; readonly isOpen: boolean }
  | { readonly kind: "menuKey"; readonly key: string }
  | {
      readonly kind: "popup";
      readonly popup: number;
      readonly items: readonly DrawnMenuItem[];
      readonly x?: number | undefined;
      readonly y?: number | undefined;
    }
  | { readonly kind: "dialog"; readonly dialog: number; readonly options: MessageOptions }
  | {
      readonly kind: "notice";
      readonly notice: number;
      readonly title: string;
      readonly body: string;
    }
  | { readonly kind: "closeNotice"; readonly notice: number }
  | {
      readonly kind: "openView";
      readonly view: string;
      readonly slot?: string | undefined;
      readonly url: string;
      readonly background: string;
      readonly content: ViewOptions["content"];
      /** The browser searches it. Viewers of ours do that themselves. */
      readonly isSearched: boolean;
    }
  /** Its page hears keys. */
  | { readonly kind: "viewReady"; readonly view: string }
  | {
      readonly kind: "placeView";
      readonly view: string;
      readonly bounds: Rect | null;
      readonly name: string | undefined;
    }
  | { readonly kind: "zoomView"; readonly view: string; readonly factor: number }
  /** The browser's viewer has a zoom of its own. */
  | { readonly kind: "zoomPdf"; readonly step: ZoomStep }
  | { readonly kind: "closeView"; readonly view: string };

/** A menu item as the page's layer draws it; its number goes back when it is chosen. */
export interface DrawnMenuItem {
  readonly item: number;
  readonly label: string;
  readonly keys: string;
  readonly enabled: boolean;
  readonly kind: "action" | "checkbox" | "separator";
  readonly checked: boolean;
  readonly submenu?: readonly DrawnMenuItem[];
}

export interface MenuKey {
  readonly item: number;
  readonly chord: KeyChord;
}

/** A page's call, inside the text of a "call" report. Without an id nobody waits for an answer. */
export interface PageCallText {
  readonly id?: number;
  readonly channel: string;
  readonly args: readonly unknown[];
}

/** How that text leaves the page. */
export interface CallParts {
  readonly text: string;
  readonly files: readonly File[];
}

export type HostDelivery =
  | { readonly kind: "answer"; readonly id: number; readonly value: unknown }
  | { readonly kind: "refusal"; readonly id: number; readonly message: string }
  | { readonly kind: "event"; readonly channel: string; readonly data: readonly unknown[] };

/** Long texts, and then the delivery that they belong to, come in parts that hold no page up. */
export interface DeliveryPart {
  readonly part: string;
  /** Tells what is complete with this part: one text, the whole delivery, or nothing yet. */
  readonly ends: "text" | "delivery" | null;
}
