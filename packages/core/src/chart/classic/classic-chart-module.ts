// The chart renderer as the engine loads it, on the first chart of a document.

export { renderChart } from "./render-chart.ts";
