// Which route of the web interface a request means. Its path is taken apart once and compared with
// the routes' names; a segment in braces stands for an identifier.

import type { ApiRequest, WebRouteName } from "@orvane/protocol/web-routes";
import { fail } from "../failure.ts";
import { type Arguments, type Given, record, text } from "../input.ts";
import { routeNames } from "../reach.ts";

interface Route {
  readonly name: WebRouteName;
  readonly method: string;
  readonly segments: readonly string[];
  /** Fixed parts of the query, which tell two routes of one path apart. */
  readonly fixed: Arguments;
}

export const routes = routeNames.map((name): Route => {
  const [method = "", address = ""] = name.split(" /");
  const [path = "", query = ""] = address.split("?");
  return {
    name,
    method,
    segments: path.split("/"),
    fixed: Object.fromEntries(new URLSearchParams(query)),
  };
});

/** Lists of ids stand in some. */
const LONGEST_PATH = 100_000;

/** Decoded once. Anything that could mean another path than it says is refused. */
function readPath(path: string): { segments: string[]; query: Arguments } {
  const [, place = "", search = ""] = /^([^?]*)\??(.*)$/s.exec(path) ?? [];
  const refuse = () =>
    fail("validation", "invalid_path", "The path is not one of the web interface's");
  if (!place.startsWith("/api/") || path.length > LONGEST_PATH) refuse();
  try {
    const segments = place.slice(1).split("/").map(decodeURIComponent);
    const odd = segments.some(
      (part) => part === "" || part === "." || part === ".." || /[\\/\0]/.test(part),
    );
    return odd ? refuse() : { segments, query: Object.fromEntries(new URLSearchParams(search)) };
  } catch {
    return refuse();
  }
}

/** The identifiers of a path that is the route's. */
function match({ segments }: Route, given: readonly string[]): Record<string, string> | undefined {
  const rest = segments.at(-1) === "{path...}";
  if (rest ? given.length < segments.length : given.length !== segments.length) return undefined;
  const params: Record<string, string> = {};
  for (const [index, wanted] of segments.entries()) {
    if (wanted === "{path...}") return { ...params, path: given.slice(index).join("/") };
    const part = given[index] ?? "";
    if (wanted.startsWith("{")) params[wanted.slice(1, -1)] = part;
    else if (wanted !== part) return undefined;
  }
  return params;
}

interface Found {
  readonly route: Route;
  readonly params: Readonly<Record<string, string>>;
  readonly query: Arguments;
}

export function findRoute(args: Given<ApiRequest>, method: string): Found | undefined {
  const { segments, query: inPath } = readPath(text(args, "path"));
  const query = { ...inPath, ...record(args.query) };
  for (const route of routes) {
    const isMeant = Object.entries(route.fixed).every(
      ([name, value]) => `${query[name]}` === value,
    );
    const params = route.method === method && isMeant ? match(route, segments) : undefined;
    if (params) return { route, params, query };
  }
  return undefined;
}
