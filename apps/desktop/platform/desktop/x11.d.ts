// What we use of the X11 client.

declare module "x11" {
  import type { EventEmitter } from "node:events";

  type Done = (error: Error | null) => boolean | undefined;

  export interface XClient extends EventEmitter {
    readonly display: {
      readonly screen: readonly { readonly root: number }[];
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
    UngrabKey(window: number, key: number, modifiers: number): void;
    GetKeyboardMapping(
      first: number,
      count: number,
      done: (error: Error | null, keys: readonly (readonly number[])[]) => void,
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
