// Long lists in sections, of which only the lines near the sight are drawn. All lines
// have one height and all titles another, so where a line is follows from its number.
// Heights are given as they are at the usual size of text, and grow with it.

import { type RefObject, useCallback, useLayoutEffect, useMemo, useState } from "react";

/** Lines drawn beyond each edge, so that none is missing while it scrolls. */
const SPARE = 3;

interface SectionSize {
  readonly lines: number;
  /** The height of what stands above the lines, or 0 for nothing. */
  readonly titleHeight: number;
  /** The section is folded, so that its lines take no room. */
  readonly folded?: boolean;
}

export interface PlacedSection extends SectionSize {
  readonly top: number;
  readonly firstLineTop: number;
}

type LineRange = readonly [first: number, after: number];

const USUAL_TEXT_PX = 16;

/** How much larger text is than usual, and with it all that is measured by it. */
export function textScale(): number {
  const { fontSize } = getComputedStyle(document.documentElement);
  return Number.parseFloat(fontSize) / USUAL_TEXT_PX;
}

export function useLinesInSight(
  frame: RefObject<HTMLElement | null>,
  sizes: readonly SectionSize[],
  usualLineHeight: number,
) {
  const [scale, setScale] = useState(textScale);
  const lineHeight = usualLineHeight * scale;
  const sizeText = JSON.stringify(
    sizes.map(({ lines, titleHeight, folded }) => [lines, titleHeight, folded]),
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: the text stands for the sizes
  const sections = useMemo((): readonly PlacedSection[] => {
    let top = 0;
    return sizes.map(({ lines, titleHeight: usualTitleHeight, folded = false }) => {
      const titleHeight = usualTitleHeight * scale;
      const section = { lines, titleHeight, top, firstLineTop: top + titleHeight };
      top = section.firstLineTop + (folded ? 0 : lines * lineHeight);
      return section;
    });
  }, [sizeText, lineHeight, scale]);

  const [sight, setSight] = useState({ top: 0, height: 0 });
  const look = useCallback(() => {
    setScale(textScale());
    const { scrollTop = 0, clientHeight: height = 0 } = frame.current ?? {};
    // The sight moves by whole lines, so that not every pixel is a new one.
    const top = Math.floor(scrollTop / lineHeight) * lineHeight;
    setSight((last) => (last.top === top && last.height === height ? last : { top, height }));
  }, [frame, lineHeight]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: other sections may end before the sight
  useLayoutEffect(() => {
    look();
    if (!frame.current) return undefined;
    const resized = new ResizeObserver(look);
    resized.observe(frame.current);
    return () => resized.disconnect();
  }, [frame, look, sections]);

  const inSight = (at: number, spare = 0): LineRange => {
    const { lines = 0, firstLineTop = 0 } = sections[at] ?? {};
    const within = (line: number) => Math.min(lines, Math.max(0, line));
    return [
      within(Math.floor((sight.top - firstLineTop) / lineHeight) - spare),
      within(Math.ceil((sight.top + sight.height - firstLineTop) / lineHeight) + 1 + spare),
    ];
  };
  return {
    sections,
    /** Called for every scrolling of the frame. */
    look,
    inSight,
    toDraw: (at: number) => inSight(at, SPARE),
    /** What holds the drawn lines of a section, at their place. */
    holder: (at: number) => ({
      height: (sections[at]?.lines ?? 0) * lineHeight,
      paddingTop: inSight(at, SPARE)[0] * lineHeight,
    }),
    /** Brings a line into sight, by no more than it needs. */
    reveal(at: number, line: number, coveredAbove = 0): void {
      const { current: element } = frame;
      const section = sections[at];
      if (!element || !section) return;
      const top = section.firstLineTop + line * lineHeight;
      if (top < element.scrollTop + coveredAbove) element.scrollTop = top - coveredAbove;
      else if (top + lineHeight > element.scrollTop + element.clientHeight)
        element.scrollTop = top + lineHeight - element.clientHeight;
      look();
    },
  };
}
