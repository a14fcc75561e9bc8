/*
 * Checks which answer replyTo gives to words that a person types or presses, and that it falls
 * back to one honest text when it knows none. Questions go through the ask helper, which fills in
 * a plain English session with the guide, so that a test names just what differs. Labels are taken
 * from the card of one answer and asked again, which shows that no offer leads nowhere. Groups,
 * files, sent cards and commands have their own cases.
 */
import { expect, test } from "vitest";
import { asksOf, personas } from "../personas.ts";
import { english, type SpokenKey } from "../spoken/english.ts";
import { say, spokenLocales } from "../spoken/spoken.ts";
import { replyTo } from "./choose.ts";
import { offererOf } from "./offers.ts";
import type { Question, Reply } from "./reply.ts";

/**
 * The values in more win over these defaults, as they are spread last.
 */
const ask = (content: string, more: Partial<Question> = {}) =>
  replyTo({
    content,
    script: "guide",
    locale: "en",
    firstName: "Ada",
    timeZone: "UTC",
    files: [],
    hasComputer: false,
    tools: [],
    ...more,
  });

/** What can be pressed below an answer. */
function offered({ card }: Reply): readonly string[] {
  // The first child of the card is taken to be a row that holds the buttons. The reply must have a
  // card, else this throws; a first child without children gives an empty list.
  const [row] = (card as { children: { children: { label: string; action: string }[] }[] })
    .children;
  return (row?.children ?? []).flatMap(({ label, action }) => (action === "send" ? [label] : []));
}

// The phrase other.again marks the fallback. A question about a flight must bring it up for each
// persona, along with that persona's own offers and the one for help.
test.each(spokenLocales)("in %s, all that is offered is answered there, and leads on", (locale) => {
  const isOther = ({ text }: Reply) => text.includes(say(locale, "other.again"));
  const help = ask(say(locale, "ask.help"));
  for (const { script } of personas) {
    const first = ask("What does a flight to Lisbon cost?", { script, locale });
    expect(isOther(first)).toBe(true);
    expect(offered(first)).toEqual(expect.arrayContaining([...asksOf(script, locale)]));
    expect(offered(first)).toContain(say(locale, "ask.help"));
  }
  // No locale is passed here, so English is set while the labels are in the tested language. The
  // words alone must be enough to find the answer.
  const answers = offered(help).map((label) => ask(label));
  expect(answers.length).toBeGreaterThan(12);
  expect(answers.filter(isOther)).toEqual([]);
  // As many different texts as labels: no two offers may end in the same answer.
  expect(new Set(answers.map(({ text }) => text)).size).toBe(answers.length);

  // The offer is cut out of the quotation marks of the sentence for groups, whichever of the three
  // kinds the language uses, and must still be traced to its teammate.
  const inGroup = say(locale, "group.yours", { question: say(locale, "ask.week") });
  expect(offererOf(/[“«「](.+)[”»」]/.exec(inGroup)?.[1] ?? "")).toBe("analyst");

  // Each first.ask_ phrase is another wording of the ask. phrase with the same ending. Both must
  // get the same text, also in capitals, and behind a mention with the closing punctuation gone.
  const ofTheWeek = Object.keys(english).filter((key) => key.startsWith("first.ask_"));
  for (const key of ofTheWeek as SpokenKey[]) {
    const words = say(locale, key);
    const offer = ask(say(locale, key.replace("first.ask_", "ask.") as SpokenKey), { locale });
    for (const written of [words, words.toUpperCase(), `@Ines ${words.replace(/\P{L}+$/u, "")}`])
      expect(ask(written, { locale }).text, written).toBe(offer.text);
  }
});

