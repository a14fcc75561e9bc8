// Which of the agent programs on a computer runs the new agent, and with which model.

import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { BotMessageSquare, RotateCw } from "lucide-react";
import { useProgramDetection } from "../../conversation/panes/program-detection.ts";
import { useWorkbenchActions } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { isHostVersionOutdated } from "../computers/host-version.ts";
import type { BindingFieldProps } from "./local-binding.ts";
import { useAgentText } from "./models.ts";
import { ProgramFields } from "./program-fields.tsx";
import { LocalThinkingField } from "./thinking-select.tsx";

/**
 * Two limits with different effects. Below the first, a computer without programs is shown as
 * needing an upgrade; below the second, only the refresh button is blocked. A host at 0.3.0 lies
 * between them: its programs can be chosen, but not looked for again from here.
 */
const DETECTING_VERSION = [0, 2, 2];
const DETECTING_AGAIN_VERSION = [0, 4, 13];

/**
 * There is no disabled here because the fields are passed false for it, and the computer must be
 * known, unlike in the props this extends.
 */
interface LocalRuntimeFieldsProps extends Omit<BindingFieldProps, "disabled"> {
  readonly computer: ComputerRecord;
}

/**
 * Shows the fields for program, model and level once the computer lists a program, and until then
 * a box that tells why there is none. A computer that goes offline with programs listed keeps its
 * fields; only refreshing is blocked.
 */
export function LocalRuntimeFields(props: LocalRuntimeFieldsProps) {
  const text = useAgentText();
  const { openSettings } = useWorkbenchActions();
  const { computer, binding } = props;
  const { detect, isDetecting } = useProgramDetection();
  const isOnline = computer.state === "online";
  const isTooOld = isHostVersionOutdated(computer.version, DETECTING_VERSION);
  const isOld = isHostVersionOutdated(computer.version, DETECTING_AGAIN_VERSION);
  const programs = computer.capabilities.agents;
  // Undefined while the binding names no program of this computer; the note on who runs the agent
  // is then left out.
  const program = programs.find(({ id }) => id === binding.programId);
  // The first obstacle wins, as the later ones can't be dealt with before it: a computer that is
  // both offline and too old reads "offline". The value is part of the text keys below, so a new
  // state needs both a title and a hint. It shows only while no program is listed.
  const state = !isOnline
    ? "offline"
    : isTooOld
      ? "upgrade"
      : isDetecting
        ? "checking"
        : "undetected";
  return (
    <section
      aria-label={text("create.local_agent_label")}
      className="flex flex-col gap-3 rounded-xl border p-3"
    >
      <header className="flex items-center gap-2">
        <BotMessageSquare className="size-4 text-muted-foreground" />
        <h3 className="grow font-medium">{text("create.local_agent_label")}</h3>
        <Button
          variant="outline"
          size="sm"
          title={isOld ? text("create.local_detection_upgrade") : undefined}
          disabled={isDetecting || !isOnline || !computer.can.edit || isOld}
          onClick={() => void detect(computer.id)}
        >
          <RotateCw className={mergeClassNames(isDetecting && "animate-spin")} />
          {text(isDetecting ? "create.local_refreshing" : "create.local_refresh")}
        </Button>
      </header>
      {!isTooOld && (!isDetecting || programs.length > 0) && (
        <p role={isDetecting ? "status" : undefined} className="text-muted-foreground text-xs">
          {text(isDetecting ? "create.local_state_checking_hint" : "create.local_refresh_hint")}
        </p>
      )}
      {isOld && (
        <p className="text-muted-foreground text-xs">{text("create.local_detection_upgrade")}</p>
      )}
      {programs.length > 0 ? (
        <>
          <ProgramFields {...props} disabled={false} detailed />
          <LocalThinkingField {...props} disabled={false} />
          {program && (
            <p className="text-muted-foreground text-xs">
              {text("create.local_agent_execution_note", { agent: program.name })}
            </p>
          )}
        </>
      ) : (
        <div role="status" className="rounded-lg bg-muted px-3 py-2.5">
          <p className="font-medium">{text(`create.local_state_${state}`)}</p>
          <p className="text-muted-foreground text-xs">
            {text(`create.local_state_${state}_hint`)}
          </p>
        </div>
      )}
      <Button
        variant="link"
        size="sm"
        className="self-start px-0"
        onClick={() => openSettings("computers")}
      >
        {text(isOld ? "create.local_update_program" : "create.local_view_diagnostics")}
      </Button>
    </section>
  );
}
