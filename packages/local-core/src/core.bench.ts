// What people wait for, in a workspace that has been lived in.

import { afterAll, beforeAll, bench, describe } from "vitest";
import { TestCore } from "./test-core.ts";

const MESSAGES = 100_000;
const IN_ONE_CONVERSATION = 10_000;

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
  store.transaction(() => {
    for (let index = 0; index < MESSAGES; index += 1) {
      const common = Array.from(
        { length: 14 },
        (_, word) => words[(index * 7 + word * word) % words.length],
      ).join(" ");
      const text = index === 31_415 ? `${common} heliotrope` : common;
      store.run(
        `INSERT INTO messages (id, conversation_id, author_kind, author_name, created_at, body, plain_text)
         VALUES (?, ?, 'agent', 'Wren', ?, ?, ?)`,
        `m${index}`,
        index < IN_ONE_CONVERSATION ? convStreamId : elsewhere,
        index,
        JSON.stringify({ blocks: [{ type: "text", text }] }),
        text,
      );
    }
    store.run(
      "UPDATE conversations SET last_seq = coalesce((SELECT max(seq) FROM messages m WHERE m.conversation_id = conversations.id), 0)",
    );
  });
}, 60_000);
afterAll(() => core.discard());

const search = (query: string) =>
  core.get("search.queryLocal", { workspaceId: place.workspaceId, limit: 30, query });

describe("a conversation of 10,000 messages", () => {
  bench("opens", async () => {
    await core.get("conv.open", place);
  });
  bench("takes a message", async () => {
    await core.send(place.workspaceId, place.convStreamId, "And one more");
  });
  bench("streams 200 steps of an answer", () => {
    const { convStreamId } = place;
    for (let step = 0; step < 200; step += 1) {
      const preview = { message_id: "p", content: "word ".repeat(step) };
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
  bench("words that are everywhere", async () => {
    await search("budget meeting");
  });
  bench("two letters", async () => {
    await search("he");
  });
  bench("words that never meet", async () => {
    await search("heliotrope zebra");
  });
});

describe("lists", () => {
  bench("the inbox", () =>
    core.get("inbox.open", { workspaceId: place.workspaceId }).then(() => {}),
  );
});
