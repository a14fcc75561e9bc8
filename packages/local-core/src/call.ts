// What an operation is given, and the three shapes that operations take.

import type { Changes } from "./changes.ts";
import type { LocalCore } from "./core.ts";
import type { Arguments } from "./input.ts";
import type { AccountRow } from "./store/rows.ts";
import type { Store } from "./store/store.ts";

export interface Call {
  readonly core: LocalCore;
  readonly store: Store;
  readonly windowId: string;
  /** Fails the call when nobody is signed in. */
  readonly account: AccountRow;
}

export type Query = (call: Call, args: Arguments) => unknown;
/** Runs inside one transaction. */
export type Command = (call: Call, args: Arguments, changes: Changes) => unknown;
/** Waits for files or people, and makes its own transactions. */
export type LastingCommand = (call: Call, args: Arguments) => Promise<unknown>;
