// Answers about symbol fonts that all canvases share. They hold for one state of the
// font set only, so the set is looked at again in each turn of the event loop.

import type { Context2d } from "../canvas/context-2d.ts";
import { contextFontSet } from "./font-set.ts";
import { createNativeRouteProbe, type NativeRouteProbe } from "./native-route-probe.ts";
import { type CanvasFactory, createProbeContext } from "./probe-context.ts";

export interface GlyphOracleCache {
  oracleFor(context: Context2d | undefined): NativeRouteProbe;
  /** Oracles handed out before keep working, each by itself. */
  dispose(): void;
}

/**
 * An oracle together with the state of the font set it was made under; `faces` and `signatures`
 * run in parallel, by index.
 */
interface SharedOracle {
  readonly oracle: NativeRouteProbe;
  readonly fontSet: FontFaceSet | undefined;
  readonly faces: readonly FontFace[];
  readonly signatures: readonly string[];
}

export function createGlyphOracleCache(createCanvas?: CanvasFactory): GlyphOracleCache {
  let shared: SharedOracle | undefined;
  let isDisposed = false;

  function sharedOracle(context: Context2d): NativeRouteProbe | undefined {
    if (isDisposed) return undefined;
    const fontSet = contextFontSet(context);
    // There is a single slot, so contexts whose documents have different font sets replace each
    // other's oracle.
    if (!shared || !isUnchanged(shared, fontSet)) {
      const probe = createProbeContext(context, createCanvas, 1);
      const faces = [...(fontSet ?? [])];
      // Without a probe context the slot stays empty: the caller falls back to its own oracle, and
      // a later turn tries again.
      shared = probe && {
        oracle: createNativeRouteProbe(probe),
        fontSet,
        faces,
        signatures: faces.map(faceSignature),
      };
    }
    return shared?.oracle;
  }

  function oracleFor(context: Context2d | undefined): NativeRouteProbe {
    if (!context) return createNativeRouteProbe(undefined);
    let own: NativeRouteProbe | undefined;
    let resolved: NativeRouteProbe | undefined;
    const resolve = (): NativeRouteProbe => {
      if (resolved) return resolved;
      // The answer of `sharedOracle` is held until the running synchronous code ends, so a long
      // run of calls compares the font set once, and a change or a `dispose` in between shows only
      // in the next turn.
      queueMicrotask(() => {
        resolved = undefined;
      });
      resolved = sharedOracle(context);
      if (!resolved) {
        // `own` outlives the turn, so a canvas builds its fallback at most once.
        own ??= createNativeRouteProbe(context);
        resolved = own;
      }
      return resolved;
    };
    return Object.freeze({
      draws: (character, font) => resolve().draws(character, font),
      monochrome: (text, font) => resolve().monochrome(text, font),
      segments: (...request) => resolve().segments(...request),
    } satisfies NativeRouteProbe);
  }

  return {
    oracleFor,
    dispose() {
      isDisposed = true;
      shared = undefined;
    },
  };
}

function isUnchanged({ fontSet, faces, signatures }: SharedOracle, now?: FontFaceSet): boolean {
  if (now !== fontSet) return false;
  // Without a font set, then and now, there is nothing that could have changed.
  if (!now) return true;
  let index = 0;
  for (const face of now) {
    if (face !== faces[index] || faceSignature(face) !== signatures[index]) return false;
    index++;
  }
  // The loop alone misses faces removed from the end: with three stored and two left, it stops at
  // index 2, which is not 3. An added face already fails inside the loop, against `undefined`.
  return index === faces.length;
}

/**
 * The same face object can go from loading to loaded or get new descriptors, so identity alone
 * doesn't show a change. The separator keeps neighbouring values from running together.
 */
function faceSignature(face: FontFace): string {
  return [
    face.status,
    face.family,
    face.style,
    face.weight,
    face.stretch,
    face.unicodeRange,
    face.featureSettings,
    // Not in the platform's types yet.
    (face as { variationSettings?: string }).variationSettings,
  ].join("\0");
}
