import { expect, test } from "vitest";
import { BodyServer } from "./body-server.ts";

test("a site's wish for a password doesn't pass for this machine's own", async () => {
  const bodies = new BodyServer();
  await bodies.start();
  const headers = [
    ["WWW-Authenticate", 'Basic realm="x"'],
    ["X-Kept", "yes"],
  ] as const;
  const answer = await fetch(bodies.offer({ status: 401, headers, body: new Uint8Array(1) }));
  expect([answer.status, answer.headers.get("x-kept")]).toEqual([401, "yes"]);
  expect(answer.headers.get("www-authenticate")).toBeNull();
});
