// Changes who an agent is and how it runs.

import {
  type AgentChanges,
  type AgentRecord,
  LONGEST_AGENT_DESCRIPTION,
  LONGEST_AGENT_NAME,
  LONGEST_AGENT_TAGLINE,
} from "@orvane/protocol/records/agents";
import { type FormEvent, useEffect, useId, useRef, useState } from "react";
import { sameAvatar } from "../../data/avatar-image.ts";
import { useCoreCommand } from "../../data/hooks.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { type Typed, useTyped } from "../../data/typed-texts.ts";
import { Button } from "../../design/button.tsx";
import { CopyId } from "../../design/copy-id.tsx";
import { useBusy, useUnsaved } from "../../design/dialog.tsx";
import { Field } from "../../design/field.tsx";
import { Input, Textarea } from "../../design/input.tsx";
import { NumberField } from "../../design/number-field.tsx";
import { ToggleSwitch } from "../../design/switch.tsx";
import { useToast } from "../../design/toast.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { AvatarEditor } from "../avatar/avatar-editor.tsx";
import { LocalExecution } from "./local-execution.tsx";
import { CloudFields } from "./model-picker.tsx";
import { useAgentText } from "./models.ts";
import { draftOf, ownFields, type ProfileDraft, profileChanges } from "./profile-changes.ts";

/**
 * These fields go through useTyped as well as own; avatar, model and limit live in own alone.
 */
type TextField = "name" | "tagline" | "description";

export type FormPart = "top" | "model" | "limit";

interface AgentProfileFormProps {
  readonly agent: AgentRecord;
  readonly canManageSpending: boolean;
  /** What somebody wants to change there. */
  readonly begin?: FormPart;
  readonly onSaved?: () => void;
}

/**
 * Works in three layers: held is the record with the last save on top, own is what somebody
 * changed here, and draft is held overlaid with own. The fields show draft, every edit goes
 * through set into own, and save compares draft with latest.
 */
