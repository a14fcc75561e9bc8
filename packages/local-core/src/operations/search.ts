/*
 * Finds messages in a workspace by their text, newest first. The database narrows by workspace,
 * text and, if asked, one conversation; whether the person takes part is checked afterwards for
 * each conversation found. That check and the title share one cached lookup, and hits from
 * conversations the person has no part in are dropped before the limit is applied.
 */
import type { SearchHit } from "../../../../apps/desktop/shared/records/inbox.ts";
import { takesPart } from "../conversations.ts";
import type { Query } from "../core.ts";
import { optionalText, text, wholeNumber } from "../input.ts";
import { requireRole } from "../people.ts";
import type { ConversationRow, MessageRow } from "../rows.ts";
import { conversationTitle } from "./inbox.ts";

const MAX_HITS = 100;
/** The index holds runs of three characters; shorter texts are looked for directly. */
const INDEXED_LENGTH = 3;

/**
 * Both rows have an id; the one kept is the message's.
 */
type Found = MessageRow & Omit<ConversationRow, "id">;

export const queryLocal: Query = ({ store, account }, args): SearchHit[] => {
  const workspaceId = text(args, "workspaceId");
  requireRole(store, workspaceId, account.id);
  const wanted = text(args, "query").trim();
  if (wanted === "") return [];
  const convStreamId = optionalText(args, "convStreamId");
  const limit = Math.min(wholeNumber(args, "limit") ?? 30, MAX_HITS);

  // Spreading counts code points, so an emoji outside the basic plane counts as one character, not
  // two.
  const indexed = [...wanted].length >= INDEXED_LENGTH;
  const condition = indexed
    ? "m.seq IN (SELECT rowid FROM message_search WHERE message_search MATCH @text ORDER BY rowid DESC LIMIT 1000)"
    : "m.plain_text LIKE @text ESCAPE '\\'";
  // Twice the limit is fetched because some hits may be dropped below: for 30 wanted, 60 are read.
  // The text is bound to suit its condition: say "hi" becomes "say ""hi""" for the index, and 5%
  // becomes %5\%% for LIKE.
  const found = store
    .prepare<unknown[], Found>(
      `SELECT m.*, c.workspace_id, c.kind, c.owner_id, c.agent_id, c.peer_id, c.title
       FROM messages m JOIN conversations c ON c.id = m.conversation_id
       WHERE c.workspace_id = @workspaceId AND (@convStreamId IS NULL OR c.id = @convStreamId) AND ${condition}
       ORDER BY m.seq DESC LIMIT @limit`,
    )
    .all({
      workspaceId,
      convStreamId,
      // As one phrase in quotes, no character of it is syntax.
      text: indexed
        ? `"${wanted.replaceAll('"', '""')}"`
        : `%${wanted.replace(/[\\%_]/g, "\\$&")}%`,
      limit: limit * 2,
    });

  // Null is a cached answer too, meaning that the person takes no part; undefined means not looked
  // up yet.
  const titles = new Map<string, string | null>();
  const titleOf = (hit: Found): string | null => {
    const known = titles.get(hit.conversation_id);
    if (known !== undefined) return known;
    // The id has to be replaced, since that of the hit names the message.
    const conversation = { ...hit, id: hit.conversation_id } as unknown as ConversationRow;
    const title = takesPart(store, conversation, account.id)
      ? conversationTitle(store, conversation, account.id)
      : null;
    titles.set(hit.conversation_id, title);
    return title;
  };
  return found
    .flatMap((hit) => {
      const title = titleOf(hit);
      if (title === null) return [];
      const { thread_root_id: root, conversation_id: id } = hit;
      // A reply leads to its thread: root m9 in "group:g1" gives "thread:g1:m9".
      return {
        conv_stream_id: root === null ? id : `thread:${id.slice("group:".length)}:${root}`,
        message_id: hit.id,
        conversation_title: title,
        sender_name: hit.author_name,
        created_at: new Date(hit.created_at).toISOString(),
        snippet: snippetOf(hit.plain_text, wanted),
      };
    })
    .slice(0, limit);
};

const BEFORE = 60;
const LENGTH = 240;

function snippetOf(plainText: string, wanted: string): string {
  const line = plainText.replace(/\s+/g, " ");
  const at = line.toLowerCase().indexOf(wanted.toLowerCase());
  // A match at 100 starts the snippet at 40, with an ellipsis before it. A match at 30, or none
  // (-1), starts it at 0 without one.
  const start = Math.max(0, at - BEFORE);
  const characters = [...line.slice(start, start + LENGTH)];
  return (start > 0 ? "…" : "") + characters.join("");
}
