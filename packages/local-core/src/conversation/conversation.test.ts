/*
 * Drives conversations through a whole TestCore: commands and web calls go in, and what is checked
 * is mostly the snapshots and lists that pages would get. Each test begins with a new core and a
 * signed-in account, which the helpers below read when they are called. Answers come in some time
 * after a message is sent, so tests wait for a count or a state with until before they look. Where
 * a state can't come about by sending, rows are written straight to the store, past the steps that
 * a sent message goes through.
 */
import { emptyDraft } from "@orvane/protocol/joined-draft";
import type {
  ChatSnapshot,
  GroupMeta,
  GroupSnapshot,
  SessionMeta,
} from "@orvane/protocol/records/conversation";
import type { ComposerMention, StoredDraft } from "@orvane/protocol/records/drafts";
import type { GroupInboxRow } from "@orvane/protocol/records/inbox";
import type { MessageBlock } from "@orvane/protocol/records/messages";
import { placesOf } from "@orvane/protocol/search-text";
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import type { ConversationRow } from "../store/rows.ts";
import { TestCore } from "../test-core.ts";
import { fillWorkspace } from "../test-workspace.ts";
import { conversationById, placeIn } from "./access.ts";
import { addMessage } from "./messages.ts";
import { plainTextOf } from "./plain-text.ts";

let core: TestCore;
let workspaceId: string;
beforeEach(async () => {
  core = new TestCore();
  workspaceId = await core.signIn();
});
afterEach(() => core.discard());

/**
 * This and the next helper ask the same question; only the type of the answer differs. Opening
 * also makes the conversation the one that a focused window has in front of it.
 */
const chat = (convStreamId: string) =>
  core.get<ChatSnapshot>("conv.open", { workspaceId, convStreamId });
const group = (convStreamId: string) =>
  core.get<GroupSnapshot>("conv.open", { workspaceId, convStreamId });
const inbox = () => core.get("inbox.open", { workspaceId });
/**
 * The first group in the list, which a new workspace already has. Without one the id would be
 * empty, and the open that follows would fail.
 */
const groupId = async () =>
  (await inbox()).rows.find((row): row is GroupInboxRow => row.kind === "group")?.group_id ?? "";

test("a conversation is called what its first message reads as", async () => {
  const id = await core.session(workspaceId);
  await core.send(workspaceId, id, "**Plan** the [launch](https://a.example)\n\n- soon");
  const { meta } = await chat(id);
  // The marks of bold and link are gone, and the blank line has become one space. The hyphen of
  // the list stays.
  expect(meta).toMatchObject({ title: "Plan the launch - soon" });
});

test("a card that nests without an end keeps no conversation from opening", async () => {
  const id = await core.session(workspaceId);
  const { store } = core.core;
  const conversation = store.get<ConversationRow>("SELECT * FROM conversations WHERE id = ?", id);
  // Put together as text: 50,000 openings, then as many closings, around an empty innermost list.
  const nested = '{"children":['.repeat(50_000) + "]}".repeat(50_000);
  const { id: messageId } = addMessage(
    store,
    { conversation: conversation as ConversationRow, threadRootId: null, streamId: id },
    {
      author: { kind: "agent", id: null, name: "Wren" },
      body: { blocks: [{ type: "ui", id: "card", spec: JSON.parse(nested) }] },
      now: Date.now(),
    },
  );
  // Each level writes the word once, so the count is the depth that is left in the snapshot.
  const levels = async () => JSON.stringify(await chat(id)).match(/children/g)?.length;
  expect(await levels()).toBeLessThan(100);
  // Earlier versions kept it like this.
  const kept = `{"blocks":[{"type":"ui","id":"card","spec":${nested}}]}`;
  // Written past addMessage, so here it is the reading that has to cut the depth.
  store.run("UPDATE messages SET body = ? WHERE id = ?", kept, messageId);
  expect(await levels()).toBeLessThan(100);
  // The card holds no page of its own, so number 0 gives null, and no error in spite of the depth.
  expect(await core.core.readCardHtml(null, id, messageId, 0)).toBeNull();
});

test("an emoji counts as one, whichever way it was written", async () => {
  const convStreamId = await core.session(workspaceId);
  await core.send(workspaceId, convStreamId, "Hello");
  const last = async () => (await chat(convStreamId)).messages[0];
  const messageId = (await last())?.id ?? "";
  const toggle = (emoji: string) =>
    core.run("conv.toggleReaction", { workspaceId, convStreamId, messageId, emoji });
  const { store } = core.core;
  const accountId = store.value<string>("SELECT id FROM accounts") ?? "";
  // Earlier versions kept both.
  for (const emoji of ["\u{1f44d}\ufe0f", "\u{1f44d}"])
    store.run("INSERT INTO reactions VALUES (?, ?, ?, 1)", messageId, accountId, emoji);
  // Two rows, with and without the variation selector, count as one reaction by one person. An
  // array here has to match in length too.
  expect((await last())?.reactions).toMatchObject([{ by: [{ id: accountId }] }]);
  // One toggle takes both rows away. If only the exact spelling went, the other would still show.
  await toggle("\u{1f44d}");
  expect((await last())?.reactions).toEqual([]);
  await toggle("\u2764\ufe0f");
  expect((await last())?.reactions).toMatchObject([{ emoji: "\u2764\ufe0f" }]);

  // Words would be somebody else's below the message, and so would a thousand pictures.
  for (const words of ["Yes", "7", "\u2764 no", ""]) await expect(toggle(words)).rejects.toThrow();
  // A flag, a keycap and a joined picture with a skin tone: several code points each, but one
  // emoji to whoever reads it.
  for (const emoji of ["\u{1f1e9}\u{1f1ea}", "1\ufe0f\u20e3", "\u{1f469}\u{1f3fd}\u200d\u{1f4bb}"])
    await toggle(emoji);
  // The heart and the three above make four kinds, and these sixteen make twenty.
  for (let kind = 0; kind < 16; kind += 1) await toggle(String.fromCodePoint(0x1f600 + kind));
  // The twenty-first kind is refused.
  await expect(toggle("\u{1f680}")).rejects.toThrow();
});

