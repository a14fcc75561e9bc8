// Files that leave the store again, and pictures that enter it by themselves. The
// shell has asked the user where a download goes.

import type { Call, LastingCommand } from "../call.ts";
import { linkToChange } from "../computer/linked-computers.ts";
import type { MemberComputers } from "../computer/member-computers.ts";
import { fail, notFound } from "../failure.ts";
import { belongsHere, mostOfOne } from "../house-rules.ts";
import { type Arguments, optionalText, record, text } from "../input.ts";
import type { FileRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import type { Services } from "../visited-services/services.ts";
import { requireRole } from "../workspace/access.ts";
import { agentRecord, agentSeenBy } from "../workspace/agents.ts";
import { groupSeenBy, leadsGroup } from "../workspace/groups.ts";
import { fileUrl, kindFrom } from "./file-store.ts";
import { keepSource } from "./sources.ts";

/** One of this computer: also for an account at a service, as long as its message hasn't gone. */
const fileHere = ({ core, accountKey }: Call, args: Arguments): FileRow | undefined =>
  core.files.find(text(args, "url"), accountKey);

/** Files of services are fetched from there. */
interface Elsewhere {
  readonly services: Services | undefined;
}

/** Of a file that somebody may be about to drag: a film that plays meanwhile doesn't stop for it. */
const MOST_AHEAD_BYTES = 2 ** 20;

export const localCopy: LastingCommand<"system.quickLookAttachment", Elsewhere> = async (
  call,
  args,
) => {
  // A file of this computer goes first. The service is asked when none is found here, and the name
  // from the arguments is needed just then, as a file here brings its own.
  const { services, files } = call.core;
  const file = fileHere(call, args);
  const use = args.toDrag === true ? "drag" : "open";
  if (file) return { path: await files.localCopy(file, call.accountKey, use) };
  const elsewhere = services?.find(call.accountKey);
  if (!services || !elsewhere) return notFound("The attachment");
  const [url, name] = [text(args, "url"), text(args, "name")];
  // The limit of 1,048,576 bytes goes to the service alone. A file that is here is copied whatever
  // its size.
  const most = args.isAhead === true ? MOST_AHEAD_BYTES : undefined;
  return { path: await services.localCopy(elsewhere, url, name, use, most) };
};

export const download: LastingCommand<"system.downloadAttachment", Elsewhere> = async (
  call,
  args,
) => {
  const { services, files } = call.core;
  const destination = text(args, "destPath");
  const file = fileHere(call, args);
  const elsewhere = services?.find(call.accountKey);
  // As with localCopy, the store here goes before the service. The destination is used as given,
  // since the shell has already asked for it.
  if (file) await files.saveAs(file, destination);
  else if (services && elsewhere) await services.save(elsewhere, text(args, "url"), destination);
  else notFound("The attachment");
};

interface ComputerNeeds {
  readonly memberComputers: MemberComputers | undefined;
}

/** Pictures of people, agents, groups, workspaces and computers. */
export const upload: LastingCommand<"transfer.upload", ComputerNeeds> = async (call, args) => {
  const { account, caller, store } = call;
  // At this computer no workspace is needed, but from elsewhere the account has to belong here
  // before it may use the disk.
  if (!caller.isHere && !belongsHere(store, account.id))
    fail("permission", "forbidden", "Only members of a workspace can keep files here");
  // Comes before keepSource, so that whoever may not change the target leaves no file behind.
  const workspaceId = workspaceOfTarget(call, args);
  const mimeType = kindFrom(optionalText(args, "mimeType"));
  // The null conversation marks the file as a picture: dropUnusedPictures looks at such rows
  // alone, and FileStore.find then goes by workspace or account instead of by participants.
  const file = await keepSource(
    call,
    {
      name: text(args, "name"),
      mimeType,
      accountId: account.id,
      workspaceId,
      conversationId: null,
    },
    args,
    mostOfOne.pictureBytes,
  );
  // Runs after the new picture has its row, so that it counts among the unused ones until
  // something shows it.
  if (!caller.isHere) call.core.change(() => dropUnusedPictures(store, account.id));
  return { file_url: fileUrl(file) };
};

/** Whoever chooses a picture may look at some of them before one is taken. */
function dropUnusedPictures(store: Store, accountId: string): void {
  // Keeps the newest unused pictures and deletes the rest: with 3 allowed and 5 unused, OFFSET
  // skips the 3 newest and the 2 oldest go. LIMIT -1 means no limit; SQLite takes no OFFSET
  // without one. A picture is in use when its key stands anywhere in a shown address. A new column
  // that shows pictures must join this UNION, or its pictures count as unused.
  store.run(
    `DELETE FROM files WHERE key IN (
       SELECT f.key FROM files f WHERE f.account_id = ? AND f.conversation_id IS NULL
         AND NOT EXISTS (
           SELECT 1 FROM (
             SELECT avatar_url AS shown FROM accounts UNION ALL SELECT avatar FROM agents
             UNION ALL SELECT avatar FROM groups UNION ALL SELECT avatar FROM workspaces
             UNION ALL SELECT logo_url FROM computers UNION ALL SELECT logo_url FROM member_computers
           ) WHERE instr(shown, f.key) > 0)
       ORDER BY f.created_at DESC, f.rowid DESC LIMIT -1 OFFSET ?)`,
    accountId,
    mostOfOne.unusedPictures,
  );
}

/** Whoever may change the target may give it a picture. */
function workspaceOfTarget(call: Call<ComputerNeeds>, args: Arguments): string | null {
  // Gives the workspace that the file will belong to, and throws when the account may not change
  // the target.
  const { core, store, account } = call;
  const target = record(args.target);
  const id = optionalText(target, "id") ?? "";
  switch (target.kind) {
    case "workspace":
      requireRole(store, id, account.id, "owner", "admin");
      return id;
    case "group": {
      const group = groupSeenBy(store, id, account.id);
      return leadsGroup(store, group, account.id) ? group.workspace_id : forbidden();
    }
    case "agent": {
      const agent = agentSeenBy(store, id, account.id);
      // Any role will do to get past this line; whether it is enough to edit the agent is left to
      // agentRecord.
      const role = requireRole(store, agent.workspace_id, account.id);
      return agentRecord(agent, account.id, role).can.edit ? agent.workspace_id : forbidden();
    }
    case "computer":
      // Computers of members are looked up first, and a linked computer when that gives nothing.
      return (core.memberComputers?.toChange(call, id) ?? linkToChange(call, id)).workspace_id;
    // For targets without a rule above, being a member of the named workspace is enough. With none
    // named the file has no workspace, and FileStore.find shows it to its account and to those who
    // share a workspace with it.
    default: {
      const workspaceId = optionalText(args, "workspaceId");
      if (workspaceId !== null) requireRole(store, workspaceId, account.id);
      return workspaceId;
    }
  }
}

function forbidden(): never {
  return fail("permission", "forbidden", "Only those who may change it can give it a picture");
}
