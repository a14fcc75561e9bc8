/*
 * Sends one response through a running BodyServer and a plain HTTP request, to show which of its
 * headers reach the client.
 */
import { once } from "node:events";
import { get, type IncomingMessage } from "node:http";
import { expect, test } from "vitest";
import { BodyServer } from "./body-server.ts";

test("a site's wish for a password doesn't pass for this machine's own", async () => {
  const bodies = new BodyServer();
  await bodies.start();
  const headers = [
    ["WWW-Authenticate", 'Basic realm="x"'],
    ["X-Kept", "yes"],
  ] as const;
  const offered = new URL(bodies.offer({ status: 401, headers, body: new Uint8Array(1) }));
  // Browsers know where such names lead. Not every system does.
  const request = get({ port: offered.port, headers: { host: offered.host } });
  // A name serves one request only, so the status and both headers are read from this single
  // answer.
  const [answer] = (await once(request, "response")) as [IncomingMessage];
  expect([answer.statusCode, answer.headers["x-kept"]]).toEqual([401, "yes"]);
  expect(answer.headers["www-authenticate"]).toBeUndefined();
});
