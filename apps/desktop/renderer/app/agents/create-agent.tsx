// A new AI teammate, in the cloud or on a computer, and the first conversation with it.

import { nameFrom, readName } from "@orvane/protocol/names";
import {
  LONGEST_AGENT_DESCRIPTION,
  LONGEST_AGENT_NAME,
  LONGEST_AGENT_TAGLINE,
  type NewAgent,
} from "@orvane/protocol/records/agents";
import { type FormEvent, useId, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useComputersList } from "../../data/computers.ts";
import { useCoreCalls, useCoreCommand } from "../../data/hooks.ts";
import { prepareSession } from "../../data/open-conversation.ts";
import {
  useGoTo,
  useWorkbenchActions,
  useWorkbenchState,
  useWorkspaceId,
} from "../../data/store/workbench-store.tsx";
import { useTyped } from "../../data/typed-texts.ts";
import { useWorkspaceAgents } from "../../data/workspace.ts";
import { Button } from "../../design/button.tsx";
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogFooter,
  DialogHeader,
  useUnsaved,
} from "../../design/dialog.tsx";
import { Field, Problem } from "../../design/field.tsx";
import { Input, Textarea } from "../../design/input.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { uniqueName } from "../computers/agent-programs.ts";
import { useAgentLimitText } from "./limit-text.ts";
import { noBinding, offeredBinding, THINKING_PROGRAM } from "./local-binding.ts";
import { LocalRuntimeFields } from "./local-runtime-fields.tsx";
import { CloudFields } from "./model-picker.tsx";
import { useAgentText } from "./models.ts";
import { useProgramNotes } from "./program-notes.ts";
import { type RuntimeKind, RuntimePicker } from "./runtime-picker.tsx";

/**
 * Closes before the agent exists and lets the creation run on behind the navigation. If the
 * service refuses, the dialog opens again with the earlier choices and the reason. What has to
 * last from one opening to the next is therefore held here or in the typed texts, not in the form.
 */
export function CreateAgentDialog() {
  const core = useCoreCalls();
  const open = useWorkbenchState((state) => state.createAgentOpen);
  const workspaceId = useWorkspaceId();
  const goTo = useGoTo();
  const { setCreateAgentOpen, openSettings } = useWorkbenchActions();
  const text = useAgentText();
  const { t } = useI18n();
  const creation = useCoreCommand("POST /api/app/agents", {
    failed: text("create.create_failed"),
    reasons: {
      callsign_taken: t("agent-marketplace.local.name_taken"),
      agent_limit_reached: useAgentLimitText(),
      computer_offline: t("agent-marketplace.local.computer_offline"),
    },
    shownHere: true,
  });
  const [refused, setRefused] = useState<Refused>();
  // Also drops the last outcome and the refused choices, so that the next opening by hand starts
  // afresh.
  const close = () => {
    creation.reset();
    setRefused(undefined);
    setCreateAgentOpen(false);
  };
  // The order matters. Closing resets the creation command, so it has to come before `execute`;
  // afterwards it would wipe the state of the new call. The call starts at once, and `find` merely
  // waits for it.
  const create = (body: NewAgent, choices: Choices, forget: () => void) => {
    // The message box takes no keys from below a dialog.
    flushSync(close);
    // Whoever tries again may only lack the conversation with it.
    const made = creation.execute({ workspaceId, body });
    // What is typed from here on is for the new agent.
    goTo({
      makes: "agent",
      find: async () => {
        const result = await made;
        if (!result.ok) {
          // The code goes along with the choices because the form decides by it where the problem
          // is shown and whether a program has to be picked again.
          setRefused({ choices, code: result.error.code });
          setCreateAgentOpen(true);
          return null;
        }
        // Typed texts are dropped only after success, so a refused attempt finds them again in the
        // form.
        forget();
        // The conversation takes the agent under other field names: `callsign` becomes `name`, and
        // `model` becomes `model_id`.
        const { id, callsign, avatar, runtime_kind, model } = result.data.agent;
        const agent = { id, name: callsign, avatar, runtime_kind, model_id: model };
        return prepareSession(core, workspaceId, agent);
      },
    });
  };
  return (
    <Dialog open={open} onOpenChange={close}>
      <DialogContent showCloseButton={false} className="overflow-hidden sm:max-w-xl">
        <CreateAgentForm
          key={workspaceId}
          refused={refused}
          problem={creation.problem}
          onCreate={create}
          onBrowseAgentMarketplace={() => {
            close();
            goTo({ page: { kind: "marketplace" } });
          }}
          onConnectRuntime={() => {
            close();
            openSettings("computers");
          }}
        />
      </DialogContent>
    </Dialog>
  );
}

