// What a route of the web interface is given, and what it answers, by the route's name.

import type {
  RouteAnswer,
  RouteParams,
  WebRouteName,
  WebRoutes,
} from "@orvane/protocol/web-routes";
import type { Call, Reply } from "../call.ts";
import type { Changes } from "../changes.ts";
import type { Given } from "../input.ts";

/** A request whose path has these identifiers. */
export interface WebRequest<Id extends string = never, Needs = unknown> {
  readonly call: Call<Needs>;
  /** Checked: the account belongs to it. "" when the request named none. */
  readonly workspaceId: string;
  readonly params: Readonly<Record<Id, string>>;
  readonly changes: Changes;
}

type Sent<Name extends WebRouteName, Key extends "query" | "body"> =
  WebRoutes[Name] extends Readonly<Partial<Record<Key, infer Fields>>>
    ? Given<NonNullable<Fields>>
    : never;

type RequestTo<Name extends WebRouteName, Needs> = WebRequest<keyof RouteParams<Name>, Needs> & {
  readonly query: Sent<Name, "query">;
  readonly body: Sent<Name, "body">;
};

/** One that lasts waits for programs, and makes its own transactions. */
type WebHandler<Name extends WebRouteName, Needs> =
  | ((request: RequestTo<Name, Needs>) => Reply<RouteAnswer<Name>>)
  | {
      readonly lasts: (
        request: Omit<RequestTo<Name, Needs>, "changes">,
      ) => Promise<Reply<RouteAnswer<Name>>>;
    };

/** The routes with what answers them, which names the services that it touches. */
export type WebHandlers<Needs = unknown> = {
  readonly [Name in WebRouteName]: WebHandler<Name, Needs>;
};
