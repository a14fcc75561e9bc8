// Tests lay out their documents on the page: a worker would fetch all that it takes anew for
// each of them, file by file. Here it is fetched once, before the first test begins.

import "./document-core.ts";

export const onPage = { mode: "main" } as const;

/** Documents in workers, and the tests that wait for them, may take their time. */
export const patient = { workerTimeoutMs: 600_000, timeout: 600_000 };
