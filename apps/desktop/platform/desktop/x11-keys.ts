// System-wide keys under X11. The server gives each chord to one program only, so a
// refusal means that another one has it.

import type { XClient } from "x11";
import { parseAccelerator } from "../accelerators.ts";
import type { GlobalKeys, Rect } from "../host.ts";
import { connectDisplay, placeInUse, rootOf } from "./x11-display.ts";

const SHIFT = 1;
const CONTROL = 4;
const ALT = 8;
const SUPER = 64;
/** Caps lock and number lock change nothing about a chord. */
const locks = [0, 2, 16, 18];
const ASYNC = 1;

/** The protocol's numbers of keys; those of Latin characters are their code points. */
const keySymbols: Readonly<Record<string, number>> = {
  Space: 0x20,
  Up: 0xff52,
  Down: 0xff54,
  Left: 0xff51,
  Right: 0xff53,
};

/** The server numbers the keys from 10 on, row by row. So they are on an American keyboard. */
const keyRows = "1234567890-=  QWERTYUIOP[]  ASDFGHJKL;'` \\ZXCVBNM,./";

interface KeyEvent {
  readonly name: string;
  readonly keycode: number;
  readonly buttons: number;
  /** The server's clock. */
  readonly time: number;
}

interface Grab {
  readonly modifiers: number;
  readonly key: number;
  readonly callback: () => void;
}

export class X11Keys implements GlobalKeys {
  #client: Promise<XClient> | undefined;
  readonly #grabs = new Map<string, Grab>();
  #releasedAt: number | undefined;

  /** Told ahead of a chord where the person is, be it in another program. */
  readonly #onPlace: (place: Rect) => void;

  constructor(onPlace: (place: Rect) => void = () => undefined) {
    this.#onPlace = onPlace;
  }

  async register(accelerator: string, callback: () => void): Promise<boolean> {
    try {
      const client = await this.#connect();
      const { key: name, ctrl, alt, shift, meta } = parseAccelerator(accelerator, "linux");
      const key = await keyCode(client, name);
      if (key === undefined) return false;
      const modifiers =
        (shift ? SHIFT : 0) | (ctrl ? CONTROL : 0) | (alt ? ALT : 0) | (meta ? SUPER : 0);
      const taken = await Promise.all(locks.map((lock) => grab(client, modifiers | lock, key)));
      const isOurs = taken.every(Boolean);
      if (isOurs) this.#grabs.set(accelerator, { modifiers, key, callback });
      else this.#release(client, { modifiers, key });
      return isOurs;
    } catch (error) {
      console.warn("[Desktop] no system-wide keys:", error);
      return false;
    }
  }

  unregister(accelerator: string): void {
    const grab = this.#grabs.get(accelerator);
    this.#grabs.delete(accelerator);
    if (grab) void this.#client?.then((client) => this.#release(client, grab));
  }

  unregisterAll(): void {
    for (const accelerator of [...this.#grabs.keys()]) this.unregister(accelerator);
  }

  #release(client: XClient, { modifiers, key }: Omit<Grab, "callback">): void {
    for (const lock of locks) client.UngrabKey(rootOf(client), key, modifiers | lock);
  }

  #connect(): Promise<XClient> {
    this.#client ??= connectDisplay().then((client) => {
      client.on("event", (event: KeyEvent) => {
        if (event.name === "KeyRelease") this.#releasedAt = event.time;
        // A held key is let go and pressed again in the same moment.
        else if (event.name === "KeyPress" && event.time !== this.#releasedAt)
          void this.#pressed(client, event);
      });
      return client;
    });
    this.#client.catch(() => {
      this.#client = undefined;
    });
    return this.#client;
  }

  async #pressed(client: XClient, { keycode: key, buttons: state }: KeyEvent): Promise<void> {
    const place = await placeInUse(client);
    if (place) this.#onPlace(place);
    const held = state & (SHIFT | CONTROL | ALT | SUPER);
    for (const grab of this.#grabs.values()) {
      if (grab.key === key && grab.modifiers === held) grab.callback();
    }
  }
}

function grab(client: XClient, modifiers: number, key: number): Promise<boolean> {
  return new Promise((resolve) => {
    client.GrabKey(rootOf(client), 0, modifiers, key, ASYNC, ASYNC, (error) => {
      resolve(!error);
      return true;
    });
  });
}

/** Chords name digits and marks by their place, and letters where no key types them. */
async function keyCode(client: XClient, name: string): Promise<number | undefined> {
  const place = keyRows.includes(name) ? 10 + keyRows.indexOf(name) : undefined;
  if (place !== undefined && !/[A-Z]/.test(name)) return place;
  const { min_keycode: first, max_keycode: last } = client.display;
  const symbol = /^F\d+$/.test(name)
    ? 0xffbd + Number(name.slice(1))
    : (keySymbols[name] ?? name.toLowerCase().codePointAt(0));
  const keys = await new Promise<readonly (readonly number[])[]>((resolve, reject) => {
    client.GetKeyboardMapping(first, last - first + 1, (error, found) =>
      error ? reject(error) : resolve(found),
    );
  });
  const index = keys.findIndex((symbols) => symbols[0] === symbol);
  return index < 0 ? place : first + index;
}
