// Views: foreign pages at a place inside a window's page. Each has an origin and a
// storage of its own that end with it, no permissions, no downloads, and no network
// but what its owner answers. `guest-rights.ts` in the protocol lists what else
// they may do.

import type { GuestKind } from "@orvane/protocol/guest-rights";
import type { HostRequest, HostResponse, Page, Rect } from "./host.ts";

export interface Views {
  create(options: ViewOptions): View;
}

export interface ViewOptions {
  /** The page that it lies over. The view ends with that page's document. */
  readonly owner: Page;
  /** A host name used by no other view, ever. It needs no address: `answer` stands for it. */
  readonly host: string;
  /** Names it where the owner's page gives it its place. */
  readonly slot?: string;
  /** A CSS colour behind the content. */
  readonly background: string;
  /** Tells what the content may do. */
  readonly content: Exclude<GuestKind, "card">;
  /**
   * "shared": the content sees the key too, and keeps it while one of its fields has the focus.
   * "offered": content of our own gets this key and those of the menu first, and leaves to
   * the owner what it doesn't answer.
   */
  readonly escape: "taken" | "shared" | "offered";
  /**
   * Every https request of the view, its frames and workers, to whatever host. All
   * other requests are refused before this.
   */
  answer(request: HostRequest): Promise<HostResponse>;
}

export interface View {
  /** Starts its process with an empty page. The next page comes where this one has loaded. */
  prepare(): Promise<void>;
  /**
   * Settles when the page at this path of the view's host has loaded or failed to. Another
   * background takes the place of the first.
   */
  load(path: string, background?: string): Promise<void>;
  /**
   * The bounds are the owner's own pixels, whatever its zoom, and the name is what the view
   * is called there. Null hides the view.
   */
  place(bounds: Rect | null, name?: string): void;
  hasFocus(): boolean;
  /** A data URL, or null when there is nothing to see. */
  capture(format: "png" | "jpeg"): Promise<string | null>;
  close(): void;
  /** Closes it whatever its scripts are busy with, and tells `onGone` why. */
  end(reason: string): void;
  isClosed(): boolean;
  /**
   * It crashed, or was ended: by its owner, for more memory than a view may have, for not
   * answering, or because it "interrupts" whoever works beside it.
   */
  onGone(callback: (reason: string) => void): void;
  onInput(callback: (kind: "mouseDown" | "keyDown") => void): void;
  /** Called for the key without modifiers, and as `escape` says. */
  onEscape(callback: () => void): void;
  /** Where the reader of the content has scrolled to, from its top. */
  onScroll(callback: (top: number) => void): void;
  /** Takes the reader there, once the content is that long. */
  scrollTo(top: number): void;
  /** The content wants to lead elsewhere, in place or in a new window. It never does. */
  onLink(callback: (url: string) => void): void;
  /** The download itself never happens. */
  onDownload(
    callback: (download: { readonly url: string; readonly suggestedName: string }) => void,
  ): void;
}
