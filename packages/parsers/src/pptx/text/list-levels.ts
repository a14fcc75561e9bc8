// The nine list levels of a text body. A body draws them from several lists, the weakest
// first: the deck's defaults, the master's styles, the placeholders that it stands for,
// and its own.

import { getOrMake } from "@orvane/core/get-or-make";
import type { Sourced } from "../../drawing/drawing-context.ts";
import { child } from "../../xml/xml-element.ts";
import { type ParagraphLook, readParagraphLook } from "./paragraph-look.ts";
import { readTextLook, type TextLook } from "./text-look.ts";

interface ListLevel {
  readonly paragraph: ParagraphLook;
  readonly text: TextLook;
}

/** Gives the look of a level. Levels count from 0. */
export type ListLevels = (level: number) => ListLevel;

export const MOST_LIST_LEVELS = 9;

/** `lists` are elements with `a:lvl1pPr` and its like; they win over `below`. */
export function listLevels(lists: readonly Sourced[], below?: ListLevels): ListLevels {
  const known = new Map<number, ListLevel>();
  return (level) => {
    return getOrMake(known, level, () => {
      let { paragraph, text }: ListLevel = below?.(level) ?? { paragraph: {}, text: {} };
      for (const { element, context } of lists) {
        for (const name of ["a:defPPr", `a:lvl${level + 1}pPr`]) {
          const properties = child(element, name);
          if (!properties) continue;
          paragraph = { ...paragraph, ...readParagraphLook(properties, context) };
          const letters = child(properties, "a:defRPr");
          text = { ...text, ...readTextLook(letters, context, text.lang) };
        }
      }
      return { paragraph, text };
    });
  };
}
