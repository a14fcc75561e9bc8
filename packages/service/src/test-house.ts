// A company's house: everybody belongs to one public group, to ten private groups of ten
// people, and to six conversations with one other person. All has been read.

import { randomUUID } from "node:crypto";
import { conversationById, placeIn } from "@orvane/local-core/conversation/access";
import { addMessage } from "@orvane/local-core/conversation/messages";
import type { LocalCore } from "@orvane/local-core/core";
import { enter } from "@orvane/local-core/sign-in/enter";
import { hashOf } from "@orvane/local-core/sign-in/entry-codes";
import { addGroup, addGroupMember } from "@orvane/local-core/workspace/groups";

/**
 * What a filled house leaves in a test's hands: ids to ask for and tokens to ask with. It is a
 * snapshot, so groups or people added to the store later do not appear in it.
 */
export interface House {
  readonly workspaceId: string;
  /** The public group. */
  readonly everybody: string;
  /**
   * Stands in the order of the person numbers, so people[0] is the owner and people[12] is "Person
   * 12".
   */
  readonly people: readonly HousePerson[];
}

export interface HousePerson {
  readonly id: string;
  /**
   * The token in plain form, as a client sends it. The sign_ins rows written here hold its hash,
   * so it cannot be read back from the store.
   */
  readonly token: string;
  /** The private groups. */
  readonly groups: readonly string[];
}

/**
 * Serves as the number of seats in a group and as the number of rounds. One group is made for each
 * person, so with ten seats in each there are ten seats per person to give out.
 */
const TEAM = 10;
const DIRECTS = 3;

/**
 * Does all its work within one change of the core. It expects a store whose single workspace is
 * the one that the owner's entry leaves there, since the query below takes a workspace without any
 * condition.
 */
export function fillHouse(core: LocalCore, size: number): House {
  const { store } = core;
  const now = Date.now() - 1_000_000;
  const owner = { name: "Person 0", email: "person0@x.y" };
  const signIn = { device: "test", inviteCode: null };
  const token = (index: number) => `token-of-person-number-${index}`;
  return core.change((changes) => {
    // Only the owner goes through the real entry, and the running change is passed along. The
    // workspace is read afterwards, and the others are written straight into the tables.
    const { id: ownerId } = enter(core, owner, { ...signIn, secret: hashOf(token(0)) }, changes);
    const workspaceId = store.value<string>("SELECT id FROM workspaces") ?? "";
    const people = Array.from({ length: size }, (_, index) => {
      if (index === 0) return ownerId;
      const id = randomUUID();
      store.run(
        "INSERT INTO accounts (id, email, name, created_at) VALUES (?, ?, ?, ?)",
        id,
        `person${index}@x.y`,
        `Person ${index}`,
        now,
      );
      store.run(
        `INSERT INTO sign_ins (handle, account_id, device, started_at, seen_at, secret)
         VALUES (?, ?, 'test', ?, ?, ?)`,
        randomUUID(),
        id,
        now,
        now,
        hashOf(token(index)),
      );
      // The added index sets the joining times one millisecond apart, so the members have a
      // definite order.
      store.run(
        "INSERT INTO members (workspace_id, account_id, role, created_at) VALUES (?, ?, 'member', ?)",
        workspaceId,
        id,
        now + index,
      );
      return id;
    });
    // The conversation is looked up by its id, so its row has to exist before anybody speaks in
    // it. Groups take plain content, the other conversations take blocks.
    const say = (conversationId: string, authorId: string, content: string) =>
      addMessage(store, placeIn(conversationById(store, conversationId)), {
        author: { kind: "user", id: authorId, name: "Person" },
        body: conversationId.startsWith("group:")
          ? { content, entities: [] }
          : { blocks: [{ type: "text", text: content }] },
        now,
      });
    const group = (name: string, members: readonly string[]) => {
      // An empty list of members is what makes a group public. The owner then says the first
      // words, as there is no first member.
      const visibility = members.length === 0 ? "public" : "private";
      const made = { created_by: ownerId, created_at: now };
      const { id } = addGroup(store, { workspace_id: workspaceId, name, visibility, ...made });
      for (const member of members) addGroupMember(store, id, "user", member);
      say(`group:${id}`, members[0] ?? ownerId, `What ${name} is about`);
      return `group:${id}`;
    };
    const at = (index: number) => people[index % size] ?? "";

    const groups = people.map(() => [] as string[]);
    for (let index = 0; index < size; index += 1) {
      // Every round puts other people together.
      const round = Math.floor((index * TEAM) / size);
      // In a house of 100, index 12 falls in round 1 and the stride is 11: seats start at 120 and
      // give 20, 31, 42, 53, 64, 75, 86, 97, 8 and 19. Each round of ten groups seats everybody
      // once.
      const members = Array.from(
        { length: TEAM },
        (_, seat) => (index * TEAM + seat * (1 + round * TEAM)) % size,
      );
      const id = group(`Team ${index}`, members.map(at));
      for (const member of members) groups[member]?.push(id);
      // Everybody begins three conversations, and is the peer in three more. In a house of 100,
      // Person 0 writes to 7, 14 and 21, and hears from 93, 86 and 79.
      for (let step = 1; step <= DIRECTS; step += 1) {
        const directId = `direct:${index}-${step}`;
        store.run(
          `INSERT INTO conversations (id, workspace_id, kind, owner_id, peer_id, last_activity_at)
           VALUES (?, ?, 'direct', ?, ?, ?)`,
          directId,
          workspaceId,
          at(index),
          at(index + step * 7),
          now,
        );
        say(directId, at(index), "Hello");
      }
    }
    const everybody = group("Everybody", []);
    // Has to come after the last message, because it copies the last_seq that each conversation
    // has by now. A message added later would be unread.
    store.run(
      `INSERT OR REPLACE INTO read_marks (account_id, conversation_id, seq)
       SELECT p.account_id, c.id, c.last_seq FROM participants p
       JOIN conversations c ON c.id = p.conversation_id`,
    );
    // The set drops a group that was noted twice for a person, which happens in sizes where the
    // stride leads back to the same seat.
    return {
      workspaceId,
      everybody,
      people: people.map((id, index) => ({
        id,
        token: token(index),
        groups: [...new Set(groups[index])],
      })),
    };
  });
}
