// Tells people on a Mac that an update is being installed, while the application itself is
// gone. `npm run package` makes a program of it there. It ends when the application is
// back, or when the person has read that it won't come back by itself.

/* global $, Application, ObjC, Progress, delay */
ObjC.import("Foundation");

/** An installation takes less than a minute. */
const PATIENCE_MS = 90000;

// biome-ignore lint/correctness/noUnusedVariables: the system calls it
function run() {
  const system = Application.currentApplication();
  system.includeStandardAdditions = true;
  const words = ObjC.deepUnwrap($.NSProcessInfo.processInfo.arguments);
  const told = (name) => words[words.indexOf(`--${name}`) + 1];
  Progress.totalUnitCount = -1;
  Progress.description = told("title");
  Progress.additionalDescription = told("body");

  const succeeds = (command) => {
    try {
      system.doShellScript(command);
      return true;
    } catch {
      return false;
    }
  };
  // Each start writes its number there.
  const started = `"$HOME/Library/Application Support/${told("bundle-id")}/instance.pid"`;
  const isBack = `id=$(cat ${started}) && [ "$id" != ${Number(told("old-pid"))} ] && kill -0 "$id"`;
  const end = Date.now() + PATIENCE_MS;
  while (!succeeds(isBack)) {
    if (Date.now() < end) {
      delay(0.5);
      continue;
    }
    const application = `'${told("app-path").replaceAll("'", "'\\''")}'`;
    const canOpen = succeeds(`[ -e ${application} ]`);
    const buttons = [told("close-label"), ...(canOpen ? [told("reopen-label")] : [])];
    const { buttonReturned: chosen } = system.displayDialog(told("stalled-body"), {
      withTitle: told("title"),
      buttons,
      defaultButton: buttons[buttons.length - 1],
    });
    if (chosen === told("reopen-label")) system.doShellScript(`open ${application}`);
    return;
  }
}
