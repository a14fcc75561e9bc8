// The agent programs that were found on a computer, with what each can run and what
// went wrong when it was looked at.

import type { AgentRecord } from "@orvane/protocol/records/agents";
import type { ComputerRecord, LocalAgentProgram } from "@orvane/protocol/records/computers";
import { Plus, RefreshCw } from "lucide-react";
import { type FormEvent, useId, useState } from "react";
import { useProgramDetection } from "../../conversation/panes/program-detection.ts";
import { useCoreCommand } from "../../data/hooks.ts";
import { LOCAL_DEFAULT_MODEL } from "../../data/models.ts";
import { useObjection } from "../../data/objection.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { Badge } from "../../design/badge.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { Collapsible } from "../../design/collapsible.tsx";
import { Dialog, DialogContent, DialogFooter, DialogHeader } from "../../design/dialog.tsx";
import { Field } from "../../design/field.tsx";
import { useFold } from "../../design/fold.tsx";
import { Input } from "../../design/input.tsx";
import { useToast } from "../../design/toast.tsx";
import { useNamespacedT } from "../../i18n/provider.tsx";
import { displayVersion, readyAgentsFirst } from "./agent-programs.ts";
import { LocalAgentLogo } from "./computer-identity.tsx";
import { isHostVersionOutdated, MANAGED_HOST_VERSION } from "./host-version.ts";

/**
 * From the sm width up, columns are at least 220px wide and share what is left. With a gap of
 * 10px, a width of 700px holds three columns of about 227px. Because of auto-fill, empty columns
 * keep their place, so a lone card isn't stretched across the row.
 */
export const cardGrid = "grid gap-2.5 sm:grid-cols-[repeat(auto-fill,minmax(220px,1fr))]";

interface ComputerProgramsProps {
  readonly computer: ComputerRecord;
  readonly assigned: readonly AgentRecord[];
}

/**
 * Shows the detected programs as cards, under buttons that detect again or register a custom one.
 * The detection state is held here once and handed down, so a run started from the header or from
 * a card disables the refresh buttons of both until it ends.
 */
export function ComputerPrograms({ computer, assigned }: ComputerProgramsProps) {
  const text = useNamespacedT("settings.computers");
  const { isDetecting, detect } = useProgramDetection();
  const [adding, setAdding] = useState(false);
  const { can, state, version, capabilities } = computer;
  const isOnline = state === "online";
  // Detecting and adding need a computer that is online and whose host is not outdated. Either
  // condition failing disables the buttons, but doesn't hide them.
  const canManage = isOnline && !isHostVersionOutdated(version, MANAGED_HOST_VERSION);
  // Matters only while canManage is false. Being offline comes first: an offline computer with an
  // outdated host gives "offline", and "upgrade" is left for one that is online with an outdated
  // host.
  const obstacle = isOnline ? "upgrade" : "offline";
  // The translation key is put together from the obstacle, as is the one for the custom button
  // below. Renaming an obstacle therefore changes keys such as refresh_agents_offline and
  // custom_offline, which a search for the full key won't find here.
  const detectHint = text(canManage ? "refresh_agents" : `refresh_agents_${obstacle}`);
  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap items-start gap-3">
        <div className="min-w-0 grow basis-64">
          <h2 className="font-medium">
            {text("local_agents")}{" "}
            <span className="font-normal text-muted-foreground text-xs">
              {text("detected_count", { count: capabilities.agents.length })}
            </span>
          </h2>
          <p className="text-muted-foreground text-xs">{text("auto_detect_hint")}</p>
        </div>
        {can.edit && (
          <div className="flex gap-3">
            <span title={detectHint}>
              <Button
                variant="outline"
                size="icon"
                aria-label={text("refresh_agents")}
                disabled={!canManage || isDetecting}
                onClick={() => void detect(computer.id)}
              >
                <RefreshCw className={isDetecting ? "animate-spin" : ""} />
              </Button>
            </span>
            {/* Only its owner says what runs on a computer. */}
            {can.bind_agent && (
              <span title={canManage ? undefined : text(`custom_${obstacle}`)}>
                <Button variant="outline" disabled={!canManage} onClick={() => setAdding(true)}>
                  <Plus /> {text("add_custom")}
                </Button>
              </span>
            )}
          </div>
        )}
      </div>
      {capabilities.agents.length === 0 ? (
        <p className="rounded-xl border border-dashed px-6 py-8 text-center text-muted-foreground">
          {text("no_local_agents")}
        </p>
      ) : (
        <div className={mergeClassNames(cardGrid, "items-start")}>
          {readyAgentsFirst(capabilities.agents).map((program) => (
            <ProgramCard
              key={program.id}
              computer={computer}
              program={program}
              isUsed={assigned.some((agent) => agent.local_agent_driver === program.id)}
              canDetect={canManage && !isDetecting}
              onDetect={() => void detect(computer.id)}
            />
          ))}
        </div>
      )}
      <p className="text-muted-foreground text-xs">{text("verification_hint")}</p>
      <CustomProgramDialog computerId={computer.id} open={adding} onOpenChange={setAdding} />
    </div>
  );
}

