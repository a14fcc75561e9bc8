// Files beside a draft, as pages ask for them.

import type { Call, Command, LastingCommand } from "../call.ts";
import { notFound } from "../failure.ts";
import { text } from "../input.ts";
import { findPlace } from "./access.ts";
import { tellComposer } from "./drafts.ts";
import type { StagedFiles } from "./staged-files.ts";

interface InConversation {
  readonly workspaceId: string;
  readonly convStreamId: string;
}

interface Needs {
  readonly staged: StagedFiles;
}

/** Also whoever has left a conversation knows nothing of it any more. */
function placeOf({ store, account }: Call, args: Partial<InConversation>) {
  // Arguments may be incomplete, so both go through `text` before the place is looked up.
  const [workspaceId, streamId] = [text(args, "workspaceId"), text(args, "convStreamId")];
  findPlace(store, workspaceId, streamId, account.id);
  return { accountKey: account.id, workspaceId, streamId };
}

/**
 * Answers before the files are copied: they are given back as `uploading`, and the copying goes on
 * by itself.
 */
export const stage: LastingCommand<"conv.stageAttachment", Needs> = async (call, args) => {
  const { core, account } = call;
  const place = placeOf(call, args);
  const staged = core.staged.add(place, args.files);
  core.change((changes) => tellComposer(core, account.id, place.streamId, changes));
  return staged;
};

export const retryStaged: LastingCommand<"conv.retryStagedAttachment", Needs> = async (
  call,
  args,
) => {
  const { accountKey, streamId } = placeOf(call, args);
  // Not awaited yet: by the time the promise is there, a failed file already stands as
  // `uploading`, and that is what the composer is told. Awaiting it last passes a failure on to
  // the page.
  const tried = call.core.staged.retry(accountKey, text(args, "localId"));
  call.core.change((changes) => tellComposer(call.core, accountKey, streamId, changes));
  await tried;
};

export const cancelStaged: Command<"conv.cancelStagedAttachment", Needs> = (
  call,
  args,
  changes,
) => {
  const { accountKey, streamId } = placeOf(call, args);
  // A file that a message has already taken along isn't found either. If it is still being copied,
  // the copy is cleared once it ends.
  if (!call.core.staged.takeOut(accountKey, text(args, "localId"))) notFound("The file");
  tellComposer(call.core, accountKey, streamId, changes);
};
