// A program may outlive the terminal that it was started from, or the program that read
// what it prints. Each line that it prints afterwards is an error of the stream, and an
// error that nobody listens for ends the whole process.

/** Called before anything is printed: the program then goes on, and its lines are lost. */
export function outliveTerminal(): void {
  for (const stream of [process.stdout, process.stderr]) stream.on("error", () => undefined);
}
