/*
 * Draws a text input in a frame, with a spinner while busy and, at the end, either a clear button
 * or the hint for a shortcut. The text belongs to the caller: typing and clearing both go out
 * through onValueChange, and the field changes only once the new value comes back.
 */
import { Search, X } from "lucide-react";
import type { ComponentProps, MouseEvent } from "react";
import { useI18n } from "../i18n/provider.tsx";
import { mergeClassNames } from "./class-names.ts";
import { Kbd } from "./kbd.tsx";
import { SendingSpinner } from "./message-status.tsx";

interface SearchFieldProps extends Omit<ComponentProps<"input">, "size" | "value"> {
  readonly value: string;
  readonly onValueChange: (value: string) => void;
  /**
   * Called by the clear button alone, after onValueChange has been given the empty text. Deleting
   * the text by hand doesn't call it.
   */
  readonly onClear?: () => void;
  /** Keys that lead here. They make room for the clear button once there is text. */
  readonly shortcut?: string;
  readonly busy?: boolean;
  readonly size?: "sm" | "md";
  readonly surface?: "muted" | "page";
  readonly containerClassName?: string;
}

/**
 * className and the remaining props go to the input, containerClassName to the frame. The
 * placeholder also serves as the input's aria-label, unless the caller passes one, since the
 * remaining props are spread last.
 */
export function SearchField({
  value,
  onValueChange,
  onClear,
  shortcut,
  busy = false,
  size = "sm",
  surface = "muted",
  placeholder,
  className,
  containerClassName,
  onChange,
  ...props
}: SearchFieldProps) {
  const { t } = useI18n();
  // Finds the input through the button's parent, so the button has to stay a direct child of the
  // frame that holds the input.
  const clear = (event: MouseEvent<HTMLElement>) => {
    onValueChange("");
    onClear?.();
    // The button goes; whoever pressed it goes on typing.
    event.currentTarget.parentElement?.querySelector("input")?.focus();
  };
  return (
    <div
      data-slot="search-field"
      className={mergeClassNames(
        "flex w-full min-w-0 items-center gap-2 rounded-lg border px-2.5 transition-colors duration-fast focus-within:border-ring focus-within:ring-2 focus-within:ring-ring/30",
        size === "sm" ? "h-8 min-h-8" : "h-9 min-h-9",
        surface === "muted"
          ? "border-transparent bg-muted focus-within:bg-background"
          : "border-input bg-background",
        containerClassName,
      )}
    >
      <Search className="size-4 shrink-0 text-muted-foreground" aria-hidden="true" />
      <input
        type="text"
        value={value}
        placeholder={placeholder ?? t("common.search.placeholder")}
        aria-label={placeholder}
        className={mergeClassNames(
          "min-w-0 grow bg-transparent text-ui outline-none placeholder:text-faint-foreground",
          className,
        )}
        onChange={(event) => {
          // The caller's own handler gets the event first, then onValueChange gets the text.
          // onChange is taken out of the props above, or the spread below would put it in place of
          // this handler.
          onChange?.(event);
          onValueChange(event.target.value);
        }}
        {...props}
      />
      {busy && <SendingSpinner size={14} label={t("desktop.search.searching")} />}
      {value ? (
        <button
          type="button"
          aria-label={t("settings.chat.group_search_clear")}
          className="-mr-1 inline-flex size-5 shrink-0 items-center justify-center rounded-full text-muted-foreground hover:bg-accent hover:text-foreground"
          onClick={clear}
        >
          <X className="size-3.5" />
        </button>
      ) : (
        shortcut && <Kbd className="pointer-events-none -mr-1">{shortcut}</Kbd>
      )}
    </div>
  );
}
