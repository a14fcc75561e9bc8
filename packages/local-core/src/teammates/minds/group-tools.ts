// What a model says in a group, on behalf of the person that it talks with alone.

import { readName } from "@orvane/protocol/names";
import type { CoreBase } from "../../core-base.ts";
import type { GroupRow } from "../../store/rows.ts";
import type { Store } from "../../store/store.ts";
import { groupsOf } from "../../workspace/groups.ts";
import { isAskedByPerson } from "../asker.ts";
import { readersOf } from "../group-posts.ts";
import { plainName } from "../names.ts";
import type { MadeThings } from "./made-things.ts";
import type { Task } from "./mind.ts";
import { type Beyond, done, type OwnTool, record, text } from "./tool-schema.ts";

const MOST_POSTS = 3;
const MOST_NAMES = 40;

export function posting(core: CoreBase, task: Task, made: MadeThings, beyond: Beyond): OwnTool[] {
  // Where no person asked, the model doesn't get the tool at all.
  if (!isAskedByPerson(core.store, task)) return [];
  return [
    {
      name: "post_in_group",
      description: "Posts in a group of the person. Where others are, they are asked first.",
      parameters: record(
        { group: text("Its name, or its id where several have that name"), message: text() },
        "group",
        "message",
      ),
      run: async ({ group: name, message }) => {
        // Counts what `made` holds already, so three notices make the next call fail. It comes
        // before the search for the group.
        if (made.notices.length >= MOST_POSTS) throw new Error("That is enough for one answer");
        const { workspace_id: workspaceId, owner_id: ownerId } = task.place.conversation;
        const groups = groupsOf(core.store, workspaceId, ownerId ?? "");
        // The search covers the groups of the conversation's owner alone, so an id of some other
        // group is not found either.
        const group = groupCalled(core.store, groups, String(name));
        // Nothing is posted at this point. The post is described as data and handed to `beyond`,
        // along with the answer for when it is done.
        return beyond(
          { kind: "post", groupId: group.id, groupName: group.name, message: String(message) },
          done("It is posted."),
        );
      },
    },
  ];
}

/** Anybody can give a group the name of another. Only the person knows which one they mean. */
function groupCalled(store: Store, groups: readonly GroupRow[], name: string): GroupRow {
  // Both names go through `readName`, so spellings that read the same count as one name.
  const namesakes = groups.filter((one) => readName(one.name) === readName(plainName(name)));
  // An id goes before a name. The first namesake is provisional, until it is clear below that
  // there is no second.
  const group = groups.find(({ id }) => id === name) ?? namesakes[0];
  if (!group) {
    const names = groups.slice(0, MOST_NAMES).map((one) => one.name);
    throw new Error(`The person has no group with this name. There are: ${names.join(", ")}`);
  }
  // With an id it doesn't matter how many share the name. With a name, two namesakes lead to the
  // error below and not to a guess, as a post in the wrong group would reach the wrong people.
  if (group.id === name || namesakes.length === 1) return group;
  // The names are equal, so each id comes with its visibility and number of readers, by which the
  // person can tell the groups apart.
  const told = namesakes.map(({ id }) => {
    const { visibility, people } = readersOf(store, id);
    return `${id} (${visibility}, read by ${people} people)`;
  });
  throw new Error(
    `Several groups have this name: ${told.join(", ")}. Ask the person which one they mean, and give its id.`,
  );
}
