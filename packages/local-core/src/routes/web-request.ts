// What a route of the web interface is given, and what it answers, by the route's name.

import type {
  RouteAnswer,
  RouteParams,
  WebRouteName,
  WebRoutes,
} from "@orvane/protocol/web-routes";
import type { Call } from "../call.ts";
import type { Changes } from "../changes.ts";
import type { Given } from "../input.ts";

/** A request whose path has these identifiers. */
export interface WebRequest<Id extends string = never> {
  readonly call: Call;
  /** Checked: the account belongs to it. "" when the request named none. */
  readonly workspaceId: string;
  readonly params: Readonly<Record<Id, string>>;
  readonly changes: Changes;
}

type Sent<Name extends WebRouteName, Key extends "query" | "body"> =
  WebRoutes[Name] extends Readonly<Partial<Record<Key, infer Fields>>>
    ? Given<NonNullable<Fields>>
    : never;

type RequestTo<Name extends WebRouteName> = WebRequest<keyof RouteParams<Name>> & {
  readonly query: Sent<Name, "query">;
  readonly body: Sent<Name, "body">;
};

/** One that lasts waits for programs, and makes its own transactions. */
type WebHandler<Name extends WebRouteName> =
  | ((request: RequestTo<Name>) => RouteAnswer<Name>)
  | {
      readonly lasts: (request: Omit<RequestTo<Name>, "changes">) => Promise<RouteAnswer<Name>>;
    };

/** The routes with what answers them. */
export type WebHandlers = {
  readonly [Name in WebRouteName]: WebHandler<Name>;
};
