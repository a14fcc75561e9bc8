/*
 * Keeps groups, their members and their settings, and deletes a person's sessions. A group lives
 * in two rows, one in groups and one in conversations whose id is the group's id after "group:";
 * messages and change notices use the second form. Handlers for an existing group pass through one
 * check that loads the row and decides whether the caller may see or change it. They then write,
 * and at the end tell the conversation, the inbox and the lists what changed.
 */
import { randomUUID } from "node:crypto";
import type { AvatarValue } from "../../../../apps/desktop/shared/records/avatar.ts";
import { addMessage, groupRow, takesPart } from "../conversations.ts";
import { fail, notFound } from "../failure.ts";
import { flag, optionalText, texts, trimmedText } from "../input.ts";
import { accountById, agentIn, roleIn } from "../people.ts";
import { type ConversationRow, type GroupRecordRow, parseStored } from "../rows.ts";
import type { WebRequest, WebRoutes } from "./routes.ts";

/** The group, when the account takes part in it; with `leading`, only for those who may change it. */
function group({ call, ids }: WebRequest, leading = false): GroupRecordRow {
  const { store, account } = call;
  const found = groupRow(store, ids[0] ?? "");
  // Just these three fields are filled in, and the cast hides that the others are absent. If
  // takesPart came to read another one, it would find undefined here without a type error.
  const conversation = {
    id: `group:${found.id}`,
    workspace_id: found.workspace_id,
    kind: "group",
  } as ConversationRow;
  // This comes before the question of leading: an outsider learns that there is no such group,
  // while someone who takes part but doesn't lead is told it is forbidden.
  if (!takesPart(store, conversation, account.id)) notFound("The group");
  // The creator leads even as a plain member of the workspace; anyone else needs a workspace role
  // above "member".
  const leads =
    found.created_by === account.id || roleIn(store, found.workspace_id, account.id) !== "member";
  if (leading && !leads)
    fail("permission", "forbidden", "Only those who lead this group can change it");
  return found;
}

/**
 * Needs just the id and workspace of the row, so it also works after the group is deleted, with
 * the row read beforehand.
 */
function tell({ changes }: WebRequest, { id, workspace_id }: GroupRecordRow): void {
  changes.conversation(`group:${id}`);
  changes.inbox(workspace_id);
  changes.lists("/api/app/groups", `/api/app/groups/${id}`);
}

/**
 * Adds the agents and people named in the body, and leaves a system message for each newcomer.
 * Used both for a new group and for adding to an old one; the caller has to check the right to do
 * so and call tell afterwards.
 */
function addPeople(request: WebRequest, { id, workspace_id }: GroupRecordRow): void {
  const { call, body } = request;
  const { store, account } = call;
  const add = (kind: "agent" | "user", personId: string, name: string) => {
    // The member_id is new each time, so a repeat is recognised by group, kind and person, the
    // same three that the seats path names in its conflict clause.
    const added = store
      .prepare(
        "INSERT OR IGNORE INTO group_members (member_id, group_id, kind, person_id) VALUES (?, ?, ?, ?)",
      )
      .run(randomUUID(), id, kind, personId);
    // No row was added when the person was already in, so naming someone twice gives one message.
    // Those who add themselves, as the creator of a group does, get none.
    if (added.changes === 0 || personId === account.id) return;
    // Text and content stay empty; what happened is in system_event, with the names as they were
    // at that moment.
    addMessage(store, {
      conversationId: `group:${id}`,
      author: { kind: "system", id: null, name: "" },
      now: Date.now(),
      plainText: "",
      body: {
        content: "",
        system_event: {
          type: "member_joined",
          member: { kind, id: personId, name },
          added_by: { id: account.id, name: account.name },
        },
      },
    });
  };
  // agentIn looks the agent up within the group's workspace and supplies the name for the message.
  for (const agentId of texts(body, "agent_ids"))
    add("agent", agentId, agentIn(store, workspace_id, agentId).callsign);
  for (const userId of texts(body, "user_ids")) {
    // People are found by account, and accounts reach across workspaces, so membership of this one
    // is checked apart.
    if (!roleIn(store, workspace_id, userId))
      fail("validation", "foreign_member", "That person is not in this workspace");
    add("user", userId, accountById(store, userId)?.name ?? "");
  }
}

