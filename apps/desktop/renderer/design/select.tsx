/*
 * Draws a field that opens a list of options, on top of Base UI's select. It works with a value
 * from the caller or with one it keeps itself, starting from defaultValue. A choice in the list
 * passes through choose, which keeps it and reports it; the field then looks the option up again
 * by its value to draw icon, label and aside.
 */
import { Select as Kit } from "@base-ui/react/select";
import { Check, ChevronsUpDown } from "lucide-react";
import { type ReactNode, type RefObject, useState } from "react";
import { useI18n } from "../i18n/provider.tsx";
import { type KitProps, mergeClassNames } from "./class-names.ts";
import { floating } from "./floating.ts";
import { usePortalPlace } from "./portal-place.ts";

export interface SelectOption<T extends string> {
  readonly value: T;
  readonly label: string;
  /** Small beside the label, once it is chosen too. */
  readonly aside?: string;
  /**
   * Shown in the open list only, as a second line under the label.
   */
  readonly description?: string;
  readonly icon?: ReactNode;
  readonly disabled?: boolean;
}

interface SelectFieldProps<T extends string> {
  readonly options: readonly SelectOption<T>[];
  readonly value?: T;
  readonly defaultValue?: T;
  readonly onValueChange?: (value: T) => void;
  readonly placeholder?: string;
  readonly disabled?: boolean;
  readonly size?: "sm" | "md";
  readonly className?: string;
  /** Where people go on once they have chosen; the field itself by default. */
  readonly finalFocus?: RefObject<HTMLElement | null>;
  readonly "aria-label"?: string;
  readonly "aria-describedby"?: string;
}

/**
 * The options have to carry distinct values: these are the keys of the list, and the field shows
 * the first option whose value fits.
 */
export function SelectField<T extends string>({
  options,
  value,
  defaultValue,
  onValueChange,
  placeholder,
  disabled = false,
  size = "md",
  className,
  finalFocus,
  "aria-label": label,
  "aria-describedby": description,
}: SelectFieldProps<T>) {
  const { t } = useI18n();
  const place = usePortalPlace();
  // Updated by each choice even if the caller passes a value, but that value goes first. With
  // value "a", choosing "b" reports "b", and the field stays at "a" until the caller changes it.
  // defaultValue counts at the first render only.
  const [own, setOwn] = useState(defaultValue);
  // Undefined when nothing is chosen, and also when the value is none of the options. The field
  // then shows the placeholder in a fainter colour.
  const chosen = options.find((option) => option.value === (value ?? own));
  const choose = (next: T | null) => {
    // The kit's type allows null for no choice, while onValueChange takes only values of options,
    // so null ends here and changes nothing.
    if (next === null) return;
    setOwn(next);
    onValueChange?.(next);
  };
  // Null stands for no choice. With undefined, the kit would take the select for one that keeps
  // its own value, and the first choice would then switch it over to a controlled one.
  return (
    <Kit.Root value={value ?? own ?? null} disabled={disabled} onValueChange={choose}>
      <Kit.Trigger
        aria-label={label}
        aria-describedby={description}
        className={mergeClassNames(
          "flex w-full min-w-0 items-center gap-2 rounded-lg border border-input bg-background px-2.5 text-left transition-colors duration-fast hover:bg-muted data-disabled:cursor-not-allowed data-disabled:opacity-50 [&_svg:not([class*='size-'])]:size-4 [&_svg]:shrink-0",
          size === "sm" ? "h-8 text-ui" : "h-9 text-sm",
          className,
        )}
      >
        {chosen?.icon}
        <span className={mergeClassNames("grow truncate", !chosen && "text-faint-foreground")}>
          {chosen?.label ?? placeholder ?? t("desktop.ui.select_placeholder")}
        </span>
        <Aside text={chosen?.aside} />
        <ChevronsUpDown className="size-3.5 text-muted-foreground" />
      </Kit.Trigger>
      <Kit.Portal {...place}>
        <Kit.Positioner className="isolate z-60" sideOffset={6} alignItemWithTrigger={false}>
          <Kit.Popup
            data-slot="select-content"
            finalFocus={finalFocus}
            className={mergeClassNames(
              floating,
              "max-h-(--available-height) min-w-(--anchor-width) overflow-y-auto p-1",
            )}
          >
            {options.map((option) => (
              <SelectItem key={option.value} value={option.value} disabled={option.disabled}>
                {option.icon}
                <span className="min-w-0 grow">
                  <span className="block truncate font-medium">{option.label}</span>
                  {option.description && (
                    <span className="block truncate text-muted-foreground text-xs">
                      {option.description}
                    </span>
                  )}
                </span>
                <Aside text={option.aside} />
              </SelectItem>
            ))}
          </Kit.Popup>
        </Kit.Positioner>
      </Kit.Portal>
    </Kit.Root>
  );
}

/**
 * Without a text, the missing or empty value itself is returned, and React draws nothing for it.
 * That lets both the field and the rows pass aside on unchecked.
 */
function Aside({ text }: { readonly text: string | undefined }) {
  return text && <span className="shrink-0 text-muted-foreground text-xs">{text}</span>;
}

/**
 * The check mark is placed absolutely at the right edge, and the padding of pr-8 keeps room for
 * it. Rows therefore keep their layout whether or not they are chosen, and long labels are cut off
 * before they reach the mark.
 */
function SelectItem({ className, children, ...props }: KitProps<typeof Kit.Item>) {
  return (
    <Kit.Item
      data-slot="select-item"
      className={mergeClassNames(
        "relative flex min-h-8 w-full cursor-default select-none items-center rounded-md py-1 pr-8 pl-2 text-ui outline-none data-disabled:pointer-events-none data-highlighted:bg-accent data-disabled:opacity-45 [&_svg:not([class*='size-'])]:size-4 [&_svg]:shrink-0",
        className,
      )}
      {...props}
    >
      <Kit.ItemText className="flex min-w-0 grow items-center gap-2">{children}</Kit.ItemText>
      <Kit.ItemIndicator className="absolute right-2 text-primary">
        <Check />
      </Kit.ItemIndicator>
    </Kit.Item>
  );
}
