import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { writeDraft } from "../conversation/drafts.ts";
import { Store } from "../store/store.ts";
import { KeptDrafts } from "./kept-drafts.ts";

test("the list shows the words with which a message box begins, also those from before an update", () => {
  const store = Store.open(mkdtempSync(join(tmpdir(), "orvane-drafts-")));
  onTestFinished(() => store.close());
  const drafts = new KeptDrafts(store, "a");
  const place = { accountKey: "a", workspaceId: "w", streamId: "session:s" };
  const earlier = { text: "From a train", entities: [], quote: null, reply_to: null };
  writeDraft(store, place, { computer: "earlier", version: "1", draft: earlier, replaces: null });
  for (const [written, shown] of [
    [undefined, "From a train"],
    ["Mine", "Mine"],
    ["", "From a train"],
  ]) {
    const args = { workspaceId: "w", convStreamId: "session:s", text: written, entities: [] };
    if (written !== undefined) drafts.keep(args);
    expect(drafts.of("session:s")?.text).toBe(shown);
    expect(drafts.textsIn("w").get("session:s")).toBe(shown);
  }
});
