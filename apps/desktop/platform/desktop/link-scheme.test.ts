import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { desktopEntry, registerLinkScheme } from "./link-scheme.ts";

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

test.runIf(process.platform === "linux")(
  "the desktop lists the application among those for its links, once",
  async () => {
    const folder = mkdtempSync(join(tmpdir(), "orvane-links-"));
    onTestFinished(() => rmSync(folder, { recursive: true }));
    const applications = join(folder, "applications");
    const list = join(applications, "mimeinfo.cache");
    mkdirSync(applications);
    const writeList = `#!/bin/sh\necho "x-scheme-handler/orvane-desktop=$(ls "$1")" >> "$1/mimeinfo.cache"\n`;
    writeFileSync(join(folder, "update-desktop-database"), writeList, { mode: 0o755 });
    writeFileSync(join(folder, "xdg-mime"), "#!/bin/sh\n", { mode: 0o755 });
    vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);
    vi.stubEnv("XDG_DATA_HOME", folder);
    const register = () =>
      registerLinkScheme({ ...handler, isInstalled: true, applicationId: "app.orvane", folder });

    await register();
    const listed = readFileSync(list, "utf8");
    expect(listed).toContain("app.orvane.desktop");
    await register();
    expect(readFileSync(list, "utf8")).toBe(listed);
    // An entry that an earlier version wrote was never listed.
    rmSync(list);
    await register();
    expect(readFileSync(list, "utf8")).toBe(listed);
  },
);
