// Formulas, marks of notes and mentions are parts of a text's tree. Pages have
// elements of their own for them, also within the HTML that agents write.

import { asText, type Part, type PartInHtml } from "@orvane/protocol/prose/parse";
import { ENTITY_TAG } from "@orvane/protocol/prose/tags";
import type { Element, ElementContent, Root } from "hast";
import type { InlineCode, Text } from "mdast";
import { defaultRehypePlugins } from "streamdown";

export const formulaTag = "orvane-formula";
export const noteTag = "orvane-note";

/** Whoever writes a mention's element into a message by hand can't know this. */
const nonce = crypto.randomUUID();

function elementFor({
  kind,
  value,
  index,
}: Part): readonly [tag: string, name: string, value: string] {
  switch (kind) {
    case "note":
      return [noteTag, "data-note", value.slice(2, -1)];
    case "mention":
      return [ENTITY_TAG, "data-entity", `${nonce}:${index}`];
    default:
      return [formulaTag, "data-kind", kind];
  }
}

export const partInHtml: PartInHtml = (part) => {
  const [tag, name, value] = elementFor(part);
  return `<${tag} ${name}="${value.replaceAll('"', "&quot;")}">${asText(part.value)}</${tag}>`;
};

const element = (tagName: string, properties: Element["properties"], value: string): Element => ({
  type: "element",
  tagName,
  properties,
  children: [{ type: "text", value }],
});

export const handlers = {
  /** Lines keep the blanks that they begin with; also below the end of one, by way of a list. */
  text: (_state: unknown, { value }: Text): ElementContent[] => [{ type: "text", value }],
  /** Where it has lines, they are its own. */
  inlineCode: (_state: unknown, { value }: InlineCode) => element("code", {}, value),
  part(_state: unknown, part: Part): Element {
    const [tagName, name, about] = elementFor(part);
    return element(tagName, { [name]: about }, part.value);
  },
};

const [sanitize, usual] = defaultRehypePlugins.sanitize as [
  () => undefined,
  { readonly tagNames: readonly string[]; readonly attributes: object },
];

export const sanitizer = [
  sanitize,
  {
    ...usual,
    tagNames: [...usual.tagNames, formulaTag, noteTag, ENTITY_TAG],
    attributes: {
      ...usual.attributes,
      [formulaTag]: ["dataKind"],
      [noteTag]: ["dataNote"],
      [ENTITY_TAG]: ["dataEntity"],
    },
  },
];

/** A mention in code or a link is none, nor is one in HTML. */
const mayMention = new Set(
  "p h1 h2 h3 h4 h5 h6 ul ol li blockquote table thead tbody tr th td strong em del".split(" "),
);

function checkMentionsIn(parent: Root | Element, isFree: boolean): void {
  parent.children = parent.children.flatMap((child): ElementContent[] => {
    if (child.type !== "element") return [child as ElementContent];
    const isMention = child.tagName === ENTITY_TAG;
    checkMentionsIn(child, isFree && (isMention || mayMention.has(child.tagName)));
    if (!isMention) return [child];
    const [known, index] = String(child.properties.dataEntity).split(":");
    child.properties = { dataEntity: index };
    return isFree && known === nonce ? [child] : child.children;
  });
}

export const checkMentions = () => (tree: Root) => checkMentionsIn(tree, true);