test("the list reads no message of megabytes to show its beginning", async () => {
  const id = `group:${await groupId()}`;
  const { store } = core.core;
  const conversation = store.get<ConversationRow>("SELECT * FROM conversations WHERE id = ?", id);
  // Gives the length of the preview and the number of its entities, for a message that is now the
  // group's latest.
  const shown = async (content: string) => {
    addMessage(
      store,
      { conversation: conversation as ConversationRow, threadRootId: null, streamId: id },
      {
        author: { kind: "agent", id: null, name: "Wren" },
        body: { content, entities: [{ type: "mention" }] },
        now: Date.now(),
      },
    );
    const row = (await inbox()).rows.find(({ kind }) => kind === "group") as GroupInboxRow;
    return [row.preview.length, row.preview_entities.length];
  };
  expect(await shown("short")).toEqual([5, 1]);
  // Of 500,000 characters 300 are shown, and the mention is dropped with the rest.
  expect(await shown("long ".repeat(1e5))).toEqual([300, 0]);
});

test.each([
  [
    "what is said to a long quote",
    `> ${"Plant oaks. ".repeat(60)}\n>\n> Now\n\nOn @Monday?`,
    "On @Monday?",
  ],
  ["a quote alone", "> Plant oaks.", "> Plant oaks."],
])("lists show %s", async (_name, content, shown) => {
  const id = `group:${await groupId()}`;
  // The quote alone has no @, so the index is -1 and no mention is sent.
  const offset = content.indexOf("@");
  const mention = { type: "mention", kind: "member", id: "", name: "Monday", offset, length: 7 };
  const entities = offset < 0 ? [] : [mention];
  await core.send(workspaceId, id, content, { entities });
  const row = (await inbox()).rows.find(({ kind }) => kind === "group") as GroupInboxRow;
  expect(row.preview).toBe(shown);
  expect(row.preview_entities).toMatchObject(entities.map(() => ({ offset: shown.indexOf("@") })));
  const root = (await group(id)).messages.at(-1)?.id;
  // The same words as a reply, since the replies shown below a message are shortened in the same
  // way.
  await core.send(workspaceId, `thread:${row.group_id}:${root}`, content);
  const replies = (await group(id)).messages.at(-1)?.latest_replies;
  expect(replies?.map((reply) => reply.content)).toContain(shown);
});

test("the last words of a group stay in the list when somebody joins", async () => {
  const id = await groupId();
  const preview = async () => (await inbox()).rows.find(({ kind }) => kind === "group")?.preview;
  const before = await preview();
  const { agent } = await core.call("POST", "/api/app/agents", { callsign: "Juno" });
  await core.call("POST", `/api/app/groups/${id}/members`, { agent_ids: [agent.id], user_ids: [] });
  // If the preview had been empty from the start, finding it unchanged would prove nothing.
  expect(before).not.toBe("");
  expect(await preview()).toBe(before);
});

test("the activity counts what is new in a group, and replies with their thread", async () => {
  const id = `group:${await groupId()}`;
  const { store } = core.core;
  const conversation = store.get<ConversationRow>("SELECT * FROM conversations WHERE id = ?", id);
  // The entry of this group alone; other conversations in the feed don't count here.
  const unread = async () => {
    const feed = await core.call("GET", "/api/app/activity");
    return feed.entries.find(({ key }) => key === id)?.unread_count;
  };
  const before = (await unread()) ?? 0;
  const rootId = (await group(id)).messages[0]?.id ?? "";
  const me = core.core.here.accountId ?? "";
  // Pairs of thread root and author: two from an agent in the group itself, one of the person's
  // own, and one reply in a thread.
  const news = [
    [null, null],
    [null, null],
    [null, me],
    [rootId, null],
  ] as const;
  for (const [threadRootId, authorId] of news)
    addMessage(
      store,
      { conversation: conversation as ConversationRow, threadRootId, streamId: id },
      {
        author: { kind: authorId ? "user" : "agent", id: authorId, name: "Wren" },
        body: { content: "News", entities: [] },
        now: Date.now(),
      },
    );
  // Only the first two count. One's own words are never new, and the reply belongs to its thread.
  expect(await unread()).toBe(before + 2);
});

test("lists say why an answer came without a word", async () => {
  const id = await core.session(workspaceId);
  const { store } = core.core;
  const conversation = store.get<ConversationRow>("SELECT * FROM conversations WHERE id = ?", id);
  const place = { conversation: conversation as ConversationRow, threadRootId: null, streamId: id };
  // The same conversation in three lists: its row in the inbox, its topic, and its entry in the
  // activity. All three have to agree.
  const lists = async () => {
    const feed = await core.call("GET", "/api/app/activity");
    const row = (await inbox()).rows.find(
      (one) => one.kind === "session" && id.endsWith(one.session_id),
    );
    const topics = await core.get("conv.topics", { workspaceId });
    const topic = topics.sessions.find((one) => id.endsWith(one.id));
    return [row, topic, feed.entries.find(({ key }) => key === id)];
  };
  const answer = (...blocks: readonly MessageBlock[]) =>
    addMessage(store, place, {
      author: { kind: "agent", id: null, name: "Wren" },
      body: { blocks },
      now: Date.now(),
    });
  // The quote carries words, yet it tells of the failure and is nothing that the agent said: the
  // preview is expected to stay empty.
  const reason = { type: "quote", text: "500 status code" } as const;
  answer(reason, { type: "notice", key: "turn_error", code: "model_error" });
  const failed = { preview: "", preview_error: { code: "model_error" } };
  expect(await lists()).toMatchObject([failed, failed, failed]);
  answer({ type: "text", text: "Here it is" });
  // A later answer with words clears the failure from all three lists, not only from the preview.
  expect(JSON.stringify(await lists())).not.toContain("model_error");
});

