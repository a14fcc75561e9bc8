// The message of a list that the keyboard has chosen. While the list changes it stays chosen,
// and when it goes, the next one takes its place.

import { type RefObject, useEffect, useRef, useState } from "react";
import type { MessageActions } from "./message-actions.ts";
import type { PageOutcome } from "./pages.ts";

export interface ChoosableMessages {
  readonly ids: readonly string[];
  /** Only messages that can be acted on are chosen. */
  readonly actionsOf: (id: string) => MessageActions | null;
  /** A thread's first message, shown above the list. */
  readonly rootId?: string | undefined;
  readonly hasOlder: boolean;
  readonly loadOlder: () => Promise<PageOutcome>;
  readonly scrollTo: (index: number) => void;
  readonly scrollToRoot: () => void;
  /** Where the keyboard enters the list, until something else is chosen or sent. */
  readonly jumpedTo: RefObject<string | null>;
}

/** `onNoneLeft` is called when the chosen message goes, and none follows it. */
export function useChosenMessage(list: ChoosableMessages, onNoneLeft: () => void) {
  const { ids, actionsOf, rootId, hasOlder, loadOlder, scrollTo, scrollToRoot, jumpedTo } = list;
  const [chosen, setChosen] = useState<string | null>(null);
  const lastChosen = useRef<string | null>(null);
  /** The first message when an older page was asked for by going up. */
  const goingUpFrom = useRef<string | null>(null);
  const idsBefore = useRef(ids);

  const choose = (id: string | null, { scroll = true } = {}) => {
    setChosen(id);
    if (id === null) return;
    lastChosen.current = id;
    if (id !== jumpedTo.current) jumpedTo.current = null;
    if (!scroll) return;
    if (id === rootId) scrollToRoot();
    else scrollTo(ids.indexOf(id));
  };
  const isThere = (id: string | null) => id !== null && (id === rootId || ids.includes(id));
  const chooseFirst = () => {
    const found = jumpedTo.current;
    if (isThere(found)) choose(found);
    else choose(ids.findLast((id) => actionsOf(id)) ?? rootId ?? null);
  };
  const chooseAgain = () => {
    const id = lastChosen.current;
    if (isThere(id)) choose(id, { scroll: false });
  };
  const forget = () => {
    setChosen(null);
    lastChosen.current = null;
    goingUpFrom.current = null;
  };
  const move = (direction: 1 | -1) => {
    goingUpFrom.current = null;
    if (chosen === null || (chosen === rootId && direction === -1)) return;
    for (
      let index = ids.indexOf(chosen) + direction;
      index >= 0 && index < ids.length;
      index += direction
    ) {
      const id = ids[index];
      if (id !== undefined && actionsOf(id)) {
        choose(id);
        return;
      }
    }
    if (direction === 1) return;
    if (hasOlder) {
      goingUpFrom.current = ids[0] ?? null;
      void loadOlder().then((outcome) => {
        if (outcome !== "came") goingUpFrom.current = null;
      });
    } else if (rootId) choose(rootId);
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the messages change, with what holds then
  useEffect(() => {
    const before = idsBefore.current;
    idsBefore.current = ids;
    if (chosen === null || chosen === rootId) return;
    if (ids.includes(chosen)) {
      if (goingUpFrom.current !== null && goingUpFrom.current !== ids[0]) move(-1);
      return;
    }
    const following = before.slice(before.indexOf(chosen) + 1);
    const next = following.find((id) => ids.includes(id) && actionsOf(id));
    if (next !== undefined) {
      choose(next, { scroll: false });
      return;
    }
    forget();
    onNoneLeft();
  }, [ids]);

  return { chosen, choose, chooseFirst, chooseAgain, forget, move };
}
