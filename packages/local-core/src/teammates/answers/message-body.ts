// An answer as the message that stays: blocks in sessions, a text with one card in groups.

import type {
  MessageBlock,
  MetricItem,
} from "../../../../../apps/desktop/shared/records/messages.ts";
import { attachmentBlock, groupBody } from "../../conversation/delivery.ts";
import type { GroupBody } from "../../conversation/messages.ts";
import type { FileRow } from "../../store/rows.ts";
import type { Figures, Reply } from "./reply.ts";

export function answerBlocks(reply: Reply, files: readonly FileRow[], id: string): MessageBlock[] {
  return [
    ...(reply.text === "" ? [] : [{ type: "text", text: reply.text } as const]),
    ...(reply.figures ? figureBlocks(reply.figures) : []),
    ...(reply.blocks ?? []),
    ...(reply.card ? [{ type: "ui", spec: reply.card, id: `${id}:card` } as const] : []),
    ...files.map(attachmentBlock),
    ...(reply.error ? [{ type: "notice", key: "turn_error", code: reply.error } as const] : []),
  ];
}

export function groupAnswer(reply: Reply, files: readonly FileRow[]): GroupBody {
  const card = reply.card ?? (reply.figures && figureCard(reply.figures));
  const text = reply.wish
    ? "That needs a yes from you alone. Ask me again in a conversation of our own."
    : reply.text;
  return {
    ...groupBody({ content: text, entities: [], replyTo: null }, files),
    ...(card !== undefined && { ui: card }),
    ...(reply.error && { error: { code: reply.error } }),
  };
}

export function figureBlocks({ metrics, chart, table }: Figures): MessageBlock[] {
  return [
    { type: "metric", items: metrics },
    {
      type: "chart",
      kind: "bars",
      label: chart.title,
      valueLabel: chart.total,
      data: chart.values,
    },
    {
      type: "table",
      headers: table.headers,
      rows: table.rows,
      emphasizeColumn: table.emphasized,
    },
  ];
}

/** The same for groups, whose messages hold one card. */
export function figureCard({ metrics, chart, table }: Figures): unknown {
  const hint = ({ trend, deltaPct }: MetricItem) =>
    deltaPct === undefined ? undefined : `${trend === "down" ? "−" : "+"}${Math.abs(deltaPct)}%`;
  return {
    children: [
      {
        type: "grid",
        columns: 3,
        children: metrics.map((item) => ({
          type: "stat",
          label: item.label,
          value: item.value,
          hint: hint(item),
          ...(item.tone === "good" && { tone: "success" }),
        })),
      },
      {
        type: "chart",
        kind: "bar",
        title: chart.title,
        labels: chart.labels,
        series: [{ name: chart.title, values: chart.values }],
      },
      { type: "table", columns: table.headers, rows: table.rows, highlight: table.emphasized },
    ],
  };
}