test("in a group, that an answer failed shows only where nothing was said", async () => {
  const { id } = await core.group("Quiet");
  const { store } = core.core;
  const conversation = conversationById(store, `group:${id}`);
  // Without an error the key is left out altogether, as in a message that went well.
  const say = (content: string, error?: { readonly code: string }) =>
    addMessage(store, placeIn(conversation), {
      author: { kind: "agent", id: null, name: "Wren" },
      body: { content, entities: [], ...(error && { error }) },
      now: Date.now(),
    });
  const shown = async () =>
    (await inbox()).rows.find((row) => row.kind === "group" && row.group_id === id);
  const error = { code: "model_error" };
  // Nothing was said before it, so the failure is all there is to show.
  say("", error);
  expect(await shown()).toMatchObject({ preview: "", preview_error: error });
  say("Hello");
  // Now there are words to show: the failed message leaves "Hello" in place and its error unseen.
  say("", error);
  expect(await shown()).toMatchObject({ preview: "Hello", preview_error: null });
  // A drawing without a word is no failure.
  say("");
  expect(await shown()).toMatchObject({ preview: "", preview_error: null });
});

test("what comes to the head of a long list pushes nothing out at its end", async () => {
  // More groups than the list shows, so that Group 0 is left out at first.
  fillWorkspace(core, workspaceId, { groups: 210, topics: 0 });
  const names = async () => (await inbox()).rows.map((row) => row.kind === "group" && row.name);
  const before = await names();
  const away = core.core.store.values<string>(
    "SELECT 'group:' || id FROM groups WHERE name = 'Group 0'",
  );
  expect(before).not.toContain("Group 0");
  await core.send(workspaceId, away[0] ?? "", "Hello");
  // One longer than before: the group comes to the head, and every row that was there stays in its
  // order.
  expect(await names()).toEqual(["Group 0", ...before]);
});

test("an answer streams in and ends as one message; unread follows the focus", async () => {
  const id = await core.session(workspaceId);
  await chat(id);
  // The conversation is open and the window in front, so what comes in counts as read.
  core.core.windowFocused("main");
  // Empties the array in place, so that only the events from here on are looked at.
  core.events.length = 0;
  await core.send(workspaceId, id, "Hello there");
  expect((await chat(id)).pending).not.toBeNull();
  await core.until(async () => (await chat(id)).messages.length === 2);

  const previews = core.events.flatMap((event) =>
    event.kind === "preview_snapshot" ? [event.payload.preview] : [],
  );
  // The last preview is the null that ends the stream, so it is left out of the lengths.
  const lengths = previews.slice(0, -1).map((preview) => preview?.content.length ?? 0);
  expect(lengths.length).toBeGreaterThan(2);
  // Compared with a sorted copy: the text may grow or stay, but never gets shorter. The copy
  // matters, since sort works in place.
  expect(lengths).toEqual([...lengths].sort((left, right) => left - right));
  expect(previews.at(-1)).toBeNull();
  const revisions = core.events.map(({ rev }) => rev);
  // No two events share a revision.
  expect(new Set(revisions).size).toBe(revisions.length);
  const { messages, pending, streaming_preview } = await chat(id);
  expect(messages.map(({ author }) => author)).toEqual(["human", "agent"]);
  expect({ pending, streaming_preview }).toEqual({ pending: null, streaming_preview: null });

  const row = async () => {
    const { sessions } = await core.get("conv.topics", { workspaceId });
    return sessions.find((session) => `session:${session.id}` === id);
  };
  expect(await row()).toMatchObject({ has_unread: false });
  // No window is in front any more, so the next answer stays unread.
  core.core.windowFocused(null);
  await core.send(workspaceId, id, "and again");
  await core.until(async () => (await chat(id)).messages.length === 4);
  expect(await row()).toMatchObject({ has_unread: true });
  // The events of both turns are still there: the one notice is for the second answer, and the
  // first, read as it came, gave none.
  expect(core.events.filter(({ kind }) => kind === "notification_due")).toHaveLength(1);
  core.core.windowFocused("main");
  // Coming back to the window is enough to have read it; nothing is opened anew.
  expect(await row()).toMatchObject({ has_unread: false });
});

test("who takes over the computer has read nothing of what the one before them had open", async () => {
  const id = `group:${await groupId()}`;
  // Ben joins by invitation, and then the first person signs in again and has the group open.
  await core.signIn("ben@x.y", "Ben", (await core.invite(workspaceId)).code);
  await core.signIn();
  core.core.windowFocused("main");
  const before = (await group(id)).messages.length;
  await core.send(workspaceId, id, "@Ines, say hello to Ben");
  // The question and its answer make two.
  await core.until(async () => (await group(id)).messages.length === before + 2);
  // Whoever sits there has seen all of that.
  expect(core.events.map(({ kind }) => kind)).not.toContain("notification_due");
  // The computer is the same and its window is in front, but for Ben the group has to be unread.
  await core.signIn("ben@x.y", "Ben");
  core.core.windowFocused("main");
  expect((await inbox()).rows).toContainEqual(expect.objectContaining({ unread: true }));
});

test.each([
  ["conversation", (id: string, _agentId: string) => `sessions/${id.replace("session:", "")}`],
  ["agent", (_id: string, agentId: string) => `agents/${agentId}`],
])("no notice tells of an answer whose %s was deleted", async (_what, pathOf) => {
  const id = await core.session(workspaceId);
  const { agent } = (await chat(id)).meta as SessionMeta;
  await core.call("DELETE", `/api/app/${pathOf(id, agent.id)}`);
  // Only the payloads of the events that take a notice back.
  const over = core.events.flatMap(({ kind, payload }) =>
    kind === "notification_over" ? [payload] : [],
  );
  // The deletion itself has to send this, so that a notice already on the screen goes away.
  expect(over).toContainEqual({ accountKey: expect.any(String), workspaceId, convStreamId: id });
});

