// What people change in a card. Every control shows one value of the card's state.

import { Switch } from "@base-ui/react/switch";
import {
  formatUiNumber,
  isUiTruthy,
  toUiNumber,
  toUiText,
} from "@orvane/protocol/cards/expression/values";
import type { UiNodeOf } from "@orvane/protocol/cards/spec/nodes";
import { type ReactNode, useId } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { NumberField } from "../../design/number-field.tsx";
import { writtenNumber } from "../../design/written-number.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { type NodeProps, uiTemplateText } from "../node-env.ts";

/**
 * Shared by the number, text and select fields, so that they look alike in one card.
 */
const control =
  "h-8 w-full min-w-0 rounded-lg border border-input bg-background px-2.5 text-ui outline-none focus-visible:border-ring focus-visible:ring-2 focus-visible:ring-ring/40 disabled:bg-muted/40 disabled:text-foreground/80";

interface FieldProps {
  readonly label: string;
  readonly children: ReactNode;
}

/**
 * Wrapping the control in the label gives it its name without an id. The direction follows the
 * first letter that has one, so it suits the language of the label and not that of the app.
 */
function UiFieldLabel({ label, children }: FieldProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control comes as a child
    <label dir="auto" className="flex min-w-0 flex-col gap-1">
      <span className="text-muted-foreground text-xs">{label}</span>
      {children}
    </label>
  );
}

/** Nobody means ten decimals: without a step it is about a hundredth of the way. */
function withoutStep(value: number, { min, max }: UiNodeOf<"slider">): number {
  // The ends are returned untouched, so both can be reached even when they are not round. This
  // also covers a slider whose ends are equal, for which the logarithm below would have no finite
  // result.
  if (value <= min || value >= max) return value;
  // Finds the decimal place of a hundredth of the range. From 0 to 10 that is 0.1, so one digit.
  // From 0 to 5000 it is 50, which gives -1 and rounds to tens: 1234 becomes 1230.
  const digits = -Math.floor(Math.log10((max - min) / 100));
  const size = 10 ** digits;
  // Going through toFixed cuts off what the division may leave in the last binary places. It
  // accepts no negative digits, hence the 0 for coarse ranges.
  const rounded = Number((Math.round(value * size) / size).toFixed(Math.max(0, digits)));
  // Rounding can step over an end. Between 3 and 1003 values go to tens, so 4 would become 0 and
  // is brought back to 3.
  return Math.min(max, Math.max(min, rounded));
}

/**
 * Shows the value as text beside the label and as the position of the handle. With no step the
 * browser reports any fraction, and withoutStep rounds it before it reaches the state.
 */
export function Slider({ node, env }: NodeProps<"slider">) {
  const text = uiTemplateText(env);
  const held = env.scope[node.bind] ?? null;
  // With nothing in the state the slider stands at its minimum, but only for display: the state
  // stays empty until the handle is moved. A value that is no number also puts the handle at the
  // minimum, since a range input can't show it.
  const value = held === null ? node.min : toUiNumber(held);
  const unit = text(node.unit);
  const label = text(node.label) || node.bind;
  return (
    <label dir="auto" className="flex min-w-0 flex-col gap-1.5">
      <span className="flex justify-between gap-3">
        <span className="text-muted-foreground">{label}</span>
        <span className="shrink-0 font-medium tabular-nums">
          {formatUiNumber(value)}
          {unit && ` ${unit}`}
        </span>
      </span>
      <input
        type="range"
        min={node.min}
        max={node.max}
        step={node.step ?? "any"}
        value={Number.isNaN(value) ? node.min : value}
        disabled={env.locked}
        onChange={({ target: { valueAsNumber: moved } }) =>
          env.set({ [node.bind]: node.step === undefined ? withoutStep(moved, node) : moved })
        }
        className="h-5 w-full accent-primary"
      />
    </label>
  );
}

/** What the number has to be, if it isn't, in signs that every language has. */
function useBrokenLimits({ min, max }: UiNodeOf<"number">, value: unknown): string | undefined {
  const { formatNumber } = useI18n();
  // An empty field or a text is not measured against the limits.
  if (typeof value !== "number") return undefined;
  // A missing limit is replaced by the value itself, which then always meets it. With 1 and 12 as
  // limits, 5000 gives "1 – 12"; with only an upper limit of 12 it gives "≤ 12".
  if (value >= (min ?? value) && value <= (max ?? value)) return undefined;
  if (min === undefined) return `≤ ${formatNumber(max ?? value)}`;
  return max === undefined
    ? `≥ ${formatNumber(min)}`
    : `${formatNumber(min)} – ${formatNumber(max)}`;
}

/**
 * A number beyond its limits still goes into the state as written. The field is only marked as
 * invalid and described by the limits, so that a reader can type past a wrong number on the way to
 * a right one.
 */
