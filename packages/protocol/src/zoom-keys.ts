// The keys with which browsers zoom. Whoever reads a file with a zoom of its own means the file.

export type ZoomStep = "in" | "out" | "reset";

const steps: Readonly<Record<string, ZoomStep>> = {
  "+": "in",
  // The same key on many keyboards, without Shift.
  "=": "in",
  "-": "out",
  _: "out",
  "0": "reset",
};

/** What is read of a browser's key event. */
interface PressedKey {
  readonly key: string;
  readonly code: string;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly altKey: boolean;
}

export function zoomStepOf(event: PressedKey): ZoomStep | undefined {
  const { key, code, ctrlKey, metaKey, altKey } = event;
  if (ctrlKey === metaKey || altKey) return undefined;
  // Some layouts type a digit only with Shift.
  return steps[key] ?? (code === "Digit0" ? "reset" : undefined);
}
