// Two workspaces for tests: the orchard with some conversations, the mill with one.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import type { InboxRow, InboxSnapshot, SessionInboxRow } from "@orvane/protocol/records/inbox";
import type { WorkspaceShell } from "@orvane/protocol/records/workspace";
import { CoreDouble } from "./core-double.ts";
import {
  bootstrap,
  message,
  sessionRow,
  shell,
  snapshot,
  workspaceAnswers,
} from "./workspace-answers.ts";

/**
 * "Fern" becomes the session "fern" of the agent "agent-fern". The fields come last, so a given
 * agent replaces the one built from the name.
 */
export function agentRow(name: string, fields: Partial<SessionInboxRow> = {}): SessionInboxRow {
  const id = name.toLowerCase();
  return sessionRow(id, { agent: { id: `agent-${id}`, name, avatar: null }, ...fields });
}

/**
 * An inbox with no further pages and no drafts, unless the fields say otherwise.
 */
export function inboxOf(
  rows: readonly InboxRow[],
  fields: Partial<InboxSnapshot> = {},
): InboxSnapshot {
  return { rows, has_more: false, unsent_previews: {}, draft_previews: {}, ...fields };
}

const [orchard] = shell.workspaces;
/**
 * The mill copies the orchard except for id and name, so rights and members are equal. The active
 * workspace remains w1.
 */
export const orchardShell: WorkspaceShell = {
  ...shell,
  workspaces: orchard ? [orchard, { ...orchard, id: "w2", name: "Mill" }] : [],
};

const names = ["Fern", "Moss", "Reed"];

/**
 * Its own answers come after the common ones and replace those with the same key. The agents
 * listed are the orchard's three; Wren appears only in the inbox of w2.
 */
export function orchardCore(): CoreDouble {
  return new CoreDouble({
    ...workspaceAnswers(),
    "auth.getBootstrap": { ...bootstrap, shell: orchardShell },
    "workspace.getShell": orchardShell,
    "inbox.open": ({ workspaceId }: { readonly workspaceId: string }) =>
      inboxOf(workspaceId === "w2" ? [agentRow("Wren")] : names.map((name) => agentRow(name))),
    "agents.get": {
      agents: names.map((name) => ({
        id: `agent-${name.toLowerCase()}`,
        callsign: name,
        summary: "",
        avatar: null,
        runtime_kind: "cloud",
        model: null,
        archived_at: null,
        system_owned: false,
        can: { edit: true, talk: true },
      })),
    },
    "conv.open": ({ convStreamId }: { readonly convStreamId: ConvStreamId }) => {
      // Undoes what agentRow did to the name: "session:fern" gives "fern", then "Fern". This works
      // for names with one capital, at the start; "McFern" would come back as "Mcfern".
      const id = convStreamId.split(":")[1] ?? "";
      const name = id.charAt(0).toUpperCase() + id.slice(1);
      return snapshot([message(`m-${id}`, "agent", `${name} was here`)], {
        conv_stream_id: convStreamId,
        meta: { agent: { id: `agent-${id}`, name, avatar: null }, title: null },
      });
    },
    "analytics.screen": null,
    "analytics.record": null,
  });
}
