// What painting says beyond the words of a document itself. Whoever shows the document brings
// them in the reader's language.

export interface PaintedWords {
  /** Stands on a chart whose series have no points. */
  readonly noData: string;
  readonly unsupportedChart: string;
  readonly crowdedChart: string;
  readonly chartTitle: string;
  readonly axisTitle: string;
  readonly hundreds: string;
  readonly thousands: string;
  readonly millions: string;
  readonly billions: string;
  readonly trillions: string;
  readonly unavailableEquation: string;
  /** Stands for a drawing in a comment. */
  readonly picture: string;
  /** A series without a name, with {number}. */
  readonly series: string;
  /** The slice of a pie that a second one shows in detail. */
  readonly otherSlices: string;
  /** Names of trend lines stand before that of their series. */
  readonly linearTrend: string;
  readonly exponentialTrend: string;
  readonly logarithmicTrend: string;
  readonly polynomialTrend: string;
  readonly powerTrend: string;
  /** It has a {period}. */
  readonly movingAverage: string;
}

export const englishWords: PaintedWords = {
  noData: "(no data)",
  unsupportedChart: "Unsupported chart",
  crowdedChart: "This chart has too many points to show",
  chartTitle: "Chart Title",
  axisTitle: "Axis Title",
  hundreds: "Hundreds",
  thousands: "Thousands",
  millions: "Millions",
  billions: "Billions",
  trillions: "Trillions",
  unavailableEquation: "Equation unavailable",
  picture: "[Picture]",
  series: "Series{number}",
  otherSlices: "Other",
  linearTrend: "Linear",
  exponentialTrend: "Expon.",
  logarithmicTrend: "Log.",
  polynomialTrend: "Poly.",
  powerTrend: "Power",
  movingAverage: "{period} per. Mov. Avg.",
};
