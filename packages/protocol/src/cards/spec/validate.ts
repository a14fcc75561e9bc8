// Makes of what an agent sent a card that can be drawn. A fault costs as little as
// possible: a leaf that has one is left out, a container keeps its sound parts.

import { isRecord, type RawRecord } from "../../raw-record.ts";
import type { UiState, UiValue } from "../expression/values.ts";
import {
  ROUTE_MODES,
  UI_LIMITS,
  type UiFieldsOf,
  type UiNode,
  type UiNodeKind,
  type UiSeries,
  type UiSpec,
} from "./nodes.ts";
import { oneOf, ValueReader } from "./reader.ts";
import { normalizeRoute, routeText } from "./routes.ts";

/**
 * Both parts can be filled at once: a card with problems still comes with what could be kept of
 * it.
 */
export interface UiValidation {
  /** Null only when the value is no record at all. */
  readonly spec: UiSpec | null;
  /**
   * In the order of reading, each with the path of its place in the raw value.
   */
  readonly errors: readonly string[];
}

/**
 * Reads the state first and the nodes after it with one reader, which gathers the problems of
 * both. A record without children gives an empty card and one problem, not null.
 */
export function validateUiSpec(value: unknown): UiValidation {
  if (!isRecord(value))
    return { spec: null, errors: ["ui must be an object { state?, children }"] };
  const reader = new NodeReader();
  const state = readState(value.state, reader);
  // Has to be set before the nodes are read, since their binds and expressions are checked against
  // these names. A state entry that was rejected is missing here, so nodes that use it are
  // reported as well.
  reader.names = Object.keys(state);
  const children = reader.nodes(value.children, "ui.children", 1);
  // The state is left off when no name was accepted, so an empty record never appears in the card.
  return {
    spec: reader.names.length > 0 ? { state, children } : { children },
    errors: reader.errors,
  };
}

/**
 * One to 40 characters, the first a letter or underscore: "a1" passes, "1a" does not.
 */
const UI_STATE_NAME_PATTERN = /^[A-Za-z_]\w{0,39}$/;

/**
 * Keeps the sound entries and reports the others one by one, so a bad entry costs just itself.
 */
function readState(value: unknown, reader: ValueReader): UiState {
  const accepted: [string, UiValue][] = [];
  // A missing state is fine. Another value that is no record is reported and then treated as
  // empty, so the nodes are still read.
  if (value !== undefined && !isRecord(value))
    reader.report("state must be an object of name → initial value");
  for (const [name, initial] of Object.entries(isRecord(value) ? value : {})) {
    // Checked before an entry is taken: exactly as many as the limit pass without a report, and
    // the next one ends the loop with a single message. Rejected entries don't count.
    if (accepted.length === UI_LIMITS.stateKeys) {
      reader.report(`at most ${UI_LIMITS.stateKeys} state names`);
      break;
    }
    // Every record has this name already.
    if (!UI_STATE_NAME_PATTERN.test(name) || name === "__proto__")
      reader.report(`state name "${name}" must be an identifier (letters, digits, _)`);
    else if (initial !== null && !["number", "string", "boolean"].includes(typeof initial))
      reader.report(`state.${name} must be a number, string, boolean or null`);
    else accepted.push([name, initial as UiValue]);
  }
  return Object.fromEntries(accepted);
}

/**
 * Adds the walk over nodes to the reading of single values. The readers in the kinds table call
 * back into nodes for their children, so the recursion runs through that table with one shared
 * list of problems.
 */
class NodeReader extends ValueReader {
  /**
   * Runs over the whole tree and is never reset, which is why a reader serves one card. Nodes that
   * are counted and then left out still use up their place.
   */
  #count = 0;

