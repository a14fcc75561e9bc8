// What an agent tells everybody who talks with it, or all who are in one group. For everybody,
// people who may not change the agent add to that, and change nothing of it.

import type { CoreBase } from "../core-base.ts";
import type { Store } from "../store/store.ts";
import { roleIn } from "../workspace/access.ts";
import { agentById, mayEdit } from "../workspace/agents.ts";
import { type Asking, noteTeller } from "./grants.ts";
import { noteLearnings } from "./learnings.ts";
import {
  deleteForAll,
  readForAll,
  readForGroup,
  writeForAll,
  writeForGroup,
} from "./note-files.ts";
import type { NoteWish } from "./wish.ts";

/**
 * Only these two fields of an Asking are needed here: the agent whose notes are meant, and the
 * person whose right to change them is checked. A whole Asking can be passed wherever this type is
 * asked for.
 */
type Teaching = Pick<Asking, "agent" | "ownerId">;
/**
 * Where a note stands. Without a groupId it is the note for everybody; with one it belongs to that
 * group alone. A NoteWish fits as it is, which is why writeSharedNote hands its wish straight to
 * the two functions that take a place.
 */
type Place = Pick<NoteWish, "path" | "groupId">;

/**
 * A note that isn't there reads as an empty string, so callers can trim and compare the result
 * without asking for null first. It also means that they can't tell a missing note from an empty
 * one. The group is compared with undefined and not tested for truth, so even an empty groupId
 * would be looked up as a group and not fall back to the note for everybody.
 */
export const sharedNote = (store: Store, { agent }: Teaching, { path, groupId }: Place): string =>
  (groupId === undefined
    ? readForAll(store, { agentId: agent.id, path })
    : readForGroup(store, { agentId: agent.id, groupId, path })) ?? "";

/**
 * Returns nothing when the change is allowed, and throws when it isn't. It guards just one case: a
 * note for everybody that already has text. A group's note passes without a look at the person's
 * role, and so does a path where nothing is written yet, so somebody who may not edit the agent
 * can still begin a new note there. Once that note has text, even a longer version of it needs the
 * right to edit.
 */
export function requireMayChange(store: Store, teaching: Teaching, place: Place): void {
  const { agent, ownerId } = teaching;
  // The groupId is asked first, so a group's note isn't read at all here. Text of nothing but
  // spaces and line breaks counts as no note: "  \n" leaves the path open to everybody, "Tea at 4"
  // closes it to those who may not edit.
  const isThere = place.groupId === undefined && sharedNote(store, teaching, place).trim() !== "";
  // The role is looked up in the agent's own workspace, and only once there is something to
  // protect. The message is worded for the agent, which can tell the person whom to turn to.
  if (isThere && !mayEdit(agent, ownerId, roleIn(store, agent.workspace_id, ownerId)))
    throw new Error(
      "Everybody is told this note, and this person may not change it. Others can, who lead the workspace or made you.",
    );
}

/**
 * Both checks come before core.change, so a refused or outdated wish throws before anything is
 * written or noted. The right to change is checked first: who lacks it gets that message, whether
 * or not the text they started from is still current. The wish brings the whole new text, not a
 * piece to append, and the text that it was based on.
 */
export function writeSharedNote(core: CoreBase, teaching: Teaching, wish: NoteWish): void {
  const { store } = core;
  const { agent, ownerId } = teaching;
  const { path, content, replaces, groupId } = wish;
  requireMayChange(store, teaching, wish);
  // The comparison is exact, down to spaces. If two answers both start from "Tea at 4" and the
  // first one writes "Tea at 5", the second still says that it replaces "Tea at 4" and is stopped
  // here; without this it would overwrite the first one's text unseen. For a new note, replaces
  // has to be the empty string, since that is what sharedNote gives for a missing one.
  if (sharedNote(store, teaching, wish) !== replaces)
    throw new Error(`${path} holds something else by now`);
  core.change((changes) => {
    // The old text survives if the new one contains it in one piece. "Tea at 4" turned into "Tea
    // at 4, cake at 5" loses nothing and sets no flag; turned into "Tea at 5" it does. A new note
    // replaces the empty string, which every text contains, so it is never flagged. This stands
    // before the branch for groups because it holds for both kinds of note.
    if (!content.includes(replaces)) changes.deletesForGood = true;
    // A group's note ends here: no learnings, no teller and no agent file are noted for it, as
    // those steps below belong to what everybody is told. Blank content is handed on like any
    // other text, while a note for everybody is deleted in that case.
    if (groupId !== undefined) {
      writeForGroup(store, { agentId: agent.id, groupId, path }, content);
      return;
    }
    const file = { agentId: agent.id, path };
    // Blank is judged by the same trim as in requireMayChange, so content that would count as no
    // note there is not stored as one here. Emptying a note is how it is deleted; there is no
    // separate call for it.
    if (content.trim() === "") deleteForAll(store, file);
    else writeForAll(store, file, content, ownerId);
    // The old text needs no second read, which would come too late after the write anyway: the
    // check above has made sure that replaces is what the note held. A deletion comes through here
    // as well, with blank content as the text after it.
    noteLearnings(store, agent.id, ownerId, { before: replaces, after: content });
    // It may have been told more since this answer began.
    noteTeller(store, agentById(store, agent.id), ownerId, changes, "notes");
    // Reached after a deletion as well as after a write, so both are reported under the same agent
    // and path.
    changes.agentFile(agent.id, path);
  });
}
