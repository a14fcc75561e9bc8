// Who asks: the person at this computer, or somebody who signed in from another one.
// Rights hang on the account alone; what a caller holds open is its own.

import type { CoreNews, CoreTopic, PlainTopic } from "@orvane/protocol/core-events";
import { AccountNews } from "./account/account-news.ts";
import type { Audiences, Hearers } from "./audience.ts";
import { OpenConversations } from "./conversation/open-conversations.ts";
import { mostOfOne } from "./house-rules.ts";
import type { AccountRow } from "./store/rows.ts";
import type { Store } from "./store/store.ts";

/**
 * Whether people at other computers hear of it, too, where nobody is named who is to. Such
 * events carry nothing but the fact that something changed.
 */
const isForAll: Readonly<Record<PlainTopic, boolean>> = {
  auth: false,
  shell: false,
  settings: false,
  network: false,
  updater: false,
  host: false,
  computer: false,
  navigation: false,
  typed: false,
  drafts: false,
  resync: true,
  connectors: true,
  badge: false,
  notices: false,
  work: false,
};

const isPlain = (topic: CoreTopic): topic is PlainTopic => !topic.includes(":");

/** Of a conversation, some news tell what was said. All others tell that something has changed. */
export function saysWhatIsNew({ kind, payload }: CoreNews): boolean {
  return (
    kind === "preview_snapshot" ||
    (kind === "conversation_changed" && Object.keys(payload).length > 1)
  );
}

export class Caller {
  readonly open = new OpenConversations();
  readonly news: AccountNews;
  /** Called when the caller's sign-in has ended. */
  onEnd = (): void => undefined;
  #knownId: string | undefined;
  /** Lists of the web interface that it has been given. At this computer, all are told of. */
  readonly #lists = new Set<string>();

  /** Names its sign-in. Null at this computer, where the latest counts. */
  readonly signIn: string | null;
  readonly #store: Store;
  readonly #findAccount: () => AccountRow | undefined;

  constructor(store: Store, signIn: string | null, findAccount: () => AccountRow | undefined) {
    this.#store = store;
    this.signIn = signIn;
    this.#findAccount = findAccount;
    this.news = new AccountNews(store, this.isHere);
  }

  get isHere(): boolean {
    return this.signIn === null;
  }

  /** Looked up each time: sign-ins end, and accounts change. */
  get account(): AccountRow | undefined {
    return this.#findAccount();
  }

  /** The account of a sign-in never changes, and whoever has lost theirs is put out at once. */
  get accountId(): string | undefined {
    if (this.isHere) return this.account?.id;
    this.#knownId ??= this.account?.id;
    return this.#knownId;
  }

  gotList(path: string): void {
    if (this.isHere) return;
    this.#lists.add(`list:${path.split("?", 1)[0]}`);
    const [first] = this.#lists;
    if (this.#lists.size > mostOfOne.lists && first !== undefined) this.#lists.delete(first);
  }

  /** Others are told over a line that all of their news share. */
  #shows(topic: CoreTopic, kind: CoreNews["kind"]): boolean {
    // Other computers have words of their own, and ask for these.
    if (topic === "drafts") return false;
    if (topic.startsWith("list:")) return this.#lists.has(topic);
    const isOfMessages = kind === "conversation_changed" || kind === "preview_snapshot";
    return !isOfMessages || this.open.holds(topic.slice("conv:".length));
  }

  /** Without hearers, the news are for everybody who may see their topic. */
  mayHear(news: CoreNews, audiences: Audiences, hearers?: Hearers): boolean {
    const { topic, kind } = news;
    const me = this.accountId;
    // The desktop shows those of all accounts.
    if (this.isHere && kind === "notification_over") return true;
    if (this.isHere && kind === "notification_due" && hearers !== undefined)
      return [...audiences.of(hearers)].some((id) =>
        this.#store.has("SELECT 1 FROM sign_ins WHERE account_id = ?", id),
      );
    if (!this.isHere && !this.#shows(topic, kind)) return false;
    if (hearers !== undefined) return me !== undefined && audiences.of(hearers).has(me);
    if (isPlain(topic)) return this.isHere || isForAll[topic];
    // In a service's workspace, too, pages list what is on this computer.
    if (this.isHere && topic.startsWith("list:")) return true;
    if (me === undefined) return false;
    if (topic.startsWith("list:") || audiences.ofTopic(topic).has(me)) return true;
    // Whoever was shut out learns that once, from what it still holds open, and nothing else.
    const isPlainChange = kind === "conversation_changed" && !saysWhatIsNew(news);
    return isPlainChange && this.open.drop(topic.slice("conv:".length));
  }
}
