// A conversation as a window shows it.

import { FIRST_MESSAGES } from "@orvane/protocol/conversation-news";
import type {
  ConversationSnapshot,
  DirectMeta,
  SessionMeta,
} from "@orvane/protocol/records/conversation";
import { accountById } from "../account/accounts.ts";
import type { Call, Command, Query } from "../call.ts";
import { text, texts, wholeNumber } from "../input.ts";
import { type ConversationRow, type MessageRow, parseStored } from "../store/rows.ts";
import { groupWork, previewOf } from "../teammates/previews.ts";
import type { Turns } from "../teammates/turns.ts";
import type { Services } from "../visited-services/services.ts";
import { roleIn } from "../workspace/access.ts";
import { agentById } from "../workspace/agents.ts";
import { groupById } from "../workspace/groups.ts";
import { type ConversationPlace, findPlace } from "./access.ts";
import { groupMeta } from "./group-people.ts";
import { avatarsOf, reactionsOf, toChatMessage, toGroupMessages } from "./messages.ts";
import { outboxOf } from "./outbox.ts";
import { takeBackRead } from "./read-marks.ts";
import type { ReadWhenSeen } from "./read-when-seen.ts";
import type { StagedFiles } from "./staged-files.ts";
import { around, messagesOf, newerThan, withOlder } from "./stretches.ts";

/**
 * Although a query, this leaves marks behind: it notes the window's stretch, may change it, and
 * has the conversation marked as read soon. The place is found first, then the stretch, and the
 * messages are cut to that stretch. Groups and their threads leave by the first return, direct
 * conversations and sessions by the second.
 */
export const open: Query<
  "conv.open",
  { readWhenSeen: ReadWhenSeen; staged: StagedFiles; turns: Turns }
> = (call, args): ConversationSnapshot => {
  const { core, store, account, caller, windowId } = call;
  const place = findPlace(store, text(args, "workspaceId"), text(args, "convStreamId"), account.id);
  const { streamId, conversation } = place;
  let stretch = caller.open.open(windowId, streamId);
  const newer = newerThan(store, place, stretch);
  // Were the old end kept, messages written from now on would have a higher `seq` and stay hidden.
  // Without an end, the stretch follows the latest again.
  if (!newer && stretch.end !== undefined) {
    // All that followed was deleted.
    stretch = { length: stretch.length };
    caller.open.show(windowId, streamId, stretch);
  }
  core.readWhenSeen.soon(caller, place);

  // `newer` is left out altogether when nothing follows the stretch.
  const common = {
    conv_stream_id: streamId,
    outbox: outboxOf(core, streamId, account.id),
    loading: false,
    ...(newer && { newer }),
  };
  if (conversation.kind === "group") {
    const { messages, hasOlder } = core.shownToAll.of(place, stretch);
    return {
      ...common,
      has_older: hasOlder,
      meta: groupOrRoot(call, place),
      messages,
      ...groupWork(core.turns.in(conversation.id)),
    };
  }
  // Outside groups, just the first running turn counts. Without one, both `pending` and
  // `streaming_preview` are null, not false or empty.
  const [turn] = core.turns.in(conversation.id);
  // For a stretch of 50, up to 51 sizes are measured. The 51st message isn't shown, it only sets
  // `hasOlder`. Long messages can make the page shorter.
  const { rows, hasOlder } = messagesOf(store, place, stretch);
  // Reactions and avatars are fetched once for all rows, then handed to each message.
  const reactions = reactionsOf(store, rows);
  const images = avatarsOf(store, rows);
  return {
    ...common,
    has_older: hasOlder,
    meta:
      conversation.kind === "direct"
        ? directMeta(call, conversation)
        : sessionMeta(call, conversation),
    messages: rows.map((row) => toChatMessage(row, account.id, reactions, images)),
    pending: turn ? true : null,
    streaming_preview: turn ? previewOf(turn) : null,
  };
};

/**
 * In a group itself, the meta is that of the group. In a thread, it is the message the thread
 * hangs from, or null once that message has no row.
 */
function groupOrRoot(
  { core, store, account }: Call,
  { conversation, threadRootId }: ConversationPlace,
) {
  if (threadRootId === null) {
    const group = groupById(store, conversation.group_id ?? "");
    return groupMeta(store, group, account.id, core.shownToAll.peopleOf(group));
  }
  const root = store.all<MessageRow>("SELECT * FROM messages WHERE id = ?", threadRootId);
  return toGroupMessages(store, root)[0] ?? null;
}

