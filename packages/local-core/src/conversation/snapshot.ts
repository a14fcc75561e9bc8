// A conversation as a window shows it.

import type {
  ConversationSnapshot,
  DirectMeta,
  SessionMeta,
} from "@orvane/protocol/records/conversation";
import { accountById } from "../account/accounts.ts";
import type { Call, Command, Query } from "../call.ts";
import { text } from "../input.ts";
import { type ConversationRow, type MessageRow, parseStored } from "../store/rows.ts";
import { groupWork, previewOf } from "../teammates/previews.ts";
import type { Turns } from "../teammates/turns.ts";
import { roleIn } from "../workspace/access.ts";
import { agentById } from "../workspace/agents.ts";
import { groupById } from "../workspace/groups.ts";
import { type ConversationPlace, findPlace } from "./access.ts";
import { groupMeta } from "./group-people.ts";
import {
  avatarsOf,
  latestMessages,
  reactionsOf,
  toChatMessage,
  toGroupMessages,
} from "./messages.ts";
import { outboxOf } from "./outbox.ts";
import type { ReadWhenSeen } from "./read-when-seen.ts";

export const open: Query<"conv.open", { readWhenSeen: ReadWhenSeen; turns: Turns }> = (
  call,
  args,
): ConversationSnapshot => {
  const { core, store, account, caller, windowId } = call;
  const place = findPlace(store, text(args, "workspaceId"), text(args, "convStreamId"), account.id);
  const { streamId, conversation } = place;
  const length = caller.open.open(windowId, streamId);
  core.readWhenSeen.soon(caller, conversation);

  const common = {
    conv_stream_id: streamId,
    outbox: outboxOf(store, streamId, account.id),
    loading: false,
  };
  if (conversation.kind === "group") {
    const { messages, hasOlder } = core.shownToAll.of(place, length);
    return {
      ...common,
      has_older: hasOlder,
      meta: groupOrRoot(call, place),
      messages,
      ...groupWork(core.turns.in(conversation.id)),
    };
  }
  const [turn] = core.turns.in(conversation.id);
  const { rows, hasOlder } = latestMessages(store, place, length);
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
  const peer = accountById(store, (owner_id === account.id ? peer_id : owner_id) ?? "");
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

export const loadOlder: Command<"conv.loadOlder"> = (
  { store, account, caller, windowId },
  args,
  changes,
) => {
  const streamId = text(args, "convStreamId");
  findPlace(store, text(args, "workspaceId"), streamId, account.id);
  caller.open.widen(windowId, streamId);
  changes.tellPerson(account.id, `conv:${streamId}`, "conversation_changed", {
    convStreamId: streamId,
  });
};

export const close: Command<"conv.close"> = ({ caller, windowId }, args) => {
  caller.open.close(windowId, text(args, "convStreamId"));
};
