// Which tags a message may hold. All others are text: agents write "<name>" where a name
// belongs, and "List<String>" where they mean just that.

/** Pages make this of a mention. */
export const ENTITY_TAG = "orvane-entity";

const known = new Set(
  (
    "a b blockquote br code dd del details div dl dt em h1 h2 h3 h4 h5 h6 hr i img ins kbd li ol " +
    "p picture pre q rp rt ruby s samp section source span strike strong sub summary sup table " +
    "tbody td tfoot th thead tr tt ul var " +
    // These have no look here, but their words do.
    "center font mark small u"
  ).split(" "),
);
const withoutEnd = new Set(["br", "hr", "img", "source"]);

const value = String.raw`"[^"]*"|'[^']*'|[^\s"'=<>\x60]+`;
const tag = new RegExp(
  String.raw`<(\/?)([a-z][a-z\d-]*)(?:\s+[a-z_:][\w.:-]*(?:\s*=\s*(?:${value}))?)*\s*\/?>`,
  "iy",
);
/** Only this one attribute stands without a value in what agents write. */
const sentence = /^<[a-z\d]+\s+(?!open\s*>)[\w.:-]+(?:\s|\/?>)/i;
/** One word behind the name may be an attribute yet; more of them are a sentence. */
const unfinished =
  /<\/?([a-z][a-z\d]*)?(?:\s+(?:[a-z_:][\w.:-]*="[^"]*"\s*)*(?:[a-z_:][\w.:-]*(?:="?[^"]{0,500})?)?\/?)?$/iy;

/** The tags of one passage. */
export class Tags {
  readonly #text: string;
  readonly #ends = new Map<string, number>();
  readonly #starts = new Map<string, number>();

  constructor(text: string) {
    this.#text = text;
  }

  /** How long the tag at this place is; nothing when what stands there is text. */
  lengthAt(at: number, isByPerson: boolean, isOpen: boolean): number | undefined {
    tag.lastIndex = at;
    const [found, slash, written = ""] = tag.exec(this.#text) ?? [];
    if (found === undefined) return undefined;
    const name = written.toLowerCase();
    // Nobody's hand may write a mention; a later step takes it away.
    const isKnown = name === ENTITY_TAG || (!isByPerson && known.has(name));
    if (!isKnown) return undefined;
    const hasPartner =
      withoutEnd.has(name) ||
      (slash ? this.#firstStart(name) < at : this.#lastEnd(name) > at) ||
      // Its end may come yet. "List<B>" and "a<b and c>d" open nothing.
      (isOpen && written === name && !sentence.test(found));
    return hasPartner ? found.length : undefined;
  }

  /** Whether the text ends within what may become a tag. */
  isBegunAt(at: number): boolean {
    unfinished.lastIndex = at;
    const found = unfinished.exec(this.#text);
    if (!found) return false;
    const [{ length }, name = ""] = found;
    const isWhole = length > name.length + 2;
    return isWhole ? known.has(name) : [...known].some((other) => other.startsWith(name));
  }

  #firstStart(name: string): number {
    let first = this.#starts.get(name);
    if (first === undefined) {
      const found = this.#text.search(new RegExp(`<${name}[\\s/>]`, "i"));
      first = found < 0 ? Number.POSITIVE_INFINITY : found;
      this.#starts.set(name, first);
    }
    return first;
  }

  #lastEnd(name: string): number {
    let last = this.#ends.get(name);
    if (last === undefined) {
      last = this.#text.toLowerCase().lastIndexOf(`</${name}>`);
      this.#ends.set(name, last);
    }
    return last;
  }
}
