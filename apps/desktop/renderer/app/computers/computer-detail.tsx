// One computer: how it is connected, what runs on it, and who works there.

import type { AgentRecord } from "@orvane/protocol/records/agents";
import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { ArrowLeft, Pencil, PlugZap, Trash2, Unplug } from "lucide-react";
import { useState } from "react";
import { useComputersList } from "../../data/computers.ts";
import { useCoreCommand } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { useAgentsQuery } from "../../data/workspace.ts";
import { Badge } from "../../design/badge.tsx";
import { Button } from "../../design/button.tsx";
import { ConfirmDialog } from "../../design/confirm-dialog.tsx";
import { IconButton } from "../../design/icon-button.tsx";
import { CountChip } from "../../design/segmented-control.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "../../design/tabs.tsx";
import { useToast } from "../../design/toast.tsx";
import { useI18n, useNamespacedT } from "../../i18n/provider.tsx";
import { ComputerConnection } from "./computer-connection.tsx";
import { ComputerContacts } from "./computer-contacts.tsx";
import {
  ComputerPlatformIcon,
  ComputerStateDot,
  computerGroup,
  computerSystem,
  type ThisComputerEntry,
  useComputerName,
} from "./computer-identity.tsx";
import { ComputerProfileDialog } from "./computer-profile.tsx";
import { ComputerPrograms } from "./computer-programs.tsx";
import { needsReconnecting } from "./host-version.ts";

/**
 * The page gets an id, not a record, so it has to cope with a list that is still loading, has
 * failed, or doesn't contain that id.
 */
interface ComputerDetailProps {
  readonly id: string;
  /** Present when the application runs on this very computer. */
  readonly thisComputer: ThisComputerEntry | undefined;
  /**
   * Called by the back button, and also after the computer has been disconnected.
   */
  readonly onBack: () => void;
}

/**
 * Picks one of four views: the computer, a skeleton before the first answer, the error, or a "not
 * found" text. The last two keep the back button, so a stale id is no dead end.
 */
export function ComputerDetail({ id, thisComputer, onBack }: ComputerDetailProps) {
  const text = useNamespacedT("settings.computers");
  const { data, error } = useComputersList();
  // The record is looked up in the shared list rather than fetched by itself. When the list
  // changes, this page follows, and a computer that has left it turns into "not found".
  const computer = data?.computers.find((candidate) => candidate.id === id);
  // Comes before the look at the error on purpose: if a later load fails while the list still
  // holds this computer, the page stays instead of giving way to an error message.
  if (computer)
    return <ComputerView computer={computer} thisComputer={thisComputer} onBack={onBack} />;
  // Neither data nor an error means that no answer has come yet. Without this step the page would
  // say "not found" during the first load.
  if (!data && !error) return <ComputerDetailSkeleton />;
  return (
    <div className="flex flex-col gap-4">
      <BackToComputersButton onBack={onBack} />
      {error ? (
        <div role="alert" className="rounded-xl bg-destructive-soft px-4 py-3 text-destructive">
          {text("load_failed")}
          <div className="font-mono text-xs">{error.message}</div>
        </div>
      ) : (
        <p className="text-muted-foreground">{text("not_found")}</p>
      )}
    </div>
  );
}

function BackToComputersButton({ onBack }: Pick<ComputerDetailProps, "onBack">) {
  const text = useNamespacedT("settings.computers");
  return (
    <Button variant="ghost" size="sm" className="-ml-2.5 w-fit" onClick={onBack}>
      <ArrowLeft /> {text("back")}
    </Button>
  );
}

/**
 * One shared empty array for the time before the agents are loaded. A literal in the component
 * would be a new array on each render; this one keeps its identity.
 */
const none: readonly AgentRecord[] = [];

/**
 * The same props with the id replaced by the record it was resolved to. The header and the
 * disconnect button use them too, so below this point nobody has to handle a missing computer.
 */
