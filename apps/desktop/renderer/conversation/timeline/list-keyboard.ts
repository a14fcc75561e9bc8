// The list of messages is one stop for the keyboard. Arrow keys choose a message,
// and single letters act on it. To screen readers it is a grid of one column: what
// messages hold, down to their buttons, would be hidden in the options of a list box.

import type { ShortcutId } from "@orvane/protocol/shortcuts";
import {
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type RefObject,
  useEffect,
  useId,
  useReducer,
  useRef,
  useState,
} from "react";
import { useCopied } from "../../design/copied.ts";
import { composerNear } from "../../design/focus.ts";
import { composesWords, isComposingEvent, matchesShortcut } from "../../design/keys.ts";
import { isFreeEscape } from "../../design/panel-escape.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { formattedText } from "../../prose/formatted-text.ts";
import { type ChoosableMessages, useChosenMessage } from "./chosen-message.ts";
import { useMessageMenu } from "./menu-opening.ts";
import { selectedText, useCopyOfMessage } from "./message-copying.ts";

interface ListKeyboardOptions extends ChoosableMessages {
  readonly listRef: RefObject<HTMLElement | null>;
  /** Those whose rows are in the page. */
  readonly drawn: readonly string[];
}

let arrivedByTab = false;

function watchTab(event: globalThis.KeyboardEvent): void {
  if (event.key !== "Tab" || event.metaKey || event.ctrlKey || event.altKey) return;
  arrivedByTab = true;
  setTimeout(() => {
    arrivedByTab = false;
  });
}

const controls =
  "a[href], button:enabled, input:enabled, textarea:enabled, select:enabled, summary";

