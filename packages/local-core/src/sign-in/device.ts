import { arch, platform } from "node:os";

/** The name has the form in which browsers name themselves, which pages know how to read. */
export function deviceName(version: string): string {
  const system =
    { darwin: "Macintosh; Intel Mac OS X", win32: "Windows NT 10.0" }[platform() as string] ??
    `X11; Linux ${arch()}`;
  return `Mozilla/5.0 (${system}) Orvane/${version}`;
}
