/*
 * Makes the sample answers that deal in numbers: a launch week as figures, the same week as a
 * workbook, and a choice of price with a card to try it on. The week's answers share one list of
 * sign-ups and its total, so chart, table and spreadsheet agree. The price answer uses one curve
 * twice, computed here for its table and written as an expression for its card. Nothing is read
 * from outside; the locale decides the words and the look of numbers.
 */
import { WORKBOOK_TYPE } from "../../office/office-types.ts";
import { workbook } from "../../office/sheets/workbook.ts";
import { textLanguage } from "../../office/text-language.ts";
import { say } from "../spoken/spoken.ts";
import type { Answer, Figures } from "./reply.ts";
import { weekdays } from "./weekdays.ts";

/**
 * One value for each label of weekdays, in the same order.
 */
const signUps = [142, 151, 149, 290, 231, 166, 155];
/**
 * Comes to 1284.
 */
const total = signUps.reduce((sum, value) => sum + value, 0);
/**
 * These counts add up to 1284 as well. Change a day or a source alone, and the shares in the table
 * no longer make a whole.
 */
const sources = [
  ["week.newsletter", 486],
  ["week.search", 398],
  ["week.direct", 251],
  ["week.partners", 149],
] as const;

/**
 * Takes a fraction and shows one decimal: 0.112 becomes 11.2% in English, and 0.31 becomes 31.0%.
 */
const percent = (locale: string, value: number) =>
  value.toLocaleString(locale, { style: "percent", minimumFractionDigits: 1 });

/**
 * Shares are rounded to a thousandth before they are formatted: 486 / 1284 is 0.3785, so 0.379 and
 * 37.9%. The four come to 37.9, 31.0, 19.5 and 11.6, exactly 100. Groups get the metrics and the
 * table as text, without the chart.
 */
const launchWeek = (locale: string): Figures => ({
  metrics: [
    {
      label: say(locale, "week.sign_ups"),
      value: total.toLocaleString(locale),
      trend: "up",
      deltaPct: 18,
      tone: "good",
    },
    {
      label: say(locale, "week.paid"),
      value: percent(locale, 0.112),
      trend: "up",
      deltaPct: 1.4,
      tone: "good",
    },
    {
      label: say(locale, "week.reply"),
      value: say(locale, "week.seconds"),
      trend: "down",
      deltaPct: 9,
    },
  ],
  chart: {
    title: say(locale, "week.by_day"),
    total: total.toLocaleString(locale),
    values: signUps,
    labels: weekdays(locale),
  },
  table: {
    headers: [say(locale, "week.source"), say(locale, "week.sign_ups"), say(locale, "week.share")],
    rows: sources.map(([name, count]) => [
      say(locale, name),
      String(count),
      percent(locale, Math.round((count / total) * 1000) / 1000),
    ]),
    emphasized: 1,
  },
});

export const weekAnswer: Answer = ({ locale }) => ({
  text: say(locale, "week"),
  figures: launchWeek(locale),
});

export const spreadsheetAnswer: Answer = ({ locale }) => {
  const days = weekdays(locale);
  // The titles take row 1, so seven days fill rows 2 to 8, and the total stands in row 9, outside
  // the ranges it sums.
  const last = days.length + 1;
  return {
    text: say(locale, "spreadsheet"),
    files: [
      {
        name: "launch-week.xlsx",
        mimeType: WORKBOOK_TYPE,
        bytes: workbook({
          name: say(locale, "week.launch"),
          columns: [
            { title: say(locale, "week.day") },
            { title: say(locale, "week.sign_ups"), look: "#,##0" },
            { title: say(locale, "week.share"), look: "0.0%" },
          ],
          rows: [
            ...days.map((day, index) => {
              const count = signUps[index] ?? 0;
              // The first day gives B2/SUM(B$2:B$8). Its value, 142 / 1284 or about 0.111, is
              // handed over beside the formula, so the two must be changed together.
              const formula = `B${index + 2}/SUM(B$2:B$${last})`;
              return [day, count, { formula, value: count / total }];
            }),
            [
              say(locale, "week.week"),
              { formula: `SUM(B2:B${last})`, value: total },
              { formula: `SUM(C2:C${last})`, value: 1 },
            ],
          ],
          totals: 1,
          paper: textLanguage(locale, "", []).paper,
          chart: { title: say(locale, "week.by_day"), column: 1 },
        }),
      },
    ],
  };
};

