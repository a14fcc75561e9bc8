// Windows of the browser under X11, caught between their making and the window manager,
// which then shows them as we want them: unseen until their page is ready, without a
// frame, above the others. The browser itself knows none of that.

import type { XClient, XEvent } from "x11";
import type { WindowOptions } from "../host.ts";
import { WINDOW_CLASS } from "./window-class.ts";
import { atomOf, connectDisplay, propertyOf, rootOf } from "./x11-display.ts";

type Look = Pick<WindowOptions, "frame" | "alwaysOnTop" | "skipTaskbar" | "startsHidden"> & {
  /** Tiling desktops give each window a part of the screen, unless it says that it is a helper. */
  readonly isHelper?: boolean;
  /** Somebody types in another window of ours, and does so until this one can take it. */
  readonly waitsForKeys?: boolean;
  /** Whether that person has gone on to another program meanwhile, which then keeps the keys. */
  readonly isLeft?: () => boolean;
};

const ATOM = 4;
const CARDINAL = 6;
const CREATED = 16;
const GONE = 17;
const UNMAPPED = 18;
const MAPPED = 19;
const CHANGED = 28;
const OF_ITSELF = 0x20000;
const OF_PROPERTIES = 0x400000;
const OF_CHILDREN = 0x80000;
const WINDOW_MANAGER = 0x180000;
const FRAME = "_MOTIF_WM_HINTS";
const ABOVE = "_NET_WM_STATE_ABOVE";
const BELOW = "_NET_WM_STATE_BELOW";
const REMOVE = 0;
const ADD = 1;
const APPEND = 2;
const FOR_THE_PERSON = 2;
const EVERY_WORKSPACE = 0xffffffff;
/** Menus and helpers are smaller. */
const LEAST_SIZE = 200;
/** A page that isn't ready by then may never be. Its window shows all the same, without the keys. */
const LATEST_MS = 5000;

const followsNoWindow = () => /\b(?:MATE|LXDE|LXQt)\b/.test(process.env.XDG_CURRENT_DESKTOP ?? "");

export class X11Window {
  #window: number | undefined;
  #isRevealed = false;
  /** One that starts hidden has been minimized, or is wanted. */
  #isSettled = false;
  #latest: NodeJS.Timeout | undefined;

  readonly #client: XClient;
  readonly #look: Look;

  private constructor(client: XClient, look: Look) {
    this.#client = client;
    this.#look = look;
  }

