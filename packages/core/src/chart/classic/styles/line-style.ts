// The line of a series, a point or a role is settled by layers: the element's own
// style, its plain colour, then the styles of its roles. What no layer settles is
// the caller's automatic line.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import {
  customDashPattern,
  leaveRoomForCaps,
  presetDashPattern,
} from "../../../drawingml/dash-patterns.ts";
import type { Fill, Rect } from "../../../drawingml/drawing-records.ts";
import { fillBrush } from "../../../drawingml/fill-brush.ts";
import type { ChartexStyle, ChartLine } from "../../look-model.ts";
import { emuToUnits } from "../chart-units.ts";

/** 0.75 points, for lines that someone asked for without a width. */
const AUTHORED_LINE_WIDTH_EMU = 9525;

/** What series and points have in common. */
export interface LineElement {
  readonly lineColor?: string | undefined;
  readonly lineHidden?: boolean | undefined;
  readonly lineWidthEmu?: number | undefined;
  readonly chartexStyle?: ChartexStyle | undefined;
}

export const lineCaps = { rnd: "round", sq: "square", flat: "butt" } as const;

export interface LineGeometry {
  readonly widthEmu?: number | undefined;
  readonly dash?: string | undefined;
  readonly customDash?: readonly number[] | undefined;
  readonly cap?: ChartLine["cap"] | undefined;
  readonly join?: ChartLine["join"] | undefined;
}

export interface ResolvedLineStyle extends LineGeometry {
  /** No layer gave a paint. */
  readonly semanticFallback: boolean;
  readonly visible: boolean;
  readonly color: string;
  /** A gradient or a pattern; absent for plain colours. */
  readonly paint?: Fill | undefined;
}

/** "none" where the style says that there is no line, nothing where it says nothing. */
function stylePaint(style: ChartexStyle | undefined, colorIndex: number): Fill | undefined {
  if (!style) return undefined;
  if (style.lineHidden) return { fillType: "none" };
  const paint = atCycled(style.linePaints, colorIndex);
  if (paint) return paint;
  const color = atCycled(style.lineColors, colorIndex);
  return color ? { fillType: "solid", color } : undefined;
}

function atCycled<Item>(list: readonly Item[] | undefined, index: number): Item | undefined {
  return list?.[index % list.length];
}

function elementPaint(element: LineElement | undefined, colorIndex: number): Fill | undefined {
  const own = stylePaint(element?.chartexStyle, colorIndex);
  if (own) return own;
  if (element?.lineHidden) return { fillType: "none" };
  return element?.lineColor ? { fillType: "solid", color: element.lineColor } : undefined;
}

export function resolveLineStyle(
  role: ChartexStyle | undefined,
  element: LineElement | undefined,
  colorIndex: number,
  defaultColor: string,
): ResolvedLineStyle {
  const paint = elementPaint(element, colorIndex) ?? stylePaint(role, colorIndex);
  const own = element?.chartexStyle;
  return {
    semanticFallback: !paint,
    visible: paint?.fillType !== "none",
    color: paint?.fillType === "solid" ? paint.color : defaultColor,
    paint: paint && paint.fillType !== "solid" && paint.fillType !== "none" ? paint : undefined,
    widthEmu: own?.lineWidthEmu ?? element?.lineWidthEmu ?? role?.lineWidthEmu,
    customDash: own?.lineCustomDash ?? role?.lineCustomDash,
    dash: own?.lineCustomDash ? undefined : (own?.lineDash ?? role?.lineDash),
    cap: own?.lineCap ?? role?.lineCap,
    join: own?.lineJoin ?? role?.lineJoin,
  };
}

type Roles = readonly (ChartexStyle | undefined)[];

