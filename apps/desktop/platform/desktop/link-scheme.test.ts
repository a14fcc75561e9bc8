import { afterEach, expect, test, vi } from "vitest";
import { desktopEntry } from "./link-scheme.ts";

afterEach(() => vi.unstubAllEnvs());

const handler = {
  scheme: "orvane-desktop",
  applicationName: "Orvane",
  command: ["/home/ada/My tools/orvane"],
  env: {},
  icon: "/home/ada/My tools/icon.svg",
};

test.each([
  ["an installed application, under X11", true, "", "Orvane"],
  ["a source tree, under Wayland", false, "wayland-0", "chrome-orvane.localhost__-Default"],
])("the desktop's entry for %s", (_which, isInstalled, wayland, windows) => {
  vi.stubEnv("WAYLAND_DISPLAY", wayland);
  const lines = desktopEntry({ ...handler, isInstalled }).split("\n");
  expect(lines).toEqual(
    expect.arrayContaining([
      'Exec="/home/ada/My tools/orvane" %u',
      "Icon=/home/ada/My tools/icon.svg",
      `StartupWMClass=${windows}`,
    ]),
  );
  expect(lines.includes("NoDisplay=true")).toBe(!isInstalled);
});
