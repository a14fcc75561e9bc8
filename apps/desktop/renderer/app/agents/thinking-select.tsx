// How hard an agent thinks. No level of its own stands for the default of its model.

import type { LocalModelEntry } from "@orvane/protocol/records/computers";
import { useEffect, useId, useRef, useState } from "react";
import { useModelsQuery } from "../../data/models.ts";
import { SelectField, type SelectOption } from "../../design/select.tsx";
import { isHostVersionOutdated } from "../computers/host-version.ts";
import {
  defaultLocalThinkingLevel,
  defaultThinkingLevelFor,
  THINKING_LEVELS,
  thinkingLevelLabel,
  useAgentText,
} from "./models.ts";

const THINKING_VERSION = [0, 4, 24];

const DEFAULT = "default";

interface ThinkingChoiceProps {
  readonly value: string | null;
  readonly onChange: (level: string | null) => void;
  readonly disabled?: boolean;
}

interface LevelSelectProps extends ThinkingChoiceProps {
  readonly levels: readonly string[];
  readonly defaultLevel: string;
  readonly hintId?: string;
}

function LevelSelect({
  value,
  onChange,
  disabled = false,
  levels,
  defaultLevel,
  hintId,
}: LevelSelectProps) {
  const text = useAgentText();
  const label = (level: string) => thinkingLevelLabel(text, level);
  const options: SelectOption<string>[] = [
    { value: DEFAULT, label: text("thinking_level_default", { level: label(defaultLevel) }) },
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
  const model = catalogue?.models.find(({ id }) => id === modelId);
  return (
    <LevelSelect
      {...choice}
      disabled={disabled || model?.reasoning === false}
      levels={THINKING_LEVELS}
      defaultLevel={defaultThinkingLevelFor(modelId, catalogue?.default_model_id)}
    />
  );
}

interface LocalThinkingSelectProps extends ThinkingChoiceProps {
  readonly model: LocalModelEntry | null;
  /** Names computer, program and model: another key is another choice of these. */
  readonly selectionKey: string;
  readonly runtimeVersion: string | null | undefined;
  readonly online: boolean;
}

export function LocalThinkingSelect({
  value,
  onChange,
  model,
  selectionKey,
  runtimeVersion,
  online,
  disabled = false,
}: LocalThinkingSelectProps) {
  const text = useAgentText();
  const hintId = useId();
  const seenKey = useRef(selectionKey);
  const [wasReset, setWasReset] = useState(false);
  const levels = model?.supported_reasoning_efforts;
  const isKnown = value === null || (levels?.includes(value) ?? false);
  useEffect(() => {
    if (seenKey.current === selectionKey) return;
    seenKey.current = selectionKey;
    const mustReset = levels !== undefined && !isKnown;
    setWasReset(mustReset);
    if (mustReset) onChange(null);
  });
  const isSupported = !isHostVersionOutdated(runtimeVersion, THINKING_VERSION);
  const isUsable = isSupported && online && Boolean(levels?.length);
  const hint = !isSupported
    ? "local_thinking_upgrade"
    : !online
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
          setWasReset(false);
          onChange(level);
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
