// Chooses a model of the catalogue: its house on the left, its models on the right.

import { type ModelEntry, SCRIPTED_MODEL } from "@orvane/protocol/records/agents";
import { Check, ChevronsUpDown } from "lucide-react";
import { useId, useState } from "react";
import { LendModel } from "../../cards/models/lend-model.tsx";
import { resolveModelId, useModelsQuery } from "../../data/models.ts";
import { useWorkspaceId } from "../../data/store/workbench-store.tsx";
import { Button } from "../../design/button.tsx";
import { mergeClassNames } from "../../design/class-names.ts";
import { Field } from "../../design/field.tsx";
import { VendorLogo } from "../../design/model-badge.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "../../design/popover.tsx";
import { groupByVendor, useAgentText } from "./models.ts";
import { ThinkingLevelSelect } from "./thinking-select.tsx";

/**
 * The value is a model's id, and id is the one that a label outside can point at.
 */
interface ModelChoiceProps {
  readonly id: string;
  readonly value: string;
  readonly onChange: (modelId: string) => void;
  readonly disabled?: boolean;
}

interface ModelPickerProps extends ModelChoiceProps {
  readonly models: readonly ModelEntry[];
}

/**
 * Browsing and choosing are kept apart: a click on a house only swaps the list on the right, and a
 * click on a model is what reaches onChange.
 */
function ModelPicker({ id, models, value, onChange, disabled = false }: ModelPickerProps) {
  const [open, setOpen] = useState(false);
  // The house being looked at, which may differ from that of the chosen model.
  const [vendor, setVendor] = useState<string>();
  const workspaceId = useWorkspaceId();
  const groups = groupByVendor(models);
  // Undefined if the catalogue lacks the value. The button then shows the bare id, or "…" while
  // there are no models at all.
  const selected = models.find((model) => model.id === value);
  // With nothing selected no group matches, so the button has no logo.
  const own = groups.find((group) => group.models.some((model) => model === selected));
  // An unset or vanished house falls back to the first group; only an empty catalogue leaves this
  // undefined, and the right side blank.
  const active = groups.find((group) => group.vendor === vendor) ?? groups[0];
  // Each opening starts at the house of the chosen model and forgets where one browsed last time.
  // Closing leaves the house alone, so the list doesn't jump while the popover goes away.
  const change = (next: boolean) => {
    if (next) setVendor(own?.vendor);
    setOpen(next);
  };
  const row = "flex h-8 w-full items-center gap-2 rounded-md px-2 text-left text-ui";
  return (
    <Popover open={open} onOpenChange={change}>
      <PopoverTrigger
        id={id}
        disabled={disabled}
        render={<Button variant="outline" className="h-9 w-full justify-start px-2.5 text-ui" />}
      >
        {own && <VendorLogo vendor={own.mark} size={16} />}
        <span className="min-w-0 grow truncate text-left font-normal">
          {models.length === 0 ? "…" : (selected?.name ?? value)}
        </span>
        <ChevronsUpDown className="size-3.5 text-muted-foreground" />
      </PopoverTrigger>
      <PopoverContent
        align="start"
        className="w-[560px] max-w-[92vw] flex-row gap-0 overflow-hidden p-0"
      >
        <div className="h-80 w-36 shrink-0 overflow-y-auto border-r p-1 md:w-48">
          {groups.map((group) => (
            <button
              key={group.vendor}
              type="button"
              aria-pressed={group === active}
              onClick={() => setVendor(group.vendor)}
              className={mergeClassNames(
                row,
                group === active ? "bg-accent font-medium" : "hover:bg-accent/60",
              )}
            >
              <VendorLogo vendor={group.mark} size={16} />
              <span className="truncate">{group.label}</span>
            </button>
          ))}
        </div>
        <div className="h-80 min-w-0 grow overflow-y-auto p-1">
          {active?.models.map((model) => (
            <button
              key={model.id}
              type="button"
              aria-current={model === selected}
              onClick={() => {
                // The popover is closed directly, even when the model clicked is the one already
                // chosen; that one is reported again too.
                onChange(model.id);
                setOpen(false);
              }}
              className={mergeClassNames(row, "hover:bg-accent")}
            >
              <VendorLogo vendor={active.mark} size={16} />
              <span className="min-w-0 grow truncate">{model.name}</span>
              {model === selected && <Check className="size-4 text-primary" />}
            </button>
          ))}
          {active?.models.some((model) => model.id === SCRIPTED_MODEL) && (
            <div className="mt-1 border-t px-2 py-3 text-ui">
              <LendModel workspaceId={workspaceId} />
            </div>
          )}
        </div>
      </PopoverContent>
    </Popover>
  );
}

interface CloudModelSelectProps extends ModelChoiceProps {
  readonly enabled?: boolean;
}

/**
 * Supplies the catalogue. Until the query has data the list is empty, which the picker shows as
 * "…".
 */
function CloudModelSelect({ enabled = true, ...props }: CloudModelSelectProps) {
  return <ModelPicker {...props} models={useModelsQuery(enabled)?.models ?? []} />;
}

interface CloudFieldsProps {
  /** Null while the agent follows the workspace's default. */
  readonly model: string | null;
  /**
   * Passed on as it is, null included, and reported back in the same form.
   */
  readonly thinkingLevel: string | null;
  readonly disabled?: boolean;
  /**
   * Carries one change at a time, so the caller has to merge it with the rest. Choosing a model
   * says nothing about the level, which stays as it was unless the caller alters it.
   */
  readonly onChange: (change: { model: string } | { thinkingLevel: string | null }) => void;
}

/** What an agent in the cloud thinks with, and how hard. */
export function CloudFields({
  model,
  thinkingLevel,
  disabled = false,
  onChange,
}: CloudFieldsProps) {
  const text = useAgentText();
  // Ties the label to the picker's button, so that a click on the label reaches it.
  const id = useId();
  // Both fields get the resolved id, not the raw model: the picker can then show which model the
  // default stands for, and the levels are those for that same model. Nothing is reported to
  // onChange for it, so an agent that follows the default goes on doing so until someone picks a
  // model.
  const modelId = resolveModelId(model, useModelsQuery()?.default_model_id);
  return (
    <div className="grid gap-4 sm:grid-cols-2">
      <Field label={text("field_model")} htmlFor={id}>
        <CloudModelSelect
          id={id}
          value={modelId}
          disabled={disabled}
          onChange={(next) => onChange({ model: next })}
        />
      </Field>
      <Field label={text("field_thinking_level")}>
        <ThinkingLevelSelect
          value={thinkingLevel}
          modelId={modelId}
          disabled={disabled}
          onChange={(next) => onChange({ thinkingLevel: next })}
        />
      </Field>
    </div>
  );
}
