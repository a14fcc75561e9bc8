// Tests that ask whether something takes long ask the processor. On a busy machine the clock also
// counts the turns of others.

/** What it answers tells how many milliseconds this process has worked since. */
export function watchProcessor(): () => number {
  const before = process.cpuUsage();
  return () => {
    const { user, system } = process.cpuUsage(before);
    return (user + system) / 1000;
  };
}
