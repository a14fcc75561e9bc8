// A person's conversations with agents. Only their owner can delete them.

import { notFound } from "../failure.ts";
import { type StopNeeds, stopUnwanted } from "../teammates/stop-unwanted.ts";
import type { WebHandlers } from "./web-request.ts";

export const sessionRoutes = {
  "DELETE /api/app/sessions/{id}": ({ call, params, changes }) => {
    // Conversations are stored under a prefixed key, so the path's "42" becomes "session:42".
    const streamId = `session:${params.id}`;
    // Check and deletion are one statement: without a participant row for the caller nothing goes,
    // and a stranger gets the same answer as for a missing conversation.
    const workspaceId =
      call.store.value<string>(
        `DELETE FROM conversations WHERE id = ? AND EXISTS (
           SELECT 1 FROM participants WHERE conversation_id = id AND account_id = ?
         ) RETURNING workspace_id`,
        streamId,
        call.account.id,
      ) ?? notFound("The conversation");
    // Handed over as a callback, because it concerns what is left once the conversation is gone.
    changes.afterwards(() => stopUnwanted(call.core));
    changes.deletesForGood = true;
    changes.conversation(streamId);
    changes.ownInbox(call.account.id, workspaceId);
    changes.noticesOver([call.account.id], workspaceId, streamId);
  },
} satisfies Partial<WebHandlers<StopNeeds>>;
