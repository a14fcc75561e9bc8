// What we use of the X11 client.

declare module "x11" {
  import type { EventEmitter } from "node:events";

  // Called on success too, with null, which is how grab learns that it has the key. Returning true
  // marks an error as dealt with, so the client doesn't emit it as an event.
  type Done = (error: Error | null) => boolean | undefined;
  // The error has to be looked at before the value is used.
  type Found<Value> = (error: Error | null, value: Value) => void;

  /** An event that tells of windows. */
  export interface XEvent {
    /**
     * X11Window tells events apart by this number, such as 16 for a window made and 17 for one
     * gone.
     */
    readonly type: number;
    readonly wid: number;
    /**
     * Client messages have it; for other events it is undefined.
     */
    readonly message_type?: number;
    /** The property that has changed. */
    readonly atom?: number;
    readonly width: number;
    /**
     * True for windows that bypass the window manager, such as menus. awaitNext passes them over.
     */
    readonly overrideRedirect: boolean;
  }

  export interface XClient extends EventEmitter {
    readonly display: {
      readonly screen: readonly { readonly root: number }[];
      /**
       * Both bounds are keys themselves, so there are last - first + 1 of them.
       */
      readonly min_keycode: number;
      readonly max_keycode: number;
    };
    GrabKey(
      window: number,
      ownerEvents: number,
      modifiers: number,
      key: number,
      pointerMode: number,
      keyboardMode: number,
      done: Done,
    ): void;
    /**
     * Here the key comes before the modifiers, in GrabKey after them. Both are numbers, so the
     * compiler won't notice a swap.
     */
    UngrabKey(window: number, key: number, modifiers: number): void;
    /**
     * The answer has one list for each key, beginning with first: the list at index 3 belongs to
     * key first + 3. Its first symbol is what the key types without Shift.
     */
    GetKeyboardMapping(
      first: number,
      count: number,
      done: Found<readonly (readonly number[])[]>,
    ): void;
    ChangeKeyboardMapping(first: number, symbolsPerKey: number, symbols: readonly number[]): void;
    /**
     * With onlyKnown, a name that the server hasn't met gives 0 and isn't added.
     */
    InternAtom(onlyKnown: boolean, name: string, done: Found<number>): void;
    AllocID(): number;
    CreateWindow(
      window: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      borderWidth: number,
      depth: number,
      kind: number,
      visual: number,
      attributes: object,
    ): void;
    GetGeometry(
      window: number,
      done: Found<{ readonly width: number; readonly height: number }>,
    ): void;
    TranslateCoordinates(
      from: number,
      to: number,
      x: number,
      y: number,
      done: Found<{ readonly destX: number; readonly destY: number }>,
    ): void;
    DestroyWindow(window: number): void;
    ResizeWindow(window: number, width: number, height: number): void;
    MapWindow(window: number): void;
    /**
     * The mask replaces this client's earlier one for the window, so 0 stops its events.
     */
    ChangeWindowAttributes(window: number, attributes: { readonly eventMask: number }): void;
    GetProperty(
      remove: 0 | 1,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      done: Found<{ readonly data: Buffer }>,
    ): void;
    /**
     * Mode 0 replaces the value, 2 appends to it. Text goes with 8 bits, lists of numbers with 32.
     */
    ChangeProperty(
      mode: 0 | 2,
      window: number,
      name: number,
      type: number,
      bits: 8 | 32,
      data: string | readonly number[],
    ): void;
    SendEvent(
      window: number,
      propagate: 0 | 1,
      eventMask: number,
      event: {
        readonly name: "ClientMessage";
        readonly wid: number;
        readonly format: 32;
        readonly message_type: number;
        readonly data: readonly number[];
      },
    ): void;
    // biome-ignore lint/suspicious/noExplicitAny: each extension has functions of its own
    require(extension: string, done: (error: Error | null, found: any) => void): void;
    terminate(): void;
  }

  const x11: {
    createClient(done: (error: Error | null, display: { readonly client: XClient }) => void): void;
  };
  export default x11;
}
