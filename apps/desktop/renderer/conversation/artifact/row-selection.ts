// What is selected in rows of which only those in sight are drawn. The page knows the two
// ends of a selection; the text between them comes from the file.

export interface TextPoint {
  readonly row: number;
  readonly column: number;
  /** Letters before it in its cell, or in its row where there are no cells. */
  readonly offset: number;
}

export interface SelectedRows {
  readonly start: TextPoint;
  readonly end: TextPoint;
}

/** Undefined unless both ends are within the rows. */
export function selectedRows(container: Element): SelectedRows | undefined {
  const selection = getSelection();
  if (!selection || selection.isCollapsed || selection.rangeCount === 0) return undefined;
  const range = selection.getRangeAt(0);
  const start = pointAt(container, range.startContainer, range.startOffset);
  const end = pointAt(container, range.endContainer, range.endOffset);
  return start && end && { start, end };
}

function pointAt(container: Element, node: Node, offset: number): TextPoint | undefined {
  const element = node instanceof Element ? node : node.parentElement;
  const row = element?.closest<HTMLElement>("[data-row]");
  if (!row || !container.contains(row)) return undefined;
  const child = node === row ? row.childNodes[offset] : undefined;
  const cell = (child instanceof Element ? child : element)?.closest<HTMLElement>("[data-column]");
  const before = document.createRange();
  before.setStart(cell ?? row, 0);
  if (cell !== child) before.setEnd(node, offset);
  const behindAll = node === row && offset > 0 ? Number.POSITIVE_INFINITY : 0;
  return {
    row: Number(row.dataset.row),
    column: cell ? Number(cell.dataset.column) : behindAll,
    offset: before.toString().length,
  };
}
