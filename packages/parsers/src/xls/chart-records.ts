// A chart is a tree of records: what lies between a beginning and an end belongs to the
// record before it.

import { viewOf } from "../compound/byte-view.ts";
import { RecordReader, recordType, type XlsRecord, xlsRecords } from "./xls-records.ts";

export const chartType = {
  chart: 0x1002,
  series: 0x1003,
  dataFormat: 0x1006,
  line: 0x1007,
  marker: 0x1009,
  area: 0x100a,
  slice: 0x100b,
  label: 0x100c,
  text: 0x100d,
  group: 0x1014,
  legend: 0x1015,
  bars: 0x1017,
  lines: 0x1018,
  pie: 0x1019,
  areas: 0x101a,
  scatter: 0x101b,
  groupLine: 0x101c,
  axis: 0x101d,
  ticks: 0x101e,
  valueRange: 0x101f,
  categoryRange: 0x1020,
  axisLine: 0x1021,
  textBox: 0x1025,
  font: 0x1026,
  linkedObject: 0x1027,
  frame: 0x1032,
  begin: 0x1033,
  end: 0x1034,
  plotArea: 0x1035,
  depth: 0x103a,
  upDownBar: 0x103d,
  radar: 0x103e,
  surface: 0x103f,
  filledRadar: 0x1040,
  axisGroup: 0x1041,
  sheetSettings: 0x1044,
  seriesGroup: 0x1045,
  seriesParent: 0x104a,
  trendLine: 0x104b,
  numberFormat: 0x104e,
  position: 0x104f,
  fontChanges: 0x1050,
  source: 0x1051,
  errorBars: 0x105b,
  seriesLook: 0x105d,
  secondPie: 0x1061,
  dateRange: 0x1062,
  dataTable: 0x1063,
  storedKind: 0x1065,
  artFill: 0x1066,
} as const;

/** So many units are as long as a side of the chart. */
export const UNITS_OF_CHART = 4000;

export interface ChartNode {
  readonly record: XlsRecord;
  readonly children: readonly ChartNode[];
}

interface OpenNode {
  readonly record: XlsRecord;
  readonly children: OpenNode[];
}

/** `start` is behind the record that begins the chart's stream. Each record is counted. */
export function readChartNodes(
  stream: Uint8Array,
  start: number,
  count: () => void,
): readonly ChartNode[] {
  const top: OpenNode[] = [];
  const open = [top];
  /** Charts may have been drawn on this one. Their streams lie within its own. */
  let others = 0;
  for (const record of xlsRecords(stream, start)) {
    count();
    const siblings = open.at(-1) ?? top;
    if (record.type === recordType.beginning) others += 1;
    else if (record.type === recordType.end) {
      if (others === 0) break;
      others -= 1;
    } else if (others > 0) continue;
    else if (record.type === chartType.begin) open.push(siblings.at(-1)?.children ?? []);
    else if (record.type === chartType.end) {
      if (open.length > 1) open.pop();
    } else siblings.push({ record, children: [] });
  }
  return top;
}

export function nodesOf(parent: ChartNode | undefined, type: number): readonly ChartNode[] {
  return parent?.children.filter(({ record }) => record.type === type) ?? [];
}

export function nodeOf(parent: ChartNode | undefined, type: number): ChartNode | undefined {
  return parent?.children.find(({ record }) => record.type === type);
}

export function valuesOf(node: ChartNode | undefined): RecordReader | undefined {
  return node && new RecordReader(node.record);
}

/** 16 bits at a place within the record; 0 where it has none. */
export function numberAt(node: ChartNode | undefined, at: number): number {
  const data = node?.record.data;
  return data && at + 2 <= data.length ? viewOf(data).getUint16(at, true) : 0;
}
