// How hard an agent thinks. No level of its own stands for the default of its model.

import { useEffect, useId, useRef, useState } from "react";
import { useModelsQuery } from "../../data/models.ts";
import { Field } from "../../design/field.tsx";
import { SelectField, type SelectOption } from "../../design/select.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { isHostVersionOutdated } from "../computers/host-version.ts";
import { type BindingFieldProps, THINKING_PROGRAM } from "./local-binding.ts";
import {
  defaultLocalThinkingLevel,
  defaultThinkingLevelFor,
  THINKING_LEVELS,
  thinkingLevelLabel,
  useAgentText,
} from "./models.ts";

/**
 * A host that `isHostVersionOutdated` finds older than this gets the upgrade hint and a disabled
 * select.
 */
const THINKING_VERSION = [0, 4, 24];

/**
 * Stands for null inside the select, whose options carry strings. It is turned back into null
 * before `onChange`, so callers don't meet it.
 */
const DEFAULT = "default";

interface ThinkingChoiceProps {
  readonly value: string | null;
  readonly onChange: (level: string | null) => void;
  readonly disabled?: boolean;
}

interface LevelSelectProps extends ThinkingChoiceProps {
  readonly levels: readonly string[];
  /** Null where nobody but the model knows it. */
  readonly defaultLevel: string | null;
  readonly hintId?: string;
}

/**
 * Draws the select for both cloud and local agents; the callers decide which levels there are and
 * what the default is. The option for the default comes first and names its level where that is
 * known. A stored value may have no option in `levels`, so its label is also handed over as the
 * placeholder.
 */
function LevelSelect({
  value,
  onChange,
  disabled = false,
  levels,
  defaultLevel,
  hintId,
}: LevelSelectProps) {
  const text = useAgentText();
  const { t } = useI18n();
  const label = (level: string) => thinkingLevelLabel(text, level);
  const options: SelectOption<string>[] = [
    {
      value: DEFAULT,
      label:
        defaultLevel === null
          ? t("desktop.agents.default_level")
          : text("thinking_level_default", { level: label(defaultLevel) }),
    },
    ...levels.map((level) => ({
      value: level,
      label: label(level),
      ...(level === "ultra" && { description: text("local_thinking_ultra_hint") }),
    })),
  ];
  return (
    <SelectField
      className="text-ui"
      aria-label={text("field_thinking_level")}
      {...(hintId && { "aria-describedby": hintId })}
      options={options}
      value={value ?? DEFAULT}
      placeholder={value ? label(value) : ""}
      disabled={disabled}
      onValueChange={(level) => onChange(level === DEFAULT ? null : level)}
    />
  );
}

interface ThinkingLevelSelectProps extends ThinkingChoiceProps {
  readonly modelId: string;
  readonly enabled?: boolean;
}

export function ThinkingLevelSelect({
  modelId,
  enabled = true,
  disabled = false,
  ...choice
}: ThinkingLevelSelectProps) {
  const catalogue = useModelsQuery(enabled);
  // Undefined until the catalogue is there, or when it doesn't list the model. The select stays
  // usable then, as only an explicit `reasoning: false` turns it off.
  const model = catalogue?.models.find(({ id }) => id === modelId);
  return (
    <LevelSelect
      {...choice}
      disabled={disabled || model?.reasoning === false}
      levels={THINKING_LEVELS}
      defaultLevel={
        model?.picks_level ? null : defaultThinkingLevelFor(modelId, catalogue?.default_model_id)
      }
    />
  );
}

/** Only the models of one program take a level. */
export function LocalThinkingField(props: BindingFieldProps) {
  const text = useAgentText();
  // The test stands outside `LocalThinkingSelect`, so the effect in there, which can clear a
  // level, runs only for bindings of this program.
  if (props.binding.programId !== THINKING_PROGRAM) return null;
  return (
    <Field label={text("field_thinking_level")}>
      <LocalThinkingSelect {...props} />
    </Field>
  );
}

function LocalThinkingSelect({ binding, computer, onChange, disabled }: BindingFieldProps) {
  const text = useAgentText();
  const hintId = useId();
  const { computerId, programId, modelId, thinkingLevel: value } = binding;
  const program = computer?.capabilities.agents.find(({ id }) => id === programId);
  const model = program?.models.find(({ id }) => id === modelId);
  // The whole binding is handed back with one field changed, so computer, program and model stay
  // as they are.
  const choose = (level: string | null) => onChange({ ...binding, thinkingLevel: level });
  // Tells one choice of computer, program and model from another. The effect below checks the
  // level only when this text changes.
  const selectionKey = `${computerId}:${programId}:${modelId}`;
  // Starts at the first selection, so a stored level that the model lacks isn't cleared on mount;
  // it only gets the hint for an unsupported level.
  const seenKey = useRef(selectionKey);
  const [wasReset, setWasReset] = useState(false);
  const levels = model?.supported_reasoning_efforts;
  // Null is known for any model, since it asks for the default. A set level without a list of
  // levels counts as unknown.
  const isKnown = value === null || (levels?.includes(value) ?? false);
  // Runs after each render but acts once for each new selection. Going from a model with the level
  // "high" to one that lists only "low" and "medium" makes `isKnown` false, so the level becomes
  // null and the notice appears. Going on to a model that fits takes the notice away.
  useEffect(() => {
    if (seenKey.current === selectionKey) return;
    // Noted before `choose`, because the render that follows has the same key and must return
    // early. Otherwise it would find null to be a known level and hide the notice at once.
    seenKey.current = selectionKey;
    // A missing list says nothing about whether the level fits, so the level is left alone then.
    const mustReset = levels !== undefined && !isKnown;
    setWasReset(mustReset);
    if (mustReset) choose(null);
  });
  const isSupported = !isHostVersionOutdated(computer?.version, THINKING_VERSION);
  const isOnline = computer?.state === "online";
  const isUsable = isSupported && isOnline && Boolean(levels?.length);
  // The first obstacle decides the text: an old host, then one that is offline, then a model
  // without levels. Only when none applies does it matter whether the stored level fits, and in
  // that case the select stays usable so another can be chosen.
  const hint = !isSupported
    ? "local_thinking_upgrade"
    : !isOnline
      ? "local_thinking_offline"
      : !levels?.length
        ? "local_thinking_unavailable"
        : isKnown
          ? "local_thinking_hint"
          : "local_thinking_unsupported";
  return (
    <div className="flex flex-col gap-1.5">
      <LevelSelect
        hintId={hintId}
        value={value}
        disabled={disabled || !isUsable}
        levels={levels ?? []}
        defaultLevel={defaultLocalThinkingLevel(levels, model?.default_reasoning_effort)}
        onChange={(level) => {
          // The notice speaks of the last automatic reset, so a choice made by hand removes it.
          setWasReset(false);
          choose(level);
        }}
      />
      <p id={hintId} className="text-muted-foreground text-xs">
        {text(hint)}
      </p>
      {wasReset && (
        <p role="status" className="text-warning text-xs">
          {text("local_thinking_reset")}
        </p>
      )}
    </div>
  );
}