/** Fewer people buy at a higher price; what comes in has its peak in between. */
const buyers = (price: string) => `900 * exp(-${price} / 18)`;
/**
 * The same curve as the expression above, for use here. If one changes, the other must too, or
 * table and card disagree.
 */
const buyersAt = (price: number) => 900 * Math.exp(-price / 18);

/** The one in the middle is the best. */
const shownPrices = [12, 18, 24];

/**
 * Revenue is counted from the unrounded number of buyers: at 18 that is 331.09, shown as 331, and
 * 5,960 a month rather than 18 × 331 = 5,958. The neighbours bring 5,545 at 12 and 5,694 at 24.
 */
function priceTable(locale: string, dollars: (amount: number) => string): string {
  const headers = (["price.price", "price.customers", "price.revenue_month"] as const).map((key) =>
    say(locale, key),
  );
  const rows = shownPrices.map((price) => {
    const people = Math.round(buyersAt(price)).toLocaleString(locale);
    const cells = [dollars(price), people, dollars(Math.round(price * buyersAt(price)))];
    // A price times exp(-price / 18) peaks at 18, hence the bold row. Another divisor would move
    // the best price here, in the text and in the card's first state.
    return price === 18 ? cells.map((cell) => `**${cell}**`) : cells;
  });
  const marks = headers.map(() => "---:");
  return [headers, marks, ...rows].map((cells) => `| ${cells.join(" | ")} |`).join("\n");
}

/**
 * The name samplePrice does more than bind the slider: isScriptsCard knows the card by it, so that
 * what is chosen comes back to the script. Slider and plot both run from 5 to 40. An escaped
 * dollar sign before the double braces is a plain currency sign, and the braces stay for the card
 * to fill in.
 */
export const priceAnswer: Answer = ({ inGroup, locale }) => {
  const money = new Intl.NumberFormat(locale, {
    style: "currency",
    currency: "USD",
    currencyDisplay: "narrowSymbol",
    maximumFractionDigits: 0,
  });
  const dollars = (amount: number) => money.format(amount);
  // The order must match the names on the left. At 15 and 22 the curve still brings about 98% of
  // its peak.
  const [best, from, to] = [18, 15, 22].map(dollars);
  return {
    text: say(locale, "price", { best, from, to, table: priceTable(locale, dollars) }),
    card: {
      state: { samplePrice: 18 },
      children: [
        {
          type: "slider",
          bind: "samplePrice",
          min: 5,
          max: 40,
          step: 1,
          label: say(locale, "price.price_month"),
        },
        {
          type: "grid",
          columns: 2,
          children: [
            {
              type: "stat",
              label: say(locale, "price.customers"),
              value: `{{fmt(${buyers("samplePrice")}, 0)}}`,
            },
            {
              type: "stat",
              label: say(locale, "price.revenue_month"),
              value: `\${{fmt(samplePrice * ${buyers("samplePrice")}, 0)}}`,
              tone: "success",
            },
          ],
        },
        {
          type: "chart",
          kind: "area",
          title: say(locale, "price.by_price"),
          plot: {
            from: 5,
            to: 40,
            step: 1,
            lines: [{ name: say(locale, "price.revenue"), y: `x * ${buyers("x")}` }],
          },
        },
        // In a group, a card only shows.
        ...(inGroup
          ? []
          : [
              {
                type: "button",
                label: say(locale, "price.choose", { price: `\${{samplePrice}}` }),
                action: "send",
                include: ["samplePrice"],
              },
            ]),
      ],
    },
  };
};
