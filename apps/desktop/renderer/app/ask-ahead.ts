// A window's first questions go out before the rest of its program is made ready, so that it begins
// with what it shows.

import type { BootstrapData } from "@orvane/protocol/records/workspace";
import { askForWindow, bootstrapSpec, placeIn, preloadQueries } from "../data/preload.ts";
import { CoreBridgeClient } from "../data/transport.ts";
import { type Typed, typedTextsOf } from "../data/typed-texts.ts";
import { readLaunchQuery } from "./launch-query.ts";

export const core = new CoreBridgeClient();

const SLOWEST_MS = 10_000;

async function askAhead(): Promise<void> {
  const { surface, accountKey, ...asked } = readLaunchQuery();
  const typed = typedTextsOf(core);
  // The window asks this for as long as it is open.
  const { ready, data } = preloadQueries(core, "", [bootstrapSpec], SLOWEST_MS);
  await Promise.all([ready, typed.whenRead]);
  const { active_account_key: account, shell } = (data(0) ?? {}) as Partial<BootstrapData>;
  const workspaceId = asked.workspaceId || shell?.active_workspace_id;
  // The page of another account says only that.
  const isOwn = account && (accountKey === null || accountKey === account);
  if (!isOwn || !workspaceId || surface === "quick-ask") return;
  const last: Typed = typed.read(account, placeIn(workspaceId));
  const conversation = asked.convStreamId ?? last.convStreamId ?? null;
  askForWindow(core, account, surface, workspaceId, conversation);
}

void askAhead();
