// What people wait for, in a workspace that has been lived in.

import { afterAll, beforeAll, bench, describe } from "vitest";
import { textsOf } from "./conversation/search-texts.ts";
import { TestCore } from "./test-core.ts";
import { fillWorkspace, type WorkspaceSize } from "./test-workspace.ts";

/**
 * The first 10,000 go to the conversation that is measured, the other 90,000 to a second one that
 * only search has to deal with.
 */
const MESSAGES = 100_000;
const IN_ONE_CONVERSATION = 10_000;

interface LivedIn {
  readonly core: TestCore;
  readonly workspaceId: string;
  readonly convStreamId: string;
}

const sizes: readonly [string, WorkspaceSize][] = [
  ["ten conversations", { groups: 5, topics: 5 }],
  ["1,000 conversations and 20,000 topics", { groups: 1000, topics: 20_000 }],
];
/**
 * Filled before the benchmarks run, under the same names that `describe.each` hands on.
 */
const livedIn = new Map<string, LivedIn>();

let core: TestCore;
let place: { workspaceId: string; convStreamId: string };

beforeAll(async () => {
  core = new TestCore();
  const workspaceId = await core.signIn();
  const ids = await Promise.all([core.session(workspaceId), core.session(workspaceId)]);
  const [convStreamId = "", elsewhere = ""] = ids;
  place = { workspaceId, convStreamId };
  const words = "the launch page budget review meeting notes customer wrote about invoice".split(
    " ",
  );
  const { store } = core.core;
  // One transaction for all rows; a commit for each of them would make the preparation far longer.
  store.transaction(() => {
    for (let index = 0; index < MESSAGES; index += 1) {
      // The choice follows from the index alone, so each run searches the same texts.
      const common = Array.from(
        { length: 14 },
        (_, word) => words[(index * 7 + word * word) % words.length],
      ).join(" ");
      // This one message lies beyond the first 10,000, so the rare word is found outside the
      // measured conversation.
      const text = index === 31_415 ? `${common} heliotrope` : common;
      store.run(
        `INSERT INTO messages (id, conversation_id, author_kind, author_name, created_at, body, plain_text, search_text)
         VALUES (?, ?, 'agent', 'Wren', ?, ?, ?, ?)`,
        `m${index}`,
        index < IN_ONE_CONVERSATION ? convStreamId : elsewhere,
        index,
        JSON.stringify({ blocks: [{ type: "text", text }] }),
        text,
        textsOf(text, "user").search_text,
      );
    }
    // The rows went straight into the table, so the conversations' last positions are caught up on
    // here. One without messages gets 0.
    store.run(
      "UPDATE conversations SET last_seq = coalesce((SELECT max(seq) FROM messages m WHERE m.conversation_id = conversations.id), 0)",
    );
  });
  // Each size has a core of its own, so that the 100,000 messages above don't weigh on its
  // figures.
  for (const [name, size] of sizes) {
    const lived = new TestCore();
    const workspaceId = await lived.signIn();
    fillWorkspace(lived, workspaceId, size);
    livedIn.set(name, { core: lived, workspaceId, convStreamId: await lived.session(workspaceId) });
  }
}, 60_000);
afterAll(async () => {
  for (const one of [core, ...[...livedIn.values()].map((lived) => lived.core)])
    await one.discard();
});

const search = (query: string) =>
  core.get("search.queryLocal", { workspaceId: place.workspaceId, limit: 30, query });

describe("a conversation of 10,000 messages", () => {
  bench("opens", async () => {
    await core.get("conv.open", place);
  });
  bench("takes a message", async () => {
    await core.send(place.workspaceId, place.convStreamId, "And one more");
  });
  // The text grows from nothing to 995 characters, and each step tells all of it again, as a
  // snapshot does. Nothing is stored by `announce`.
  bench("streams 200 steps of an answer", () => {
    const { convStreamId } = place;
    for (let step = 0; step < 200; step += 1) {
      const content = "word ".repeat(step);
      const preview = { message_id: "p", sender_name: "Coder", content, ui: null, stage: "" };
      core.core.announce((changes) =>
        changes.tell(`conv:${convStreamId}`, "preview_snapshot", { convStreamId, preview }),
      );
    }
  });
});

describe("search among 100,000 messages", () => {
  bench("a rare word", async () => {
    await search("heliotrope");
  });
  // By the pattern above, both words stand together in 3 of every 11 messages, about 27,000 in
  // all.
  bench("words that are everywhere", async () => {
    await search("budget meeting");
  });
  // These letters begin the one rare word and also end the common "the".
  bench("two letters", async () => {
    await search("he");
  });
  // No prepared message has the second word, so none holds both.
  bench("words that never meet", async () => {
    await search("heliotrope zebra");
  });
});

describe.each(sizes)("a workspace of %s", (name) => {
  // A function, because the body of `describe` runs while benchmarks are collected, when the map
  // is still empty.
  const lived = () => livedIn.get(name) as LivedIn;

  bench("the inbox", async () => {
    const { core, workspaceId } = lived();
    await core.get("inbox.open", { workspaceId });
  });
  bench("the latest topics", async () => {
    const { core, workspaceId } = lived();
    await core.get("conv.topics", { workspaceId });
  });
  bench("the activity feed", async () => {
    const { core, workspaceId } = lived();
    await core.get("api.request", { path: "/api/app/activity", workspaceId });
  });
  bench("a draft is saved", async () => {
    const { core, ...place } = lived();
    // Random text makes each round save something other than what is stored already.
    const draft = { text: String(Math.random()), entities: [], quote: null, replyTo: null };
    await core.run("conv.saveDraft", { ...place, ...draft });
  });
  bench("a message is sent", async () => {
    const { core, workspaceId, convStreamId } = lived();
    await core.send(workspaceId, convStreamId, "And one more");
  });
});