  nodes(value: unknown, path: string, depth: number): UiNode[] {
    // The result of report is undefined, so the fallback yields an empty list here. A container
    // with bad children thus stays, but empty.
    if (!Array.isArray(value)) return this.report(`${path} must be a list of nodes`) ?? [];
    // Nodes left out vanish from the list, while paths keep the index of the raw list, so a
    // message points at what was sent.
    return value.flatMap((node, index) => this.#node(node, `${path}[${index}]`, depth) ?? []);
  }

  /**
   * Gives undefined for a node that is left out. Depth is checked before counting, so nodes that
   * are too deep don't use up the limit.
   */
  #node(value: unknown, path: string, depth: number): UiNode | undefined {
    if (!isRecord(value) || typeof value.type !== "string")
      return this.report(`${path} must be a node with a "type"`);
    // Top-level nodes have depth 1. This also bounds the recursion, as deeper children are never
    // read.
    if (depth > UI_LIMITS.depth)
      return this.report(`${path}: nested deeper than ${UI_LIMITS.depth} levels`);
    this.#count += 1;
    if (this.#count > UI_LIMITS.nodes) {
      // With a limit of 300, node 301 reports and later ones are dropped silently; otherwise a
      // huge card would add a message per node.
      const isFirst = this.#count === UI_LIMITS.nodes + 1;
      if (isFirst) this.report(`more than ${UI_LIMITS.nodes} nodes — simplify the interface`);
      return undefined;
    }

    // Taken before the condition is read, so that a faulty condition counts as a fault of the
    // node, too.
    const before = this.errors.length;
    const { type } = value;
    const place = `${path} (${type})`;
    const when = this.optionalExpression(value.when, `${place}.when`);
    if (!isKind(type)) return this.report(`${place}: unknown node type "${type}"`);
    const fields = kinds[type](value, this, place, depth);
    // A reader that gives up leaves the node out even if it is a container, as with tabs that have
    // no list.
    if (!fields) return undefined;
    // Decided by the fields that were read, so a new container kind must keep its nodes under one
    // of these two keys or it will be treated as a leaf.
    const isContainer = "children" in fields || "tabs" in fields;
    // For a container the count of problems says nothing, since it includes those of its
    // descendants: one bad text would cost the whole card around it. A container whose own
    // condition is faulty stays without a condition.
    return isContainer || this.errors.length === before
      ? (withoutAbsent({ when, type, ...fields }) as UiNode)
      : undefined;
  }
}

function isKind(type: string): type is UiNodeKind {
  // An own-key check, because "constructor" in kinds would be true and the lookup would then call
  // an inherited function.
  return Object.hasOwn(kinds, type);
}

/**
 * Removes keys on the top level of a node and keeps false, 0, "" and null. Records nested in a
 * field are not touched, so they may still hold keys set to undefined.
 */
function withoutAbsent(record: object): object {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined));
}

/**
 * Anything but true, such as "true" or 1, counts as not given and is not reported.
 */
const onlyTrue = (value: unknown): true | undefined => (value === true ? true : undefined);
/**
 * For strings taken as they stand: they don't pass through the reader, so a placeholder in them is
 * not checked, and a wrong type is dropped without a report.
 */
const onlyString = (value: unknown) => (typeof value === "string" ? value : undefined);

/**
 * Undefined means that the node cannot be built at all. A reader may also report and still return
 * fields; whether the node stays is then decided by its caller.
 */
type ReadKind<Kind extends UiNodeKind> = (
  raw: RawRecord,
  reader: NodeReader,
  path: string,
  depth: number,
) => UiFieldsOf<Kind> | undefined;

