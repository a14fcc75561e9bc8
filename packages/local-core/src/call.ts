// What an operation is given, and the three shapes that operations take.

import type { CoreCommands, CoreQueries } from "@orvane/protocol/core-operations";
import type { Done } from "@orvane/protocol/web-routes";
import type { Caller } from "./caller.ts";
import type { Changes } from "./changes.ts";
import type { CoreWith } from "./core-base.ts";
import type { Given } from "./input.ts";
import type { AccountRow } from "./store/rows.ts";
import type { Store } from "./store/store.ts";

/**
 * What an operation is given. Its type names the services that it touches, and it sees no
 * others.
 */
export interface Call<Needs = unknown> {
  readonly core: CoreWith<Needs>;
  readonly store: Store;
  readonly caller: Caller;
  readonly windowId: string;
  /** Names who acts, also where that is an account at a service. Empty when nobody is signed in. */
  readonly accountKey: string;
  /** Reading this fails the call when nobody is signed in. */
  readonly account: AccountRow;
}

/**
 * What an operation or a route has to give back, according to its table. One that says nothing may
 * leave it out.
 */
export type Reply<Answer> = Done extends Answer ? Answer | undefined : Answer;

export type Query<Name extends keyof CoreQueries, Needs = unknown> = (
  call: Call<Needs>,
  args: Given<CoreQueries[Name]["params"]>,
) => CoreQueries[Name]["answer"];

/** A change, which runs inside one transaction. */
export type Command<Name extends keyof CoreCommands, Needs = unknown> = (
  call: Call<Needs>,
  args: Given<CoreCommands[Name]["params"]>,
  changes: Changes,
) => Reply<CoreCommands[Name]["answer"]>;

/** A command that waits for files or people. It makes its own transactions. */
export type LastingCommand<Name extends keyof CoreCommands, Needs = unknown> = (
  call: Call<Needs>,
  args: Given<CoreCommands[Name]["params"]>,
) => Promise<Reply<CoreCommands[Name]["answer"]>>;