describe("in a group", () => {
  test("whoever is named answers, in the thread it was asked in", async () => {
    const id = await groupId();
    const before = (await group(`group:${id}`)).messages;
    const thread = `thread:${id}:${before[0]?.id}`;
    const held = (await group(thread)).messages.length;
    await core.send(workspaceId, thread, "@Ines how?");
    // Question and answer both land in the thread, which therefore grows by two.
    await core.until(async () => (await group(thread)).messages.length === held + 2);
    expect((await group(thread)).messages.at(-1)?.sender).toMatchObject({ name: "Ines" });
    const after = (await group(`group:${id}`)).messages;
    // The group itself gains no message; only the count of replies at the thread's root goes up.
    expect(after).toHaveLength(before.length);
    expect(after[0]).toMatchObject({ reply_count: held + 2 });
    // A thread below a reply. findPlace accepts as a root only a message that is in no thread
    // itself, so this is refused as not found.
    const below = `thread:${id}:${(await group(thread)).messages.at(-1)?.id}`;
    await expect(core.send(workspaceId, below, "Nobody sees this")).rejects.toThrow("not_found");
  });

  test("an answer brings along what it answers from before its page", async () => {
    const id = await groupId();
    const [root] = (await group(`group:${id}`)).messages;
    const thread = `thread:${id}:${root?.id}`;
    // The excerpt is sent empty, so the content expected below can only come from the kept
    // message.
    await core.send(workspaceId, thread, "Yes", {
      replyTo: { message_id: root?.id, sender_name: "Mo", sender_kind: "member", excerpt: "" },
    });
    const { messages } = await group(thread);
    expect(messages.find(({ content }) => content === "Yes")?.reply_to).toMatchObject({
      id: root?.id,
      sender: { name: root?.sender.name },
      content: root?.content,
    });
  });

  test("asked together, one answers for all: who offers it, where somebody does", async () => {
    const convStreamId = `group:${await groupId()}`;
    const before = (await group(convStreamId)).messages.length;
    const entities = [
      { type: "mention", kind: "all", id: "all", name: "all", offset: 0, length: 4 },
    ];
    await core.send(workspaceId, convStreamId, "@all How did launch week go?", { entities });
    // One answer is under way, not one for each teammate.
    expect((await group(convStreamId)).pending).toHaveLength(1);
    await core.until(async () => (await group(convStreamId)).messages.length === before + 2);
    expect((await group(convStreamId)).messages.at(-1)).toMatchObject({
      sender: { name: "Milo" },
      content: expect.stringContaining("| Newsletter | 486 |"),
    });
  });

  test("where no other person is, all is for the teammates; among people, what they offer", async () => {
    const id = await groupId();
    const say = (words: string) => core.send(workspaceId, `group:${id}`, words);
    const open = () => group(`group:${id}`);
    await say("Write a poem about spring");
    const last = async () => (await open()).messages.at(-1)?.content;
    // There may be no message yet to look at, and that counts as not there so far.
    await core.until(async () => (await last())?.startsWith("Without a model,") ?? false);

    const { members } = (await open()).meta as GroupMeta;
    // A seat is addressed by the member's id, here that of Milo, whose answer is the one to be
    // held back.
    const milo = members.find(({ name }) => name === "Milo")?.id;
    const mute = (muted: boolean) =>
      core.call("PUT", `/api/app/groups/${id}/seats/${milo}`, { muted });
    const { code } = await core.invite(workspaceId);
    // Muted while the first person is still signed in, before Li Wu takes part.
    await mute(true);
    await core.signIn("li@example.com", "Li Wu", code);
    // None of these is for a teammate to answer now: the question meets a muted Milo, and a name
    // inside a quote calls nobody.
    for (const words of [
      "How did launch week go?",
      "Did you call the venue?",
      "I'll do the numbers",
      "I asked Milo",
      "> @Milo how did the numbers look?\n>> @Milo?\n>Well, @Milo?\n>\n> So?\n\nI'll be late",
    ])
      await say(words);
    expect((await open()).pending).toEqual([]);
    await core.signIn();
    await mute(false);
    await say("Can I have that as a spreadsheet?");
    await say("How did launch week go?");
    // With Milo back, just one answer is waiting, and it is his.
    expect((await open()).pending).toMatchObject([{ agent_id: milo }]);
  });
});

test("what was sent or typed outlives the process, once", async () => {
  const id = await core.session(workspaceId);
  await core.run("settings.setAppearance", { locale: "ja" });
  await core.send(workspaceId, id, "Put the numbers in a spreadsheet");
  // Sent without waiting for the first answer, so both are still owed when the process ends.
  await core.send(workspaceId, id, "Thanks!");
  const draft = { text: "half a tho", entities: [], quote: null, replyTo: null };
  await core.run("conv.saveDraft", { workspaceId, convStreamId: id, ...draft });
  await core.restart();
  const kept = await core.get("conv.getDraft", { workspaceId, convStreamId: id });
  expect(kept.draft).toMatchObject({ text: "half a tho", reply_to: null });
  // The inbox shows the draft under the id of its conversation, also after the restart.
  expect((await inbox()).draft_previews).toEqual({ [id]: "half a tho" });
  expect(await core.get("settings.getLanguage")).toEqual({
    preference: "ja",
    locale: "ja",
    launch_locale: "ja",
  });
  // What waited for an answer gets it all the same.
  await core.until(async () => (await chat(id)).messages.length === 4);
  const { messages } = await chat(id);
  // Both messages were there before the restart, so the two answers follow them together.
  expect(messages.map(({ author }) => author)).toEqual(["human", "human", "agent", "agent"]);
  // The first answer still brings its spreadsheet, so the work was done and not merely closed.
  expect(messages[2]?.blocks.at(-1)).toMatchObject({ type: "attachment" });
});

test("at one computer, a draft is what was written last, whatever its pages remember", async () => {
  const place = { workspaceId, convStreamId: await core.session(workspaceId) };
  // What a page sends as known are the texts that it has seen the draft have.
  const save = (text: string, known: readonly string[]) =>
    core.run("conv.saveDraft", { ...place, text, entities: [], known });
  const kept = async () => (await core.get("conv.getDraft", place)).draft?.text;
  await save("Dear Ben, never mind", [""]);
  // Another window has seen each key since, and forgotten what was saved.
  await save("Dear Ann", ["Dear An", "Dear A", "Dear ", "Dear"]);
  expect(await kept()).toBe("Dear Ann");
  await core.send(place.workspaceId, place.convStreamId, "Hi", { clearDraft: true, known: ["Hi"] });
  // Sending with clearDraft leaves no draft, though "Hi" was never saved as one.
  expect(await kept()).toBeUndefined();
});

