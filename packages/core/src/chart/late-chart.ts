/** Few documents have charts: what prepares one is fetched with the first. */
export const prepareChart: typeof import("./prepare-chart.ts").prepareChart = async (...input) => {
  const { prepareChart } = await import("./prepare-chart.ts");
  return prepareChart(...input);
};
