/*
 * Renews a self-signed certificate under a running server and checks that later handshakes present
 * the new one. The CN in the peer certificate's subject tells which of the two pairs a connection
 * got.
 */
import { spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, renameSync, rmSync } from "node:fs";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { connect } from "node:tls";
import { expect, onTestFinished, test, vi } from "vitest";
import { createSecureServer } from "./secure-server.ts";

/**
 * A program that can't be started makes spawnSync set `error` rather than throw.
 */
const hasTool = !spawnSync("openssl", ["version"]).error;

test.skipIf(!hasTool)("a renewed certificate is shown without a restart", async () => {
  const folder = mkdtempSync(join(tmpdir(), "orvane-certificate-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const [cert, key] = [join(folder, "cert.pem"), join(folder, "key.pem")];
  const make = (name: string) => {
    const made = ["-keyout", `${key}.new`, "-out", `${cert}.new`, "-subj", `/CN=${name}`];
    spawnSync("openssl", ["req", "-x509", "-newkey", "rsa:2048", "-nodes", ...made]);
    // Between the two renames, the new certificate lies beside the old key, and the two don't
    // match.
    for (const path of [cert, key]) renameSync(`${path}.new`, path);
  };
  make("first");
  const server = createSecureServer({ cert, key }, {});
  onTestFinished(() => void server.close());
  await once(server.listen(0, "127.0.0.1"), "listening");
  const { port } = server.address() as AddressInfo;
  const shown = async () => {
    const socket = connect({ port, rejectUnauthorized: false });
    await once(socket, "secureConnect");
    const { subject } = socket.getPeerCertificate();
    socket.destroy();
    return subject.CN;
  };
  expect(await shown()).toBe("first");
  make("second");
  // watchFile polls, by default about every five seconds, so the change shows only after a while.
  await vi.waitFor(async () => expect(await shown()).toBe("second"), 20_000);
});