test("two windows write in one draft, each in the words that it knew, and no letter is lost", async () => {
  const place = { workspaceId, convStreamId: await core.session(workspaceId) };
  const draft = (text: string, entities: readonly ComposerMention[] = []) => ({
    ...emptyDraft,
    text,
    entities,
  });
  const kept = async () => (await core.get("conv.getDraft", place)).draft;
  /** All these pages begin with an empty box, and have heard of nothing since. */
  const save = async (version: string, written: StoredDraft) => {
    // Every page names the empty draft as its start, so the core has to work out by itself what
    // each has added since.
    await core.run("conv.saveDraft", { ...place, ...written, version, from: emptyDraft });
    return (await kept())?.text;
  };
  // Its first words didn't arrive, and are said again after they were deleted.
  expect(await save("d 0 2", emptyDraft)).toBeUndefined();
  // Version 1 arrives after version 2 and is passed over, or the deleted word would come back.
  expect(await save("d 0 1", draft("Deleted"))).toBeUndefined();
  const mention = { type: "mention", kind: "agent", id: "a1", name: "Wren", length: 5 } as const;
  const toWren = (offset: number) => [{ ...mention, offset }];
  expect(await save("a 0 1", draft("When "))).toBe("When ");
  // The words of the second page are put behind those of the first.
  expect(await save("b 0 1", draft("do we, @Wren,", toWren(7)))).toBe("When do we, @Wren,");
  // "When " has five characters, so the mention moves from 7 to 12.
  expect(await kept()).toMatchObject({ entities: toWren(12) });
  // Answers get lost, and it is said again.
  for (const version of ["a 0 2", "a 0 2", "a 0 1"])
    expect(await save(version, draft("When leave?"))).toBe("When do we, @Wren,leave?");
  // A page that has heard of it sends that, and another one goes on.
  const from = await kept();
  // Names the version that it takes the place of, so that just the words it knew are cleared.
  const clear = { clearDraft: true, from, replaces: from?.version, version: "c 1 1" };
  await core.send(place.workspaceId, place.convStreamId, String(from?.text), clear);
  expect(await kept()).toBeNull();
  expect(await save("b 0 2", draft("do we, @Wren, too"))).toBe(" too");
});

test("an agent's row leads to the topic in which somebody has begun to write", async () => {
  // Both topics are with the same agent, and so share one row in the inbox.
  const [older, newer] = [await core.session(workspaceId), await core.session(workspaceId)];
  for (const id of [older, newer]) {
    await core.send(workspaceId, id, "Hello");
    await core.until(async () => (await chat(id)).messages.length === 2);
    // Marks the topic as read, so that unread words don't decide where the row leads.
    core.core.notificationOpened(id);
  }
  const listed = async () =>
    (await inbox()).rows.flatMap((row) =>
      row.kind === "session" ? `session:${row.session_id}` : [],
    )[0];
  // Writes in the older topic only, which has to win by its draft and not by a message.
  const write = (text: string) =>
    core.run("conv.saveDraft", { workspaceId, convStreamId: older, text, entities: [] });
  expect(await listed()).toBe(newer);
  await write("And then");
  expect(await listed()).toBe(older);
  await core.send(workspaceId, newer, "What is new?");
  await core.until(async () => (await chat(newer)).messages.length === 4);
  core.core.notificationOpened(newer);
  // A message that came after the draft takes the row back to the newer topic.
  expect(await listed()).toBe(newer);
  await write("And then, too");
  expect(await listed()).toBe(older);
  // An emptied draft no longer counts, and the newer topic leads again.
  await write("");
  expect(await listed()).toBe(newer);
});

test("a clock that was years ahead leaves its mark on neither lists nor reminders", async () => {
  const [early, late] = [await core.session(workspaceId), await core.session(workspaceId, "Milo")];
  const day = 24 * 60 * 60 * 1000;
  const nextRun = () =>
    core.core.store.value<number>("SELECT next_run_at FROM scheduled_tasks") ?? 0;
  await core.remind(workspaceId, early, "Remind me every Monday at 9:00 to water the plants");
  await core.until(() => nextRun() > 0);
  const now = Date.now();
  // On a Monday, today's reminder would be made up for.
  const sunday = nextRun() + (520 * 7 - 1) * day;
  // Only the date and the plain timeouts are faked; everything else goes on in real time.
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"], now: sunday });
  // Put back even if an expectation fails, so that no other test runs on the false clock.
  onTestFinished(() => void vi.useRealTimers());
  await core.send(workspaceId, early, "Hello from the future");
  await core.restart();
  // What came due meanwhile is left out when its turn comes.
  vi.advanceTimersByTime(60_000);
  // The reminder has moved on with the clock, far past 3,000 days, which is what the next step has
  // to undo.
  expect(nextRun()).toBeGreaterThan(now + 3000 * day);
  vi.setSystemTime(now);
  // The clock is right again, and a minute passes in which the core can notice it.
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
  // The next Monday is seven days away at most; the eighth day leaves room for the time of day.
  expect(nextRun()).toBeLessThan(now + 8 * day);
  await core.send(workspaceId, late, "Hello from today");
  const { rows } = await inbox();
  // The message from today comes first, though the other one was sent under a date ten years
  // later.
  expect(rows[0]).toMatchObject({ kind: "session", agent: { name: "Milo" } });
});

