export interface LinkHandler {
  readonly scheme: string;
  readonly applicationId: string;
  readonly applicationName: string;
  /** The program and its arguments; the link becomes the last one. */
  readonly command: readonly string[];
  readonly env: Readonly<Record<string, string>>;
  /** The path of its picture. */
  readonly icon: string;
  /** The folder for what the application keeps. */
  readonly folder: string;
}
