/** Finds, downloads and installs releases. Says each step, in whatever order it comes. */
export interface Updater {
  onEvent(callback: (event: UpdaterEvent) => void): void;
  /** Downloads by itself what it finds. The person may ask for what has failed before. */
  check(isWanted: boolean): Promise<void>;
  /** Ends the application, installs, and starts it again. */
  quitAndInstall(): void;
}

export type UpdaterEvent =
  | { readonly kind: "checking" }
  | { readonly kind: "available" | "downloaded"; readonly version: string; readonly notes: unknown }
  | { readonly kind: "notAvailable" }
  | { readonly kind: "progress"; readonly percent: number }
  | { readonly kind: "error"; readonly error: unknown };
