// Font faces that several owners share. A face stays in its font set for as long
// as somebody holds it; every holder gives back exactly what it took. Workers that
// paint follow the set, and so draw with the same faces.

import { getOrMake } from "../get-or-make.ts";

/** How long a face may take to load. Longer than any probe waits for its answer. */
export const fontDeadlineMs = 15_000;

export interface FaceDescription {
  readonly family: string;
  /** A CSS "src", or the font's file. */
  readonly source: string | BufferSource;
  readonly descriptors?: FontFaceDescriptors;
}

export type FaceSource = FaceDescription["source"] | Blob;

/** A face as it is handed to workers. */
export interface SharedFace extends Pick<FaceDescription, "family" | "descriptors"> {
  readonly id: number;
  readonly source: FaceSource;
}

/**
 * A follower is told of every face that a font set has from here and that can be drawn with, also
 * of those that came before. Many are only tried: the machine lacks the font.
 */
export interface FaceFollower {
  add(face: SharedFace): void;
  remove(id: number): void;
}

interface Registration {
  readonly face: FontFace;
  readonly key: string;
  readonly fontSet: FontFaceSet;
  readonly shared: SharedFace;
  isLoaded: boolean;
  holds: number;
}

/** Fonts that are made to measure by are far smaller, those of documents far larger. */
const SMALL_FILE = 10_000;

const registries = new WeakMap<FontFaceSet, Map<string, Registration>>();
const registrations = new WeakMap<FontFace, Registration>();
const followers = new Map<FaceFollower, FontFaceSet>();
const sources = new WeakMap<FontFace, FaceSource>();
let lastId = 0;

/** Takes a hold on the key's face, which is made and added to the set if it isn't there. */
export function acquireRegisteredFace(
  key: string,
  fontSet: FontFaceSet,
  { family, source, descriptors }: FaceDescription,
): { readonly face: FontFace } {
  const registry = registryOf(fontSet);
  let registration = registry.get(key);
  if (!registration) {
    const face = new FontFace(family, source, descriptors);
    fontSet.add(face);
    const shared = {
      id: ++lastId,
      family,
      source: shareableFrom(source),
      ...(descriptors && { descriptors }),
    };
    registration = { face, key, fontSet, shared, isLoaded: false, holds: 0 };
    registry.set(key, registration);
    registrations.set(face, registration);
    keepSource(face, shared.source);
    // Followers hear of it before whoever waits for the face goes on.
    face.loaded.then(
      () => tellOfLoaded(face),
      () => {},
    );
  }
  registration.holds += 1;
  return registration;
}

/** The browser keeps the file of a blob outside of the page's memory, but is slow to hand it out. */
function shareableFrom(source: FaceDescription["source"]): SharedFace["source"] {
  if (typeof source === "string") return source;
  const { byteLength } = "buffer" in source ? source.buffer : source;
  return byteLength > SMALL_FILE ? new Blob([source]) : source;
}

function tellOfLoaded(face: FontFace): void {
  const registration = registrations.get(face);
  // Its owner may have given it back meanwhile.
  if (!registration) return;
  registration.isLoaded = true;
  for (const follower of followersOf(registration.fontSet)) follower.add(registration.shared);
}

/** The browser does not tell what a face was made of. */
export function keepSource(face: FontFace, source: FaceSource): void {
  sources.set(face, source);
}

export function sourceOfFace(face: FontFace): FaceSource | undefined {
  return sources.get(face);
}

/** Drops one hold of each face. */
export function releaseRegisteredFaces(faces: Iterable<FontFace>): void {
  for (const face of faces) {
    const registration = registrations.get(face);
    if (!registration) continue;
    registration.holds -= 1;
    if (registration.holds > 0) continue;
    registrations.delete(face);
    registryOf(registration.fontSet).delete(registration.key);
    registration.fontSet.delete(face);
    if (!registration.isLoaded) continue;
    for (const follower of followersOf(registration.fontSet)) {
      follower.remove(registration.shared.id);
    }
  }
}

/** Gives back the function that ends it. */
export function followFaces(fontSet: FontFaceSet, follower: FaceFollower): () => void {
  for (const { shared, isLoaded } of registryOf(fontSet).values())
    if (isLoaded) follower.add(shared);
  followers.set(follower, fontSet);
  return () => followers.delete(follower);
}

function followersOf(fontSet: FontFaceSet): FaceFollower[] {
  return [...followers].filter(([, followed]) => followed === fontSet).map(([own]) => own);
}

function registryOf(fontSet: FontFaceSet): Map<string, Registration> {
  return getOrMake(registries, fontSet, () => new Map());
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