  /** Resolves once it listens: the next large window of this process is the one. */
  static async awaitNext(processId: number, look: Look): Promise<X11Window> {
    const client = await connectDisplay();
    const next = new X11Window(client, look);
    const frame = await next.#atom(FRAME);
    client.on("event", ({ type, wid, atom, overrideRedirect, width }: XEvent) => {
      if (type === CREATED && !overrideRedirect && width >= LEAST_SIZE)
        next
          .#found(wid, processId)
          .catch((error) => console.warn("[Windows] a plain window:", error));
      if (wid !== next.#window) return;
      if (type === GONE) next.#end();
      if (type === MAPPED) next.#takenOver(wid).catch(() => undefined);
      if (type === UNMAPPED) next.settle().catch(() => undefined);
      // The browser gives its windows a frame whenever the desktop turns dark or light.
      if (type === CHANGED && atom === frame) void next.#takeFrame(wid);
    });
    client.ChangeWindowAttributes(rootOf(client), { eventMask: OF_CHILDREN });
    // The answer tells that the order before it was heard.
    await propertyOf(client, rootOf(client), await next.#atom("_NET_WM_PID"));
    return next;
  }

  /** Shows it, dressed once more: the browser has its own say while it makes a window. */
  async reveal(): Promise<void> {
    clearTimeout(this.#latest);
    if (this.#isRevealed) return;
    this.#isRevealed = true;
    if (this.#window !== undefined) {
      await this.#show(this.#window);
      await this.#giveKeys(this.#window);
    }
    const isKept = this.#look.frame === false || followsNoWindow();
    if (this.#window === undefined || !isKept) this.#end();
  }

  /** Brings it to the workspace that is in use, where the desktop wouldn't go to that of the window. */
  async comeHere(): Promise<void> {
    if (this.#window === undefined || this.#look.alwaysOnTop || !followsNoWindow()) return;
    const inUse = await this.#atom("_NET_CURRENT_DESKTOP");
    const workspace = await propertyOf(this.#client, rootOf(this.#client), inUse);
    const own = await propertyOf(this.#client, this.#window, await this.#atom("_NET_WM_DESKTOP"));
    const isEverywhere = own.equals(Buffer.alloc(4, 0xff));
    if (workspace.length < 4 || isEverywhere) return;
    const wish = [workspace.readUInt32LE(0), FOR_THE_PERSON, 0, 0, 0];
    await this.#ask(this.#window, "_NET_WM_DESKTOP", wish);
    await this.#ask(this.#window, "_NET_ACTIVE_WINDOW", [FOR_THE_PERSON, 0, 0, 0, 0]);
  }

  /** From then on, one that started hidden belongs above the others. */
  async settle(): Promise<void> {
    if (!this.#look.startsHidden || this.#isSettled) return;
    this.#isSettled = true;
    if (this.#window !== undefined) await this.#askForStates(this.#window);
  }

  #end(): void {
    clearTimeout(this.#latest);
    this.#isRevealed = true;
    this.#window = undefined;
    this.#client.terminate();
  }

  async #show(window: number): Promise<void> {
    await this.#takeKeys(window, true);
    await this.#dress(window);
    await this.#askForStates(window);
    if (this.#look.frame === false) await this.#fillFrame(window);
    await this.#setOpacity(window, 0xffffffff);
  }

  async #giveKeys(window: number): Promise<void> {
    if (this.#look.waitsForKeys && this.#look.isLeft?.() !== true)
      await this.#ask(window, "_NET_ACTIVE_WINDOW", [FOR_THE_PERSON, 0, 0, 0, 0]);
    // The answer to one more question says that all before it has arrived.
    await this.#atom("_NET_WM_STATE");
  }

  /**
   * The window manager has it, with what the browser wrote over our wishes: they are told once more
   * when it shows. Its name is the address of its page until that has one. MATE leaves the frame that
   * it made meanwhile in sight unless it hears of the opacity again.
   */
  async #takenOver(window: number): Promise<void> {
    if (!this.#isRevealed) {
      await this.#setOpacity(window, 0);
      const [name, type] = [await this.#atom("_NET_WM_NAME"), await this.#atom("UTF8_STRING")];
      this.#client.ChangeProperty(0, window, name, type, 8, WINDOW_CLASS);
    }
    await this.#askForStates(window);
  }

  async #askForStates(window: number): Promise<void> {
    if (this.#isSettled)
      await this.#ask(window, "_NET_WM_STATE", [REMOVE, await this.#atom(BELOW), 0, 1, 0]);
    for (const state of this.#states)
      await this.#ask(window, "_NET_WM_STATE", [ADD, await this.#atom(state), 0, 1, 0]);
    // What is called from anywhere comes up on the workspace that is in use.
    if (this.#look.alwaysOnTop)
      await this.#ask(window, "_NET_WM_DESKTOP", [EVERY_WORKSPACE, FOR_THE_PERSON, 0, 0, 0]);
  }

  /** A wish to the window manager, which knows the window already. */
  async #ask(window: number, wish: string, data: readonly number[]): Promise<void> {
    this.#client.SendEvent(rootOf(this.#client), 0, WINDOW_MANAGER, {
      name: "ClientMessage",
      wid: window,
      format: 32,
      message_type: await this.#atom(wish),
      data,
    });
  }

  async #found(window: number, processId: number): Promise<void> {
    if ((await this.#ownerOf(window)) !== processId || !this.#isAwaited) return;
    this.#window = window;
    const ofFrame = this.#look.frame === false ? OF_PROPERTIES : 0;
    this.#client.ChangeWindowAttributes(window, { eventMask: OF_ITSELF | ofFrame });
    // What becomes of all others is no longer of interest.
    this.#client.ChangeWindowAttributes(rootOf(this.#client), { eventMask: 0 });
    this.#latest = setTimeout(() => void this.#show(window), LATEST_MS).unref();
    await this.#takeKeys(window, false);
    await this.#setOpacity(window, 0);
    await this.#dress(window);
    const states = await Promise.all(this.#states.map((state) => this.#atom(state)));
    if (states.length > 0)
      this.#client.ChangeProperty(0, window, await this.#atom("_NET_WM_STATE"), ATOM, 32, states);
  }

  get #isAwaited(): boolean {
    return this.#window === undefined && !this.#isRevealed;
  }

  /** Programs put their name on a window right after they have made it. */
  async #ownerOf(window: number): Promise<number | undefined> {
    const name = await this.#atom("_NET_WM_PID");
    while (this.#isAwaited) {
      const owner = await propertyOf(this.#client, window, name);
      if (owner.length >= 4) return owner.readUInt32LE(0);
      await new Promise((resolve) => setTimeout(resolve, 5));
    }
    return undefined;
  }

  get #states(): readonly string[] {
    const { alwaysOnTop, skipTaskbar, startsHidden } = this.#look;
    // The browser minimizes a new window late. Over others, it would take their clicks until then.
    const layer = startsHidden && !this.#isSettled ? BELOW : alwaysOnTop && ABOVE;
    return [
      ...(layer ? [layer] : []),
      ...(skipTaskbar ? ["_NET_WM_STATE_SKIP_TASKBAR", "_NET_WM_STATE_SKIP_PAGER"] : []),
    ];
  }

  /** The browser asks for the focus with every new window, also one that nobody waits for. */
  async #takeKeys(window: number, takes: boolean): Promise<void> {
    const { startsHidden, waitsForKeys } = this.#look;
    if (!startsHidden && !waitsForKeys) return;
    const hints = await this.#atom("WM_HINTS");
    // The first field says that the next two count: whether it takes keys, and if it begins as an icon.
    const told = [3, Number(takes), startsHidden ? 3 : 1, 0, 0, 0, 0, 0, 0];
    this.#client.ChangeProperty(0, window, hints, hints, 32, told);
    if (takes) return;
    // i3 gives the keys to every window but those that want to take the focus by themselves. MATE
    // and its relatives give them to the frame of any other, where they are lost.
    const [protocols = 0, takeFocus = 0] = await Promise.all(
      ["WM_PROTOCOLS", "WM_TAKE_FOCUS"].map((name) => this.#atom(name)),
    );
    this.#client.ChangeProperty(APPEND, window, protocols, ATOM, 32, [takeFocus]);
  }

  async #dress(window: number): Promise<void> {
    if (this.#look.isHelper) {
      const [name, type] = await Promise.all(
        ["_NET_WM_WINDOW_TYPE", "_NET_WM_WINDOW_TYPE_UTILITY"].map((kind) => this.#atom(kind)),
      );
      this.#client.ChangeProperty(0, window, name ?? 0, ATOM, 32, [type ?? 0]);
    }
    if (this.#look.frame === false) await this.#takeFrame(window);
  }

  async #takeFrame(window: number): Promise<void> {
    const hints = await this.#atom(FRAME);
    const now = await propertyOf(this.#client, window, hints);
    // Only the second field counts, and it says: no decorations.
    if (now.length < 12 || now.readUInt32LE(8) !== 0)
      this.#client.ChangeProperty(0, window, hints, hints, 32, [2, 0, 0, 0, 0]);
  }

  /** i3 leaves a black strip where its frame was until the window asks for its size. */
  #fillFrame(window: number): Promise<void> {
    return new Promise((resolve) =>
      this.#client.GetGeometry(window, (error, size) => {
        if (!error) this.#client.ResizeWindow(window, size.width, size.height);
        resolve();
      }),
    );
  }

  /** This is of use where the desktop draws windows over each other. */
  async #setOpacity(window: number, opacity: number): Promise<void> {
    const name = await this.#atom("_NET_WM_WINDOW_OPACITY");
    this.#client.ChangeProperty(0, window, name, CARDINAL, 32, [opacity]);
  }

  #atom(name: string): Promise<number> {
    return atomOf(this.#client, name);
  }
}
