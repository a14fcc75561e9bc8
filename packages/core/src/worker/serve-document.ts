// The worker's end of a document: it answers the page's calls, by their names.

import { CallPort, type PortCalls } from "./call-port.ts";

/** Gives back the way to what the page answers itself. */
export function serveDocument<Calls extends PortCalls, PageCalls extends PortCalls = PortCalls>(
  calls: Calls,
): Pick<CallPort<PageCalls>, "call"> {
  return new CallPort<PageCalls>(self, calls);
}

/** The bytes as a buffer that can be handed over: their own, or a copy when they share it. */
export function ownBuffer(bytes: Uint8Array): ArrayBuffer {
  const { buffer, byteLength } = bytes;
  return buffer instanceof ArrayBuffer && buffer.byteLength === byteLength
    ? buffer
    : bytes.slice().buffer;
}
