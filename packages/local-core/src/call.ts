// What an operation is given, and the three shapes that operations take.

import type { CoreCommands, CoreQueries } from "@orvane/protocol/core-operations";
import type { Done } from "@orvane/protocol/web-routes";
import type { Caller } from "./caller.ts";
import type { Changes } from "./changes.ts";
import type { CoreWith } from "./core-base.ts";
import type { Unchecked } from "./input.ts";
import type { AccountRow } from "./store/rows.ts";
import type { Store } from "./store/store.ts";

/** An operation's type names the services that it touches: it sees no others. */
export interface Call<Needs = unknown> {
  readonly core: CoreWith<Needs>;
  readonly store: Store;
  readonly caller: Caller;
  readonly windowId: string;
  /** Fails the call when nobody is signed in. */
  readonly account: AccountRow;
}

/** A table's answer; one that says nothing may be left out. */
type Reply<Answer> = Done extends Answer ? Answer | undefined : Answer;

export type Query<Name extends keyof CoreQueries, Needs = unknown> = (
  call: Call<Needs>,
  args: Unchecked<CoreQueries[Name]["params"]>,
) => CoreQueries[Name]["answer"];

/** Runs inside one transaction. */
export type Command<Name extends keyof CoreCommands, Needs = unknown> = (
  call: Call<Needs>,
  args: Unchecked<CoreCommands[Name]["params"]>,
  changes: Changes,
) => Reply<CoreCommands[Name]["answer"]>;

/** Waits for files or people, and makes its own transactions. */
export type LastingCommand<Name extends keyof CoreCommands, Needs = unknown> = (
  call: Call<Needs>,
  args: Unchecked<CoreCommands[Name]["params"]>,
) => Promise<CoreCommands[Name]["answer"]>;
