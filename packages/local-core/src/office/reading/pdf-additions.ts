// What people added to a page of a PDF: the values of its form, text that they typed over it, and
// comments.

import { boxSign } from "@orvane/parsers/docx/text/form-fields";
import type { PagePiece } from "./pdf-lines.ts";

/** What the reader of PDFs tells of them, as far as it matters here. */
export interface PageAddition {
  readonly subtype: string;
  /** Left, bottom, right and top; null for the window of a comment that has no place. */
  readonly rect: readonly number[] | null;
  readonly hidden?: boolean;
  readonly contentsObj?: { readonly str: string };
  /** Who it is from. */
  readonly titleObj?: { readonly str: string };
  readonly fieldValue?: string | readonly string[] | null;
  readonly password?: boolean;
  readonly checkBox?: boolean;
  readonly radioButton?: boolean;
  /** The value of a box that is ticked. */
  readonly exportValue?: string;
  readonly buttonValue?: string | null;
  readonly options?: readonly { readonly exportValue: string; readonly displayValue: string }[];
}

export function addedPieces(additions: readonly PageAddition[]): PagePiece[] {
  return additions.flatMap((addition) => {
    const text = addition.hidden ? "" : textOf(addition).replace(/\s+/g, " ").trim();
    const [left = 0, bottom = 0, right = 0, top = 0] = addition.rect ?? [];
    const place = {
      width: right - left,
      height: top - bottom,
      transform: [1, 0, 0, 1, left, bottom],
    };
    return text === "" ? [] : [{ str: ` ${text} `, hasEOL: false, ...place }];
  });
}

function textOf(addition: PageAddition): string {
  const { str: contents = "" } = addition.contentsObj ?? {};
  switch (addition.subtype) {
    case "Widget":
      return fieldText(addition);
    case "FreeText":
      return contents;
    case "Link":
    case "Popup":
      return "";
    default: {
      const { str: author = "" } = addition.titleObj ?? {};
      return contents && `[comment${author && ` by ${author}`}: ${contents}]`;
    }
  }
}

function fieldText(field: PageAddition): string {
  const { fieldValue: value, password, checkBox, radioButton, options = [] } = field;
  if (checkBox) return boxSign(value === field.exportValue);
  if (radioButton) return boxSign(value === field.buttonValue);
  if (password || !value) return "";
  const chosen = typeof value === "string" ? [value] : value;
  const names = new Map(
    options.map(({ exportValue, displayValue }) => [exportValue, displayValue]),
  );
  return chosen.map((one) => names.get(one) ?? one).join(", ");
}
