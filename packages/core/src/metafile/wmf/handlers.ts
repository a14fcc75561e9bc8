import type { DeviceContext } from "../device-context.ts";
import type { RecordCursor } from "../record-cursor.ts";
import type { WmfRecordName } from "./records.ts";

export type WmfHandler = (dc: DeviceContext, parameters: RecordCursor) => void;
export type WmfHandlers = Partial<Readonly<Record<WmfRecordName, WmfHandler>>>;

/** The numbers of a call, of which the last one is stored first. */
export function readCall(parameters: RecordCursor, count: number): number[] {
  return Array.from({ length: count }, () => parameters.i16()).reverse();
}
