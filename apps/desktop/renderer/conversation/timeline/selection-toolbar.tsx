/*
 * Floats a small bar over text selected in one message, to quote or copy it. Events on the
 * document lead to a reading of the selection in the next frame, and its result becomes the
 * target. The bar is then drawn transparent, measured, and put in its place before the browser
 * paints. The handlers share one pending frame, so hiding the bar also cancels a reading that is
 * still to come.
 */
import { Check, Copy, Quote } from "lucide-react";
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { useLatest } from "../../data/latest.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { useCopied } from "../../design/copied.ts";
import { isComposingEvent } from "../../design/keys.ts";
import { useI18n } from "../../i18n/provider.tsx";
import { type SelectionTarget, selectionQuoteTarget } from "./selection-target.ts";

const MARGIN = 8;

interface SelectionToolbarProps {
  readonly containerRef: RefObject<HTMLElement | null>;
  /**
   * Gets the markdown, not the plain text. Without this function the bar offers Copy alone.
   */
  readonly onQuote?:
    | ((text: string, messageId: string | null, senderName: string | null) => void)
    | undefined;
}

/**
 * Compares containers and offsets, because the target keeps a clone, which is never the same
 * object as the live range.
 */
function isSameRange(left: Range, right: Range): boolean {
  return (
    left.startContainer === right.startContainer &&
    left.startOffset === right.startOffset &&
    left.endContainer === right.endContainer &&
    left.endOffset === right.endOffset
  );
}

interface Size {
  readonly width: number;
  readonly height: number;
}

/**
 * The left that it gives is the bar's middle, since the bar is shifted back by half its width. In
 * bounds from 0 to 400 a bar 120 wide has its middle between 68 and 332, so a selection centred at
 * 20 gets 68.
 */
function toolbarPlace(
  target: SelectionTarget,
  { width, height }: Size,
): { readonly left: number; readonly top: number } {
  const least = target.boundsLeft + MARGIN + width / 2;
  // In bounds too narrow for the bar, most would fall below least; then the left margin wins.
  const most = Math.max(least, target.boundsRight - MARGIN - width / 2);
  const above = target.rectTop - height - MARGIN;
  // Used when there is no room above: a selection at top 30 would put a bar 34 high at -12. Below
  // it keeps off the lower edge, even if it then covers some of the selection.
  const below = Math.min(target.boundsBottom - height - MARGIN, target.rectBottom + MARGIN);
  return {
    left: Math.min(most, Math.max(least, target.centerX)),
    top: Math.max(MARGIN, above >= target.boundsTop + MARGIN ? above : below),
  };
}

