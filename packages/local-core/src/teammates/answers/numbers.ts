import { WORKBOOK_TYPE } from "../../office/office-types.ts";
import { workbook } from "../../office/sheets/workbook.ts";
import type { Answer, Figures } from "./reply.ts";

const days = ["Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"];
const signUps = [142, 151, 149, 290, 231, 166, 155];
const total = signUps.reduce((sum, value) => sum + value, 0);
const sources = [
  ["Newsletter", 486],
  ["Search", 398],
  ["Direct", 251],
  ["Partners", 149],
] as const;

const launchWeek: Figures = {
  metrics: [
    {
      label: "Sign-ups",
      value: total.toLocaleString("en"),
      trend: "up",
      deltaPct: 18,
      tone: "good",
    },
    { label: "Trial to paid", value: "11.2%", trend: "up", deltaPct: 1.4, tone: "good" },
    { label: "First reply", value: "42 s", trend: "down", deltaPct: 9 },
  ],
  chart: {
    title: "Sign-ups a day",
    total: total.toLocaleString("en"),
    values: signUps,
    labels: days,
  },
  table: {
    headers: ["Source", "Sign-ups", "Share"],
    rows: sources.map(([name, count]) => [
      name,
      String(count),
      `${((count / total) * 100).toFixed(1)}%`,
    ]),
    emphasized: 1,
  },
};

export const weekAnswer: Answer = () => ({
  text: `**Thursday did it.** The newsletter went out at nine, and sign-ups doubled by noon. Almost two in five came from it.

I'd send the next one on a Thursday too, and leave the rest of the week alone. (These are sample numbers, so that you can see how I report.)`,
  figures: launchWeek,
});

export const spreadsheetAnswer: Answer = () => {
  const last = days.length + 1;
  return {
    text: "Here you are: one sheet, one chart. The shares and the total are formulas: open it in your spreadsheet program, change any day, and the rest follows.",
    files: [
      {
        name: "launch-week.xlsx",
        mimeType: WORKBOOK_TYPE,
        bytes: workbook({
          name: "Launch week",
          columns: [
            { title: "Day" },
            { title: "Sign-ups", look: "#,##0" },
            { title: "Share", look: "0.0%" },
          ],
          rows: [
            ...days.map((day, index) => {
              const count = signUps[index] ?? 0;
              const formula = `B${index + 2}/SUM(B$2:B$${last})`;
              return [day, count, { formula, value: count / total }];
            }),
            [
              "Week",
              { formula: `SUM(B2:B${last})`, value: total },
              { formula: `SUM(C2:C${last})`, value: 1 },
            ],
          ],
          totals: 1,
          paper: "letter",
          chart: { title: "Sign-ups a day", column: 1 },
        }),
      },
    ],
  };
};

/** Fewer people buy at a higher price; what comes in has its peak in between. */
const buyers = (price: string) => `900 * exp(-${price} / 18)`;

export const priceAnswer: Answer = ({ inGroup }) => ({
  text: `**$18 brings in the most**, and anything between $15 and $22 is about as good. So pick the one that's easiest to say.

| Price | Customers | Revenue a month |
| ---: | ---: | ---: |
| $12 | 462 | $5,545 |
| **$18** | **331** | **$5,960** |
| $24 | 237 | $5,694 |

Move the price below to see the rest. These are sample numbers, too: trust the shape of such a curve more than its height.`,
  card: {
    state: { price: 18 },
    children: [
      {
        type: "slider",
        bind: "price",
        min: 5,
        max: 40,
        step: 1,
        label: "Price a month, in dollars",
      },
      {
        type: "grid",
        columns: 2,
        children: [
          { type: "stat", label: "Customers", value: `{{fmt(${buyers("price")}, 0)}}` },
          {
            type: "stat",
            label: "Revenue a month",
            value: `\${{fmt(price * ${buyers("price")}, 0)}}`,
            tone: "success",
          },
        ],
      },
      {
        type: "chart",
        kind: "area",
        title: "Revenue by price",
        plot: { from: 5, to: 40, step: 1, lines: [{ name: "Revenue", y: `x * ${buyers("x")}` }] },
      },
      // In a group, a card only shows.
      ...(inGroup
        ? []
        : [{ type: "button", label: `Go with \${{price}}`, action: "send", include: ["price"] }]),
    ],
  },
});