export function NumberInput({ node, env }: NodeProps<"number">) {
  const text = uiTemplateText(env);
  const unit = text(node.unit);
  // Measured on the state and not on the typed text, so a value set by a button is checked too.
  const limits = useBrokenLimits(node, env.scope[node.bind]);
  const limitsId = useId();
  return (
    <UiFieldLabel label={text(node.label) || node.bind}>
      <span className="flex items-center gap-2">
        <NumberField
          min={node.min}
          max={node.max}
          step={node.step}
          value={toUiText(env.scope[node.bind])}
          disabled={env.locked}
          aria-invalid={limits !== undefined}
          aria-describedby={limits && limitsId}
          onValueChange={(value) => {
            // The state gets a real number, which expressions can calculate with. What can't be
            // read as a finite number becomes null, so the card doesn't go on calculating with the
            // number before it.
            const number = Number(writtenNumber(value, "."));
            env.set({ [node.bind]: Number.isFinite(number) ? number : null });
          }}
          className={control}
        />
        {unit && <span className="shrink-0 text-muted-foreground">{unit}</span>}
      </span>
      {limits && (
        <span id={limitsId} role="status" className="text-destructive text-xs">
          {limits}
        </span>
      )}
    </UiFieldLabel>
  );
}

/**
 * Each keystroke goes into the state at once, so texts that use the value follow along. If the
 * label is empty, the name of the bound value stands in, as in the other labelled fields, so that
 * the control is never without a name.
 */
export function TextInput({ node, env }: NodeProps<"input">) {
  return (
    <UiFieldLabel label={uiTemplateText(env)(node.label) || node.bind}>
      <input
        type="text"
        maxLength={500}
        placeholder={node.placeholder}
        value={toUiText(env.scope[node.bind])}
        disabled={env.locked}
        onChange={(event) => env.set({ [node.bind]: event.target.value })}
        className={control}
      />
    </UiFieldLabel>
  );
}

/**
 * Offers the options by their labels and stores the value of the one that is picked.
 */
export function SelectInput({ node, env }: NodeProps<"select">) {
  const text = uiTemplateText(env);
  // Compared as text, since the state may hold a number while an option's value is a string.
  const held = toUiText(env.scope[node.bind]);
  // When the state holds none of the options, an empty one is added and selected. Otherwise the
  // browser would show the first option as if it had been chosen. The empty one disappears with
  // the first pick.
  const isKnown = node.options.some(({ value }) => value === held);
  return (
    <UiFieldLabel label={text(node.label) || node.bind}>
      <select
        value={isKnown ? held : ""}
        disabled={env.locked}
        onChange={(event) => env.set({ [node.bind]: event.target.value })}
        className={mergeClassNames(control, "enabled:cursor-pointer")}
      >
        {!isKnown && <option value="" />}
        {node.options.map(({ label, value }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two options may have one value
          <option key={index} value={value}>
            {text(label)}
          </option>
        ))}
      </select>
    </UiFieldLabel>
  );
}

/**
 * Draws the options as pills around radio buttons that are hidden from sight but still take focus,
 * so the keyboard works as in any radio group. Disabling the fieldset locks all of them at once.
 */
export function ChoiceInput({ node, env }: NodeProps<"choice">) {
  const text = uiTemplateText(env);
  // A value that matches no option, such as null, leaves them all unchecked.
  const held = toUiText(env.scope[node.bind]);
  const label = text(node.label);
  // Arrow keys would go on to the next choice, were all without a name.
  const name = useId();
  return (
    <fieldset dir="auto" disabled={env.locked} className="min-w-0">
      {label && <legend className="mb-1 text-muted-foreground text-xs">{label}</legend>}
      <div className="flex flex-wrap gap-1.5">
        {node.options.map((option, index) => (
          <label
            // biome-ignore lint/suspicious/noArrayIndexKey: two options may have one value
            key={index}
            dir="auto"
            className="flex min-h-7 items-center rounded-[0.875rem] border border-input px-3 py-0.5 hover:bg-muted has-checked:border-primary has-checked:bg-primary-soft has-checked:font-medium has-focus-visible:ring-2 has-focus-visible:ring-ring/40"
          >
            <input
              type="radio"
              name={name}
              checked={option.value === held}
              onChange={() => env.set({ [node.bind]: option.value })}
              className="sr-only"
            />
            {text(option.label)}
          </label>
        ))}
      </div>
    </fieldset>
  );
}

/**
 * The state may hold something other than true or false, and the switch then shows whether it
 * counts as true. Flipping it stores a plain boolean. Only the text takes its direction from its
 * language, so the switch keeps its place in the row.
 */
export function Toggle({ node, env }: NodeProps<"toggle">) {
  return (
    <label className="flex items-center gap-2">
      <Switch.Root
        checked={isUiTruthy(env.scope[node.bind])}
        disabled={env.locked}
        onCheckedChange={(checked) => env.set({ [node.bind]: checked })}
        className="flex h-5 w-8.5 shrink-0 rounded-full bg-input p-0.5 transition-colors data-checked:bg-primary data-disabled:opacity-60"
      >
        <Switch.Thumb className="size-4 rounded-full bg-white shadow-sm transition-transform data-checked:translate-x-3.5" />
      </Switch.Root>
      <span dir="auto">{uiTemplateText(env)(node.label)}</span>
    </label>
  );
}