export function AgentProfileForm({
  agent,
  canManageSpending,
  begin = "top",
  onSaved,
}: AgentProfileFormProps) {
  const text = useAgentText();
  const workspaceId = useWorkspaceId();
  const { t } = useI18n();
  const toast = useToast();
  const update = useCoreCommand("PATCH /api/app/agents/{id}", {
    failed: text("settings_update_failed"),
    reasons: { callsign_taken: t("agent-marketplace.local.name_taken") },
    shownHere: true,
  });
  const id = useId();
  const { typed, type, forget } = useTyped<TextField>(`agents/${agent.id}`);
  // The record is compared by identity: as soon as another agent object arrives, the sent changes
  // are left aside and the values of that object count.
  const [sent, setSent] = useState<{
    readonly over: AgentRecord;
    readonly changes: AgentChanges;
  }>();
  // What was saved holds, also before the page hears of it.
  const latest = sent?.over === agent ? { ...agent, ...sent.changes } : agent;
  const held = draftOf(latest);
  // Only the first render takes the kept texts over. Later typing reaches own through write.
  const [own, setOwn] = useState(() => ownFields(held, typed));
  // All that nobody changes here follows what colleagues change meanwhile.
  const draft = { ...held, ...own };
  const { pending: saving } = update;
  useBusy(saving);
  // Measured against held anew in each render, so a change that a colleague has meanwhile saved in
  // the same way is no longer unsaved.
  useUnsaved(Object.keys(ownFields(held, own)).length > 0, forget);
  // What the avatar editor starts from, not what is chosen in it: a choice goes into own and
  // leaves this alone, so resetKey stays the same while somebody is choosing.
  const [face, setFace] = useState(held.avatar);
  const hasOwnFace = "avatar" in own || "avatarReady" in own;
  // Setting state while rendering is allowed here because the comparison ends it: the next pass
  // finds both avatars the same.
  if (!hasOwnFace && !sameAvatar(face, held.avatar)) setFace(held.avatar);
  const [invalid, setInvalid] = useState("");
  // A refusal by the form itself goes ahead of one from the request.
  const error = invalid || update.problem;
  const isLocal = agent.runtime_kind === "local";
  // Builds on the latest own, so two changes in a row do not overwrite each other. Values that are
  // back at held fall out: "Ada" to "Adam" to "Ada" leaves nothing unsaved.
  const set = (change: Partial<ProfileDraft>) =>
    setOwn((known) => ownFields(held, { ...known, ...change }));
  const write = (change: Typed<TextField>) => {
    set(change);
    type(change);
  };

  // Sits on the model or the limit block. For "top", or where the limit is not drawn, it stays
  // null and the effect does nothing.
  const wanted = useRef<HTMLDivElement>(null);
  // Runs once, when the form appears. Focus comes first because it may scroll by itself; centring
  // then has the last word.
  useEffect(() => {
    wanted.current?.querySelector<HTMLElement>("[role=switch], button, input")?.focus();
    // The bar below lies over what is only just in sight.
    wanted.current?.scrollIntoView({ block: "center" });
  }, []);

  // The default has to be prevented before any return, or the browser would submit the form
  // itself. A second submit during a save is dropped.
  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (saving) return;
    // Compared with latest and not with agent, so a second save right after the first does not
    // send the same changes again.
    const outcome = profileChanges(latest, draft, canManageSpending);
    setInvalid(outcome.kind === "invalid" ? text(outcome.problem) : "");
    if (outcome.kind === "invalid") return;
    const { changes } = outcome;
    // After a failure own stays as it is, so the edits are still there for another try.
    if (!(await update.execute({ id: agent.id, workspaceId, body: changes })).ok) return;
    setSent({ over: agent, changes });
    // Another picture may have been chosen meanwhile.
    const now = draftOf({ ...agent, ...changes });
    // Everything else in own is dropped, as it has just been saved. The defaults stand in only for
    // undefined: without a choice, now.avatar is compared with itself and falls out, while a
    // chosen null, meaning no picture, survives.
    setOwn(({ avatar = now.avatar, avatarReady = true }) =>
      ownFields(now, { avatar, avatarReady }),
    );
    forget();
    toast.success(text("profile_saved"));
    onSaved?.();
  };
  // The form has noValidate, so required does not stop a submit; an empty name is refused by
  // profileChanges.
  const textField = (name: "name" | "tagline") => (
    <Field label={text(`field_${name}`)} htmlFor={`${id}-${name}`}>
      <Input
        id={`${id}-${name}`}
        value={draft[name]}
        required={name === "name"}
        maxLength={name === "name" ? LONGEST_AGENT_NAME : LONGEST_AGENT_TAGLINE}
        disabled={saving}
        onChange={(event) => write({ [name]: event.target.value })}
      />
    </Field>
  );
  return (
    <form noValidate onSubmit={(event) => void save(event)} className="flex flex-col gap-5">
      <Field label={text("field_avatar")}>
        <AvatarEditor
          name={draft.name.trim() || agent.callsign}
          value={face}
          onChange={(avatar, avatarReady) => set({ avatar, avatarReady })}
          upload={{ agentId: agent.id }}
          resetKey={JSON.stringify(face)}
          fallback="agent"
          defaultLabel={text("field_avatar_default")}
        />
      </Field>
      {textField("name")}
      <div ref={begin === "model" ? wanted : undefined}>
        {isLocal ? (
          <LocalExecution
            agent={agent}
            binding={draft.local}
            onChange={(local) => set({ local })}
            disabled={saving}
          />
        ) : (
          <CloudFields
            model={draft.model}
            thinkingLevel={draft.thinkingLevel}
            disabled={saving}
            onChange={set}
          />
        )}
      </div>
      {textField("tagline")}
      <Field label={text("field_description")} htmlFor={`${id}-description`}>
        <Textarea
          id={`${id}-description`}
          maxLength={LONGEST_AGENT_DESCRIPTION}
          value={draft.description}
          disabled={saving}
          className="text-ui"
          onChange={(event) => write({ description: event.target.value })}
        />
      </Field>
      {canManageSpending && !isLocal && (
        <div ref={begin === "limit" ? wanted : undefined}>
          <CreditLimit draft={draft} disabled={saving} onChange={set} />
        </div>
      )}
      {error && (
        <p ref={bringIntoView} role="alert" className="text-destructive">
          {error}
        </p>
      )}
      <div className="sticky bottom-0 z-10 flex items-center justify-between gap-2 border-t bg-background py-3 in-data-[slot=dialog-content]:-bottom-5 in-data-[slot=dialog-content]:bg-popover">
        <CopyId id={agent.id} />
        <Button type="submit" loading={saving}>
          {text("settings_save_profile")}
        </Button>
      </div>
    </form>
  );
}

/** Enter saves from any field, also far from where the reason for a refusal stands. */
function bringIntoView(element: HTMLElement | null): void {
  // React calls this with the element when the alert appears and with null when it goes. As the
  // function is the same in each render, a standing alert does not scroll again.
  element?.scrollIntoView({ block: "nearest" });
}

interface CreditLimitProps {
  readonly draft: ProfileDraft;
  readonly disabled: boolean;
  readonly onChange: (change: Partial<ProfileDraft>) => void;
}

/**
 * Switching off leaves the typed number in the draft, so switching on again brings it back;
 * profileChanges ignores it in between.
 */
function CreditLimit({ draft, disabled, onChange }: CreditLimitProps) {
  const text = useAgentText();
  const label = text("field_monthly_budget");
  // A limit that is switched on but blank has its own hint, because it is saved as no limit.
  // Spaces alone count as blank.
  const hint = !draft.hasLimit
    ? "field_monthly_budget_off_hint"
    : draft.limit.trim()
      ? "field_monthly_budget_hint"
      : "field_monthly_budget_blank_hint";
  return (
    <div className="flex flex-col gap-2.5 rounded-xl border p-4">
      <div className="flex items-center justify-between gap-4">
        <span className="font-medium">{label}</span>
        <ToggleSwitch
          aria-label={label}
          checked={draft.hasLimit}
          disabled={disabled}
          onCheckedChange={(hasLimit) => onChange({ hasLimit })}
        />
      </div>
      {draft.hasLimit && (
        <NumberField
          min={0}
          aria-label={label}
          value={draft.limit}
          disabled={disabled}
          onValueChange={(limit) => onChange({ limit })}
        />
      )}
      <p className="text-muted-foreground text-xs">{text(hint)}</p>
    </div>
  );
}