/** The selection that the toolbar stands over, and its place there. */
function useSelectedText(containerRef: RefObject<HTMLElement | null>) {
  const toolbar = useRef<HTMLDivElement>(null);
  const [target, setTarget] = useState<SelectionTarget>();
  const [place, setPlace] = useState<{ readonly left: number; readonly top: number }>();
  // The id of the reading that is due, or 0 when none is. onSelectionChange depends on that 0.
  const frame = useRef(0);

  const hide = useLatest(() => {
    cancelAnimationFrame(frame.current);
    frame.current = 0;
    setTarget(undefined);
    setPlace(undefined);
  });
  // Calls within one frame end in a single reading, as each cancels the one before.
  const evaluate = useLatest(() => {
    cancelAnimationFrame(frame.current);
    frame.current = requestAnimationFrame(() => {
      frame.current = 0;
      setTarget(selectionQuoteTarget(containerRef.current));
      // A new target needs a new measurement; without a place the bar stays transparent until it
      // has one.
      setPlace(undefined);
    });
  });
  const onSelectionChange = useLatest(() => {
    // While a button of the bar has focus, changes of the selection must not take the bar away.
    if (toolbar.current?.contains(document.activeElement)) return;
    const selection = getSelection();
    const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
    if (target && range && isSameRange(range, target.range)) return;
    // A due reading starts over, so that it sees the latest selection. Otherwise a growing
    // selection waits for the pointer or Shift to be released, and only a lost or collapsed one
    // hides the bar.
    if (frame.current) evaluate();
    else if (!range || selection?.isCollapsed) hide();
  });
  const onKeyDown = useLatest((event: KeyboardEvent) => {
    if (!target || isComposingEvent(event)) return;
    if (event.key === "Escape") hide();
    // Only a forward Tab from outside leads into the bar; within it the browser's own order holds.
    if (event.key !== "Tab" || event.shiftKey || toolbar.current?.contains(document.activeElement))
      return;
    event.preventDefault();
    // Without preventScroll, focusing could scroll the page, and any scroll hides the bar.
    toolbar.current?.querySelector("button")?.focus({ preventScroll: true });
  });

  useEffect(() => {
    const isOurs = (event: Event) => toolbar.current?.contains(event.target as Node) === true;
    // One signal takes away all the listeners below at once.
    const stop = new AbortController();
    const { signal } = stop;
    document.addEventListener("pointerdown", (event) => !isOurs(event) && hide(), { signal });
    document.addEventListener(
      "pointerup",
      (event) => event.button === 0 && !isOurs(event) && evaluate(),
      { signal },
    );
    document.addEventListener("selectionchange", () => onSelectionChange(), { signal });
    document.addEventListener("keydown", (event) => onKeyDown(event), { signal });
    document.addEventListener(
      "keyup",
      (event) => (event.key === "Shift" || event.shiftKey) && !isOurs(event) && evaluate(),
      { signal },
    );
    // Scroll events of inner elements don't bubble, so only capture hears them here. The bar is
    // fixed to the window and would be left behind by its text.
    addEventListener("scroll", () => hide(), { signal, capture: true });
    addEventListener("resize", () => hide(), { signal });
    return () => {
      stop.abort();
      cancelAnimationFrame(frame.current);
    };
  }, [hide, evaluate, onSelectionChange, onKeyDown]);

  // A layout effect, so that measuring and placing come before the paint. The bar has to be in the
  // document by then, which is why it is drawn without a place first. A size of 0 is replaced by
  // 120 by 34.
  useLayoutEffect(() => {
    if (!target || !toolbar.current) return;
    const { offsetWidth, offsetHeight } = toolbar.current;
    setPlace(toolbarPlace(target, { width: offsetWidth || 120, height: offsetHeight || 34 }));
  }, [target]);
  return { toolbar, target, place, hide };
}

/** Quote and Copy, floating over text that is selected in one message. */
export function SelectionToolbar({ containerRef, onQuote }: SelectionToolbarProps) {
  const { t } = useI18n();
  const { copied, copy } = useCopied();
  const { toolbar, target, place, hide } = useSelectedText(containerRef);

  // It goes when it has said that it copied.
  useEffect(() => (copied ? () => hide() : undefined), [copied, hide]);

  if (!target) return null;
  const button = "flex h-7 items-center gap-1.5 rounded-md px-2 hover:bg-accent [&_svg]:size-4";
  return (
    <div
      ref={toolbar}
      role="toolbar"
      aria-label={t("settings.chat.selection_actions")}
      onPointerDown={(event) => event.preventDefault()}
      onMouseDown={(event) => event.preventDefault()}
      style={place ?? { left: target.centerX, top: Math.max(MARGIN, target.rectTop - 40) }}
      className={mergeClassNames(
        "fixed z-40 flex -translate-x-1/2 items-center gap-0.5 rounded-lg bg-popover p-0.5 text-ui shadow-float ring-1 ring-border",
        !place && "opacity-0",
      )}
    >
      {onQuote && (
        <>
          <button
            type="button"
            className={button}
            onClick={() => {
              // The quote is handed over first; then the selection goes, so that no later event
              // finds it and brings the bar back.
              onQuote(target.quotable, target.messageId, target.senderName);
              getSelection()?.removeAllRanges();
              hide();
            }}
          >
            <Quote /> {t("settings.chat.selection_quote")}
          </button>
          <span className="h-4 w-px bg-border" />
        </>
      )}
      <button
        type="button"
        className={mergeClassNames(button, copied && "text-success")}
        onClick={() => {
          // Copies the plain text, whereas quoting takes the markdown.
          void copy(target.text, t("settings.chat.selection_copy_failed"));
        }}
      >
        {copied ? <Check /> : <Copy />}
        {t(copied ? "settings.chat.selection_copied" : "settings.chat.selection_copy")}
      </button>
    </div>
  );
}