test("a message that the disk refuses waits, and is sent once it can be", async () => {
  const id = await core.session(workspaceId);
  const trouble = Object.assign(new Error("disk"), { code: "SQLITE_IOERR_WRITE" });
  // Only the next transaction fails, which is the one that would keep the message; those after it
  // work again.
  vi.spyOn(core.core.store, "transaction").mockImplementationOnce(() => {
    throw trouble;
  });
  await core.send(workspaceId, id, "> Lost?\n\nnot lost");
  const { outbox, messages } = await chat(id);
  // It isn't among the messages, but it isn't lost: the outbox holds the whole text as failed.
  expect(messages).toEqual([]);
  expect(outbox).toMatchObject([{ content: "> Lost?\n\nnot lost", status: "failed" }]);
  // The preview leaves the quote out, as lists do for messages that were sent.
  expect(Object.values((await inbox()).unsent_previews)).toEqual(["not lost"]);
  const retry = () => core.run("conv.retryOutbox", { workspaceId, localId: outbox[0]?.local_id });
  // Nobody would hear it meanwhile.
  const { agent } = (await chat(id)).meta as SessionMeta;
  const archive = (archived: boolean) =>
    core.call("PATCH", `/api/app/agents/${agent.id}`, { archived });
  await archive(true);
  await expect(retry()).rejects.toThrow("agent_archived");
  // The refused retry leaves the entry where it was, to be tried again.
  expect((await chat(id)).outbox).toHaveLength(1);
  await archive(false);
  await retry();
  expect(await chat(id)).toMatchObject({ outbox: [], messages: [{ author: "human" }] });
});

test("an answer that the disk refuses ends the turn, and nothing else", async () => {
  const id = await core.session(workspaceId);
  const { store } = core.core;
  await core.send(workspaceId, id, "Hello");
  // Keeps the expected error out of the output, and tells when the failure has happened.
  const log = vi.spyOn(console, "error").mockReturnValue();
  // Set after the message has been kept, so the failure hits a transaction of the answer.
  vi.spyOn(store, "transaction").mockImplementationOnce(() => {
    throw Object.assign(new Error("disk"), { code: "SQLITE_IOERR" });
  });
  await vi.waitFor(() => expect(log).toHaveBeenCalled(), 5000);
  log.mockRestore();
  // The turn is over without an answer, and the question stays.
  expect(await chat(id)).toMatchObject({ pending: null, messages: [{ author: "human" }] });
});

test("an answer that ends on a full disk stays in sight, and is kept once there is room", async () => {
  const id = await core.session(workspaceId);
  await core.send(workspaceId, id, "Hello");
  // Unlike a single failure, this lasts: every transaction is refused until the mock is restored.
  const full = vi.spyOn(core.core.store, "transaction").mockImplementation(() => {
    throw Object.assign(new Error("disk"), { code: "SQLITE_FULL" });
  });
  await vi.waitFor(() => expect(full).toHaveBeenCalled(), 5000);
  // The answer couldn't be kept, and its text still has to be there for whoever reads along.
  const text = (await chat(id)).streaming_preview?.content;
  expect(text).toContain("Hello");
  full.mockRestore();
  // Room alone is enough: nobody asks again, and the turn ends by itself once the answer is kept.
  await core.until(async () => (await chat(id)).pending === null);
  // The kept message has the very text that was in sight while the disk was full.
  expect((await chat(id)).messages.at(-1)).toMatchObject({
    author: "agent",
    blocks: [{ text }, { type: "ui" }],
  });
}, 20_000);

/** Messages m1, m2 and so on. */
function fill(conversationId: string, count: number, body = '{"blocks":[]}') {
  // One statement counts up to the number wanted. Id and time both come from the count, so m7 is
  // older than m8, and tests can reckon with the ids.
  core.core.store.run(
    `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?)
     INSERT INTO messages (id, conversation_id, author_kind, author_name, created_at, body, plain_text)
     SELECT 'm' || i, ?, 'agent', 'Wren', i, ?, 'x' FROM n`,
    count,
    conversationId,
    body,
  );
}

test("older messages come in growing pages", async () => {
  const id = await core.session(workspaceId);
  const place = { workspaceId, convStreamId: id };
  fill(id, 120);
  // 50 at first, then 100, and the last page brings only the 20 that are left.
  expect(await chat(id)).toMatchObject({ has_older: true, messages: { length: 50 } });
  await core.run("conv.loadOlder", place);
  expect((await chat(id)).messages).toHaveLength(100);
  await core.run("conv.loadOlder", place);
  expect(await chat(id)).toMatchObject({ has_older: false, messages: { length: 120 } });
  // Closing forgets how far somebody had read back, so it opens with the latest 50 again.
  await core.run("conv.close", { convStreamId: id });
  expect((await chat(id)).messages).toHaveLength(50);
});

// Many small messages, and few that come to 45 million characters together: a page has to stay
// within bounds by number and by size.
test.each([
  ["short", 10_000, '{"blocks":[]}'],
  ["long", 300, JSON.stringify({ blocks: [{ type: "text", text: "x".repeat(150_000) }] })],
])(
  "a jump among %s messages shows those around it, which grow up to both ends",
  async (_case, count, body) => {
    const id = await core.session(workspaceId);
    fill(id, count, body);
    // An id jumps to that message, and null goes back to the end. What is shown is checked each
    // time against its numbers.
    const shown = async (around?: string | null) => {
      if (around !== undefined)
        await core.run("conv.loadOlder", { workspaceId, convStreamId: id, around });
      const { messages, has_older, newer } = await chat(id);
      const numbers = messages.map((message) => Number(message.id.slice(1)));
      const [first = 0] = numbers;
      // Nothing is left out between them.
      expect(numbers).toEqual(numbers.map((_, index) => first + index));
      const last = numbers.at(-1) ?? 0;
      // With 300 messages and m100 as the last one shown, 200 are newer and the last of them is
      // m300.
      expect({ has_older, newer }).toEqual({
        has_older: first > 1,
        newer: last < count ? { count: count - last, last: `m${count}` } : undefined,
      });
      // However often the page grows, this many messages are the most that it holds.
      expect(numbers.length).toBeLessThanOrEqual(3200);
      return { first, last };
    };
    const target = count / 4;
    let { first, last } = await shown(`m${target}`);
    // The target is among those shown, with at least one after it, and fewer than 51 in all.
    expect([first <= target, last > target, last - first < 50]).toEqual([true, true, true]);
    // Asks around the oldest one shown until m1 is reached. Each step has to get further back and
    // still touch what was there before; the limit of turns ends a test that would go round in
    // circles.
    for (let turns = 0; first > 1; turns += 1) {
      const next = await shown(`m${first}`);
      expect([next.first < first, next.last >= first, turns < 100]).toEqual([true, true, true]);
      ({ first, last } = next);
    }
    // The same towards the newest, by the last one shown.
    for (let turns = 0; last < count; turns += 1) {
      const next = await shown(`m${last}`);
      expect([next.last > last, next.first <= last, turns < 100]).toEqual([true, true, true]);
      ({ last } = next);
    }
    await shown("m1");
    expect((await shown(null)).last).toBe(count);
    await expect(shown("gone")).rejects.toThrow();
  },
);

