// The label of one data point, put together from what the point and its series say. The
// point wins over the series member by member.

import type { FormattedText } from "../../../excel-number-format/formatted-text.ts";
import type { TextTurn } from "../../axis-model.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { BoxStyle, ManualLayout, RichRun } from "../../look-model.ts";
import type { ChartSeries, DataLabels, LabelPosition } from "../../series-model.ts";
import { labelOverride } from "../point-overrides.ts";
import { dataLabelColor, dataLabelText } from "./label-text.ts";

export interface PointLabel {
  readonly text: string;
  /** The same with the places where a line must not break. */
  readonly source: FormattedText;
  readonly showLegendKey: boolean;
  readonly showLeaderLines: boolean;
  readonly position?: LabelPosition | undefined;
  readonly fontColor?: string | undefined;
  readonly fontSizeHpt?: number | undefined;
  readonly fontBold?: boolean | undefined;
  readonly fontFace?: string | undefined;
  readonly rotation?: TextTurn | undefined;
  /** Each point has a place of its own, so a series has none. */
  readonly manualLayout?: ManualLayout | undefined;
  readonly labelBox?: BoxStyle | undefined;
  readonly richRuns?: readonly RichRun[] | undefined;
}

/** What a kind of chart shows where neither point nor series says anything. */
export interface PointLabelDefaults {
  readonly visible: boolean;
  readonly showVal?: boolean | undefined;
  readonly showCatName?: boolean | undefined;
  readonly showSerName?: boolean | undefined;
  readonly showPercent?: boolean | undefined;
}

/**
 * Nothing for a point without a label. `share` is the point's part of the whole; true
 * hides the value of a chart that shows shares in its place.
 */
export function resolvePointLabel(
  chart: ChartModel,
  series: ChartSeries | undefined,
  index: number,
  category: string | FormattedText | undefined,
  value: number | undefined,
  defaults: PointLabelDefaults,
  share?: number | true,
  displayUnits?: number,
): PointLabel | undefined {
  if (!series) return undefined;
  const own = labelOverride(series.dataLabelOverrides, index);
  const labels = series.seriesDataLabels;
  if (own?.deleted || (!own && !labels && !defaults.visible)) return undefined;

  const pick = <Key extends keyof DataLabels>(key: Key): DataLabels[Key] =>
    own?.[key] ?? labels?.[key];
  const showLegendKey = pick("showLegendKey") ?? false;
  const input = {
    customText: own?.text,
    showCategory: pick("showCatName") ?? defaults.showCatName,
    showSeries: pick("showSerName") ?? defaults.showSerName,
    showValue: share !== true && (pick("showVal") ?? defaults.showVal),
    showPercent: pick("showPercent") ?? defaults.showPercent,
    showBubbleSize: pick("showBubbleSize"),
    category,
    seriesName: series.name,
    sourceValue: value,
    bubbleSize: series.bubbleSizes?.[index],
    percentRatio: typeof share === "number" ? share : undefined,
    valueDivisor: displayUnits,
    ...labelFormats(series, own, labels),
    date1904: chart.date1904,
    regionalFormat: chart.regionalFormat,
    separator: pick("separator"),
  };
  const source = dataLabelText(input);
  if (source.text === "" && !showLegendKey) return undefined;
  return {
    text: source.text,
    source,
    showLegendKey,
    showLeaderLines: labels?.showLeaderLines ?? false,
    position: pick("position"),
    fontColor: dataLabelColor(input) ?? pick("fontColor"),
    fontSizeHpt: pick("fontSizeHpt"),
    fontBold: pick("fontBold"),
    fontFace: pick("fontFace"),
    rotation: pick("rotation"),
    manualLayout: own?.manualLayout,
    labelBox:
      own?.labelBox || labels?.labelBox ? { ...labels?.labelBox, ...own?.labelBox } : undefined,
    richRuns: own?.text === undefined ? undefined : own.richRuns,
  };
}

/** A code that stands beside the label wins over that of the values. */
function labelFormats(
  { valFormatCode }: ChartSeries,
  own: DataLabels | undefined,
  labels: DataLabels | undefined,
) {
  return {
    formatCode: own?.formatCode || labels?.formatCode || valFormatCode || undefined,
    percentFormatCode:
      own?.percentFormatCode ||
      own?.formatCode ||
      labels?.percentFormatCode ||
      labels?.formatCode ||
      "0%",
  };
}