/**
 * What is picked rather than typed. `wanted` counts for a local agent, `model` and `thinkingLevel`
 * for a cloud agent. Both sides are kept when the kind changes, so switching back brings the
 * earlier choice with it.
 */
interface Choices {
  readonly kind: RuntimeKind;
  readonly wanted: typeof noBinding;
  readonly model: string | null;
  readonly thinkingLevel: string | null;
}

interface Refused {
  readonly choices: Choices;
  readonly code: string;
}

/**
 * Where the form starts when there is no refused attempt to take up.
 */
const firstChoices: Choices = {
  kind: "cloud",
  wanted: noBinding,
  model: null,
  thinkingLevel: null,
};

interface CreateAgentFormProps {
  /** An agent that could not be made, and why. */
  readonly refused: Refused | undefined;
  /**
   * Shown at the name field if the name is taken, and in the footer otherwise, so it never appears
   * twice.
   */
  readonly problem: string | null;
  readonly onCreate: (agent: NewAgent, choices: Choices, forget: () => void) => void;
  readonly onBrowseAgentMarketplace: () => void;
  readonly onConnectRuntime: () => void;
}

/** Failures after which the computer may offer something else. */
const runtimeFailures = ["computer_offline", "computer_capability_missing"];

/**
 * Combines three sources on each render: typed texts from `useTyped`, picked choices from local
 * state, and the computers as currently listed. The binding, the suggested name and whether the
 * form can be sent are derived from these and not stored, so they follow when a computer changes.
 */