interface ProgramCardProps {
  readonly computer: ComputerRecord;
  readonly program: LocalAgentProgram;
  /**
   * True when an assigned agent names this program's id as its local_agent_driver. It blocks the
   * removal of a custom program.
   */
  readonly isUsed: boolean;
  /**
   * False while a detection runs, as well as when the computer can't be managed.
   */
  readonly canDetect: boolean;
  readonly onDetect: () => void;
}

/**
 * The head of the card is itself the button that folds the details, so the refresh and remove
 * buttons have to stay in the collapsible part: a button must not contain another. The error is
 * cut to one line in the head and wraps in full below.
 */
function ProgramCard({ computer, program, isUsed, canDetect, onDetect }: ProgramCardProps) {
  const text = useNamespacedT("settings.computers");
  const { open, id, button } = useFold();
  const { error, models, custom } = program;
  // An error alone doesn't mean failure. With the error "exit 1" and no models the probe counts as
  // failed and the logo as not ready; with an error but some models left, the card says that the
  // result is stale and the logo stays ready. The warning border appears in both cases.
  const hasFailed = Boolean(error) && models.length === 0;
  const canEdit = computer.can.edit;
  return (
    <article
      className={mergeClassNames("min-w-0 rounded-xl border bg-card", error && "border-warning/60")}
    >
      <button
        {...button}
        className="flex w-full flex-col gap-2 rounded-xl p-3 text-left hover:bg-muted/60"
      >
        <span className="flex w-full items-center gap-2.5">
          <LocalAgentLogo driverId={program.id} ready={!hasFailed} />
          <span className="min-w-0 grow">
            <span className="block truncate font-medium">{program.name}</span>
            <span className="block truncate text-muted-foreground text-xs">
              {displayVersion(program.version)}
            </span>
          </span>
          {custom && <Badge>{text("custom_badge")}</Badge>}
        </span>
        {error ? (
          <span className="w-full text-warning text-xs">
            {text(hasFailed ? "agent_probe_failed" : "agent_probe_stale")}
            <span className="block truncate font-mono text-[0.6875rem]" title={error}>
              {error}
            </span>
          </span>
        ) : (
          <span className="text-muted-foreground text-xs">{text("agent_detected")}</span>
        )}
      </button>
      <Collapsible id={id} open={open} lazy>
        <div className="flex flex-col gap-2.5 border-t p-3 text-xs">
          {error && <p className="break-words font-mono text-[0.6875rem] text-warning">{error}</p>}
          {error && canEdit && (
            <Button
              size="sm"
              variant="outline"
              className="w-fit"
              disabled={!canDetect}
              onClick={onDetect}
            >
              <RefreshCw /> {text("refresh_agents")}
            </Button>
          )}
          <ModelChips program={program} />
          {custom && canEdit && (
            <CustomProgramFooter computerId={computer.id} program={program} isUsed={isUsed} />
          )}
        </div>
      </Collapsible>
    </article>
  );
}

/**
 * Draws one chip for each model and marks the program's default by its tone. The entry whose id is
 * LOCAL_DEFAULT_MODEL gets a translated label in place of its own name.
 */
function ModelChips({ program }: { readonly program: LocalAgentProgram }) {
  const text = useNamespacedT("settings.computers");
  const { models, error, default_model_id: defaultId } = program;
  // With an error, an empty list needs no words of its own, since the card already shows the
  // error. Only a program without an error is said to have no models.
  if (models.length === 0)
    return error ? null : <p className="text-muted-foreground">{text("no_models")}</p>;
  return (
    <div className="flex flex-wrap gap-1">
      {models.map(({ id, name, description }) => (
        <Badge
          key={id}
          tone={id === defaultId ? "primary" : "neutral"}
          title={description}
          className="max-w-full"
        >
          <span className="truncate">
            {id === LOCAL_DEFAULT_MODEL ? text("default_model") : name}
          </span>
        </Badge>
      ))}
    </div>
  );
}

