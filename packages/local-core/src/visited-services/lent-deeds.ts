// What agents did on this computer for a service's workspaces, each with its person's yes. Groups
// keep the answers alone, and a yes that was given ahead shows nowhere else.

import { cutText } from "@orvane/protocol/cut-text";
import type { WorkOrder } from "@orvane/protocol/records/computer-work";
import type { ComputerDeed } from "@orvane/protocol/records/computers";
import type { Store } from "../store/store.ts";
import type { ComputerWish } from "../teammates/wish.ts";

const MOST_KEPT = 100;
const LONGEST = 5000;

type Asker = Pick<WorkOrder, "computerId" | "agentName" | "askedBy" | "askedInName">;

/** What a wish is about, in one text. */
export function subjectOf({ tool, input }: Pick<ComputerWish, "tool" | "input">): string {
  const { account, command, path, more } = input;
  const call = account ? `${account}: ${input.tool}` : undefined;
  return String(command ?? path ?? call ?? JSON.stringify(more ?? tool));
}

export function noteDeed(store: Store, asker: Asker, wish: ComputerWish): void {
  store.insert("lent_deeds", {
    computer_id: asker.computerId,
    agent: asker.agentName,
    tool: wish.tool,
    what: cutText(subjectOf(wish), LONGEST),
    asked_by: asker.askedBy ?? "",
    asked_in: asker.askedInName ?? "",
    created_at: Date.now(),
  });
  store.run(
    `DELETE FROM lent_deeds WHERE computer_id = @computer AND id <= (
       SELECT id FROM lent_deeds WHERE computer_id = @computer ORDER BY id DESC LIMIT 1 OFFSET @most)`,
    { computer: asker.computerId, most: MOST_KEPT },
  );
}

/** The latest first. */
export const deedsOn = (store: Store, computerId: string): ComputerDeed[] =>
  store.all(
    `SELECT id, agent, tool, what, asked_by, asked_in, created_at AS at FROM lent_deeds
     WHERE computer_id = ? ORDER BY id DESC`,
    computerId,
  );
