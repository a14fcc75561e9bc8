// Shapes take much code to read, to lay out and to paint. It is fetched at once for documents that
// have drawings, before they are read.

import { createLazyLoader, loadedModule } from "@orvane/core/lazy-module";

type Code = typeof import("../paint/shape-code.ts");

const code = createLazyLoader((): Promise<Code> => import("../paint/shape-code.ts"));

export const loadShapes = code.load;

/** For whoever lays out or paints shapes, which were loaded before they were read. */
export const shapeCode = (): Code => loadedModule(code);