interface ComputerViewProps extends Omit<ComputerDetailProps, "id"> {
  readonly computer: ComputerRecord;
}

/**
 * Lays out the header and the three tabs. The assigned agents are worked out once here and handed
 * to the tab count, the programs and the contacts, so the three can't disagree.
 */
function ComputerView({ computer, thisComputer, onBack }: ComputerViewProps) {
  const text = useNamespacedT("settings.computers");
  const activeWorkspaceId = useWorkspaceId();
  // While the query has no data this is the empty list, so the contacts tab counts 0 until the
  // agents arrive.
  const agents = useAgentsQuery(activeWorkspaceId).data?.agents ?? none;
  // Both conditions have to hold: the agent runs locally, and its runtime is this computer. An
  // agent of another runtime kind is left out even if its local_runtime_id still names this
  // computer.
  const assigned = agents.filter(
    (agent) => agent.runtime_kind === "local" && agent.local_runtime_id === computer.id,
  );
  return (
    <div className="flex flex-col gap-4">
      <BackToComputersButton onBack={onBack} />
      <ComputerHeader computer={computer} thisComputer={thisComputer} onBack={onBack} />
      <Tabs defaultValue="connection" className="gap-4">
        <TabsList variant="line" className="w-full justify-start border-b [&>button]:flex-none">
          <TabsTrigger value="connection">{text("tab_connection")}</TabsTrigger>
          <TabsTrigger value="agents">
            {text("tab_agents")} <CountChip>{computer.capabilities.agents.length}</CountChip>
          </TabsTrigger>
          <TabsTrigger value="contacts">
            {text("tab_contacts")} <CountChip>{assigned.length}</CountChip>
          </TabsTrigger>
        </TabsList>
        {/* A code that was made for a command stays while the other tabs are looked at. */}
        <TabsContent value="connection" keepMounted className="flex flex-col gap-5 text-ui">
          <ComputerConnection computer={computer} isThisOne={thisComputer !== undefined} />
        </TabsContent>
        <TabsContent value="agents" className="text-ui">
          <ComputerPrograms computer={computer} assigned={assigned} />
        </TabsContent>
        <TabsContent value="contacts" className="text-ui">
          <ComputerContacts computer={computer} assigned={assigned} />
        </TabsContent>
      </Tabs>
    </div>
  );
}

/**
 * Shows who the computer is and what state it is in, and holds the ways to edit and disconnect it.
 * The pencil needs can.edit, while the disconnect button appears with either can.edit or
 * can.delete.
 */
function ComputerHeader({ computer, thisComputer, onBack }: ComputerViewProps) {
  const { t } = useI18n();
  const text = useNamespacedT("settings.computers");
  // The hook returns a function that names any computer; it is called at once here because the
  // header needs a single name.
  const name = useComputerName()(computer);
  const [editing, setEditing] = useState(false);
  const { can, state } = computer;
  // Takes precedence over the state in the badge's colour and text, but not in its icon. A
  // computer that is online and needs reconnecting gets the warning tone and the "needs_reconnect"
  // text beside the plug icon of an online one.
  const isRetired = needsReconnecting(computer);
  const isOnline = state === "online";
  // The order of the tests matters: if being online were asked first, a computer that has to be
  // reconnected would look green.
  const tone = isRetired ? "warning" : isOnline ? "success" : "neutral";
  return (
    <header className="flex items-start gap-4">
      <span className="relative shrink-0">
        <ComputerPlatformIcon
          size="lg"
          url={computer.logo_url}
          name={name}
          platform={computer.platform}
        />
        <ComputerStateDot
          state={computerGroup(computer)}
          className="absolute -right-0.5 -bottom-0.5 size-3 ring-2 ring-popover"
        />
      </span>
      <div className="min-w-0 grow">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <h1 className="truncate font-semibold text-lg">{name}</h1>
          {can.edit && (
            <IconButton
              label={text("edit_profile")}
              title={text("edit_profile")}
              onClick={() => setEditing(true)}
            >
              <Pencil className="size-3.5" />
            </IconButton>
          )}
          {thisComputer && (
            <Badge className="border bg-transparent text-foreground">{thisComputer.label}</Badge>
          )}
          <Badge tone={tone}>
            {isOnline ? <PlugZap className="size-3" /> : <Unplug className="size-3" />}
            {text(isRetired ? "needs_reconnect" : `state_${state}`)}
          </Badge>
        </div>
        <p className="text-muted-foreground text-xs">{computerSystem(t, computer)}</p>
        <p className="mt-1">{computer.description || text("detail_description")}</p>
      </div>
      {(can.edit || can.delete) && (
        <DisconnectButton computer={computer} thisComputer={thisComputer} onBack={onBack} />
      )}
      <ComputerProfileDialog computer={computer} open={editing} onOpenChange={setEditing} />
    </header>
  );
}

