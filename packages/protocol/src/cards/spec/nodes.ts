// The language in which agents write cards: a state, and nodes that show and change
// it. These are the records after validation; what an agent sent is any JSON value.

import type { UiState } from "../expression/values.ts";

/**
 * Some of these bounds also work outside the lists that they cut: `depth` sets how far textOfCard
 * descends, 4 × 10 = 40 steps. A list that gets a new limit here is named by listsCutShort only if
 * its key also stands in `longest`.
 */
export const UI_LIMITS = {
  nodes: 300,
  depth: 10,
  html: 120_000,
  stateKeys: 50,
  tableRows: 100,
  tableColumns: 12,
  seriesValues: 200,
  plotPoints: 400,
  options: 30,
  listItems: 50,
  routes: 3,
  routeSteps: 40,
  routeText: 300,
  tabs: 8,
  series: 6,
  plotLines: 5,
  routeNotes: 5,
} as const;

/**
 * The array is there at run time, for ValueReader.tone to search, and the type is taken from it,
 * so a tone added here is known to both at once.
 */
export const UI_TONES = ["default", "info", "success", "warning", "danger"] as const;
export type UiTone = (typeof UI_TONES)[number];

export const ROUTE_MODES = ["transit", "drive", "motorcycle", "walk", "bicycle"] as const;
export type RouteMode = (typeof ROUTE_MODES)[number];

/** Computed over the card's state. */
export type UiExpression = string;
/**
 * Since an expression is a plain string, `typeof` alone tells the two apart: 5 is a number, "5" is
 * an expression.
 */
type NumberOrExpression = number | UiExpression;

/**
 * The label is a template and may show state. The value is always text and is compared with the
 * state's value as text, so a state of 3 finds the option whose value is "3".
 */
export interface UiOption {
  readonly label: string;
  readonly value: string;
}

/**
 * Only a "ride" gets the fields from `vehicle` on; normalizeRouteStep leaves them off for "walk"
 * and "turn", even if they were sent.
 */
export interface UiRouteStep {
  readonly kind: "ride" | "walk" | "turn";
  readonly text?: string | undefined;
  readonly minutes?: number | undefined;
  readonly meters?: number | undefined;
  readonly vehicle?: string | undefined;
  readonly line?: string | undefined;
  readonly color?: string | undefined;
  readonly textColor?: string | undefined;
  readonly from?: string | undefined;
  readonly to?: string | undefined;
  readonly stops?: number | undefined;
  readonly toward?: string | undefined;
  readonly departs?: string | undefined;
  readonly arrives?: string | undefined;
}

/**
 * `minutes` and `km` must be there, or normalizeRoute gives no route at all. Everything else that
 * is missing or faulty just stays undefined.
 */
export interface UiRoute {
  readonly minutes: number;
  /** How long the way takes without today's traffic. */
  readonly freeFlowMinutes?: number | undefined;
  readonly km: number;
  readonly fare?: string | undefined;
  readonly via?: string | undefined;
  readonly notes?: readonly string[] | undefined;
  readonly steps: readonly UiRouteStep[];
  /** How many steps the route has beyond those listed. */
  readonly omitted?: number | undefined;
}

/**
 * `bind` is the name of the state value that the control shows and changes. It also stands in for
 * a missing or empty label when a form is submitted, and if two controls bind one name, the label
 * of the first is used.
 */
interface Labelled {
  readonly bind: string;
  readonly label?: string | undefined;
}

interface Choice extends Labelled {
  readonly options: readonly UiOption[];
}

export interface UiSeries {
  readonly name: string;
  readonly values: readonly NumberOrExpression[];
  readonly kind?: ChartKind | undefined;
  readonly axis?: "right" | undefined;
}

export interface UiPlot {
  readonly from: NumberOrExpression;
  readonly to: NumberOrExpression;
  readonly step?: NumberOrExpression | undefined;
  /** Each `y` may also name `x`. */
  readonly lines: readonly { readonly name: string; readonly y: UiExpression }[];
}

export type ChartKind = "bar" | "line" | "area";