/** Fields are read in the order in which their problems are listed. */
const kinds: { readonly [Kind in UiNodeKind]: ReadKind<Kind> } = {
  // Children are one level deeper than their container. An unknown gap is dropped without a
  // report, as oneOf has no reader to tell.
  stack: (raw, reader, path, depth) => ({
    children: reader.nodes(raw.children, `${path}.children`, depth + 1),
    gap: oneOf(["sm", "md", "lg"], raw.gap),
  }),
  row: (raw, reader, path, depth) => ({
    align: oneOf(["start", "center", "end", "between"], raw.align),
    children: reader.nodes(raw.children, `${path}.children`, depth + 1),
  }),
  // Columns other than 3 or 4 become 2 without a report: 5 gives 2.
  grid: (raw, reader, path, depth) => ({
    columns: oneOf([3, 4], raw.columns) ?? 2,
    children: reader.nodes(raw.children, `${path}.children`, depth + 1),
  }),
  // Missing children are allowed here, so a card may be a mere title; a stack, row or grid without
  // a list is reported.
  card: (raw, reader, path, depth) => ({
    title: reader.optionalText(raw.title, `${path}.title`),
    subtitle: reader.optionalText(raw.subtitle, `${path}.subtitle`),
    tone: reader.tone(raw.tone),
    children: reader.nodes(raw.children ?? [], `${path}.children`, depth + 1),
  }),
  tabs: (raw, reader, path, depth) => {
    if (!Array.isArray(raw.tabs) || raw.tabs.length === 0)
      return reader.report(`${path}.tabs must be a non-empty list of { label, children }`);
    // Tabs past the limit are cut without a report: of nine, eight remain. A tab itself is not
    // counted as a node, and its children are one level below the tabs node.
    const tabs = raw.tabs.slice(0, UI_LIMITS.tabs).flatMap((tab: unknown, index) => {
      const place = `${path}.tabs[${index}]`;
      if (!isRecord(tab)) return reader.report(`${place} must be { label, children }`) ?? [];
      return {
        label: reader.text(tab.label, `${place}.label`),
        children: reader.nodes(tab.children ?? [], `${place}.children`, depth + 1),
      };
    });
    return { tabs };
  },
  divider: () => ({}),
  text: (raw, reader, path) => ({
    text: reader.text(raw.text, `${path}.text`),
    size: oneOf(["sm", "md", "lg"], raw.size),
    muted: onlyTrue(raw.muted),
  }),
  // Just the number 2 gives level 2; 1, "2" or nothing at all gives 3.
  heading: (raw, reader, path) => ({
    text: reader.text(raw.text, `${path}.text`),
    level: raw.level === 2 ? 2 : 3,
  }),
  badge: (raw, reader, path) => ({
    text: reader.text(raw.text, `${path}.text`),
    tone: reader.tone(raw.tone),
  }),
  stat: (raw, reader, path) => ({
    label: reader.text(raw.label, `${path}.label`),
    value: reader.text(raw.value, `${path}.value`),
    hint: reader.optionalText(raw.hint, `${path}.hint`),
    tone: reader.tone(raw.tone),
  }),
  callout: (raw, reader, path) => ({
    text: reader.text(raw.text, `${path}.text`),
    title: reader.optionalText(raw.title, `${path}.title`),
    tone: reader.tone(raw.tone),
  }),
  list: (raw, reader, path) => {
    if (!Array.isArray(raw.items)) return reader.report(`${path}.items must be a list of text`);
    // Cut without a report, because a problem on a leaf would cost the whole list.
    const items = raw.items.slice(0, UI_LIMITS.listItems);
    return {
      items: items.map((item, index) => reader.text(item, `${path}.items[${index}]`)),
      ordered: onlyTrue(raw.ordered),
    };
  },
  checklist: (raw, reader, path) => {
    if (!Array.isArray(raw.items))
      return reader.report(`${path}.items must be a list of text or { label, done? }`);
    const items = raw.items.slice(0, UI_LIMITS.listItems).flatMap((item: unknown, index) => {
      const place = `${path}.items[${index}]`;
      // Plain text or a number is short for an item with that label and no done mark.
      if (typeof item === "string" || typeof item === "number")
        return { label: reader.text(item, place) };
      if (!isRecord(item)) return reader.report(`${place} must be text or { label, done? }`) ?? [];
      return { label: reader.text(item.label, `${place}.label`), done: onlyTrue(item.done) };
    });
    return {
      items,
      title: reader.optionalText(raw.title, `${path}.title`),
      send: onlyTrue(raw.send),
    };
  },
  table: readTable,
  timeline: (raw, reader, path) => {
    const form = "{ title, time?, detail?, status? }";
    if (!Array.isArray(raw.items)) return reader.report(`${path}.items must be a list of ${form}`);
    const items = raw.items.slice(0, UI_LIMITS.listItems).flatMap((item: unknown, index) => {
      const place = `${path}.items[${index}]`;
      if (!isRecord(item)) return reader.report(`${place} must be ${form}`) ?? [];
      return {
        title: reader.text(item.title, `${place}.title`),
        time: reader.optionalText(item.time, `${place}.time`),
        detail: reader.optionalText(item.detail, `${place}.detail`),
        status: oneOf(["done", "current", "upcoming"], item.status),
      };
    });
    return { items };
  },
  // The 0 fills the field when no value could be read; if that was reported, the node is left out
  // anyway. A missing max is not read, so it causes no problem.
  progress: (raw, reader, path) => ({
    value: reader.numberOrExpression(raw.value, `${path}.value`) ?? 0,
    max: raw.max === undefined ? undefined : reader.numberOrExpression(raw.max, `${path}.max`),
    label: reader.optionalText(raw.label, `${path}.label`),
    tone: reader.tone(raw.tone),
  }),
  chart: readChart,
  slider: (raw, reader, path) => {
    const bind = reader.bind(raw.bind, `${path}.bind`);
    const min = reader.number(raw.min, `${path}.min`);
    const max = reader.number(raw.max, `${path}.max`);
    // The bind was read before this, so its problem is listed even when a bound is missing.
    if (min === undefined || max === undefined) return undefined;
    // Equal bounds are refused as well: from 10 to 10 there is nothing to slide over.
    if (max <= min) return reader.report(`${path}: max must be greater than min`);
    const step = reader.optionalNumber(raw.step, `${path}.step`);
    // A step of 0 or less is treated as not given, which keeps the slider instead of reporting it.
    return {
      bind,
      min,
      max,
      step: step !== undefined && step > 0 ? step : undefined,
      label: reader.optionalText(raw.label, `${path}.label`),
      unit: reader.optionalText(raw.unit, `${path}.unit`),
    };
  },
  number: (raw, reader, path) => ({
    bind: reader.bind(raw.bind, `${path}.bind`),
    min: reader.optionalNumber(raw.min, `${path}.min`),
    max: reader.optionalNumber(raw.max, `${path}.max`),
    step: reader.optionalNumber(raw.step, `${path}.step`),
    label: reader.optionalText(raw.label, `${path}.label`),
    unit: reader.optionalText(raw.unit, `${path}.unit`),
  }),
  input: (raw, reader, path) => ({
    bind: reader.bind(raw.bind, `${path}.bind`),
    label: reader.optionalText(raw.label, `${path}.label`),
    placeholder: onlyString(raw.placeholder),
  }),
  select: readChoice,
  choice: readChoice,
  toggle: (raw, reader, path) => ({
    bind: reader.bind(raw.bind, `${path}.bind`),
    label: reader.text(raw.label, `${path}.label`),
  }),
  button: readButton,
  html: (raw, reader, path) => {
    const { html } = raw;
    // Blank markup such as " " is refused, so an html node in the card has something other than
    // whitespace in it.
    if (typeof html !== "string" || html.trim() === "")
      return reader.report(`${path}.html must be an HTML document or fragment`);
    // There is no return here: the report alone raises the count of problems, and the node is left
    // out for it as a leaf. The height is still read, so its problem is listed in the same pass.
    if (html.length > UI_LIMITS.html)
      reader.report(`${path}.html is longer than ${UI_LIMITS.html} characters`);
    const height = reader.optionalNumber(raw.height, `${path}.height`);
    return {
      html,
      height: height === undefined ? undefined : clampHeight(Math.round(height)),
      title: onlyString(raw.title),
    };
  },
  route: (raw, reader, path) => {
    // The cut comes before the check, so an unusable route among the first ones takes up a place
    // and no later one moves up. Such a route is dropped without a report as long as another
    // remains.
    const routes = Array.isArray(raw.routes)
      ? raw.routes.slice(0, UI_LIMITS.routes).flatMap((route) => normalizeRoute(route) ?? [])
      : [];
    const [origin, destination] = [routeText(raw.origin), routeText(raw.destination)];
    const mode = oneOf(ROUTE_MODES, raw.mode);
    // One message covers each of these cases, since the sender is meant to pass a ref and not to
    // write the fields by hand.
    if (!origin || !destination || !mode || routes.length === 0)
      return reader.report(`${path}: a route node takes only \`ref\`, the ref a route result gave`);
    return { origin, destination, mode, routes };
  },
};

