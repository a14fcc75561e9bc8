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

/** What starts the program in a shell. */
export function shellLine({ command, env }: Pick<LinkHandler, "command" | "env">): string {
  const quoted = (word: string) => `'${word.replaceAll("'", "'\\''")}'`;
  const variables = Object.entries(env).map(([name, value]) => `${name}=${quoted(value)}`);
  return [...variables, ...command.map(quoted)].join(" ");
}
