/*
 * Gives handler tables their shape: keyed by record name, gaps allowed, each handler reading a
 * record and changing the context.
 */
import type { DeviceContext } from "../device-context.ts";
import type { RecordCursor } from "../record-cursor.ts";
import type { EmfRecordName } from "./records.ts";

export type EmfHandler = (dc: DeviceContext, record: RecordCursor) => void;
export type EmfHandlers = Partial<Readonly<Record<EmfRecordName, EmfHandler>>>;

/** What records begin with, and nobody needs. */
export const BOUNDS_BYTES = 16;