/** Paint and geometry may come from different roles; the first that has them counts. */
export function resolveRoleLineStyle(
  element: LineElement | undefined,
  paintRoles: Roles,
  geometryRoles: Roles,
  colorIndex: number,
  defaultColor: string,
): ResolvedLineStyle {
  const resolve = (role: ChartexStyle | undefined, own: LineElement | undefined) =>
    resolveLineStyle(role, own, colorIndex, defaultColor);
  const first = resolve(paintRoles[0], element);
  const painted = first.semanticFallback
    ? paintRoles
        .slice(1)
        .map((role) => resolve(role, undefined))
        .find((style) => !style.semanticFallback)
    : undefined;
  const style = painted ?? first;

  const geometry = (style.semanticFallback ? paintRoles : geometryRoles).find(settlesGeometry);
  const own = element?.chartexStyle;
  const dashes = own?.lineDash || own?.lineCustomDash ? own : geometry;
  return {
    ...style,
    widthEmu: own?.lineWidthEmu ?? element?.lineWidthEmu ?? geometry?.lineWidthEmu,
    customDash: dashes?.lineCustomDash,
    dash: dashes?.lineCustomDash ? undefined : dashes?.lineDash,
    cap: own?.lineCap ?? geometry?.lineCap,
    join: own?.lineJoin ?? geometry?.lineJoin,
  };
}

function settlesGeometry(style: ChartexStyle | undefined): boolean {
  if (!style) return false;
  return (
    style.lineWidthEmu !== undefined ||
    style.lineCap !== undefined ||
    style.lineJoin !== undefined ||
    style.lineDash !== undefined ||
    style.lineCustomDash !== undefined
  );
}

/**
 * Prepares the context for a stroke; false when there is nothing to stroke. Gradients
 * and patterns need the rectangle that they span.
 */
export function applyLineStyle(
  context: Context2d,
  style: ResolvedLineStyle,
  scale: number,
  rect?: Rect,
  rotation = 0,
): boolean {
  if (!style.visible) return false;
  const brush =
    style.paint && rect
      ? fillBrush(style.paint, context, { rect, rotation, patternScale: scale })
      : colorToCss(style.color);
  if (!brush) return false;
  const automaticWidth = style.semanticFallback ? 1 : emuToUnits(AUTHORED_LINE_WIDTH_EMU, scale);
  context.strokeStyle = brush;
  context.lineWidth =
    style.widthEmu === undefined ? automaticWidth : emuToUnits(style.widthEmu, scale);
  applyLineGeometry(context, style);
  return true;
}

/** Dashes, caps and joins for the width that the context has. */
function applyLineGeometry(context: Context2d, style: LineGeometry): void {
  context.setLineDash(dashPattern(style, context.lineWidth));
  context.lineCap = lineCaps[style.cap ?? "flat"];
  context.lineJoin = style.join ?? "miter";
}

export function dashPattern(
  { dash = "solid", customDash, cap = "flat" }: Pick<LineGeometry, "dash" | "customDash" | "cap">,
  lineWidth: number,
): number[] {
  const pattern = customDash
    ? customDashPattern(customDash, lineWidth)
    : presetDashPattern(dash, lineWidth);
  return leaveRoomForCaps(pattern, lineCaps[cap], lineWidth);
}

/**
 * Prepares the context for the plain lines of axes, gridlines, markers and error bars.
 * False when the line is hidden.
 */
export function applyChartLine(
  context: Context2d,
  line: ChartLine | undefined,
  scale: number,
  { color, width }: { readonly color: string; readonly width: number },
  rect?: Rect,
): boolean {
  if (line?.hidden || line?.fill?.fillType === "none") return false;
  const fill = line?.fill;
  const brush = fill && rect ? fillBrush(fill, context, { rect, patternScale: scale }) : undefined;
  const plain = fill?.fillType === "solid" ? fill.color : (line?.color ?? color);
  context.strokeStyle = brush ?? colorToCss(plain);
  context.lineWidth = line?.widthEmu === undefined ? width : emuToUnits(line.widthEmu, scale);
  applyLineGeometry(context, line ?? {});
  return true;
}
