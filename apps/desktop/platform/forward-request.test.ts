/*
 * Sends requests through forwardRequest to an HTTPS server on this machine, whose certificate is
 * made on the spot for a name that the address doesn't show. The server answers with what it
 * received, so one string tells the path, host, cookie, encoding and body that got through. The
 * cases without a body cover both answers that have none and connections that fail over the
 * certificate.
 */
import { spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { createServer, type Server } from "node:https";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { forwardRequest } from "./forward-request.ts";

/**
 * Where the program is missing, the status is null and the tests are skipped.
 */
const hasTool = spawnSync("openssl", ["version"]).status === 0;

describe.runIf(hasTool)("a forwarded request", () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-forward-"));
  const local = { address: "127.0.0.1", family: 4 } as const;
  let server: Server;
  let port: number;
  let ca: string;

  beforeAll(async () => {
    const [key, cert] = [join(folder, "key"), join(folder, "cert")];
    const subject = ["-subj", "/CN=shop.example", "-addext", "subjectAltName=DNS:shop.example"];
    const files = ["-keyout", key, "-out", cert];
    // The certificate is signed with its own key, so it also serves as the authority that the
    // requests are told to trust.
    spawnSync("openssl", ["req", "-x509", "-newkey", "rsa:2048", "-nodes", ...files, ...subject]);
    ca = readFileSync(cert, "utf8");
    server = createServer({ key: readFileSync(key), cert: ca }, (request, response) => {
      response.setHeader("Set-Cookie", ["a=1", "b=2"]);
      response.statusCode = request.url === "/gone" ? 204 : 200;
      // The request is given gzip as its accepted encoding. "plain" in the answer therefore means
      // that this header was not passed on.
      const { host, cookie = "", "accept-encoding": packed = "plain" } = request.headers;
      // The body is sent back ahead of the rest, with a space after it.
      request.on("data", (sent) => response.write(`${sent} `));
      request.on("end", () => response.end(`${request.url} ${host} ${cookie} ${packed}`));
    });
    // Port 0 lets the system choose a free one, which is known once the server listens.
    await once(server.listen(0, local.address), "listening");
    ({ port } = server.address() as AddressInfo);
  });
  afterAll(() => {
    server.close();
    rmSync(folder, { recursive: true });
  });

  // The host goes into the URL alone. The connection is made to the local address whatever the
  // name is, so a wrong name reaches the same server and fails at its certificate.
  const ask = (path: string, method = "GET", host = "shop.example", trusted: string = ca) =>
    forwardRequest(
      {
        url: `https://${host}:${port}${path}`,
        method,
        headers: new Headers({ Cookie: "c=3", "Accept-Encoding": "gzip" }),
        body: method === "POST" ? new TextEncoder().encode("order") : undefined,
      },
      local,
      trusted,
    );

  test("goes to the pinned address under its own name, with its body and headers", async () => {
    const { status, headers, body } = await ask("/a?b=c", "POST");
    expect(status).toBe(200);
    // Headers come as pairs, so two cookies stay two entries and aren't joined into one.
    expect(headers.filter(([name]) => name === "Set-Cookie").map(([, value]) => value)).toEqual([
      "a=1",
      "b=2",
    ]);
    expect(await new Response(body as ReadableStream).text()).toBe(
      `order /a?b=c shop.example:${port} c=3 plain`,
    );
  });

  // A refused certificate becomes an answer with status 502 and doesn't reject the promise. HEAD
  // keeps its 200 and just lacks the body.
  test.each([
    ["an answer without content", () => ask("/gone"), 204],
    ["a request for the headers alone", () => ask("/a", "HEAD"), 200],
    ["a certificate of another name", () => ask("/a", "GET", "bank.example"), 502],
    ["a certificate that nobody vouches for", () => ask("/a", "GET", "shop.example", ""), 502],
  ])("%s has no body", async (_name, answer, status) => {
    expect(await answer()).toMatchObject({ status, body: null });
  });
});
