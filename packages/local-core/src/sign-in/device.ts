import { hostname, platform } from "node:os";

/** The form in which pages read the name of an application. People know their computers by theirs. */
export function deviceName(version: string): string {
  const names: Readonly<Record<string, string>> = { darwin: "macOS", win32: "Windows" };
  return `Orvane/${version} (${names[platform()] ?? "Linux"}; ${hostname().replace(/[();]/g, "")})`;
}
