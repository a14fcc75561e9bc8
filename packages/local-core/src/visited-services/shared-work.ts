// What is about a workspace, and so about its service when it has one. All else is about
// this computer, and its own core answers.

import type { CoreEventKind } from "@orvane/protocol/core-events";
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
  "conv.tellInSight",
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

/** What a service has to say about. All else is about this computer, and its own core's. */
export const isSharedNews: Readonly<Record<CoreEventKind, boolean>> = {
  auth_state_changed: false,
  window_wanted: false,
  invite_code_changed: false,
  language_changed: false,
  appearance_changed: false,
  person_moved: true,
  network_changed: false,
  shell_updated: true,
  host_status_changed: false,
  computer_status_changed: false,
  update_state_changed: false,
  navigate_to: false,
  badge_changed: true,
  files_moved: false,
  notification_due: true,
  notification_over: true,
  conversation_changed: true,
  preview_snapshot: true,
  draft_changed: true,
  outbox_changed: true,
  typed_changed: false,
  drafts_changed: false,
  inbox_changed: true,
  topics_changed: true,
  members_changed: true,
  agents_changed: true,
  billing_changed: true,
  speech_changed: true,
  connectors_changed: true,
  list_changed: true,
  work_changed: false,
  core_restarted: false,
  connected: false,
};
