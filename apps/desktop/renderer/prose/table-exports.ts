// Tables leave a message as they show: the renderer's own texts of them hold formulas three times,
// signs that nobody sees, and an apostrophe before each number below zero.

import { useEffect } from "react";
import { escapeMarkdownTableCell } from "streamdown";
import { useCoreCommand } from "../data/hooks.ts";
import { useCopied } from "../design/copied.ts";
import { useToast } from "../design/toast.tsx";
import { useI18n } from "../i18n/provider.tsx";
import { codeInWords } from "./marked-code.ts";

/**
 * These are also the words on the buttons of the menus, by which a click is known.
 */
type Format = "Markdown" | "CSV" | "TSV";

const marks: Readonly<Record<string, string>> = { STRONG: "**", EM: "*", DEL: "~~" };

/**
 * Gives what a node says, joined from the nodes below it. Hidden signs give nothing, with all that
 * is in them, and so does a drawn formula's inside: its source stands for it.
 */
function written(node: Node, isMarkdown: boolean): string {
  const own = isMarkdown ? escapeMarkdownTableCell : (text: string) => text;
  // For words that did not go through the escaping of own: formulas, code and addresses. A bare
  // "|" in them would begin another cell.
  const inRow = (text: string) => (isMarkdown ? text.replaceAll("|", "\\|") : text);
  if (node instanceof Text) return own(node.data);
  if (!(node instanceof HTMLElement) || node.matches(".select-none")) return "";
  if (node instanceof HTMLBRElement) return isMarkdown ? "<br>" : "\n";
  if (node instanceof HTMLImageElement) return own(node.alt);
  if (node.dataset.formula !== undefined) return inRow(node.dataset.formula);
  const words = Array.from(node.childNodes, (child) => written(child, isMarkdown)).join("");
  if (node.dataset.noteMark !== undefined) return `[${words}]`;
  // Others than the page itself have no such place.
  if (node instanceof HTMLAnchorElement && !node.getAttribute("href")?.startsWith("#")) {
    // Compared with an address, so without the marks and escapes of Markdown.
    const said = Array.from(node.childNodes, (child) => written(child, false)).join("");
    // Markdown would make no link of an address without its scheme.
    const schemes = isMarkdown ? [""] : ["", "https://", "mailto:"];
    return schemes.some((scheme) => URL.parse(scheme + said)?.href === node.href)
      ? inRow(said)
      : `[${words}](${inRow(node.href)})`;
  }
  if (!isMarkdown) return words;
  // Taken from the element's text and not from words, in which Markdown's signs are escaped
  // already: code would show the backslashes.
  if (node.tagName === "CODE") return inRow(codeInWords(node.textContent));
  const mark = marks[node.tagName] ?? (node.dataset.streamdown === "strong" ? "**" : "");
  return mark + words + mark;
}

/** Spreadsheets would calculate what begins like a formula. An amount is none. */
const formulaStart = /^[\s\p{Cc}]*[=+@-]/u;
/**
 * "-5 %", "+1,200" and a lone "-" are amounts; "-A1" and "-5+2" are not, as letters and signs may
 * only follow the digits or stand before them as a currency.
 */
const amount = /^[-+]? ?\p{Sc}? ?(?:\d[\d.,\s]*[\p{L}°%\p{Sc}]*)?$/u;
const isFormula = (cell: string) => formulaStart.test(cell) && !amount.test(cell);
const asData = (cell: string) => (isFormula(cell) ? `'${cell}` : cell);

/**
 * Reads the table as drawn, row by row, and trims each cell before its format is applied.
 */