function CreateAgentForm({
  refused,
  problem,
  onCreate,
  onBrowseAgentMarketplace,
  onConnectRuntime,
}: CreateAgentFormProps) {
  const { t } = useI18n();
  const text = useAgentText();
  const id = useId();
  const workspaceId = useWorkspaceId();
  const computers = useComputersList();
  // Names are compared in the form that `readName` gives them, and a suggested name has to avoid
  // this set.
  const taken = new Set(useWorkspaceAgents().map((agent) => readName(agent.name)));
  const { choices: first, code } = refused ?? { choices: firstChoices, code: "" };
  const isNameTaken = code === "callsign_taken";
  // `refused` is read for the first state only. A later change of the property does not touch
  // choices already on screen.
  const [choices, setChoices] = useState({
    ...first,
    // Its computer may offer something else by now.
    ...(runtimeFailures.includes(code) && { wanted: { ...first.wanted, programId: "" } }),
  });
  const { kind, wanted, model, thinkingLevel } = choices;
  // Builds on the choices of the current render. Two calls in one event would both start from the
  // same state and the second would undo the first, so related changes belong in one call.
  const choose = (change: Partial<Choices>) => setChoices({ ...choices, ...change });
  const { typed, type, forget } = useTyped<"name" | "tagline" | "description">(
    `new-agent/${workspaceId}`,
  );
  const { tagline = "", description = "" } = typed;
  // Starts filled only when the last attempt failed over the name. After that, sending and typing
  // decide it.
  const [nameProblem, setNameProblem] = useState((isNameTaken && problem) || undefined);
  const nameField = useRef<HTMLInputElement>(null);
  // Texts of nothing but spaces don't count as unsaved work.
  useUnsaved(
    Object.values(typed).some((written) => written.trim()),
    forget,
  );

  const isLocal = kind === "local";
  // Empty until the list has loaded. Computers that this person may not bind an agent to are left
  // out before anything is chosen from them.
  const runtimes = (computers.data?.computers ?? []).filter(({ can }) => can.bind_agent);
  // `wanted` is what was asked for, `binding` what the listed computers can offer for it. The
  // fields below show the binding, and their changes are written back to `wanted`.
  const binding = offeredBinding(wanted, runtimes);
  const runtime = runtimes.find((computer) => computer.id === binding.computerId);
  const program = runtime?.capabilities.agents.find((known) => known.id === binding.programId);
  const notes = useProgramNotes(program);
  // Until somebody types, the name follows the program.
  const name = typed.name ?? (isLocal && program ? uniqueName(program.name, taken) : "");
  // A cloud agent can always be sent, even with no model chosen. A local one needs both a program
  // and a model, so the button stays off while the list is loading.
  const isPlaced = !isLocal || Boolean(binding.programId && binding.modelId);

  // Fills the fields of one kind and sets those of the other to null, so a model picked for the
  // cloud can't slip into a local agent. A local thinking level is sent for `THINKING_PROGRAM`
  // alone and is null for other programs, even if the binding still holds one.
  const placement = (): Partial<NewAgent> =>
    isLocal
      ? {
          model: binding.modelId,
          thinking_level: binding.programId === THINKING_PROGRAM ? binding.thinkingLevel : null,
          local_runtime_id: binding.computerId,
          local_agent_driver: binding.programId,
        }
      : { model, thinking_level: thinkingLevel, local_runtime_id: null, local_agent_driver: null };
  // The form is `noValidate`, so the browser does not enforce `required` and the check for a name
  // happens here.
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!isPlaced) return;
    const callsign = nameFrom(name);
    setNameProblem(callsign ? undefined : text("create.name_required"));
    if (!callsign) {
      // Brings the field back into view, as the form may be scrolled far below it.
      nameField.current?.focus();
      return;
    }
    // Only a cloud agent starts with access for teammates. The name is sent as `nameFrom` returns
    // it, which need not be the text in the field.
    const agent = {
      callsign,
      tagline: tagline.trim(),
      description: description.trim(),
      teammate_access: !isLocal,
      runtime_kind: kind,
      ...placement(),
    };
    // Hands over the binding in place of `wanted`, so that a refused attempt comes back with what
    // was really sent, including parts filled in by `offeredBinding`.
    onCreate(agent, { ...choices, wanted: binding }, forget);
  };
  return (
    <form noValidate onSubmit={submit} className="flex min-h-0 flex-col">
      <div className="-mx-5 -mt-5 flex min-h-0 flex-col gap-4 overflow-y-auto px-5 pt-5 pb-4">
        <DialogHeader
          className="pr-0"
          title={text("create.title")}
          description={text("create.description")}
        >
          <p className="text-muted-foreground">
            {t("agent-marketplace.create_hint")}{" "}
            <button
              type="button"
              onClick={onBrowseAgentMarketplace}
              className="text-link hover:underline"
            >
              {t("agent-marketplace.browse_agent_marketplace")}
            </button>
          </p>
        </DialogHeader>
        <RuntimePicker
          kind={kind}
          onKindChange={(next) => choose({ kind: next })}
          runtimes={runtimes}
          selectedId={binding.computerId}
          onRuntimeSelect={(computerId) => choose({ wanted: { ...binding, computerId } })}
          onConnect={onConnectRuntime}
          list={computers}
        />
        {isLocal && runtime && (
          <LocalRuntimeFields
            key={runtime.id}
            computer={runtime}
            binding={binding}
            onChange={(next) => choose({ wanted: next })}
          />
        )}
        {isLocal && notes && <p className="text-muted-foreground text-xs">{notes}</p>}
        <Field label={text("field_name")} htmlFor={`${id}-name`} problem={nameProblem}>
          <Input
            ref={nameField}
            autoFocus
            aria-invalid={nameProblem !== undefined || undefined}
            aria-describedby={nameProblem ? `${id}-name-problem` : undefined}
            id={`${id}-name`}
            required
            maxLength={LONGEST_AGENT_NAME}
            value={name}
            placeholder={text("create.name_placeholder")}
            onChange={(event) => {
              type({ name: event.target.value });
              // The message was about the earlier name and would be wrong for the new one. Sending
              // checks again.
              setNameProblem(undefined);
            }}
          />
        </Field>
        <Field label={text("field_tagline")} htmlFor={`${id}-tagline`}>
          <Input
            id={`${id}-tagline`}
            maxLength={LONGEST_AGENT_TAGLINE}
            value={tagline}
            placeholder={text("create.tagline_placeholder")}
            onChange={(event) => type({ tagline: event.target.value })}
          />
        </Field>
        <Field label={text("field_description")} htmlFor={`${id}-description`}>
          <Textarea
            id={`${id}-description`}
            maxLength={LONGEST_AGENT_DESCRIPTION}
            value={description}
            placeholder={text("create.description_placeholder")}
            className="text-ui"
            onChange={(event) => type({ description: event.target.value })}
          />
        </Field>
        {!isLocal && <CloudFields {...{ model, thinkingLevel }} onChange={choose} />}
      </div>
      <DialogFooter className="items-center">
        <Problem text={isNameTaken ? null : problem} className="mr-auto" />
        <DialogClose render={<Button variant="outline" />} onClick={forget}>
          {text("create.cancel")}
        </DialogClose>
        <Button type="submit" disabled={!isPlaced}>
          {text("create.submit")}
        </Button>
      </DialogFooter>
    </form>
  );
}