/**
 * Asks before it disconnects. Someone who may edit but not delete still sees the button, disabled
 * and with a label of its own, instead of finding nothing there.
 */
function DisconnectButton({ computer, thisComputer, onBack }: ComputerViewProps) {
  const { t } = useI18n();
  const text = useNamespacedT("settings.computers");
  const toast = useToast();
  const name = useComputerName()(computer);
  const workspaceId = useWorkspaceId();
  // The second text is the message for a failed request. It is handed to the hook, so disconnect
  // below raises no message of its own.
  const { execute: remove } = useCoreCommand(
    "DELETE /api/app/computers/{id}",
    text("disconnect_failed"),
  );
  const [asking, setAsking] = useState(false);
  // This very computer is unlinked through its own program where the entry offers that; others are
  // removed by the request to the core. The choice hangs on whether the function exists, not on
  // its success: a call returns a promise, which is never nullish, so a failed unlink doesn't fall
  // through to remove.
  const disconnect = async () => {
    const result = await (thisComputer?.disconnect?.() ?? remove({ id: computer.id, workspaceId }));
    // A failure goes back to the dialog as the result, before the success message and the way back
    // to the list. The person stays on the page of a computer that is still there.
    if (!result.ok) return result;
    toast.success(text("disconnected"));
    // Runs after success only, since this page would otherwise stay open on a computer that has
    // just been disconnected.
    onBack();
    return result;
  };
  // Also set as the title of the span around the button, so the wording for a computer that can't
  // be disconnected has a place outside the disabled control.
  const label = text(computer.can.delete ? "disconnect" : "disconnect_in_use");
  return (
    <>
      <span title={label}>
        <IconButton
          size="icon"
          label={label}
          disabled={!computer.can.delete}
          onClick={() => setAsking(true)}
        >
          <Trash2 />
        </IconButton>
      </span>
      <ConfirmDialog
        open={asking}
        onOpenChange={setAsking}
        title={text("disconnect_title", { name })}
        body={text("disconnect_body")}
        confirmLabel={text("disconnect")}
        cancelLabel={text("cancel")}
        onConfirm={disconnect}
      >
        {thisComputer && (
          <p className="text-muted-foreground">{t("desktop.my_computer.files_stay")}</p>
        )}
      </ConfirmDialog>
    </>
  );
}

/**
 * Follows the rough shape of the real page, with a large icon beside three lines and blocks below,
 * so that less jumps when the record arrives.
 */
function ComputerDetailSkeleton() {
  return (
    <div className="flex flex-col gap-5">
      <div className="flex gap-4">
        <Skeleton className="size-14 rounded-[14px]" />
        <div className="flex grow flex-col gap-2 pt-1">
          <Skeleton className="h-4 w-1/3" />
          <Skeleton className="h-3 w-1/4" />
          <Skeleton className="h-3 w-1/2" />
        </div>
      </div>
      <div className="grid grid-cols-2 gap-4">
        <Skeleton className="h-28" />
        <Skeleton className="h-28" />
      </div>
      <Skeleton className="h-20" />
      <Skeleton className="h-20" />
    </div>
  );
}
