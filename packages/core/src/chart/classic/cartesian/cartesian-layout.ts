// Where the plot of a chart with axes lies, and what stands around it.

import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { CategoryLabels } from "../axes/category-labels.ts";
import type { ValueLabels } from "../axes/value-axis.ts";
import type { ChartFrame } from "../chart-frame.ts";
import type { DataTableLayout } from "../legend/data-table.ts";
import type { CategoryScale } from "../scales/category-scale.ts";
import type { AxisPlace } from "./axis-places.ts";
import type { PlotInsets, TitleInset } from "./plot-insets.ts";
import type { SecondaryCategoryBands } from "./secondary-bands.ts";

export interface CartesianLayout {
  readonly insets: PlotInsets;
  readonly frame: ChartFrame;
  readonly plot: Rect;
  readonly valueAxisPlace: AxisPlace;
  /** Absent where bars stand upright. */
  readonly lyingBarTitles: LyingBarTitles | undefined;
  readonly categoryAxisPlace: AxisPlace;
  readonly values: ValueLabels;
  readonly secondaryValues: ValueLabels | undefined;
  readonly categories: CategoryScale;
  readonly categoryLabels: CategoryLabels;
  /** Levels of categories beyond the innermost. */
  readonly outerLevels: readonly (readonly string[])[];
  readonly secondaryCategories: SecondaryCategoryLayout | undefined;
  readonly dataTable: DataTableLayout | undefined;
}

/** The titles of the value axes above and below bars that lie on their side. */
interface LyingBarTitles {
  readonly above: TitleInset;
  readonly below: TitleInset;
  /** How far the labels of the axes reach up from the plot. */
  readonly labelsAbove: number;
}

export interface SecondaryCategoryLayout {
  readonly scale: CategoryScale;
  readonly labels: CategoryLabels;
  /** Absent when the axis is hidden. */
  readonly bands: SecondaryCategoryBands | undefined;
}