/** What the page of an agent may take of the conversation, in pixels. */
export function clampHeight(height: number): number {
  // Both bounds are allowed values: 50 becomes 80, 1000 becomes 720 and 300 stays.
  return Math.min(720, Math.max(80, height));
}

/**
 * Serves both select and choice, which take the same fields.
 */
function readChoice(raw: RawRecord, reader: NodeReader, path: string): UiFieldsOf<"choice"> {
  return {
    bind: reader.bind(raw.bind, `${path}.bind`),
    options: reader.options(raw.options, `${path}.options`),
    label: reader.optionalText(raw.label, `${path}.label`),
  };
}

function readTable(
  raw: RawRecord,
  reader: NodeReader,
  path: string,
): UiFieldsOf<"table"> | undefined {
  const { columns, rows, highlight } = raw;
  if (!Array.isArray(columns) || !Array.isArray(rows))
    return reader.report(`${path} needs columns (text list) and rows (list of cell lists)`);
  const { tableColumns, tableRows } = UI_LIMITS;
  // Too many columns or rows are reported, and the table is left out for it as a leaf. The cuts
  // below still bound the reading, and with it the number of messages from cells.
  if (columns.length > tableColumns) reader.report(`${path}: at most ${tableColumns} columns`);
  if (rows.length > tableRows) reader.report(`${path}: at most ${tableRows} rows`);
  return {
    columns: columns
      .slice(0, tableColumns)
      .map((column, index) => reader.text(column, `${path}.columns[${index}]`)),
    rows: rows.slice(0, tableRows).map((row: unknown, index) => {
      const place = `${path}.rows[${index}]`;
      if (!Array.isArray(row)) return reader.report(`${place} must be a list of cells`) ?? [];
      // Rows are cut at the limit for columns, not at the number of columns given, and short rows
      // are not filled up.
      return row.slice(0, tableColumns).map((cell: unknown, column) => {
        // Numbers stay numbers instead of becoming text, and null stands for an empty cell.
        if (typeof cell === "number") return cell;
        return cell === null ? "" : reader.text(cell, `${place}[${column}]`);
      });
    }),
    highlight: Number.isInteger(highlight) ? (highlight as number) : undefined,
  };
}