interface CustomProgramFooterProps {
  readonly computerId: string;
  readonly program: LocalAgentProgram;
  readonly isUsed: boolean;
}

/**
 * Closes the card of a custom program, for those who may edit the computer. While an agent uses
 * the program, the text says so and the button is disabled, so the agents have to be moved
 * elsewhere first.
 */
function CustomProgramFooter({ computerId, program, isUsed }: CustomProgramFooterProps) {
  const text = useNamespacedT("settings.computers");
  const toast = useToast();
  const workspaceId = useWorkspaceId();
  const { execute, pending: removing } = useCoreCommand(
    "DELETE /api/app/computers/{id}/agents/{agentId}",
    text("custom_remove_failed"),
  );
  // Asks the service to drop the program and reports success. Nothing here takes the card away: it
  // goes once the computer's record arrives without the program.
  const remove = async () => {
    const { ok } = await execute({ id: computerId, agentId: program.id, workspaceId });
    if (ok) toast.success(text("custom_removed"));
  };
  return (
    <div className="flex items-center justify-between gap-2 border-t pt-2.5 text-muted-foreground">
      {text(isUsed ? "custom_in_use" : "custom_local_only")}
      <Button
        size="sm"
        variant="destructive"
        loading={removing}
        disabled={isUsed}
        onClick={() => void remove()}
      >
        {text("remove_custom")}
      </Button>
    </div>
  );
}

interface CustomProgramDialogProps {
  readonly computerId: string;
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
}

/**
 * Registers a program by the path of its executable. The parent keeps this component mounted while
 * the dialog is shut, so its state outlives a closing.
 */
function CustomProgramDialog({ computerId, open, onOpenChange }: CustomProgramDialogProps) {
  const text = useNamespacedT("settings.computers");
  const toast = useToast();
  const workspaceId = useWorkspaceId();
  // The code computer_capability_missing is singled out because register answers it with a toast
  // of its own, which can carry the message of the program below the general sentence.
  const { execute, pending: busy } = useCoreCommand("POST /api/app/computers/{id}/agents", {
    failed: text("custom_add_failed"),
    reasons: { computer_capability_missing: null },
  });
  // Only a successful registration empties this. After Cancel, the typed path is there again at
  // the next opening.
  const [path, setPath] = useState("");
  // The check of open is needed because the path outlives the dialog: without it, a path left
  // behind by Cancel would go on objecting while nothing is to be seen. The raw text counts here,
  // even a single space.
  useObjection(open && path !== "");
  const id = useId();
  // A path of nothing but spaces becomes empty, which disables the submit button and makes
  // register return early.
  const executable = path.trim();
  const register = async (event: FormEvent) => {
    event.preventDefault();
    if (!executable || busy) return;
    const result = await execute({ id: computerId, workspaceId, body: { executable } });
    // After a refusal the dialog stays open with the path still in it, so that it can be corrected
    // and sent again.
    if (!result.ok) {
      const { code, message } = result.error;
      // What the program itself complained of.
      if (code === "computer_capability_missing")
        toast.error(text("custom_add_failed"), { description: message });
      return;
    }
    // Emptied before the dialog closes, so that the objection above ends too and the next opening
    // starts afresh.
    setPath("");
    onOpenChange(false);
    toast.success(text("custom_added"));
  };
  // While the request runs, attempts to close the dialog are dropped and Cancel is disabled, so
  // its outcome reaches a dialog that is still open.
  return (
    <Dialog open={open} onOpenChange={(next) => !busy && onOpenChange(next)}>
      <DialogContent showCloseButton={false}>
        <form className="contents" onSubmit={(event) => void register(event)}>
          <DialogHeader title={text("custom_title")} description={text("custom_description")} />
          <Field label={text("custom_path")} htmlFor={id} hint={text("custom_path_hint")}>
            <Input
              id={id}
              autoFocus
              value={path}
              disabled={busy}
              placeholder="/usr/local/bin/my-fleet-agent"
              onChange={({ target }) => setPath(target.value)}
            />
          </Field>
          <p className="rounded-lg bg-muted px-3 py-2 font-mono text-[0.6875rem]">
            {text("custom_protocol")}
          </p>
          <DialogFooter>
            <Button variant="outline" disabled={busy} onClick={() => onOpenChange(false)}>
              {text("cancel")}
            </Button>
            <Button type="submit" loading={busy} disabled={!executable}>
              {text("register_custom")}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}
