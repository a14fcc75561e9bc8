// What is about a workspace, and so about its service when it has one. All else is about
// this computer, and its own core answers.

import type { CoreCommands, CoreQueries } from "@orvane/protocol/core-operations";
import type { Arguments } from "../input.ts";
import { sharedCommands, sharedQueries, sharedRoutes } from "../reach.ts";
import { findRoute } from "../routes/find-route.ts";

/** Services don't offer them: the account's stand-in knows how. */
const byStandIn: ReadonlySet<string> = new Set<keyof CoreCommands | keyof CoreQueries>([
  "drafts.get",
  "conv.stageAttachment",
  "conv.retryStagedAttachment",
]);

/** This computer is told first, and tells all services. */
const byThisComputer: ReadonlySet<string> = new Set<keyof CoreCommands>([
  "settings.setAppearance",
  "settings.setTimeZone",
]);

export function isSharedQuery(name: string, args: Arguments): boolean {
  if (name === "api.request") return isSharedRoute(args, "GET");
  return sharedQueries.has(name) || byStandIn.has(name);
}

export function isSharedCommand(name: string, args: Arguments): boolean {
  if (byThisComputer.has(name)) return false;
  if (name !== "api.request") return sharedCommands.has(name) || byStandIn.has(name);
  return isSharedRoute(args, String(args.method));
}

function isSharedRoute(args: Arguments, method: string): boolean {
  const found = findRoute(args, method);
  return found !== undefined && sharedRoutes.has(found.route.name);
}
