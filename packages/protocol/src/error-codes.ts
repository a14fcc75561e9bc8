// Every reason for which the core refuses something: those that the tables name for an
// operation or route, and those that any of them may give.

import type { CoreCommands } from "./core-operations.ts";
import type { RouteErrors, WebRouteName } from "./web-routes.ts";

type CommandErrors<Name extends keyof CoreCommands> = CoreCommands[Name] extends {
  readonly errors: infer Code extends string;
}
  ? Code
  : never;

type AnywhereErrors =
  | "signed_out"
  | "account_changed"
  | "reauth_required"
  | "offline"
  | "disk_full"
  | "forbidden"
  | "not_found"
  | "invalid_argument"
  | "invalid_path"
  | "unknown_operation";

export type CoreErrorCode =
  | AnywhereErrors
  | { [Name in WebRouteName]: RouteErrors<Name> }[WebRouteName]
  | { [Name in keyof CoreCommands]: CommandErrors<Name> }[keyof CoreCommands];