function sessionMeta({ store }: Call, { agent_id, title }: ConversationRow): SessionMeta {
  const { id, callsign, avatar, archived_at } = agentById(store, agent_id ?? "");
  // With an archived agent, the session can still be read and deleted, but no longer written to.
  return {
    agent: { id, name: callsign, avatar: parseStored(avatar) },
    title,
    can: { write: archived_at === null, delete: true },
  };
}

function directMeta(
  { store, account }: Call,
  { workspace_id, owner_id, peer_id }: ConversationRow,
): DirectMeta {
  // Each side sees the other: the owner gets `peer_id`, the peer gets `owner_id`.
  const peer = accountById(store, (owner_id === account.id ? peer_id : owner_id) ?? "");
  // An account that isn't found gives empty texts and no membership. One that has merely left the
  // workspace keeps its name, with `member` false.
  return {
    peer: {
      user_id: peer?.id ?? "",
      name: peer?.name ?? "",
      email: peer?.email ?? "",
      image: peer?.avatar_url ?? null,
      member: peer !== undefined && roleIn(store, workspace_id, peer.id) !== undefined,
    },
  };
}

/**
 * Gives back no messages. It notes another stretch for the window and tells the person of a
 * change; `open` then reads by that stretch. `around` decides the way: null leads back to the
 * latest, a message's id leads to that message, and nothing at all leads further up.
 */
export const loadOlder: Command<"conv.loadOlder"> = (
  { store, account, caller, windowId },
  args,
  changes,
) => {
  const streamId = text(args, "convStreamId");
  const place = findPlace(store, text(args, "workspaceId"), streamId, account.id);
  const stretch = caller.open.open(windowId, streamId);
  if (args.around === null) caller.open.show(windowId, streamId, { length: FIRST_MESSAGES });
  else if (args.around === undefined) {
    // Applications from before know no way back to the latest messages.
    const { length, end } = withOlder(store, place, stretch);
    // While the stretch can grow, 40 messages become 80 and the end stays as it was. Once growing
    // shows no more, `withOlder` moves the end instead, and the old stretch is kept.
    if (end === stretch.end) caller.open.show(windowId, streamId, { length, end });
  } else {
    // Fails if the message isn't in this conversation or thread, before anything is noted for the
    // window.
    const next = around(store, place, stretch, text(args, "around"));
    caller.open.show(windowId, streamId, next);
  }
  changes.tellPerson(account.id, `conv:${streamId}`, "conversation_changed", {
    convStreamId: streamId,
  });
};

export const close: Command<"conv.close"> = ({ caller, windowId }, args) => {
  caller.open.close(windowId, text(args, "convStreamId"));
};

export const tellInSight: Command<
  "conv.tellInSight",
  { readWhenSeen: ReadWhenSeen; services: Services | undefined }
> = ({ core, store, caller, windowId }, args, changes) => {
  const { accountId = "", open } = caller;
  // Has to be asked before `see` changes what is in sight, or the loop could not tell which
  // conversations were just left.
  const before = open.beingRead();
  open.see(windowId, texts(args, "convStreamIds"));
  const heardRev = wholeNumber(args, "heardRev");
  // Without a `heardRev`, the window only reports what it shows: focus and past arrivals stay
  // untouched.
  if (heardRev !== null) {
    open.focusedWindow = windowId;
    // What was on its way as they left is told to them, as if they had been gone before.
    for (const { seq, streamId, rev, notice } of open.arrivals) {
      // With a `heardRev` of 7, an arrival of `rev` 6 was heard and is skipped, while one of `rev`
      // 7 counts as missed. It also has to belong to a conversation that was being read before and
      // isn't now.
      if (rev < heardRev || !before.has(streamId) || open.isBeingRead(streamId)) continue;
      // For a message with `seq` 12, the mark goes back to 11, so that the message itself is
      // unread again.
      takeBackRead(store, accountId, streamId, seq - 1, changes);
      changes.tellAlso(new Set([accountId]), "notices", "notification_due", notice);
    }
  }
  changes.afterwards(() => {
    core.services?.tellFocus();
    core.readWhenSeen.now(caller);
  });
};
