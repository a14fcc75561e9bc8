// How text documents look. Lengths are twips, of which a point has twenty; sizes of text
// are half points.

import type {
  IBaseParagraphStyleOptions,
  ILevelsOptions,
  IStylesOptions,
  NumberingDefinition,
} from "docx";
import type { TextLanguage } from "../text-language.ts";

/**
 * Sets the fixed look that document.ts hands to docx. documentStyles turns a text's language into
 * fonts, default spacing and named styles, and the other builders refer to those styles by id, so
 * an id and its uses must change together. The list definitions are built from one indent rule, so
 * that bullets and numbers of the same depth line up as long as numbers stay short. Colours are
 * hex without a leading hash.
 */
export const colors = {
  accent: "3C50E0",
  ink: "1D2433",
  soft: "5A6478",
  line: "D9DCE8",
  shade: "EEF0FD",
  code: "F4F5FA",
} as const;

/**
 * One inch on each side: an upright A4 page keeps 11906 - 2880 = 9026 twips for its text.
 */
export const MARGIN = 1440;
export const codeFont = "Consolas";

/** Upright; a page on its side has them the other way round. */
export const pageSizes = {
  a4: { width: 11_906, height: 16_838 },
  letter: { width: 12_240, height: 15_840 },
} as const;

/**
 * keepNext holds a heading on the page of the block after it, and keepLines stops a long one from
 * splitting.
 */
const heading = (size: number, before: number, after: number): IBaseParagraphStyleOptions => ({
  run: { size, bold: true, color: colors.accent },
  paragraph: { spacing: { before, after }, keepNext: true, keepLines: true },
});

export function documentStyles({
  tag,
  eastAsianFont,
  isRightToLeft,
}: TextLanguage): IStylesOptions {
  // Word picks a font by script: cs serves Arabic and Hebrew, and eastAsia is set only if the
  // language brings a font.
  const font = {
    ascii: "Calibri",
    hAnsi: "Calibri",
    cs: isRightToLeft ? "Arial" : "Calibri",
    ...(eastAsianFont && { eastAsia: eastAsianFont }),
  };
  const language = {
    value: tag,
    ...(eastAsianFont && { eastAsia: tag }),
    ...(isRightToLeft && { bidirectional: tag }),
  };
  // look is spread last, so it wins over the shared fields; whatever it leaves unset comes from
  // Normal.
  const style = (id: string, name: string, look: IBaseParagraphStyleOptions) => ({
    id,
    name,
    basedOn: "Normal",
    quickFormat: true,
    ...look,
  });
  // With lineRule auto, line counts 240ths of a line, so 288 is 1.2 lines; with exact it is twips,
  // so AfterTable is a fixed strip 8 points high.
  return {
    default: {
      document: {
        run: { font, size: 22, color: colors.ink, language },
        paragraph: { spacing: { after: 140, line: 288, lineRule: "auto" } },
      },
      title: {
        run: { size: 52, bold: true, color: colors.ink },
        paragraph: { spacing: { after: 40, line: 252, lineRule: "auto" }, keepNext: true },
      },
      heading1: heading(30, 320, 100),
      heading2: heading(25, 260, 80),
      heading3: heading(22, 200, 60),
      heading4: heading(22, 160, 40),
      heading5: heading(22, 160, 40),
      heading6: heading(22, 160, 40),
      hyperlink: { run: { color: colors.accent, underline: {} } },
      footnoteText: {
        run: { size: 18 },
        paragraph: { spacing: { after: 40, line: 240, lineRule: "auto" } },
      },
    },
    paragraphStyles: [
      style("Subtitle", "Subtitle", {
        run: { size: 26, color: colors.soft },
        paragraph: { spacing: { after: 360 } },
      }),
      style("ListText", "List Text", { paragraph: { spacing: { after: 60 } } }),
      style("Quotation", "Quotation", {
        run: { color: colors.soft },
        paragraph: {
          indent: { start: 280 },
          border: {
            [isRightToLeft ? "right" : "left"]: {
              style: "single",
              size: 18,
              space: 10,
              color: colors.accent,
            },
          },
        },
      }),
      style("Code", "Code", {
        run: { font: codeFont, size: 19, noProof: true },
        paragraph: {
          spacing: { after: 0, line: 252, lineRule: "auto" },
          shading: { type: "clear", color: "auto", fill: colors.code },
        },
      }),
      style("TableText", "Table Text", {
        run: { size: 20 },
        paragraph: { spacing: { before: 60, after: 60, line: 252, lineRule: "auto" } },
      }),
      style("AfterTable", "After Table", {
        run: { size: 8 },
        paragraph: { spacing: { after: 100, line: 160, lineRule: "exact" } },
      }),
      style("PageNumber", "Page Number Line", { run: { size: 18, color: colors.soft } }),
    ],
  };
}

export const LIST_INDENT = 360;
/**
 * Word's numbering definitions have nine levels at most.
 */
const levels = [0, 1, 2, 3, 4, 5, 6, 7, 8];

/**
 * The text starts at start, and its mark hangs back by hanging. The maximum keeps the mark from
 * sliding past the margin: at level 0 a hanging of 520 gives a start of 520, not 360.
 */
const levelOf = (level: number, hanging: number): Pick<ILevelsOptions, "level" | "style"> => ({
  level,
  style: {
    paragraph: { indent: { start: LIST_INDENT * level + Math.max(LIST_INDENT, hanging), hanging } },
  },
});

export const bulletList: NumberingDefinition = {
  reference: "bullets",
  levels: levels.map((level) => ({
    ...levelOf(level, 260),
    format: "bullet",
    text: ["•", "–", "▪"][level % 3],
  })),
};

/** Documents count no further. */
export const LAST_NUMBER = 32_767;
/**
 * Used from three digits on, with one width more for the dot: 3 digits hang by 4 * 130 = 520
 * twips, while shorter numbers keep 340.
 */
const DIGIT_WIDTH = 130;

/**
 * Each list has one of its own: programs don't agree on what two lists share that have the same.
 * Long numbers need more room before the words.
 */
export const numberedList = (name: number, start: number, digits: number): NumberingDefinition => ({
  reference: `numbers-${name}`,
  levels: levels.map((level) => ({
    ...levelOf(level, digits < 3 ? 340 : (digits + 1) * DIGIT_WIDTH),
    format: "decimal",
    text: `%${level + 1}.`,
    start,
  })),
});
