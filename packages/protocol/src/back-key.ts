type PressedKey = Readonly<Record<"altKey" | "ctrlKey" | "metaKey" | "shiftKey", boolean>> & {
  readonly key: string;
};

/** As the workbench goes back: Alt and the left arrow, or Command and the bracket. */
export function isBack({ key, altKey, ctrlKey, metaKey, shiftKey }: PressedKey): boolean {
  if (ctrlKey || shiftKey) return false;
  return altKey ? key === "ArrowLeft" && !metaKey : key === "[" && metaKey;
}
