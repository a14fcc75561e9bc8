import type { HostWindow } from "./host.ts";

export interface Dialogs {
  message(
    window: HostWindow | null,
    options: MessageOptions,
  ): Promise<{ readonly button: number; readonly checked: boolean }>;
  /**
   * Asks where the file shall go and puts it there, in place of what stood there once it
   * is whole. Answers the path, or null when the person cancels; fails when the file
   * could not be written.
   */
  save(window: HostWindow | null, options: SaveOptions): Promise<string | null>;
  /** Returns once it has been read. Works before any window and before the core. */
  errorBox(title: string, body: string): void;
}

export interface MessageOptions {
  readonly type?: "info" | "warning" | "error" | "question";
  readonly title?: string;
  readonly message: string;
  readonly detail?: string;
  readonly buttons: readonly string[];
  readonly defaultId: number;
  /** The answer when the dialog is closed without a choice. */
  readonly cancelId: number;
  readonly checkbox?: { readonly label: string; readonly checked: boolean };
}

export interface SaveOptions {
  /** The path of the finished file, which stays where it is. */
  readonly content: string;
  readonly title?: string;
  readonly defaultPath: string;
  readonly filters?: readonly { readonly name: string; readonly extensions: readonly string[] }[];
}
