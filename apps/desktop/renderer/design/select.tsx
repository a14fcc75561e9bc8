import { Select as Kit } from "@base-ui/react/select";
import { Check, ChevronsUpDown } from "lucide-react";
import { mergeClassNames } from "./class-names.ts";
import { fieldLook } from "./input.tsx";

export interface SelectOption<T extends string> {
  readonly value: T;
  readonly label: string;
}

interface SelectProps<T extends string> {
  readonly label: string;
  readonly value: T;
  readonly options: readonly SelectOption<T>[];
  readonly onChange: (value: T) => void;
  readonly disabled?: boolean;
  readonly className?: string;
}

export function Select<T extends string>({
  label,
  value,
  options,
  onChange,
  disabled = false,
  className,
}: SelectProps<T>) {
  return (
    <Kit.Root
      items={options}
      value={value}
      disabled={disabled}
      onValueChange={(next) => next !== null && onChange(next)}
    >
      <Kit.Trigger
        aria-label={label}
        className={mergeClassNames(
          fieldLook,
          "flex h-8 w-auto min-w-32 items-center justify-between gap-2 px-2.5",
          className,
        )}
      >
        <Kit.Value className="truncate" />
        <ChevronsUpDown className="size-3.5 shrink-0 text-muted-foreground" />
      </Kit.Trigger>
      <Kit.Portal>
        <Kit.Positioner className="z-60" sideOffset={4} alignItemWithTrigger={false}>
          <Kit.Popup
            data-slot="select-content"
            className="max-h-80 min-w-(--anchor-width) overflow-y-auto rounded-xl bg-popover p-1 text-popover-foreground shadow-float outline-none ring-1 ring-border"
          >
            {options.map((option) => (
              <Kit.Item
                key={option.value}
                value={option.value}
                className="flex h-8 cursor-default items-center gap-2 rounded-md pr-2 pl-2.5 text-ui outline-none data-highlighted:bg-accent"
              >
                <Kit.ItemText className="truncate">{option.label}</Kit.ItemText>
                <Kit.ItemIndicator className="ml-auto text-primary">
                  <Check className="size-4" />
                </Kit.ItemIndicator>
              </Kit.Item>
            ))}
          </Kit.Popup>
        </Kit.Positioner>
      </Kit.Portal>
    </Kit.Root>
  );
}
