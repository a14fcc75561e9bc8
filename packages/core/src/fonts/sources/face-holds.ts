// The faces of font sources that are on the page, or on their way there. Documents with the
// same sources share them: a file is fetched once, and stays for as long as somebody holds it.

import { fontSourceLimitError } from "../../errors/coded-errors.ts";
import { getOrMake } from "../../get-or-make.ts";
import { acquireRegisteredFace, releaseRegisteredFaces } from "../face-registry.ts";
import { defaultFontSet } from "../font-set.ts";
import { type FaceMetrics, readFaceMetrics } from "../tables/face-metrics.ts";
import { fetchFace } from "./face-downloads.ts";
import type { FontFaceDeclaration, FontSourceDescriptor } from "./font-sources.ts";

export interface FaceHold {
  /** Ends when the face can be drawn with. */
  readonly loaded: Promise<FaceMetrics | undefined>;
  release(): void;
}

interface HeldFace {
  readonly loaded: FaceHold["loaded"];
  /** Tells the download and the page that nobody holds the face any more. */
  readonly unused: AbortController;
  holds: number;
}

const MOST_HELD_BYTES = 256 * 1024 * 1024;

const heldFaces = new Map<string, HeldFace>();
let heldBytes = 0;

/** `name` is what the page knows the face by. */
export function holdFace(
  declaration: FontFaceDeclaration,
  name: string,
  source: FontSourceDescriptor,
): FaceHold {
  const { url, data, weight, style, stretch, unicodeRange } = declaration;
  const traits = Object.fromEntries(
    Object.entries({ weight, style, stretch, unicodeRange }).filter(([, own]) => own),
  );
  const key = JSON.stringify([name, url ?? data?.byteLength, traits]);
  const own = getOrMake(heldFaces, key, () => {
    const unused = new AbortController();
    const loaded = loadFace(key, declaration, { name, traits, source }, unused.signal);
    return { loaded, unused, holds: 0 };
  });
  own.holds += 1;
  return {
    loaded: own.loaded,
    release() {
      own.holds -= 1;
      if (own.holds > 0) return;
      heldFaces.delete(key);
      own.unused.abort();
    },
  };
}

interface FacePlace {
  readonly name: string;
  readonly traits: FontFaceDescriptors;
  readonly source: FontSourceDescriptor;
}

async function loadFace(
  key: string,
  { url = "", data }: FontFaceDeclaration,
  { name, traits, source }: FacePlace,
  unused: AbortSignal,
): Promise<FaceMetrics | undefined> {
  const credentials = ("credentials" in source && source.credentials) || "same-origin";
  const atOnce = source.kind === "font-css-api" ? source.parallelFaceDownloads : undefined;
  const bytes = data ?? (await fetchFace(url, credentials, unused, atOnce));
  unused.throwIfAborted();
  const size = bytes.byteLength;
  if (heldBytes + size > MOST_HELD_BYTES) {
    throw fontSourceLimitError("retained", MOST_HELD_BYTES, heldBytes + size);
  }
  const { face } = acquireRegisteredFace(key, defaultFontSet()!, {
    family: name,
    source: bytes,
    descriptors: traits,
  });
  heldBytes += size;
  unused.addEventListener("abort", () => {
    heldBytes -= size;
    releaseRegisteredFaces([face]);
  });
  await face.load().catch(() => {
    throw new Error("font load failed");
  });
  return readFaceMetrics(bytes);
}