/**
 * Shared by the chart, which falls back to "bar", and its series, where undefined means no kind of
 * their own.
 */
const chartKind = (value: unknown) => oneOf(["bar", "line", "area"], value);

function readChart(
  raw: RawRecord,
  reader: NodeReader,
  path: string,
): UiFieldsOf<"chart"> | undefined {
  const head = {
    kind: chartKind(raw.kind) ?? "bar",
    title: reader.optionalText(raw.title, `${path}.title`),
    unit: reader.optionalText(raw.unit, `${path}.unit`),
  };
  const { plot, series, labels } = raw;
  // A plot wins over series: if both are given, series and labels are not even read.
  if (isRecord(plot)) return { ...head, plot: readPlot(plot, reader, `${path}.plot`) };
  if (!Array.isArray(series)) return reader.report(`${path} needs series (with labels) or plot`);
  return {
    ...head,
    series: series
      .slice(0, UI_LIMITS.series)
      .flatMap((entry, index) => readSeries(entry, index, reader, path) ?? []),
    labels: Array.isArray(labels)
      ? labels
          .slice(0, UI_LIMITS.seriesValues)
          .map((label, index) => reader.text(label, `${path}.labels[${index}]`))
      : undefined,
  };
}

function readPlot(plot: RawRecord, reader: NodeReader, path: string) {
  const from = reader.numberOrExpression(plot.from, `${path}.from`) ?? 0;
  const to = reader.numberOrExpression(plot.to, `${path}.to`) ?? 0;
  const step =
    plot.step === undefined ? undefined : reader.numberOrExpression(plot.step, `${path}.step`);
  const given: readonly unknown[] = Array.isArray(plot.lines) ? plot.lines : [];
  const lines = given.slice(0, UI_LIMITS.plotLines).flatMap((line, index) => {
    // An entry that is no record is skipped without a report of its own; the check below reports
    // if no line remains.
    if (!isRecord(line)) return [];
    const place = `${path}.lines[${index}]`;
    // Allows x as a name on top of those in the state, for this expression alone.
    const y = reader.expression(line.y, `${place}.y`, "x");
    // The default follows the place in the given list: an unnamed second line is y2 even if the
    // first was dropped.
    const name = reader.optionalText(line.name, `${place}.name`) ?? `y${index + 1}`;
    return y === undefined ? [] : { name, y };
  });
  if (lines.length === 0)
    reader.report(`${path}.lines must list { name, y } with y an expression of x`);
  // The step is left out by hand, as the removal of absent fields doesn't reach into the plot.
  return step === undefined ? { from, to, lines } : { from, to, step, lines };
}

