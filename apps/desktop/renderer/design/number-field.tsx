// The browser's own field for numbers reads them in the language that the browser runs in,
// leaves out signs that it doesn't know there, and tells nobody: 1,5 becomes 15. This one goes
// by the person's language, and shows how it has read a number once the person is done.

import { formatUiNumber } from "@orvane/protocol/cards/expression/values";
import { type ComponentProps, useState } from "react";
import { useI18n } from "../i18n/provider.tsx";
import { Input } from "./input.tsx";
import { writtenNumber } from "./written-number.ts";

interface NumberFieldProps
  extends Omit<ComponentProps<"input">, "value" | "onChange" | "type" | "min" | "max" | "step"> {
  /** Has a point before the fraction in all languages. What is no number stands as it was written. */
  readonly value: string;
  readonly onValueChange: (value: string) => void;
  readonly min?: number | undefined;
  readonly max?: number | undefined;
  /** How far an arrow key goes. */
  readonly step?: number | undefined;
}

export function NumberField({
  value,
  onValueChange,
  min = Number.NEGATIVE_INFINITY,
  max = Number.POSITIVE_INFINITY,
  step = 1,
  onBlur,
  onKeyDown,
  ...props
}: NumberFieldProps) {
  const { formatNumber } = useI18n();
  const decimalSign = formatNumber(1.5).includes(",") ? "," : ".";
  const [typed, setTyped] = useState("");
  const read = writtenNumber(typed, decimalSign);
  // Whoever is about to write -0.05 has written no number yet, and then another way to say 0.
  const isHeld =
    read === undefined
      ? value === "" || value === typed
      : value === read || value === formatUiNumber(Number(read));
  const held = Number.isNaN(Number(value)) ? value : value.replace(".", decimalSign);
  return (
    <Input
      role="spinbutton"
      aria-valuenow={value === "" ? undefined : Number(value) || 0}
      inputMode="decimal"
      autoComplete="off"
      {...props}
      value={typed !== "" && isHeld ? typed : held}
      onChange={({ target }) => {
        setTyped(target.value);
        onValueChange(writtenNumber(target.value, decimalSign) ?? target.value);
      }}
      onBlur={(event) => {
        setTyped("");
        onBlur?.(event);
      }}
      onKeyDown={(event) => {
        onKeyDown?.(event);
        const steps = { ArrowUp: step, ArrowDown: -step }[event.key];
        if (steps === undefined || event.nativeEvent.isComposing) return;
        event.preventDefault();
        setTyped("");
        const next = Math.min(max, Math.max(min, (Number(value) || 0) + steps));
        onValueChange(formatUiNumber(next));
      }}
    />
  );
}
