// A context that behaves exactly like another and remembers how far the path that is
// drawn through it reaches. There is one for each real context.

import { determinant, identity } from "../canvas/affine.ts";
import {
  type Context2d,
  currentTransform,
  realContext,
  registerStandIn,
} from "../canvas/context-2d.ts";
import type { Rect } from "./drawing-records.ts";
import { pathEnclosureBox } from "./enclosure-box.ts";
import {
  buildsPath,
  createEnclosureRecord,
  type EnclosureRecord,
  recordEnclosureOp,
} from "./enclosure-record.ts";

/** What each recording context has recorded. */
const records = new WeakMap<Context2d, EnclosureRecord>();
/** The recording context that stands before a real one. */
const recordingContexts = new WeakMap<Context2d, Context2d>();

export function enclosureRecordingContext(context: Context2d): Context2d {
  if (records.has(context)) return context;
  const existing = recordingContexts.get(context);
  if (existing) return existing;

  const record = createEnclosureRecord();
  const recording = new Proxy(context, {
    get(real, property) {
      // The platform refuses calls and reads on anything but the real context.
      const value = Reflect.get(real, property, real);
      if (typeof value !== "function") return value;
      return (...args: unknown[]) => {
        if (typeof property === "string" && buildsPath(property)) {
          recordEnclosureOp(record, currentTransform(real) ?? identity, property, args);
        }
        return Reflect.apply(value, real, args);
      };
    },
    set: (real, property, value) => Reflect.set(real, property, value, real),
  });
  records.set(recording, record);
  recordingContexts.set(context, recording);
  registerStandIn(recording, context);
  return recording;
}

/** The device box of the current path as the context would stroke it; nothing for other contexts. */
export function contextEnclosureBox(context: Context2d): Rect | undefined {
  const record = records.get(context);
  const real = realContext(context);
  const transform = currentTransform(real);
  if (!record || !transform) return undefined;
  const area = determinant(transform);
  if (!Number.isFinite(area) || area === 0) return undefined;
  const { lineWidth, lineCap, lineJoin, miterLimit } = real;
  const dash = typeof real.getLineDash === "function" ? real.getLineDash() : [];
  return pathEnclosureBox(record, transform, { lineWidth, lineCap, lineJoin, miterLimit, dash });
}