test("what comes while somebody reads older messages stays unread, and follows them", async () => {
  const id = await core.session(workspaceId);
  const place = { workspaceId, convStreamId: id };
  fill(id, 500);
  core.core.windowFocused("main");
  await chat(id);
  await core.run("conv.loadOlder", { ...place, around: "m9" });
  const { newer, messages } = await chat(id);
  await core.send(workspaceId, id, "Hello");
  // Question and answer are added to those that lie beyond the page.
  await core.until(async () => (await chat(id)).newer?.count === (newer?.count ?? 0) + 2);
  // The page itself stays exactly as it was, so nothing moves under the reader.
  expect((await chat(id)).messages).toEqual(messages);
  const isUnread = async () => {
    const { sessions } = await core.get("conv.topics", { workspaceId });
    return sessions.find((session) => `session:${session.id}` === id)?.has_unread;
  };
  // The window is in front and the conversation open, but the new words are out of sight.
  expect(await isUnread()).toBe(true);
  // Back to the end: the answer is shown, and only now counts as read.
  await core.run("conv.loadOlder", { ...place, around: null });
  expect((await chat(id)).messages.at(-1)?.author).toBe("agent");
  expect(await isUnread()).toBe(false);
});

describe("search", () => {
  // Without a conversation, the whole workspace is searched.
  const search = (query: string, convStreamId?: string) =>
    core.get("search.queryLocal", { workspaceId, query, limit: 30, convStreamId });

  test("finds words in any order, and also within their conversation", async () => {
    // Neither the order nor the case is that of the message.
    const [hit] = await search("sign-ups THURSDAY");
    expect(hit).toMatchObject({
      sender_name: "Milo",
      conversation_title: expect.stringMatching(/^Milo · /),
      snippet: expect.stringMatching(/^Thursday did it\. The newsletter/),
    });
    expect((await search("Questions to support"))[0]?.snippet).toMatch(
      / Questions to support 11 2$/,
    );
    expect((await search("**Thursday"))[0]?.snippet).toMatch(/^Thursday's/);
    expect(await search("newsletter did it", hit?.conv_stream_id)).toHaveLength(1);
    // One word that occurs nowhere is enough for no hit.
    expect(await search("newsletter zebra", hit?.conv_stream_id)).toEqual([]);
    expect(await search("Thursday did it", hit?.conv_stream_id)).toHaveLength(1);
    expect((await search("we")).length).toBeGreaterThan(0);
  });

  test("finds a phrase that runs across bold words and links, as it reads", async () => {
    const id = await core.session(workspaceId);
    await core.send(
      workspaceId,
      id,
      "Under the **golden** [`quince`](https://a.example)\ntree, at <https://no.on>",
    );
    // Has two of the three words, so only the first message may be found.
    await core.send(workspaceId, id, "A quince is golden");
    const hits = await search("golden quince tree", id);
    // The snippet reads as the page shows it: marks gone, the line break a space, and the bare
    // address kept.
    expect(hits.map(({ snippet }) => snippet)).toEqual([
      "Under the golden quince tree, at https://no.on",
    ]);
  });

  // What is written, what is typed, and what of it is marked as found.
  test.each([
    ["Don’t wait", "don't"],
    ["An e‑mail came", "e-mail"],
    ["Отчёт готов", "отчет"],
    ["قرأت الكِتَابَ", "الكتاب"],
    ["In der Straße", "strasse"],
    ["２０２６年のサーバー", "2026年のｻｰﾊﾞｰ"],
    ["Это ИП Петров", "ип петров"],
    ["See budget\\_2026\\_final.xlsx", "budget_2026_final.xlsx"],
    ["R&D on **Fri**day", "r&d on friday"],
    ["`__init__` and *more*", "__init__ and more"],
    ["2*3*4 is __no__ **sum**", "2*3*4 is __no__ sum"],
    ["[ui-submit card=1] Book\nit on Monday", "book it on"],
    ["```npm run *x*\nnpm test```\n**so** on", "npm run *x* npm test so on"],
    ["```npm test``` is *done*", "npm test is done"],
    ["The invoices were approved", '"the invoices"'],
    ["Call mina.hart@mail.example", "mina hart"],
    ["新报告和预算", "预算 报告"],
    ["See [the notes](https://notes.example/x1)", "notes.example/x1"],
    ["The [oak](https://a.example/Oak_(tree)) grows", "the oak grows"],
    [`${"- a\n".repeat(1000)}- walnut *ledger*`, "walnut *ledger*"],
    [`${"oak ".repeat(10_000)}walnut ledger`, "oak walnut"],
    ["On \\\\files\\plans &c., ¯\\_(ツ)_/¯", "\\\\files\\plans &c., ¯\\_(ツ)_/¯"],
    ["> Plant\n>\n> oaks", "plant oaks"],
    ["| Name | Type |\n|--|--|\n| `age` | `number \\| null` |", "age number | null"],
  ])("finds %j by %j, everywhere and in its conversation", async (written, typed) => {
    const id = await core.session(workspaceId);
    await core.send(workspaceId, id, written);
    // Both ways of searching have to find it, across the workspace and inside one conversation.
    for (const place of [undefined, id]) {
      const [hit] = await search(typed, place);
      expect(hit?.conv_stream_id).toBe(id);
      // The page marks the hit by looking for the typed words in the snippet, so being found isn't
      // enough: they have to be found there too.
      expect(placesOf(hit?.snippet ?? "", typed)).not.toEqual([]);
    }
  });

  test("messages from before the present form of the index are found by it soon", async () => {
    const id = await core.session(workspaceId);
    await core.send(workspaceId, id, "The sum is 7*8*9");
    // The index text is put into a form that has lost the asterisks, so that 7*8*9 reads as 789.
    core.core.store.run(
      "UPDATE messages SET search_text = 'the sum is 789  ' WHERE plain_text = 'The sum is 7*8*9'",
    );
    // Shows that the old form really misses it, or the hit further down would prove nothing.
    expect(await search("7*8*9")).toEqual([]);
    core.core.setState("search_texts_up_to", "1000000");
    await core.restart();
    await core.until(async () => (await search("7*8*9")).length === 1);
    // The old text is replaced, not added to: what only it contained is no longer found.
    expect(await search("is 789")).toEqual([]);
  });

  test("answers from before lose their tags in lists and in the search", async () => {
    const id = await core.session(workspaceId);
    const { store } = core.core;
    const place = { conversation: conversationById(store, id), streamId: id, threadRootId: null };
    const author = { kind: "agent", id: null, name: "Wren" } as const;
    const text = "It <i>**rains**</i> in Porto";
    addMessage(store, place, { author, body: { blocks: [{ type: "text", text }] }, now: 1 });
    // Brings the tags back into both texts, as addMessage may not have kept them.
    store.run(
      "UPDATE messages SET plain_text = @text, search_text = @text || '  ' WHERE body LIKE '%Porto%'",
      { text },
    );
    core.core.setState("search_texts_up_to", "1000000");
    await core.restart();
    await core.until(async () => (await search("it rains in porto")).length === 1);
    const latest = "SELECT plain_text, line FROM messages ORDER BY seq DESC";
    // The tags are gone from both. The plain text still has the marks of bold, and the line for
    // lists has lost those too.
    expect(core.core.store.get(latest)).toEqual({
      plain_text: "It **rains** in Porto",
      line: "It rains in Porto",
    });
  });

  test("shows the phrase before newer messages with its words, and the stretch that has most", async () => {
    const id = await core.session(workspaceId);
    // 600 characters lie between the first word and the two at the end, more than one snippet can
    // show.
    const far = `walnut ${"and so on ".repeat(60)}`;
    await core.send(workspaceId, id, "The walnut ledger");
    await core.send(workspaceId, id, `${far} ledger of walnut`);
    const found = (await search("walnut ledger")).map(({ snippet }) => snippet);
    // The older message comes first because it has the phrase. The snippet of the other is taken
    // from its end, where both words stand close together.
    expect(found).toEqual(["The walnut ledger", "…n and so on ledger of walnut"]);
    // Quotation marks ask for the phrase as it stands, and neither message has it.
    expect(await search('"ledger walnut"')).toEqual([]);
    expect(await search("walnut ledger", id)).toHaveLength(1);
    // Inside a conversation, one that has the phrase keeps out those with mere words. No message
    // has this phrase, so both are found by their words.
    expect(await search("ledger walnut", id)).toHaveLength(2);
  });

  // Either the number of messages or their length makes a search that reads them all one by one
  // slow: 80 of 90,000 characters are over seven million.
  test.each([
    ["many thousand", 10_050, 0],
    ["few but long", 80, 90_000],
  ])(
    "finds the oldest of %s messages by its phrase and by short words",
    async (_case, count, length) => {
      const id = await core.session(workspaceId);
      const { store } = core.core;
      // Only the first message has "plan report" side by side, and the short words. All others
      // have plan and report too, in another order, so they compete with it.
      store.run(
        `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?)
       INSERT INTO messages (id, conversation_id, author_kind, author_name, created_at, body, plain_text, search_text)
       SELECT 'm' || i, ?, 'agent', 'Wren', i, '{"blocks":[]}', text, text || '  ' || ? FROM (
         SELECT i, CASE i WHEN 1 THEN 'the plan report 预算 q7' ELSE 'a report of the plan' END AS text FROM n)`,
        count,
        id,
        "y".repeat(length),
      );
      // The rows were written past addMessage, so the conversation has to be told its last one by
      // hand.
      store.run(
        "UPDATE conversations SET last_seq = (SELECT max(seq) FROM messages) WHERE id = ?",
        id,
      );
      for (const query of [
        "plan report",
        '"plan report"',
        "预算",
        "q7",
        "q7 预",
        "the q7",
        "预 plan",
      ]) {
        // The oldest message has to come first of all, against thousands of newer ones that share
        // its words.
        for (const place of [undefined, id])
          expect((await search(query, place))[0]?.message_id, `${query} ${place}`).toBe("m1");
      }
      expect(await search("zz")).toEqual([]);
    },
  );

  // Quotes, wildcards and words that mean something to SQL or to a full-text query. Whether they
  // find anything is left open; they only must not make the search fail.
  test.each(['"', "'", 'a" OR 1=1 --', "NEAR(", "%", "*", "\\", "a b c", '""" x', "we\0are"])(
    "takes %j as text",
    async (odd) => {
      await expect(search(odd)).resolves.toBeInstanceOf(Array);
    },
  );
});

// Images go by their alt text and come before the files. Each name gets a line with a dot, but
// where there are no words the first name opens the text without one.
test.each([
  ["Look", "Look\n· oak.png\n· list.txt"],
  ["", "oak.png\n· list.txt"],
])("the names of files stand apart from %j", (content, plainText) => {
  const images = [{ id: "1", url: "", alt: "oak.png" }];
  const files = [{ name: "list.txt", url: "", size: 1 }];
  expect(plainTextOf({ content, entities: [], attachments: { images, files } })).toBe(plainText);
});
