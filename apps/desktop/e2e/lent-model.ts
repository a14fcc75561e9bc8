// Somebody who has lent their teammates a model. It says what the test wants.

import {
  startTestModelServer,
  type TestModelServer,
} from "@orvane/model-servers/test-model-server";
import { afterAll, beforeAll } from "vitest";
import type { Application } from "./application.ts";
import { startSignedIn } from "./sign-in.ts";

interface LentModel {
  app: Application;
  server: TestModelServer;
}

/** All tests of a file share the model. What this gives is there once they run. */
export function lendModel(): Readonly<LentModel> {
  const lent = {} as LentModel;
  beforeAll(async () => {
    lent.server = await startTestModelServer();
    lent.app = await startSignedIn({ ORVANE_MODELS_URL: lent.server.url });
  });
  afterAll(async () => {
    await lent.app.discard();
    await lent.server.close();
  });
  return lent;
}