function controlAfter(list: Element | null): HTMLElement | undefined {
  const follows = (control: Element) =>
    list !== null &&
    !list.contains(control) &&
    (list.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
  return [...document.querySelectorAll<HTMLElement>(controls)].find(
    (control) =>
      control.tabIndex >= 0 &&
      follows(control) &&
      control.checkVisibility({ visibilityProperty: true }),
  );
}

/** What is done in a popup that a message has opened is told to the list, too. */
function isOfList({ currentTarget, target }: MouseEvent): boolean {
  return currentTarget.contains(target as Node);
}

export function useMessageListKeyboard(options: ListKeyboardOptions) {
  const { listRef, ids, actionsOf, rootId } = options;
  const { t, locale } = useI18n();
  const listId = useId();
  const { copy } = useCopied();
  const [picking, setPicking] = useState(false);
  const [, drawAnew] = useReducer((count: number) => count + 1, 0);
  const reactAfterMenu = useRef<string | null>(null);

  /**
   * The focus goes to the composer, or where there is none to what follows the list. The
   * answer is false when nothing does.
   */
  const focusBeyond = (): boolean => {
    const next = composerNear(listRef.current) ?? controlAfter(listRef.current);
    next?.focus();
    return next !== undefined;
  };
  const choice = useChosenMessage(options, focusBeyond);
  const { chosen, choose, move } = choice;
  const rowId = (id: string) => `${listId}-${id}`;
  const menu = useMessageMenu({ listRef, chosen, actionsOf, rowId });
  const isDrawn = chosen !== null && (chosen === rootId || options.drawn.includes(chosen));
  /** Files, links and answers in a message are worked with Tab once the keyboard is among them. */
  const enter = (id: string) => {
    const row = document.getElementById(rowId(id));
    const isLast = id === ids.at(-1);
    const isReached = (control: HTMLElement) =>
      row !== null &&
      (row.contains(control) ||
        (isLast &&
          (row.compareDocumentPosition(control) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0)) &&
      control.tabIndex >= 0 &&
      control.closest("[data-key-bar]") === null &&
      control.checkVisibility({ visibilityProperty: true });
    const reached = [...(listRef.current?.querySelectorAll<HTMLElement>(controls) ?? [])].filter(
      isReached,
    );
    // What waits for an answer, or is a form, comes first, and the name of who sent it last.
    const isSaid = (control: HTMLElement) =>
      row?.contains(control) === true && !control.closest("[data-selection-ignore]");
    const first =
      reached.find((control) => control.closest("[data-asks], article")) ??
      reached.find(isSaid) ??
      reached[0];
    first?.focus();
  };

  useEffect(() => {
    // A listener for each list: with one for all, the first to go would take it along.
    const watch = (event: globalThis.KeyboardEvent) => watchTab(event);
    document.addEventListener("keydown", watch, true);
    return () => document.removeEventListener("keydown", watch, true);
  }, []);

  const chosenActions = chosen === null ? null : actionsOf(chosen);
  useCopyOfMessage(listRef, chosenActions);

  const onFocus = (event: FocusEvent) => {
    if (event.target !== event.currentTarget) return;
    // A button that goes while a dialog asks takes the focus along, and no blur tells of it.
    const isNew = chosen === null || event.relatedTarget === composerNear(listRef.current);
    if (!isNew) return;
    if (arrivedByTab) choice.chooseFirst();
    else choice.chooseAgain();
  };
  const onBlur = (event: FocusEvent) => {
    const staysInside =
      event.relatedTarget instanceof Node && event.currentTarget.contains(event.relatedTarget);
    if (!picking && document.hasFocus() && !staysInside) choose(null);
  };

  const onKeyDown = (event: KeyboardEvent) => {
    const handled = (run: () => void) => {
      event.preventDefault();
      run();
    };
    if (event.target !== event.currentTarget) {
      // Out of the message again that keys have entered.
      if (chosen === null || !isFreeEscape(event)) return;
      // What was changed in its card belongs to its name.
      drawAnew();
      handled(() => listRef.current?.focus());
      return;
    }
    if (isComposingEvent(event.nativeEvent)) return;
    const isPlain = !event.altKey && !event.metaKey && !event.ctrlKey && !event.shiftKey;
    const is = (shortcut: ShortcutId) => matchesShortcut(event.nativeEvent, shortcut);
    /** The next letter is the first of the message, and no other key of the list. */
    const write = (begin: () => void) => {
      begin();
      composerNear(listRef.current)?.focus();
    };
    if (event.key === "Escape" || (event.key === "Tab" && isPlain)) {
      choice.forget();
      if (focusBeyond()) event.preventDefault();
      return;
    }
    if (!chosenActions || chosen === null) return;
    const { reply, quote, thread, react, text, isByAgent } = chosenActions;
    if (isPlain && event.key === "ArrowUp") handled(() => move(-1));
    else if (is("messageEnter")) handled(() => enter(chosen));
    else if (isPlain && event.key === "ArrowDown") handled(() => move(1));
    else if (reply && is("messageReply")) handled(() => write(reply));
    else if (quote && is("messageQuote")) handled(() => write(quote));
    else if (thread && is("messageThread")) handled(thread);
    else if (react && is("messageReact")) {
      handled(() => {
        choose(chosen);
        setPicking(true);
      });
    } else if (text && selectedText() === "" && is("messageCopy")) {
      handled(() => void copy(formattedText(text, isByAgent)));
    }
  };

  const onPointerDown = (event: PointerEvent) => {
    if (!isOfList(event)) return;
    menu.notePress(event);
    if ((event.target as Element).closest("[data-key-bar]")) return;
    choice.forget();
  };

  /**
   * Where words are composed from several keys, the composer must have the focus before the
   * first of them: a letter that brings it there would already be typed.
   */
  const onClick = (event: MouseEvent) => {
    const isOnControl = (event.target as Element).closest(`${controls}, img, video`) !== null;
    const isIdle = isOfList(event) && !isOnControl && selectedText() === "";
    if (isIdle && composesWords(locale)) composerNear(listRef.current)?.focus();
  };

  const rowProps = (id: string) => {
    const actions = actionsOf(id);
    const isChosen = id === chosen;
    return {
      id: rowId(id),
      role: "row",
      // As a description, some screen readers would say the time twice.
      "aria-label": isChosen ? [actions?.label, actions?.when?.()].join("\n") : actions?.label,
      "aria-labelledby": actions?.labelledBy && `${rowId(id)} ${actions.labelledBy}`,
      "aria-selected": isChosen,
      "aria-disabled": actions ? undefined : true,
      "data-message-row": "",
      "data-key-chosen": isChosen ? "" : undefined,
    };
  };
  const closePicking = (open: boolean) => {
    setPicking(open);
    if (open) return;
    // Whoever reacts with the mouse writes on, and means no command of the list.
    if (document.documentElement.dataset.kbdNav === undefined) choice.forget();
    requestAnimationFrame(() => {
      if (!listRef.current?.contains(document.activeElement)) choose(null);
    });
  };
  return {
    listProps: {
      role: "grid",
      tabIndex: 0,
      "aria-label": t("desktop.message.list"),
      "aria-activedescendant": isDrawn ? rowId(chosen) : undefined,
      "data-message-list": "",
      "data-key-active": chosen === null ? undefined : "",
      onFocus,
      onBlur,
      onClick,
    },
    onKeyDown,
    onPointerDown,
    onContextMenu: menu.onContextMenu,
    rowProps,
    chosen,
    chosenActions,
    enter,
    picking,
    setPicking: closePicking,
    menuTrigger: menu.trigger,
    menuActions: menu.openFor === null ? null : actionsOf(menu.openFor),
    reactFromMenu: () => {
      reactAfterMenu.current = menu.openFor;
    },
    onMenuClosed: () => {
      const id = reactAfterMenu.current;
      reactAfterMenu.current = null;
      if (id === null) return;
      listRef.current?.focus();
      choose(id);
      setPicking(true);
    },
  };
}
