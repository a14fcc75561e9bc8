// The list marks conversations in which something is new. Whoever listens hears of it here.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { missedNotice } from "@orvane/protocol/missed-notices";
import type { InboxRow } from "@orvane/protocol/records/inbox";
import { useEffect, useRef } from "react";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useWorkspaceIdentity } from "../../data/workspace.ts";
import { say } from "../../design/spoken.ts";
import { useI18n } from "../../i18n/provider.tsx";

/** What comes into the current conversation is said there, word for word. */
export function useSpokenMarks(rows: readonly InboxRow[], current: ConvStreamId | null): void {
  const { t } = useI18n();
  const workspaceId = useWorkspaceId();
  const me = useWorkspaceIdentity()?.user_id;
  const last = useRef({ workspaceId, rows });
  useEffect(() => {
    const before = last.current;
    last.current = { workspaceId, rows };
    // Whoever comes to a workspace hears of what comes, not of all that is there.
    if (before.workspaceId !== workspaceId || before.rows.length === 0) return;
    const inbox = { workspaceId, known: before.rows, now: rows };
    const news = missedNotice([inbox], (id) => id === current, me);
    if (!news) return;
    const { kind, name = "", count = 1 } = news;
    if (kind === "many") return void say(t("desktop.notification.many", { count }));
    const text =
      kind === "question"
        ? t("desktop.notification.question")
        : t("settings.chat.activity_new_messages", { count });
    say(t("desktop.message.row", { name, text }));
  }, [rows, workspaceId, current, me, t]);
}