function tableAsText(table: HTMLTableElement, format: Format): string {
  const isMarkdown = format === "Markdown";
  const rows = Array.from(table.rows, ({ cells }) =>
    Array.from(cells, (cell) =>
      Array.from(cell.childNodes, (child) => written(child, isMarkdown))
        .join("")
        .trim(),
    ),
  );
  switch (format) {
    case "Markdown": {
      const [head = [], ...others] = rows;
      // Markdown knows a table by the line of dashes below its head, with one cell for each
      // column.
      return [head, head.map(() => "---"), ...others]
        .map((cells) => `| ${cells.join(" | ")} |`)
        .join("\n");
    }
    case "CSV": {
      const quoted = (cell: string) =>
        /[",\r\n]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell;
      // The apostrophe comes before the quotes, since a quoted cell no longer begins like a
      // formula: "=SUM(1,2)" has a comma and ends as "'=SUM(1,2)" inside its quotes.
      return rows.map((cells) => cells.map((cell) => quoted(asData(cell))).join(",")).join("\n");
    }
    case "TSV":
      // Nothing is quoted here, so a tab or line end within a cell would break the row; each run
      // of spaces becomes one.
      return rows
        .map((cells) => cells.map((cell) => asData(cell).replace(/\s+/g, " ")).join("\t"))
        .join("\n");
  }
}

/**
 * Works on a copy, so that the page keeps its formulas and signs.
 */
function tableAsHtml(table: HTMLTableElement): string {
  const copy = table.cloneNode(true) as HTMLTableElement;
  for (const unseen of copy.querySelectorAll(".select-none")) unseen.remove();
  for (const formula of copy.querySelectorAll<HTMLElement>("[data-formula]"))
    formula.replaceWith(formula.dataset.formula ?? "");
  for (const mark of copy.querySelectorAll("[data-note-mark]"))
    mark.replaceWith(`[${mark.textContent}]`);
  // Cells are judged by their text, so this has to follow the steps above, which still change it.
  for (const cell of cellsLikeFormulas(copy)) markAsWords(cell);
  return copy.outerHTML;
}

/**
 * Expects hidden signs to be gone: the whole text of a cell is looked at, and one before "=" could
 * hide a formula.
 */
export const cellsLikeFormulas = (copy: Element): readonly Element[] =>
  [...copy.querySelectorAll("td, th")].filter(({ textContent }) => isFormula(textContent));

/** Spreadsheets prefer marked text to plain text, and each has its own sign for cells of words. */
export function markAsWords(cell: Element): void {
  // LibreOffice reads sdnum and Excel mso-number-format; "@" means text in both. The cell's former
  // style is lost.
  cell.setAttribute("sdnum", "1033;0;@");
  cell.setAttribute("style", "mso-number-format:'\\@'");
}

const isFormat = (text: string | null): text is Format =>
  text === "Markdown" || text === "CSV" || text === "TSV";

/** Once in a page. The renderer never hears of a click on one of its menus' formats. */
export function useTableExports(): void {
  const { t } = useI18n();
  const { copy } = useCopied();
  const { success } = useToast();
  const { execute: save } = useCoreCommand("system.saveText");
  useEffect(() => {
    const onClick = (event: MouseEvent) => {
      const button = event.target instanceof Element ? event.target.closest("button") : null;
      // A menu stands right behind the button that opened it, and that button tells whether to
      // copy or to save.
      const opener = button?.parentElement?.previousElementSibling;
      const wrapper = button?.closest("[data-streamdown=table-wrapper]");
      const table = wrapper?.querySelector("table");
      const format = button?.textContent ?? null;
      if (!table || !(opener instanceof HTMLButtonElement) || !isFormat(format)) return;
      event.stopPropagation();
      const text = tableAsText(table, format);
      // The first of the buttons copies.
      if (opener === wrapper?.querySelector("button"))
        void copy({ text, html: tableAsHtml(table) }).then(
          (isDone) => isDone && success(t("settings.threads.code_copied")),
        );
      else if (format === "CSV") void save({ suggestedName: "table.csv", text: `\ufeff${text}` });
      else void save({ suggestedName: "table.md", text });
      // The renderer did not hear the choice and would leave its menu open; another click on the
      // opener closes it.
      opener.click();
    };
    // Capturing at the window comes before the renderer's own handlers, which is what lets onClick
    // stop the event in time.
    addEventListener("click", onClick, true);
    return () => removeEventListener("click", onClick, true);
  }, [t, copy, success, save]);
}
