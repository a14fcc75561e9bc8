/*
 * Loads the audio processor outside an audio thread, by standing in for the three globals it
 * needs. They have to be there before the import, since the module extends one and registers
 * itself as it loads.
 */
import { expect, test, vi } from "vitest";

interface Capture {
  readonly port: { onmessage: (event: { readonly data: unknown }) => void };
  process(inputs: readonly (readonly Float32Array[])[]): boolean;
}

test("sound leaves in frames of 100 ms, then what is left, then null", async () => {
  const posted: (readonly number[] | null)[] = [];
  let Processor: (new () => Capture) | undefined;
  vi.stubGlobal("sampleRate", 16_000);
  vi.stubGlobal(
    "AudioWorkletProcessor",
    class {
      readonly port = {
        postMessage: (bytes: ArrayBuffer | null) =>
          posted.push(bytes && [...new Int16Array(bytes)]),
      };
    },
  );
  vi.stubGlobal("registerProcessor", (_name: string, made: new () => Capture) => {
    Processor = made;
  });
  await import("./pcm-capture.ts");
  const capture = new (Processor as unknown as new () => Capture)();

  expect(capture.process([])).toBe(true);
  // 13 blocks of 128 samples are 1664: one frame of 1600, and 64 that wait for the stop.
  for (let block = 0; block < 13; block += 1)
    capture.process([[new Float32Array(128).fill(block === 0 ? 1.5 : -0.5)]]);
  expect(posted.map((frame) => frame?.length)).toEqual([1600]);
  // 1.5 is cut to 1. Half of -32,767 is -16,383.5, which Math.round takes upwards.
  expect([posted[0]?.[0], posted[0]?.[128]]).toEqual([32_767, -16_383]);

  capture.port.onmessage({ data: "stop" });
  capture.port.onmessage({ data: "stop" });
  expect(posted.slice(1)).toEqual([new Array(64).fill(-16_383), null]);
  expect(capture.process([[new Float32Array(128)]])).toBe(false);
});
