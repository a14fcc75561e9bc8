// Each file of end-to-end tests has a process of its own. It becomes the ordinary user
// before anything else, so that its folders and all programs that it starts are theirs.

import { tmpdir } from "node:os";

const id = Number(process.env.ORVANE_TEST_USER ?? 0);
if (id > 0 && process.getuid?.() === 0) {
  process.setgroups?.([id]);
  process.setgid?.(id);
  process.setuid?.(id);
  // Root's own is closed to everybody else.
  process.env.HOME = tmpdir();
}
