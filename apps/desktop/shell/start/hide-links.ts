/**
 * The system starts the application with the link that somebody followed, which may hold an
 * invitation. In Linux, everybody at a computer can read with what its programs were started.
 */
export function hideLinks(): void {
  if (process.platform === "linux" && process.argv.length > 2)
    process.title = process.argv.slice(0, 2).join(" ");
}
