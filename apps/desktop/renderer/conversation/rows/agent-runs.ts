// What an agent says in several messages reads as one: empty ones are left out,
// and their notices of handed-on work become a single list in the last of them.

import type { ChatMessage, MessageBlock, NoticeBlock } from "@orvane/protocol/records/messages";
import { oncePer } from "@orvane/protocol/remembered";

type SendNotice = Extract<NoticeBlock, { readonly key: "sent_to_agents" }>;
type Targets = SendNotice["targets"];

function isSendNotice(block: MessageBlock): block is SendNotice {
  return block.type === "notice" && block.key === "sent_to_agents";
}

/** Later records of an agent win; its place is that of the first. */
function targetsOf(blocks: readonly MessageBlock[]): Targets {
  const targets = blocks.filter(isSendNotice).flatMap((notice) => notice.targets);
  return [...new Map(targets.map((target) => [target.agentId, target])).values()];
}

export function mergeSendNotices(
  blocks: readonly MessageBlock[],
  targets?: Targets,
): readonly MessageBlock[] {
  const last = blocks.findLast(isSendNotice);
  if (!last) return blocks;
  const merged: SendNotice = {
    type: "notice",
    key: "sent_to_agents",
    targets: targets ?? targetsOf(blocks),
  };
  return blocks
    .filter((block) => block === last || !isSendNotice(block))
    .map((block) => (block === last ? merged : block));
}

function isEmpty({ author, blocks }: ChatMessage): boolean {
  return (
    author === "agent" && blocks.every((block) => block.type === "text" && block.text.trim() === "")
  );
}

interface MergedCopy {
  readonly signature: string;
  readonly copy: ChatMessage;
}

const merged = new WeakMap<ChatMessage, MergedCopy>();

/** The same copy as long as nothing in it changed, so that its row isn't drawn again. */
function mergedCopy(message: ChatMessage, targets: Targets): ChatMessage {
  const signature = JSON.stringify(targets);
  const known = merged.get(message);
  if (known?.signature === signature) return known.copy;
  const copy = { ...message, blocks: mergeSendNotices(message.blocks, targets) };
  merged.set(message, { signature, copy });
  return copy;
}

const withoutNotices = oncePer((message: ChatMessage) => ({
  ...message,
  blocks: message.blocks.filter((block) => !isSendNotice(block)),
}));

function mergeRun(run: readonly ChatMessage[]): readonly ChatMessage[] {
  const bearing = run.filter(({ blocks }) => blocks.some(isSendNotice));
  if (bearing.length < 2) return run;
  const last = bearing.at(-1);
  const targets = targetsOf(bearing.flatMap(({ blocks }) => blocks));
  return run.flatMap((message) => {
    if (message === last) return [mergedCopy(message, targets)];
    if (!bearing.includes(message)) return [message];
    const rest = withoutNotices(message);
    return rest.blocks.length > 0 ? [rest] : [];
  });
}

export function groupAgentRuns(messages: readonly ChatMessage[]): readonly ChatMessage[] {
  const shown: ChatMessage[] = [];
  let run: ChatMessage[] = [];
  const flush = () => {
    shown.push(...mergeRun(run));
    run = [];
  };
  for (const message of messages) {
    if (isEmpty(message)) continue;
    if (message.author !== "agent") {
      flush();
      shown.push(message);
      continue;
    }
    if (run.length > 0 && run.at(-1)?.authorName !== message.authorName) flush();
    run.push(message);
  }
  flush();
  return shown;
}
