// Files that a double click would run. Agents and other people send files, so none
// of these is ever opened, only shown in its folder.

const EXECUTABLE_EXTENSIONS = new Set(
  (
    ".app .appimage .applescript .action .bash .bat .cmd .com .command .csh .desktop .exe " +
    ".fileloc .fish .hta .inetloc .jar .js .jse .lnk .mpkg .msi .osascript .pif .pkg .ps1 .scr " +
    ".scpt .scptd .sh .tcsh .terminal .tool .url .vbs .webloc .workflow .wsf .wsh .zsh " +
    ".vbe .reg .msc .cpl .scf .ws .wsc .msix"
  ).split(" "),
);

export function isExecutablePath(path: string): boolean {
  // Windows runs "setup.exe. " as it runs "setup.exe".
  const name = (path.split(/[/\\]/).at(-1) ?? "").replace(/[. ]+$/, "");
  const dot = name.lastIndexOf(".");
  return dot > 0 && EXECUTABLE_EXTENSIONS.has(name.slice(dot).toLowerCase());
}
