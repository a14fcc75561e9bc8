import { expect, test } from "vitest";
import { isProtected } from "./allowed.ts";

const own = "/home/ann/data/v2";

test.each([
  [{ path: "/srv/../etc/passwd" }, true],
  [{ path: "//etc/passwd" }, true],
  [{ path: "/private/etc/hosts" }, true],
  [{ command: "cat a/../../../etc/passwd" }, true],
  [{ command: "cd && cat .ssh/id_rsa" }, true],
  [{ command: "cat /home/ann/./data/v2/core.db" }, true],
  [{ command: "Delete a file", stdin: '{"path":"/home/ann/.ssh/config"}' }, true],
  [{ path: "/srv/plan", paths: ["/srv/plan/a.txt", "/home/ann/.bashrc"] }, true],
  [{ path: "/srv/plan/etc/notes.txt", content: "sudo cat /etc/passwd" }, false],
  [{ command: "npm test", cwd: "/srv/plan/lib" }, false],
])("%j is asked about in any case: %s", (input, isSo) => {
  expect(isProtected({ input }, own)).toBe(isSo);
});
