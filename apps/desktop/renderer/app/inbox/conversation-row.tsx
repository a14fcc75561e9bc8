// One row of the list. It is drawn again only when something of its own changed, so
// that a message in one of thousands of conversations costs one row.

import { inboxRowKey } from "@orvane/protocol/list-news";
import type { InboxRow } from "@orvane/protocol/records/inbox";
import { memo } from "react";
import type { RowStatus } from "../../data/inbox-rows.ts";
import { DirectRow, GroupRow, SessionRow } from "./rows.tsx";

interface ConversationRowProps {
  readonly row: InboxRow;
  readonly active: boolean;
  readonly archived: boolean;
  readonly statusKind: RowStatus["kind"] | undefined;
  readonly statusText: string | undefined;
  readonly runtimeKind: string;
  readonly visibility: "public" | "private" | undefined;
  readonly viewerUserId: string | undefined;
  /** The address of somebody whose name looks like another one. */
  readonly address: string | undefined;
  /** The same function for all rows. */
  readonly onOpen: (row: InboxRow) => void;
}

export const ConversationRow = memo(function ConversationRow({
  row,
  active,
  archived,
  statusKind,
  statusText = "",
  runtimeKind,
  visibility,
  viewerUserId,
  address,
  onOpen,
}: ConversationRowProps) {
  const common = {
    active,
    status: statusKind ? { kind: statusKind, text: statusText } : null,
    onOpen: () => onOpen(row),
  };
  return (
    <li data-row-key={inboxRowKey(row)} className="mb-0.5 h-13">
      {row.kind === "session" && (
        <SessionRow row={row} runtimeKind={runtimeKind} archived={archived} {...common} />
      )}
      {row.kind === "direct" && <DirectRow row={row} address={address} {...common} />}
      {row.kind === "group" && (
        <GroupRow row={row} visibility={visibility} viewerUserId={viewerUserId} {...common} />
      )}
    </li>
  );
});
