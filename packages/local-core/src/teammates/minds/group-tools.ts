// What a model says in a group, on behalf of the person that it talks with alone. It knows
// things from there, and whoever misled it may have made the group: unless the person
// mentioned that group, they are asked first.

import { isCardAnswer } from "@orvane/protocol/card-answer";
import { answersOnCard } from "@orvane/protocol/cards/spec/contents";
import { validateUiSpec } from "@orvane/protocol/cards/spec/validate";
import { readName } from "@orvane/protocol/names";
import type { ChatBody } from "../../conversation/message-bodies.ts";
import { readBody } from "../../conversation/messages.ts";
import type { CoreBase } from "../../core-base.ts";
import type { GroupRow, MessageRow } from "../../store/rows.ts";
import type { Store } from "../../store/store.ts";
import type { PostWish } from "../answers/reply.ts";
import { isAskedByPerson } from "../asker.ts";
import { postInGroup, readersOf } from "../group-posts.ts";
import { calledIn, plainName, withoutQuotes } from "../names.ts";
import { wordsOf } from "./earlier-messages.ts";
import type { MadeThings } from "./made-things.ts";
import type { AskedWish, Task } from "./mind.ts";
import { type OwnTool, record, type Told, text } from "./tool-schema.ts";

const MOST_POSTS = 3;
const MOST_NAMES = 40;

interface Way {
  readonly made: MadeThings;
  underYes(wish: AskedWish, act: () => Promise<Told>): Promise<Told>;
}

export function posting(core: CoreBase, task: Task, way: Way): OwnTool[] {
  if (!isAskedByPerson(core.store, task)) return [];
  const { made } = way;
  return [
    {
      name: "post_in_group",
      description:
        "Posts in a group of the person. They are asked first, unless they wrote its name with an @.",
      parameters: record(
        { group: text("Its name, or its id where several have that name"), message: text() },
        "group",
        "message",
      ),
      run: async ({ group: name, message }) => {
        if (made.notices.length >= MOST_POSTS) throw new Error("That is enough for one answer");
        const groups = groupsOf(core, task);
        const { id: groupId, name: groupName } = groupCalled(core.store, groups, String(name));
        const wish: PostWish = { kind: "post", groupId, groupName, message: String(message) };
        const post = async (): Promise<Told> => {
          const asking = { agent: task.agent, ownerId: task.place.conversation.owner_id ?? "" };
          const posted = postInGroup(core, asking, wish);
          made.notices.push(...posted.notices);
          return { outcome: posted.outcome, text: posted.text || "It is posted." };
        };
        return isMentioned(core, task, groupId, groups) ? post() : way.underYes(wish, post);
      },
    },
  ];
}

const groupsOf = ({ store }: CoreBase, { place }: Task): readonly GroupRow[] =>
  store.all<GroupRow>(
    `SELECT g.* FROM groups g
     JOIN participants p ON p.conversation_id = 'group:' || g.id AND p.account_id = ?
     WHERE g.workspace_id = ?`,
    place.conversation.owner_id,
    place.conversation.workspace_id,
  );

const namesakesOf = (groups: readonly GroupRow[], name: string) =>
  groups.filter((one) => readName(one.name) === readName(name));

/** Anybody can give a group the name of another. Only the person knows which one they mean. */
function groupCalled(store: Store, groups: readonly GroupRow[], name: string): GroupRow {
  const namesakes = namesakesOf(groups, plainName(name));
  const group = groups.find(({ id }) => id === name) ?? namesakes[0];
  if (!group) {
    const names = groups.slice(0, MOST_NAMES).map((one) => one.name);
    throw new Error(`The person has no group with this name. There are: ${names.join(", ")}`);
  }
  if (group.id === name || namesakes.length === 1) return group;
  const told = namesakes.map(({ id }) => {
    const { visibility, people } = readersOf(store, id);
    return `${id} (${visibility}, read by ${people} people)`;
  });
  throw new Error(
    `Several groups have this name: ${told.join(", ")}. Ask the person which one they mean, and give its id.`,
  );
}

/** Only the person's own words count: what a file, a page or a quote says mentions nobody. */
function isMentioned(
  { store }: CoreBase,
  { answersId, place }: Task,
  groupId: string,
  groups: readonly GroupRow[],
): boolean {
  const question = store.get<MessageRow>("SELECT * FROM messages WHERE id = ?", answersId);
  const said = question ? withoutQuotes(wordsOf(question)) : "";
  const isCalled = calledIn(said, groups).some(
    ({ person }) => person.id === groupId && namesakesOf(groups, person.name).length === 1,
  );
  // A card that was answered wrote the words itself.
  return isCalled && !isCardAnswer(said) && !stoodOnCard(store, place.conversation.id, said);
}

/** What a card works out could be any words. */
function stoodOnCard(store: Store, conversationId: string, said: string): boolean {
  const pressed = said.replace(/^[✓☐] /u, "").trim();
  const bodies = store.values<string>(
    `SELECT body FROM messages WHERE conversation_id = ? AND author_kind = 'agent'
       AND instr(body, '"ui"') > 0`,
    conversationId,
  );
  return bodies
    .flatMap((body) => readBody<ChatBody>({ body }).blocks ?? [])
    .flatMap((block) => (block.type === "ui" ? [validateUiSpec(block.spec).spec] : []))
    .flatMap((spec) => answersOnCard(spec?.children ?? []))
    .some((label) => label.includes("{{") || label.trim() === pressed);
}
