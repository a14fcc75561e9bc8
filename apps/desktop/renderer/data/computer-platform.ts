// What a computer runs, as people call it.

const families = {
  macos: "mac",
  darwin: "mac",
  windows: "windows",
  win32: "windows",
  linux: "linux",
} as const;
const names = { mac: "macOS", windows: "Windows", linux: "Linux" } as const;

export type PlatformFamily = keyof typeof names;

export function normalizePlatform(os: string): PlatformFamily | null {
  const known: Readonly<Record<string, PlatformFamily>> = families;
  const name = os.toLowerCase();
  // Without the check for own keys, a name such as "constructor" would find what every object
  // inherits.
  return Object.hasOwn(known, name) ? (known[name] ?? null) : null;
}

interface ProcessorNames {
  readonly appleSilicon: string;
  readonly intel: string;
}

/**
 * Only a Mac gets the caller's labels. An unknown architecture is shown as it came.
 */
function processorLabel(architecture: string, isMac: boolean, labels: ProcessorNames): string {
  const name = architecture.toLowerCase();
  if (name === "aarch64" || name === "arm64") return isMac ? labels.appleSilicon : "ARM64";
  if (["x86_64", "x64", "amd64"].includes(name)) return isMac ? labels.intel : "x86-64";
  return architecture;
}

export function platformLabel(
  os: string,
  architecture: string,
  labels: ProcessorNames,
  displayName?: string,
): string | null {
  const family = normalizePlatform(os);
  // A display name that isn't blank wins, then the family's name, then the raw text: "darwin"
  // becomes "macOS".
  const system = displayName?.trim() || (family ? names[family] : os);
  // Empty parts go, so no separator is left dangling; with nothing left the answer is null.
  const parts = [system, processorLabel(architecture, family === "mac", labels)].filter(Boolean);
  return parts.join(" · ") || null;
}
