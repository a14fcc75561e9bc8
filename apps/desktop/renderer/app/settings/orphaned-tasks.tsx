/*
 * Lists scheduled tasks left without an owner to workspace admins, and lets them delete one after
 * a question. The query gives the list, a button on a row remembers its task and opens the dialog,
 * and the dialog's yes sends the deletion. Nothing here takes the deleted row out itself; the list
 * follows the query's data.
 */
import type { OrphanedTask } from "@orvane/protocol/records/scheduled-tasks";
import { useState } from "react";
import { useApiQuery, useCoreCommand } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { useI18n, useTextsFrom } from "../../i18n/provider.tsx";
import { useScheduleText } from "../scheduled/schedule-text.ts";

/** Tasks whose owners have left: nothing runs them any more. */
export function OrphanedTasks({ isAdmin }: { readonly isAdmin: boolean }) {
  const { t } = useI18n();
  const workspaceId = useWorkspaceId();
  // The request is not sent for anyone but an admin.
  const { data } = useApiQuery(
    "GET /api/app/scheduled-tasks?orphaned=true",
    { workspaceId },
    { enabled: isAdmin },
  );
  const { execute } = useCoreCommand(
    "DELETE /api/app/scheduled-tasks/{id}",
    t("settings.scheduled.orphaned_delete_failed"),
  );
  // Completes keys from a common prefix: "title" stands for "settings.scheduled.orphaned_title".
  const text = useTextsFrom("settings.scheduled.orphaned_");
  const scheduleText = useScheduleText();
  const [isAsking, setIsAsking] = useState(false);
  // Kept apart from isAsking, so the dialog still has the prompt to show while it closes.
  const [asked, setAsked] = useState<OrphanedTask>();
  const tasks = data?.tasks ?? [];
  // This return has to stay below the hooks, which React needs in the same order on every render.
  // It also covers loading and failure, when there are no tasks yet.
  if (!isAdmin || tasks.length === 0) return null;

  const ask = (task: OrphanedTask) => {
    setAsked(task);
    setIsAsking(true);
  };
  // ask sets the task before it opens the dialog, so by the time of a yes there is an id.
  const remove = () => execute({ id: asked?.id ?? "", workspaceId });
  return (
    <section>
      <h3 className="font-medium">{text("title")}</h3>
      <p className="max-w-prose text-muted-foreground text-xs">{text("hint")}</p>
      <ul className="mt-3 flex flex-col gap-2">
        {tasks.map((task) => (
          <li key={task.id} className="rounded-xl border px-4 py-3">
            <div className="flex items-center justify-between gap-3">
              <span className="min-w-0">
                <b className="font-medium">{task.agent_callsign}</b>
                {` · ${text("owner", { name: task.owner_name ?? text("owner_unknown") })} · ${scheduleText(task)}`}
              </span>
              <Button size="sm" variant="outline" onClick={() => ask(task)}>
                {text("delete")}
              </Button>
            </div>
            <pre className="mt-2 whitespace-pre-wrap font-sans text-muted-foreground">
              {task.prompt}
            </pre>
          </li>
        ))}
      </ul>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={setIsAsking}
        title={text("delete_title")}
        body={text("delete_body")}
        subject={asked?.prompt}
        cancelLabel={text("delete_cancel")}
        confirmLabel={text("delete")}
        onConfirm={remove}
      />
    </section>
  );
}
