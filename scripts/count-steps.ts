// How much work a piece of the program does. Tests that ask whether its cost grows with the square of
// what it's given count what runs, since a busy machine makes times of no use.

import { Session } from "node:inspector/promises";

// Programs run slowly while they are counted, but slower still each time it begins.
let counting: Promise<Session> | undefined;

async function startCounting(): Promise<Session> {
  const session = new Session();
  session.connect();
  await session.post("Profiler.enable");
  await session.post("Profiler.startPreciseCoverage", { callCount: true, detailed: true });
  return session;
}

/** How often any piece of the program ran meanwhile. A search within one text is one step. */
export async function countSteps(run: () => void): Promise<number> {
  counting ??= startCounting();
  const session = await counting;
  await session.post("Profiler.takePreciseCoverage");
  run();
  const { result } = await session.post("Profiler.takePreciseCoverage");
  const pieces = result.flatMap(({ functions }) => functions.flatMap(({ ranges }) => ranges));
  return pieces.reduce((sum, { count }) => sum + count, 0);
}
