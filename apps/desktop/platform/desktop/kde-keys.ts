// KDE's own service for system-wide keys. Its portal gives what that service knows already,
// and opens the desktop's settings over us for everything else.

import { parseAccelerator } from "../accelerators.ts";
import type { MessageBus } from "./message-bus.ts";

const NO_AUTO_START = 2;
/** In place of what the service has kept for a shortcut. */
const AS_TOLD = 2 | 4;

const service = {
  destination: "org.kde.kglobalaccel",
  path: "/kglobalaccel",
  interface: "org.kde.KGlobalAccel",
  /** Other desktops needn't start it for us. */
  flags: NO_AUTO_START,
} as const;

/** Keys that are no characters. */
const numbers = new Map<string, number>([
  ["Space", 0x20],
  ["Left", 0x1000012],
  ["Up", 0x1000013],
  ["Right", 0x1000014],
  ["Down", 0x1000015],
  ...Array.from({ length: 12 }, (_, at) => [`F${at + 1}`, 0x1000030 + at] as const),
]);

/** Up to four chords, pressed one after the other. */
type Keys = readonly [chords: readonly number[]];

export interface KdeShortcut {
  /** The application's desktop entry, and its name. */
  readonly owner: readonly [id: string, name: string];
  /** The name by which Plasma 5 knew the owner. What it gave stays taken in Plasma 6. */
  readonly formerOwner: string;
  readonly accelerator: string;
  readonly purpose: string;
}

/** Keeps the keys that the person chose for it earlier. False on other desktops. */
export async function tellKde(
  bus: MessageBus,
  { owner: [id, name], formerOwner, accelerator, purpose }: KdeShortcut,
): Promise<boolean> {
  const call = (member: string, signature: string, body: readonly unknown[]) =>
    bus.call({ ...service, member, signature, body });
  const shortcut = [id, accelerator, name, purpose];
  try {
    await call("doRegister", "as", [shortcut]);
  } catch {
    return false;
  }
  const forget = async (owner: string, kept?: string) => {
    const all = (await call("allActionsForComponent", "as", [[owner, "", "", ""]])) as string[][];
    for (const [, earlier] of all)
      if (earlier !== kept) await call("unregister", "ss", [owner, earlier]);
  };
  const former = (await call("shortcutKeys", "as", [[formerOwner, accelerator, "", ""]])) as Keys[];
  const isMoving = former.some(([[key]]) => key !== 0);
  await forget(formerOwner);
  const keys = isMoving ? former : [[[keyNumber(accelerator), 0, 0, 0]]];
  await call("setShortcutKeys", "asa(ai)u", [shortcut, keys, isMoving ? AS_TOLD : 0]);
  // The portal would listen for our earlier chords, too, and nobody else would hear them.
  await forget(id, accelerator);
  return true;
}

function keyNumber(accelerator: string): number {
  const { key, ctrl, alt, shift, meta } = parseAccelerator(accelerator, "linux");
  const held =
    (shift ? 0x2000000 : 0) |
    (ctrl ? 0x4000000 : 0) |
    (alt ? 0x8000000 : 0) |
    (meta ? 0x10000000 : 0);
  return held | (numbers.get(key) ?? key.charCodeAt(0));
}