// Words such as price, spreadsheet or invite stand in these sentences without being an offer or a
// command. Matching on single words would answer them with sample content.
test.each([
  "What's the price of the flight?",
  "Make a spreadsheet of my expenses",
  "Plan our launch week in Rome, please",
  "Can you invite Ben to the review of the website?",
  "¿Cuál es el precio del vuelo?",
  "フライトの価格は？",
  "No",
  "",
])("no answer is made up for: %s", (content) => {
  const reply = ask(content);
  expect(reply).toEqual({ text: "Without a model, I can do this:", card: expect.anything() });
  expect(offered(reply)).toContain("How do I connect a model?");
});

// A pattern that scans the spaces anew from each position would need about 300,000² / 2, or 45
// billion, steps here.
test("a text that is full of spaces keeps nobody waiting", () => {
  expect(ask(`hi${" ".repeat(300_000)}b c`).text).toContain("Without a model,");
});

// The locale stays English throughout, so the language of a greeting has to come from its own
// words.
test.each([
  ["hello, Orvane!", "Hello Ada! Good to have you here."],
  ["Buenos dias", "¡Hola, Ada! Qué bien que estés aquí."],
  ["こんにちは！", "こんにちは、Ada さん！"],
  ["thanks", "Any time."],
  ["how do i connect a model", "Lend us a model"],
])("%s is told in its own language: %s", (content, said) => {
  expect(ask(content).text).toContain(said);
});

// With a file along, replyTo skips the offers and small talk, so even a known phrase must reach
// the fallback. A sample answer would look like the content of the file.
test.each([
  ["What does this say?", {}],
  ["Put it on one page for the team", {}],
  ["", {}],
  ["@Wren", { inGroup: true }],
])("no teammate seems to have read a file: %j %j", (content, more) => {
  const files = [{ name: "lease.docx", mime_type: "application/msword" }];
  expect(ask(content, { script: "writer", files, ...more }).text).toContain("Without a model,");
});

test("in a group, where nothing can be pressed, a link leads to where it can", () => {
  const { text, card } = ask("@Milo what now?", {
    script: "analyst",
    inGroup: true,
    agentId: "a1",
  });
  expect(card).toBeUndefined();
  for (const words of [...asksOf("analyst", "en"), "(/app/members/a1)"])
    expect(text).toContain(words);
  // The help for groups lists its offers as lines that begin with a dash. Each is asked again as
  // written, and must not end in the fallback.
  const help = ask("What can you all do?", { inGroup: true }).text;
  for (const [, offer = ""] of help.matchAll(/^- (.+)$/gm)) {
    const reply = ask(offer, { inGroup: true });
    expect(reply.text).not.toContain("Ask me again");
  }
  expect(ask("Remind me to rest", { inGroup: true }).card).toBeUndefined();
});

// Both cards get the same content, and chosen is empty, so the 19 has to come from the content.
// What differs is the name in the card's first state: samplePrice counts as a decision, price does
// not.
test("only the card of sample prices is answered as if something was decided", () => {
  const content = "[ui-submit ref=m:card rev=1] Go with $19\nPrice a month: 19";
  const card = { messageId: "m", chosen: {}, isBooked: false };
  const decide = (initial: Record<string, number>) =>
    ask(content, { card: { ...card, initial } }).text;
  expect(decide({ samplePrice: 18 })).toMatch(/\*\*Go with \$19\.\*\* Decided/);
  expect(decide({ price: 18 })).toContain("Without a model,");
});

// Commands are matched in part: toMatchObject ignores whatever else the reply holds. The same
// address is taken with https and refused with http.
test.each([
  [
    "connect https://tools.example/mcp",
    { wish: { ask: "add_server", title: "tools.example", address: "https://tools.example/mcp" } },
  ],
  ["connect http://tools.example/mcp", { text: expect.stringContaining("can't connect that") }],
  ["Connect my computer", { blocks: [{ key: "setup_request", request: { kind: "computer" } }] }],
  ["I need a new teammate", { wish: { kind: "marketplace" } }],
  ["Which tools do you have?", { wish: { ask: "connect" } }],
  ["Where do I find things here?", { text: expect.stringContaining("settings=connectors") }],
])("%s", (content, expected) => {
  expect(ask(content)).toMatchObject(expected);
});
