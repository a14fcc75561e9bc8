import { format } from "node:util";
import type { ConsoleMessage } from "../host.ts";
import type { DevToolsSession } from "./devtools.ts";

const levels = { error: "error", assert: "error", warning: "warn", debug: "debug" } as const;

/** What the frames of this session write, and the errors that nobody in them has caught. */
export function listenToConsole(
  session: DevToolsSession,
  mainFrame: boolean,
  heard: (message: ConsoleMessage) => void,
): void {
  session.on("Runtime.consoleAPICalled", ({ type, args, stackTrace }) => {
    const at = stackTrace?.callFrames[0];
    const values = args.map(({ value, description }) => value ?? description ?? "");
    heard({
      level: levels[type as keyof typeof levels] ?? "info",
      // The first text may have places for the others.
      text: format(...values),
      source: at?.url ?? "",
      line: (at?.lineNumber ?? -1) + 1,
      mainFrame,
    });
  });
  session.on("Runtime.exceptionThrown", ({ exceptionDetails: details }) =>
    heard({
      level: "error",
      text: details.exception?.description ?? details.text,
      source: details.url ?? "",
      line: details.lineNumber + 1,
      mainFrame,
    }),
  );
}
