// A text field that moves through a list below it: arrows choose, Enter acts.

import { type KeyboardEvent, useEffect, useId, useRef, useState } from "react";
import { isComposingEvent } from "./keys.ts";

interface ListboxOptions {
  /** Some lists draw only a part of their entries. This brings an entry into it. */
  readonly reveal?: (index: number) => void;
  /** What Enter acts on until somebody chooses. */
  readonly start?: number;
  /** Whether that is read out by other means, until arrow keys lead on. */
  readonly isStartSaid?: boolean;
  /** Whether others come in before the last entry while the list is open. Who chose it means it. */
  readonly isLastFixed?: boolean;
}

export function useListboxNavigation(
  count: number,
  resetKey: unknown,
  { reveal, start = 0, isStartSaid = false, isLastFixed = false }: ListboxOptions = {},
) {
  const [chosen, setChosen] = useState(start);
  const [isStepped, setStepped] = useState(false);
  const [lastKey, setLastKey] = useState(resetKey);
  const id = useId();
  const list = useRef<HTMLDivElement>(null);
  if (lastKey !== resetKey) {
    setLastKey(resetKey);
    setChosen(start);
    setStepped(false);
  }
  const index = Math.min(lastKey === resetKey ? chosen : start, count - 1);
  const isHeard = index >= 0 && (isStepped || !isStartSaid);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new choice is what moves the list
  useEffect(() => {
    if (reveal) reveal(index);
    else list.current?.querySelector("[data-chosen]")?.scrollIntoView({ block: "nearest" });
  }, [index, resetKey]);

  const choose = (at: number) =>
    setChosen(isLastFixed && at === count - 1 ? Number.POSITIVE_INFINITY : at);

  const step = (delta: number): number => {
    const next = (count + index + delta) % count;
    choose(next);
    setStepped(true);
    return next;
  };

  return {
    index,
    step,
    /** True for Enter: the caller acts on the item. */
    onKeyDown(event: KeyboardEvent): boolean {
      if (isComposingEvent(event.nativeEvent) || count === 0) return false;
      if (!["Enter", "ArrowDown", "ArrowUp"].includes(event.key)) return false;
      // What the item does may move the focus, and the key would write a line there.
      event.preventDefault();
      if (event.key === "Enter") return true;
      step(event.key === "ArrowDown" ? 1 : -1);
      return false;
    },
    inputProps: {
      role: "combobox",
      "aria-expanded": count > 0,
      "aria-autocomplete": "list",
      "aria-controls": id,
      "aria-activedescendant": isHeard ? `${id}-${index}` : undefined,
    } as const,
    listProps: { ref: list, id, role: "listbox" } as const,
    itemProps: (at: number) =>
      ({
        id: `${id}-${at}`,
        role: "option",
        tabIndex: -1,
        "aria-selected": isHeard && at === index,
        "data-chosen": at === index || undefined,
        onPointerMove: () => choose(at),
      }) as const,
  };
}
