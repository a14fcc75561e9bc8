// Shapes take much code to read, to lay out and to paint. It is fetched at once for documents that
// have drawings, before they are read.

import { createLazyLoader, loadedModule } from "@orvane/core/lazy-module";

type Code = typeof import("../paint/shape-code.ts");

const code = createLazyLoader((): Promise<Code> => import("../paint/shape-code.ts"));

export const loadShapes = code.load;

export const layoutTextBoxStory: Code["layoutTextBoxStory"] = (...input) =>
  loadedModule(code).layoutTextBoxStory(...input);

export const planShapePaint: Code["planShapePaint"] = (...input) =>
  loadedModule(code).planShapePaint(...input);

export const effectsWithText: Code["effectsWithText"] = (...input) =>
  loadedModule(code).effectsWithText(...input);

export const paintCommand: Code["paintCommand"] = (...input) =>
  loadedModule(code).paintCommand(...input);

export const paintMissingResource: Code["paintMissingResource"] = (...input) =>
  loadedModule(code).paintMissingResource(...input);

export const paintTogether: Code["paintTogether"] = (...input) =>
  loadedModule(code).paintTogether(...input);
