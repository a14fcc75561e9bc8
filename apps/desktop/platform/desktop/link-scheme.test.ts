/*
 * Checks the text of the desktop entry, then runs the whole registration on Linux against small
 * shell scripts that take the place of the desktop's programs. fakeDesktop makes one temporary
 * folder both the first place in PATH and XDG_DATA_HOME, so registerLinkScheme starts those
 * scripts and writes its entries where the tests read them back. It has to be called before
 * registerLinkScheme, which looks at both variables while it runs.
 */
import { execFileSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { desktopEntry, registerLinkScheme } from "./link-scheme.ts";

afterEach(() => vi.unstubAllEnvs());

/**
 * The blank in the program's path forces quotes in Exec, while Icon takes the same blank as it is.
 */
const handler = {
  scheme: "orvane-desktop",
  applicationName: "Orvane",
  command: ["/home/ada/My tools/orvane"],
  env: {},
  icon: "/home/ada/My tools/icon.svg",
};

test.each([
  ["X11", "", "Orvane"],
  ["Wayland", "wayland-0", "chrome-orvane.localhost____-Default"],
])("the desktop's entry under %s", (_which, wayland, windows) => {
  vi.stubEnv("WAYLAND_DISPLAY", wayland);
  const lines = desktopEntry(handler).split("\n");
  expect(lines).toEqual(
    expect.arrayContaining([
      'Exec="/home/ada/My tools/orvane" %u',
      "Icon=/home/ada/My tools/icon.svg",
      `StartupWMClass=${windows}`,
    ]),
  );
  // KDE brings back no program at the next login whose entry says so.
  expect(lines).not.toContain("NoDisplay=true");
});

/** Stands for the desktop's own programs, which say what they were told. */
function fakeDesktop(programs: Record<string, string>): string {
  const folder = mkdtempSync(join(tmpdir(), "orvane-links-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const [name, script] of Object.entries(programs))
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  // The former PATH stays behind the folder, because the scripts still need programs such as ls.
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);
  vi.stubEnv("XDG_DATA_HOME", folder);
  return folder;
}

test.runIf(process.platform === "linux")(
  "the desktop lists the application among those for its links, once",
  async () => {
    // An empty value skips the step for title bars, and with it dbus-send, which has no script
    // here.
    vi.stubEnv("WAYLAND_DISPLAY", "");
    // The script appends, so a needless second run would lengthen the list and break the
    // comparison below.
    const folder = fakeDesktop({
      "update-desktop-database": `echo "x-scheme-handler/orvane-desktop=$(ls "$1")" >> "$1/mimeinfo.cache"`,
      "xdg-mime": "",
    });
    const list = join(folder, "applications", "mimeinfo.cache");
    const register = () => registerLinkScheme({ ...handler, applicationId: "app.orvane", folder });

    await register();
    const listed = readFileSync(list, "utf8");
    expect(listed).toContain("app.orvane.desktop");
    await register();
    expect(readFileSync(list, "utf8")).toBe(listed);
    // An entry that an earlier version wrote was never listed.
    rmSync(list);
    // The entry itself is unchanged, so the missing list alone brings update-desktop-database
    // back.
    await register();
    expect(readFileSync(list, "utf8")).toBe(listed);
  },
);

test.runIf(process.platform === "linux")(
  "a script that splits the entry's command at blanks starts the application, too",
  async () => {
    const folder = fakeDesktop({ "update-desktop-database": "", "xdg-mime": "" });
    const program = join(folder, "Ada's own tools");
    writeFileSync(program, '#!/bin/sh\necho "$MARK" "$@"\n', { mode: 0o755 });
    // If a shell expanded $b, the output would lose it; the single quotes from shellLine keep it.
    const env = { MARK: "a $b" };
    const told = { ...handler, env, command: [program], applicationId: "app.orvane", folder };
    await registerLinkScheme(told);
    const entry = readFileSync(join(folder, "applications", "app.orvane.desktop"), "utf8");
    // The quotes have moved into open-link.sh, so Exec holds just sh and the script's path, and a
    // split at blanks does no harm.
    const [start = "", ...words] = /^Exec=(.*) %u$/m.exec(entry)?.[1]?.split(" ") ?? [];
    expect(execFileSync(start, [...words, "x://y?a b"], { encoding: "utf8" })).toBe(
      "a $b x://y?a b\n",
    );
  },
);

test.runIf(process.platform === "linux")(
  "KWin finds the picture of every window, also if it runs already",
  async () => {
    vi.stubEnv("WAYLAND_DISPLAY", "wayland-0");
    // Lists the pictures at the moment of the signal, which shows that the picture was written
    // before KWin hears of it.
    const folder = fakeDesktop({
      "update-desktop-database": "",
      "xdg-mime": "",
      "dbus-send": 'ls "$XDG_DATA_HOME"/icons/hicolor/scalable/apps >> "$XDG_DATA_HOME"/told',
    });
    const icon = join(folder, "icon.svg");
    writeFileSync(icon, "<svg/>");
    const told = { ...handler, icon, applicationId: "app.orvane", folder };
    await registerLinkScheme(told);
    // Finds the same picture in place and sends no second signal, so "told" keeps a single line.
    await registerLinkScheme(told);

    const entry = join(folder, "applications", "chrome-orvane.localhost____-Default.desktop");
    expect(readFileSync(entry, "utf8")).toContain("Icon=app.orvane\n");
    expect(readFileSync(join(folder, "told"), "utf8")).toBe("app.orvane.svg\n");
  },
);