/** Nodes that hold others have them as `children`: there, everything looks for them. */
interface UiNodeFields {
  stack: {
    readonly children: readonly UiNode[];
    readonly gap?: "sm" | "md" | "lg" | undefined;
  };
  row: {
    readonly align?: "start" | "center" | "end" | "between" | undefined;
    readonly children: readonly UiNode[];
  };
  grid: { readonly columns: 2 | 3 | 4; readonly children: readonly UiNode[] };
  card: {
    readonly title?: string | undefined;
    readonly subtitle?: string | undefined;
    readonly tone?: UiTone | undefined;
    readonly children: readonly UiNode[];
  };
  /**
   * The one kind whose nodes lie a level deeper, within each tab. Code that only asks for
   * `children` on the node passes them by, as firstUiTitle does; childLists reaches them.
   */
  tabs: {
    readonly tabs: readonly { readonly label: string; readonly children: readonly UiNode[] }[];
  };
  divider: object;
  text: {
    readonly text: string;
    readonly size?: "sm" | "md" | "lg" | undefined;
    readonly muted?: true | undefined;
  };
  heading: { readonly text: string; readonly level: 2 | 3 };
  badge: { readonly text: string; readonly tone?: UiTone | undefined };
  stat: {
    readonly label: string;
    readonly value: string;
    readonly hint?: string | undefined;
    readonly tone?: UiTone | undefined;
  };
  callout: {
    readonly text: string;
    readonly title?: string | undefined;
    readonly tone?: UiTone | undefined;
  };
  list: { readonly items: readonly string[]; readonly ordered?: true | undefined };
  /**
   * With `send`, answersOnCard counts the label of each item among the things that a reader may
   * say by pressing. Without it, the items are only shown.
   */
  checklist: {
    readonly items: readonly { readonly label: string; readonly done?: true | undefined }[];
    readonly title?: string | undefined;
    readonly send?: true | undefined;
  };
  table: {
    readonly columns: readonly string[];
    readonly rows: readonly (readonly (string | number)[])[];
    readonly highlight?: number | undefined;
  };
  timeline: {
    readonly items: readonly {
      readonly title: string;
      readonly time?: string | undefined;
      readonly detail?: string | undefined;
      readonly status?: "done" | "current" | "upcoming" | undefined;
    }[];
  };
  progress: {
    readonly value: NumberOrExpression;
    readonly max?: NumberOrExpression | undefined;
    readonly label?: string | undefined;
    readonly tone?: UiTone | undefined;
  };
  chart: {
    readonly kind: ChartKind;
    readonly title?: string | undefined;
    readonly unit?: string | undefined;
    readonly plot?: UiPlot | undefined;
    readonly series?: readonly UiSeries[] | undefined;
    readonly labels?: readonly string[] | undefined;
  };
  /**
   * `min` is required here, unlike in `number`, because a slider always stands somewhere: until
   * the state has a value, a form submits `min` for it.
   */
  slider: Labelled & {
    readonly min: number;
    readonly max: number;
    readonly step?: number | undefined;
    readonly unit?: string | undefined;
  };
  number: Labelled & {
    readonly min?: number | undefined;
    readonly max?: number | undefined;
    readonly step?: number | undefined;
    readonly unit?: string | undefined;
  };
  input: Labelled & { readonly placeholder?: string | undefined };
  select: Choice;
  choice: Choice;
  toggle: { readonly bind: string; readonly label: string };
  /**
   * The order of `include` matters. uiSubmissionFields writes one field for each name in that
   * order, and readForm reads them back by position, so the second name takes its value from the
   * second field.
   */
  button: {
    readonly label: string;
    readonly action: "send" | "set";
    /** The state names whose values a "send" button submits. */
    readonly include?: readonly string[] | undefined;
    readonly set?: Readonly<Record<string, UiExpression>> | undefined;
    readonly variant?: "secondary" | undefined;
    readonly disabled?: UiExpression | undefined;
  };
  /**
   * numberHtmlNodes looks for this exact text among those that the agent sent. If validation
   * changed even a blank in it, the node would not be found, and it and all html nodes after it
   * would go without a number.
   */
  html: {
    readonly html: string;
    readonly height?: number | undefined;
    readonly title?: string | undefined;
  };
  route: {
    readonly origin: string;
    readonly destination: string;
    readonly mode: RouteMode;
    readonly routes: readonly UiRoute[];
  };
}

export type UiNodeKind = keyof UiNodeFields;
export type UiFieldsOf<Kind extends UiNodeKind> = UiNodeFields[Kind];
/**
 * `type` and `when` are added here for every kind, so the entries of UiNodeFields list only what
 * is their own.
 */
export type UiNodeOf<Kind extends UiNodeKind> = UiNodeFields[Kind] & {
  readonly type: Kind;
  /** The node shows only while this holds. */
  readonly when?: UiExpression | undefined;
};
/**
 * Looking up the mapped type by all of its keys gives a union of the kinds, which a check of
 * `type` narrows to one. A new kind also needs its entry in `wordsOf` and a case in
 * showsSomething, which has no default.
 */
export type UiNode = { [Kind in UiNodeKind]: UiNodeOf<Kind> }[UiNodeKind];

export interface UiSpec {
  readonly state?: UiState;
  readonly children: readonly UiNode[];
}

/** Every list of nodes that stands directly in a node. */
export function childLists(node: UiNode): readonly (readonly UiNode[])[] {
  // One list for each tab, kept apart: tabs with 3 and 1 nodes give two lists of these lengths.
  // Callers that want all the nodes flatten them.
  if (node.type === "tabs") return node.tabs.map(({ children }) => children);
  // A container without nodes gives one empty list, and a node that can't hold others gives no
  // list. Only direct children are listed, so callers go deeper by calling themselves.
  return "children" in node ? [node.children] : [];
}
