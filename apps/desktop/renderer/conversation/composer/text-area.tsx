import type { MentionRanges } from "@orvane/protocol/mention-ranges";
import { type ComponentProps, type RefObject, useLayoutEffect, useRef } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { Kbd } from "../../design/kbd.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { MentionHighlightOverlay, type Span } from "./highlight-overlay.tsx";

interface ComposerTextAreaProps extends Omit<ComponentProps<"textarea">, "value" | "ref"> {
  readonly areaRef: RefObject<HTMLTextAreaElement | null>;
  readonly text: string;
  readonly ranges: MentionRanges;
  readonly composition: Span | null;
}

/** What has to be the same in two elements so that their letters stand in the same places. */
const letters = "overflow-y-auto px-4 pt-3.5 pb-1 text-prose";

/** Grows with its text. Mentions are painted by a copy that lies exactly over it. */
export function ComposerTextArea({
  areaRef,
  text,
  ranges,
  composition,
  ...props
}: ComposerTextAreaProps) {
  const { t } = useI18n();
  const overlay = useRef<HTMLDivElement>(null);
  const hasMentions = ranges.length > 0;
  const align = () => {
    if (overlay.current && areaRef.current) overlay.current.scrollTop = areaRef.current.scrollTop;
  };
  useLayoutEffect(align);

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
          letters,
          "field-sizing-content max-h-[min(200px,35vh)] min-h-[50px] w-full resize-none text-ellipsis bg-transparent outline-none [--placeholder:var(--color-faint-foreground)] placeholder:truncate placeholder:text-(--placeholder) focus:placeholder:[mask-image:linear-gradient(to_right,black_calc(100%-2rem),transparent)] [section:has([data-message-list]:focus)_&]:[--placeholder:transparent] disabled:opacity-50",
          // Only the field itself marks the part of a word that an input method is about to change.
          hasMentions && !composition && "text-transparent caret-foreground",
        )}
        {...props}
      />
      {hasMentions && (
        <div
          ref={overlay}
          aria-hidden="true"
          className={mergeClassNames(
            letters,
            "pointer-events-none absolute inset-0 [&::-webkit-scrollbar-thumb]:bg-transparent",
          )}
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