export const groupRoutes: WebRoutes = {
  "GET api/app/groups": ({ call, workspaceId }) => {
    const rows = call.store
      .prepare<[string], GroupRecordRow>(
        "SELECT * FROM groups WHERE workspace_id = ? ORDER BY created_at",
      )
      .all(workspaceId);
    // Private and public groups are treated alike here: takesPart decides for each row, and the
    // order by creation is kept.
    const visible = rows.filter(({ id, workspace_id }) =>
      takesPart(
        call.store,
        { id: `group:${id}`, workspace_id, kind: "group" } as ConversationRow,
        call.account.id,
      ),
    );
    return {
      groups: visible.map(({ id, name, avatar, visibility }) => ({
        id,
        name,
        avatar: parseStored<AvatarValue>(avatar),
        visibility,
        is_direct: false,
      })),
    };
  },
  "POST api/app/groups": (request) => {
    const { call, workspaceId, body } = request;
    // The check in routes.ts is skipped when no workspace is named, so "" can arrive here and must
    // be refused before anything is written.
    if (workspaceId === "") notFound("The workspace");
    const id = randomUUID();
    const now = Date.now();
    // Whatever is not exactly "private" makes a public group, a misspelt value included.
    const visibility = body.visibility === "private" ? "private" : "public";
    call.store
      .prepare(
        "INSERT INTO groups (id, workspace_id, name, visibility, created_by, created_at) VALUES (?, ?, ?, ?, ?, ?)",
      )
      .run(
        id,
        workspaceId,
        trimmedText(body, "name").slice(0, 100),
        visibility,
        call.account.id,
        now,
      );
    // Has to be there before addPeople, whose messages point to this conversation.
    call.store
      .prepare(
        "INSERT INTO conversations (id, workspace_id, kind, last_activity_at) VALUES (?, ?, 'group', ?)",
      )
      .run(`group:${id}`, workspaceId, now);
    // Read back so that columns the INSERT left out, such as reply_mode, carry their stored
    // values.
    const made = groupRow(call.store, id);
    // The creator is put first among the people, since the groups row alone makes nobody a member.
    // If the body names the creator too, the second insert is ignored.
    addPeople(
      { ...request, body: { ...body, user_ids: [call.account.id, ...texts(body, "user_ids")] } },
      made,
    );
    tell(request, made);
    return { group: { id, name: made.name, visibility } };
  },
  "PATCH api/app/groups/{id}": (request) => {
    const found = group(request, true);
    const { body, call } = request;
    // Three cases: a missing avatar keeps the stored text, null passes through and clears it, and
    // an object is stored as JSON.
    const avatar =
      body.avatar === undefined ? found.avatar : body.avatar && JSON.stringify(body.avatar);
    // Every column is written, with the old value where the body gives none. A blank name falls
    // back because of ||, whereas empty instructions pass ?? and clear the old ones. A visibility
    // other than the two known words is ignored, not refused.
    call.store
      .prepare(
        `UPDATE groups SET name = ?, standing_instructions = ?, visibility = ?, reply_mode = ?, avatar = ? WHERE id = ?`,
      )
      .run(
        optionalText(body, "name")?.trim().slice(0, 100) || found.name,
        optionalText(body, "standing_instructions") ?? found.standing_instructions,
        /^(?:public|private)$/.test(optionalText(body, "visibility") ?? "")
          ? body.visibility
          : found.visibility,
        optionalText(body, "reply_mode") ?? found.reply_mode,
        avatar,
        found.id,
      );
    tell(request, found);
    return {};
  },
  "DELETE api/app/groups/{id}": (request) => {
    const found = group(request, true);
    // The conversation is tied to the group by the form of its id, so it is deleted by its own
    // statement.
    request.call.store.prepare("DELETE FROM conversations WHERE id = ?").run(`group:${found.id}`);
    request.call.store.prepare("DELETE FROM groups WHERE id = ?").run(found.id);
    tell(request, found);
    return {};
  },
  "POST api/app/groups/{id}/members": (request) => {
    const found = group(request, true);
    addPeople(request, found);
    tell(request, found);
    return {};
  },
  "DELETE api/app/groups/{id}/members/{memberId}": (request) => {
    const found = group(request, true);
    // The second id may be the membership's or the person's; either one finds the row, but only
    // within this group.
    const gone = request.call.store
      .prepare("DELETE FROM group_members WHERE group_id = ? AND (member_id = ? OR person_id = ?)")
      .run(found.id, request.ids[1], request.ids[1]);
    if (gone.changes === 0) notFound("The member");
    tell(request, found);
    return {};
  },
  "PUT api/app/groups/{id}/seats/{agentId}": (request) => {
    const found = group(request, true);
    const agent = agentIn(request.call.store, found.workspace_id, request.ids[1] ?? "");
    // An agent without a seat gets one, and one that has a seat keeps its member_id and changes
    // only muted. A missing flag counts as false and is stored as 0. Unlike addPeople, this leaves
    // no message.
    request.call.store
      .prepare(
        `INSERT INTO group_members (member_id, group_id, kind, person_id, muted) VALUES (?, ?, 'agent', ?, ?)
         ON CONFLICT (group_id, kind, person_id) DO UPDATE SET muted = excluded.muted`,
      )
      .run(randomUUID(), found.id, agent.id, Number(flag(request.body, "muted") ?? false));
    tell(request, found);
    return {};
  },
  "GET api/app/groups/{id}/connector-cards": (request) => {
    // Called for its check alone: outsiders fail here, and the row isn't needed.
    group(request);
    return { approvals: [], requests: [] };
  },
  "DELETE api/app/sessions/{id}": ({ call, ids, changes }) => {
    const id = `session:${ids[0]}`;
    // Ownership is part of the DELETE, so someone else's session and an unknown one give the same
    // answer. RETURNING hands back the workspace, which can't be looked up once the row is gone.
    const gone = call.store
      .prepare<[string, string], { workspace_id: string }>(
        "DELETE FROM conversations WHERE id = ? AND owner_id = ? RETURNING workspace_id",
      )
      .get(id, call.account.id);
    if (!gone) return notFound("The conversation");
    changes.conversation(id);
    changes.inbox(gone.workspace_id);
    changes.lists("/api/app/activity");
    return {};
  },
};