function readSeries(
  entry: unknown,
  index: number,
  reader: NodeReader,
  path: string,
): UiSeries | undefined {
  const place = `${path}.series[${index}]`;
  if (!isRecord(entry) || !Array.isArray(entry.values))
    return reader.report(`${place} must be { name, values }`);
  const limit = UI_LIMITS.seriesValues;
  // The report costs the whole chart, since a chart is a leaf: 201 values with a limit of 200 are
  // not shown as 200.
  if (entry.values.length > limit) reader.report(`${place}: at most ${limit} values`);
  const values = entry.values
    .slice(0, limit)
    .flatMap((value, at) => reader.numberOrExpression(value, `${place}.values[${at}]`) ?? []);
  // Counted from one: the first unnamed entry is "Series 1".
  const name = reader.optionalText(entry.name, `${place}.name`) ?? `Series ${index + 1}`;
  const [kind, axis] = [chartKind(entry.kind), oneOf(["right"], entry.axis)];
  // Spreading undefined adds no key, so an absent kind or axis leaves no trace in this nested
  // record.
  return { name, values, ...(kind && { kind }), ...(axis && { axis }) };
}

function readButton(
  raw: RawRecord,
  reader: NodeReader,
  path: string,
): UiFieldsOf<"button"> | undefined {
  const label = reader.text(raw.label, `${path}.label`);
  const action = oneOf(["send", "set"], raw.action);
  // There is no default action: a button without a known one is left out.
  if (!action) return reader.report(`${path}.action must be "send" or "set"`);
  // Just the field that belongs to the action is read, so a set on a "send" button is ignored
  // without a report.
  const effect =
    action === "set"
      ? { set: readAssignments(raw.set, reader, `${path}.set`) }
      : { include: readIncluded(raw.include, reader, `${path}.include`) };
  return {
    label,
    action,
    ...effect,
    variant: oneOf(["secondary"], raw.variant),
    disabled: reader.optionalExpression(raw.disabled, `${path}.disabled`),
  };
}

function readIncluded(value: unknown, reader: NodeReader, path: string) {
  // Not given is no fault, and the field is then absent from the node; an empty list stays an
  // empty list.
  if (value === undefined) return undefined;
  if (!Array.isArray(value)) return reader.report(`${path} must be a list of state names`);
  return value.map((name, index) => reader.bind(name, `${path}[${index}]`));
}

function readAssignments(value: unknown, reader: NodeReader, path: string) {
  const entries = Object.entries(isRecord(value) ? value : {});
  // A value that is no record ends up here too, as it was replaced by an empty one. A button that
  // would set nothing is thus reported and left out.
  if (entries.length === 0) return reader.report(`${path} must map state names to expressions`);
  const read = entries.map(([name, given]) => {
    const place = `${path}.${name}`;
    const bind = reader.bind(name, place);
    // Assignments are kept as expression source, so a literal is written out first: 5 becomes "5"
    // and true becomes "true". A string is read as an expression, not as text.
    const isLiteral = typeof given === "number" || typeof given === "boolean";
    return [bind, reader.expression(isLiteral ? String(given) : given, place) ?? ""];
  });
  return Object.fromEntries(read) as Readonly<Record<string, string>>;
}
