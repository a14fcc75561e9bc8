import type { MentionRanges } from "@orvane/protocol/mention-ranges";
import { type ComponentProps, type RefObject, useEffect, useLayoutEffect, useRef } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { Kbd } from "../../design/kbd.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { MentionHighlightOverlay, type Span } from "./highlight-overlay.tsx";
import { takeTextLook } from "./text-look.ts";

interface ComposerTextAreaProps extends Omit<ComponentProps<"textarea">, "value" | "ref"> {
  readonly areaRef: RefObject<HTMLTextAreaElement | null>;
  readonly text: string;
  readonly ranges: MentionRanges;
  readonly composition: Span | null;
}

/** Grows with its text. Mentions are painted by a copy that lies exactly over it. */
export function ComposerTextArea({
  areaRef,
  text,
  ranges,
  composition,
  className,
  ...props
}: ComposerTextAreaProps) {
  const { t } = useI18n();
  const overlay = useRef<HTMLDivElement>(null);
  const hasMentions = ranges.length > 0;

  const align = () => {
    const area = areaRef.current;
    const copy = overlay.current?.firstElementChild as HTMLElement | null | undefined;
    if (!area || !overlay.current || !copy) return;
    const style = getComputedStyle(area);
    takeTextLook(copy, style);
    copy.style.transform = `translateY(${-area.scrollTop}px)`;
    const sides =
      Number.parseFloat(style.borderLeftWidth) + Number.parseFloat(style.borderRightWidth);
    Object.assign(overlay.current.style, {
      top: `${area.offsetTop}px`,
      left: `${area.offsetLeft}px`,
      width: `${area.clientWidth + sides}px`,
      height: `${area.offsetHeight}px`,
    });
  };
  useLayoutEffect(align);
  // biome-ignore lint/correctness/useExhaustiveDependencies: aligning reads the page, not this render
  useEffect(() => {
    if (!hasMentions || !areaRef.current) return undefined;
    const observer = new ResizeObserver(align);
    observer.observe(areaRef.current);
    return () => observer.disconnect();
  }, [hasMentions, areaRef]);

  return (
    <div className="relative flex min-w-0 grow">
      {/* In a field that has the focus, the browser cuts the placeholder off without a sign. */}
      <textarea
        ref={areaRef}
        dir="auto"
        rows={1}
        value={text}
        onScroll={align}
        className={mergeClassNames(
          "field-sizing-content max-h-[min(200px,35vh)] min-h-[50px] w-full resize-none text-ellipsis bg-transparent px-4 pt-3.5 pb-1 text-prose outline-none [--placeholder:var(--faint-foreground)] placeholder:truncate placeholder:text-(--placeholder) focus:placeholder:[mask-image:linear-gradient(to_right,black_calc(100%-2rem),transparent)] [section:has([data-message-list]:focus)_&]:[--placeholder:transparent] disabled:opacity-50",
          // Only the field itself marks the part of a word that an input method is about to change.
          hasMentions && !composition && "text-transparent caret-foreground",
          className,
        )}
        {...props}
      />
      {hasMentions && (
        <div
          ref={overlay}
          aria-hidden="true"
          className="pointer-events-none absolute overflow-hidden"
        >
          <MentionHighlightOverlay text={text} ranges={ranges} composition={composition} />
        </div>
      )}
      <span
        aria-hidden="true"
        className="pointer-events-none absolute top-3.5 right-3 hidden items-center gap-1.5 bg-card pl-2 text-faint-foreground text-xs [section:has([data-message-list]:focus)_&]:flex"
      >
        <Kbd>esc</Kbd> {t("desktop.composer.back_here")}
      </span>
    </div>
  );
}
