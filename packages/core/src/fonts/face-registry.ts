// Font faces that several owners share. A face stays in its font set for as long
// as somebody holds it; every holder gives back exactly what it took.

/** How long a face may take to load. Longer than any probe waits for its answer. */
export const fontDeadlineMs = 15_000;

interface Registration {
  readonly face: FontFace;
  readonly key: string;
  readonly fontSet: FontFaceSet;
  holds: number;
}

const registries = new WeakMap<FontFaceSet, Map<string, Registration>>();
const registrations = new WeakMap<FontFace, Registration>();

/** Takes a hold on the key's face; `create` makes it and adds it to the set. */
export function acquireRegisteredFace(
  key: string,
  fontSet: FontFaceSet,
  create: () => FontFace,
): { readonly face: FontFace } {
  let registry = registries.get(fontSet);
  if (!registry) {
    registry = new Map();
    registries.set(fontSet, registry);
  }
  let registration = registry.get(key);
  if (!registration) {
    registration = { face: create(), key, fontSet, holds: 0 };
    registry.set(key, registration);
    registrations.set(registration.face, registration);
  }
  registration.holds += 1;
  return registration;
}

/** Drops one hold of each face. */
export function releaseRegisteredFaces(faces: Iterable<FontFace>): void {
  for (const face of faces) {
    const registration = registrations.get(face);
    if (!registration) continue;
    registration.holds -= 1;
    if (registration.holds > 0) continue;
    registrations.delete(face);
    registries.get(registration.fontSet)?.delete(registration.key);
    registration.fontSet.delete(face);
  }
}

export type FaceOutcome = "loaded" | "failed" | "timeout" | "aborted";

/** "failed" tells that there is no such face; "timeout" leaves that open. */
export function waitForFace(
  load: Promise<unknown>,
  { ms = fontDeadlineMs, signal }: { ms?: number; signal?: AbortSignal | undefined } = {},
): Promise<FaceOutcome> {
  return new Promise((resolve) => {
    const settle = (outcome: FaceOutcome) => {
      clearTimeout(timer);
      signal?.removeEventListener("abort", abort);
      resolve(outcome);
    };
    const abort = () => settle("aborted");
    const timer = setTimeout(() => settle("timeout"), ms);
    signal?.addEventListener("abort", abort);
    load.then(
      () => settle("loaded"),
      () => settle("failed"),
    );
    if (signal?.aborted) abort();
  });
}

/** False when the time limit passed first; rejects when the face cannot be loaded. */
export async function awaitFaceLoad(load: Promise<unknown>): Promise<boolean> {
  const outcome = await waitForFace(load);
  if (outcome === "failed") throw new Error("font face could not be loaded");
  return outcome === "loaded";
}
