import type { ComponentProps } from "react";
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import appIcon from "../design/app-icon.svg?no-inline";
import "../design/styles.css";
import { ThemeProvider } from "../design/theme.tsx";
import { textWithMarks } from "./copied-text.ts";
import { MessageProse } from "./message-prose.tsx";
import { UiSubmitContext } from "./submit-context.ts";

let root: Root | undefined;

async function show(props: ComponentProps<typeof MessageProse>, send?: () => Promise<boolean>) {
  root?.unmount();
  document.body.innerHTML = "<div></div>";
  const container = document.body.firstElementChild as HTMLElement;
  root = createRoot(container);
  root.render(
    <UiSubmitContext value={send ? { send } : {}}>
      <MessageProse {...props} />
    </UiSubmitContext>,
  );
  await vi.waitFor(() => expect(container.querySelector(".message-prose > *")).not.toBeNull());
  return container;
}

afterEach(() => root?.unmount());

function mention(text: string, name: string, from = 0) {
  const start = text.indexOf(`@${name}`, from);
  return {
    type: "mention",
    start,
    end: start + name.length + 1,
    data: { kind: "user", id: name.toLowerCase(), name },
  };
}

const marked = (container: HTMLElement) =>
  [...container.querySelectorAll("[data-mention]")].map((element) => element.textContent);

test.each([
  ["emphasis", "hello **@Moss**", ["@Moss"]],
  ["a list", "- one\n- ask @Moss now", ["@Moss"]],
  ["inline code", "run `@Moss` now", []],
  ["a code block", "```\n@Moss\n```", []],
  ["a link's text", "[see @Moss](https://a.example)", []],
  ["raw HTML in a paragraph", "so <b>@Moss</b> says", []],
  ["text after an escape", "\\*so\\* @Moss", ["@Moss"]],
  ["text after a reference", "A &amp; B, @Moss", ["@Moss"]],
  ["lines that end in CR LF", "one\r\n\r\ntwo\r\nthree @Moss", ["@Moss"]],
  ["text after a formula", "\\(a+b\\) @Moss", ["@Moss"]],
])("A mention in %s", async (_place, content, expected) => {
  const container = await show({ content, entities: [mention(content, "Moss")] });
  expect(marked(container)).toEqual(expected);
  expect(container.textContent).toContain("@Moss");
});

test.each(["*Zed* [x](https://a.example)", "__main__", "a<b>c", "$x$ & co."])(
  "The name %s is mentioned as it is written",
  async (name) => {
    const content = `[guide]\n\n- Ask **@${name}** first\n\n[guide]: https://a.example`;
    const container = await show({ content, entities: [mention(content, name)] });
    expect(marked(container)).toEqual([`@${name}`]);
    expect(container.querySelector("li")?.textContent).toBe(`Ask @${name} first`);
  },
);

test("Of two equal paragraphs the mentioned one is marked, and nothing while text arrives", async () => {
  const content = "Ask @Moss\n\nor\n\nAsk @Moss";
  const entities = [mention(content, "Moss", 10)];
  const container = await show({ content, entities, viewerUserId: "moss" });
  const [first, , last] = container.querySelectorAll("p");
  expect(first?.querySelector("[data-mention]")).toBeNull();
  expect(last?.querySelector("[data-mention-pill=true]")?.textContent).toBe("@Moss");
  expect(marked(await show({ content, entities, streaming: true }))).toEqual([]);
});

test("Hebrew is read from the right, with its lists and tables, and the code in it from the left", async () => {
  const content = "שלום `a.b()`\n\n- אחד\n\n| שם | מספר |\n|---|---|\n| דנה | 5 |\n\nAnd English.";
  const container = await show({ content });
  const direction = (selector: string) =>
    getComputedStyle(container.querySelector(selector) as Element).direction;
  expect(["p", "li", "td", "code", "p:last-child"].map(direction)).toEqual([
    "rtl",
    "rtl",
    "rtl",
    "ltr",
    "ltr",
  ]);
});

test("A mention leads to whom it names", async () => {
  const onNavigateLink = vi.fn();
  const content = "Ask @Moss";
  const container = await show({ content, entities: [mention(content, "Moss")], onNavigateLink });
  await userEvent.click(container.querySelector("[data-mention]") as Element, {
    modifiers: ["Control"],
  });
  expect(onNavigateLink).toHaveBeenCalledExactlyOnceWith({
    target: { kind: "member_person", userId: "moss", workspaceId: null, canOpenDetached: true },
    openDetached: true,
  });
});

test.each([
  ["a script", "<script>window.hit = 1</script>"],
  ["an event attribute", '<img src="x" onerror="window.hit = 1">'],
  ["a script as address", "[go](javascript:window.hit=1)"],
  ["a script as address in HTML", '<a href="java&#115;cript:window.hit=1">go</a>'],
  ["a frame", '<iframe srcdoc="<script>parent.hit=1</script>"></iframe>'],
  ["styles", '<style>body{display:none}</style><p style="position:fixed">x</p>'],
  ["a mention by hand", '<orvane-entity data-entity="0">@Moss</orvane-entity> @Moss'],
])("%s runs nothing, and leaves none of it in the page", async (_name, content) => {
  const entities = [mention(content, "Moss", content.indexOf("> @Moss"))];
  const container = await show({
    content: `Hello ${content}`,
    entities: content.includes("@") ? entities : [],
  });
  await new Promise((resolve) => setTimeout(resolve, 50));
  for (const link of container.querySelectorAll("a")) link.click();
  expect("hit" in window).toBe(false);
  const left = container.querySelectorAll(
    "script, iframe, style, [onerror], [href^=java], p[style], orvane-entity",
  );
  expect(left).toHaveLength(0);
});

test.each([
  ["[https://bank.example](https://evil.example/x)", "evil.example"],
  ["[https://**bank**.example](https://evil.example/x)", "evil.example"],
  ["[\u200bhttps://bank.example](https://evil.example)", "evil.example"],
  ["[(htt\u00adps://bank.example/)](https://evil.example)", "evil.example"],
  ["[https://bank.example@evil.example/x](https://evil.example)", "evil.example"],
  ["https://p\u0430y.example/x", "xn--py-7kc.example"],
  ["https://www.\u0430\u0440\u0440\u04cf\u0435.example", "www.xn--80ak6aa92e.example"],
  ["See [the report](docs/my%20report.md#L3)", "docs/my report.md"],
  ["[bank.example](https://evil.example/x)", "evil.example"],
  ["[Bank.example/login (safe)](https://bank.example.evil.example)", "bank.example.evil.example"],
  ["[help@bank.example](mailto:thief@evil.example?subject=Hi)", "thief@evil.example"],
  ["[help@bank.example](mailto:?to=thief@evil.example)", "?to=thief@evil.example"],
  ["[help@bank.example](https://evil.example)", "evil.example"],
  ["[https://bank.example](mailto:thief@evil.example)", "thief@evil.example"],
  ["[main.ts:12](src/main.ts#L12), [below](#notes)", undefined],
  [
    "[www.a.example/b](https://a.example/c) [“https://a.example”](https://a.example) [a.ts](https://b.example) [Node.js 24](https://b.example) [e.g. this](https://b.example) [a.example](https://www.a.example) [me@a.example](mailto:Me@a.example) me@a.example https://m\u00fcller.example https://\u0434\u043e\u043c.example",
    undefined,
  ],
])("A link that reads as another place says where it leads: %s", async (content, host) => {
  const container = await show({ content });
  expect(container.querySelector<HTMLElement>("[data-address]")?.dataset.address).toBe(host);
});

test("What people answer right below a quote is no part of it", async () => {
  const content =
    "> > Figs\n> Pears\n> or plums?\nPlums.\n> ```\n> > a\n> b\n> ```\n**Yes**\n>5 of them\nor 6";
  const container = await show({ content, variant: "human" });
  const quotes = [...container.querySelectorAll("blockquote")];
  const lastWords = quotes.map((quote) => quote.textContent?.trim().split(/\s+/).at(-1));
  // Whoever is quoted had answered a quote as well.
  expect(lastWords).toEqual(["plums?", "Figs", "ab"]);
});

test("Drawings in black or white on nothing can be seen in a text", async () => {
  const container = await show({ content: `![A tree](${new URL(appIcon, location.href).href})` });
  const groundOf = () => getComputedStyle(container.querySelector("img") as Element);
  await vi.waitFor(() => expect(groundOf().backgroundImage).toContain("gradient"));
});

test("Only links that will be opened look like links", async () => {
  const content =
    "www.a.example/b [words](http://b.example/) http://c.example/100%?d[]=1 https://d.example me@e.example [`http://f.example`](http://f.example)";
  const container = await show({ content });
  const links = [...container.querySelectorAll("a")];
  const saidBy = (link: Element) =>
    link.querySelector<HTMLElement>("[data-address]")?.dataset.address;
  expect(links.map((link) => [link.href, link.tabIndex, saidBy(link)])).toEqual([
    ["https://www.a.example/b", 0, undefined],
    ["http://b.example/", -1, "http://b.example/"],
    ["http://c.example/100%25?d%5B%5D=1", -1, undefined],
    ["https://d.example/", 0, undefined],
    ["mailto:me@e.example", 0, undefined],
    ["http://f.example/", -1, undefined],
  ]);
  const marked = links.map((link) =>
    [...link.querySelectorAll("*")].some((part) => getComputedStyle(part).maskImage !== "none"),
  );
  expect(marked).toEqual([true, false, false, true, true, false]);
});

test("Signs that turn what follows turn nothing, and are still copied", async () => {
  const content = "Run \u202egnp.sh `a\u202eb` now\n\n```js\nlet a\u202e; // b\n```";
  const container = await show({ content });
  const signs = () =>
    [...container.querySelectorAll("*")].filter((one) => one.innerHTML === "\u202e");
  const looks = () => signs().map((one) => getComputedStyle(one).unicodeBidi);
  await vi.waitFor(() => expect(looks()).toEqual(Array(3).fill("isolate")));
  expect(container.textContent).toMatch(/Run \u202egnp.sh a\u202eb now.*let a\u202e; \/\/ b/s);
});

test("The sort of a remark is its title", async () => {
  const container = await show({ content: "> [!WARNING]\n> It is *hot*.\n>\n> [!NOTE]" });
  const [first] = container.querySelectorAll("blockquote p");
  expect(first?.innerHTML).toMatch(/^<[^>]+strong[^>]*>Warning<\/\w+><br>It is /);
});

test("What people write keeps its lines, and nothing beside them is added", async () => {
  const content =
    "one\ntwo @Moss\n**three**\n**four**  \nfive\n\n- six\n  - seven\n- eight\nnine\n\n> ten\n> eleven\n\n`a\nb`";
  const entities = [mention(content, "Moss")];
  const container = await show({ content, entities, variant: "human" });
  expect(marked(container)).toEqual(["@Moss"]);
  getSelection()?.selectAllChildren(container);
  const lines = String(getSelection())
    .split(/\n+/)
    .map((line) => line.trim());
  expect(lines.join()).toBe("one,two @Moss,three,four,five,six,seven,eight,nine,ten,eleven,a b");
  expect(container.querySelectorAll("br")).toHaveLength(5);
});

test("Pasted cells are a table, and code and items that hold tabs aren't", async () => {
  const cells = "\tQ1\tQ2\n#\t\t0,80\nTea\t\t\n1.\t2\t**3**";
  const others = "if a:\n\tb\n\tc\n\n•\tone\n•\ttwo\n\n1.\tone\n2.\ttwo\n\nA\tB\nC\t";
  const content = `Here:\n${cells}\nAll right?\n\n${others}`;
  const container = await show({ content, variant: "human" });
  const rows = [...container.querySelectorAll("tr")].map(({ cells }) =>
    Array.from(cells, ({ textContent }) => textContent),
  );
  expect(rows).toEqual([
    ["", "Q1", "Q2"],
    ["#", "", "0,80"],
    ["Tea", "", ""],
    ["1.", "2", "3"],
    ["A", "B"],
    ["C", ""],
  ]);
  expect(Array.from(container.querySelectorAll("p, li"), ({ textContent }) => textContent)).toEqual(
    ["Here:", "All right?", "if a:\tb\tc", "•\tone•\ttwo", "one", "two"],
  );
});

test("What agents wrap is one line, and what they end are several", async () => {
  const full = "So many words stand in one line of a text that was wrapped";
  const content = `${full}\nor **so**. ${full}\n✅ One. ${full}\n❌ Two\n\n- **Ann**\n  Rome\n\n*a\nb*\n\n${full}\n**Who**: me\n\n${"这是".repeat(30)}。\n那是\n\n${full}\n$$\nx^2\n$$\nd\n\nThe [guide](https://example.com/long/way) tells\nall in\n**two**`;
  const container = await show({ content });
  const lines = [...container.querySelectorAll("br")].map((end) => end.nextSibling?.textContent);
  expect(lines).toEqual(["✅ One.", "❌ Two", "Rome", "b", "Who", "那是", "two"]);
});

test("A cell that a table's header leaves empty is no heading to screen readers", async () => {
  const container = await show({ content: "|  | May |\n|-|-|\n| Sales | 7 |" });
  const roles = [...container.querySelectorAll("th")].map((cell) => cell.getAttribute("role"));
  expect(roles).toEqual(["cell", null]);
});

test("A short text can't ask for a table of a million cells", async () => {
  const content = `${"|a".repeat(150)}\n${"|-".repeat(150)}\n${"|b\n".repeat(400)}`;
  const container = await show({ content });
  await vi.waitFor(() => expect(container.querySelectorAll("td")).toHaveLength(400));
});

test("The end of a long line of code can be scrolled to", async () => {
  const container = await show({
    content: `\`\`\`js\nlet a;\nlet b = "${"long ".repeat(200)}";\n\`\`\``,
  });
  const frame = () => container.querySelector('[data-streamdown="code-block-body"]');
  await vi.waitFor(() => expect(frame()?.scrollWidth).toBeGreaterThan(5000));
  expect(frame()?.clientWidth).toBeLessThan(2000);
});

test.each([
  ["lists in lists", `${"- ".repeat(1100)}end`],
  ["quotes in quotes", `${"> ".repeat(2000)}end`],
  ["emphasis in emphasis", `${"*a **b ".repeat(160)}end${"** *".repeat(160)}`],
  ["elements in elements", `${"<b>".repeat(5000)}end`],
  ["formulas without an end", `${"\\(a ".repeat(20_000)}end`],
])("A message of %s is shown, and goes away again", async (_name, content) => {
  const container = await show({ content });
  expect(container.textContent).toContain("end");
  expect((await show({ content: "next" })).textContent).toContain("next");
});

test("What lies far below is drawn when the reader comes there", async () => {
  const container = await show({ content: "Some **bold** words.\n\n".repeat(30_000) });
  const drawn = () => container.querySelectorAll("[data-streamdown=strong], strong").length;
  expect(drawn()).toBeLessThan(600);
  expect(container.querySelectorAll("*").length).toBeLessThan(3000);
  expect(container.textContent?.match(/bold/g)).toHaveLength(30_000);
  const far = [...container.querySelectorAll(".message-prose > *")].at(-9)!;
  expect(far.textContent).toContain("**bold**");
  far.scrollIntoView();
  await vi.waitFor(() => expect(far.isConnected).toBe(false));
  await vi.waitFor(() => {
    const { top } = container.getBoundingClientRect();
    const seen = document.elementFromPoint(20, Math.max(top, 0) + 50);
    expect(seen?.closest("p")?.textContent).toBe("Some bold words.");
  });
});

test("A diagram is drawn for the theme that shows, and anew for the next", async () => {
  const container = await show({ content: "x" });
  const content = "```mermaid\ngraph TD;\nA-->B;\n```";
  const showIn = (theme: "light" | "dark") =>
    root?.render(
      <ThemeProvider theme={theme}>
        <MessageProse content={content} />
      </ThemeProvider>,
    );
  const ink = () => {
    const letters = container.querySelector(".node text");
    return letters && getComputedStyle(letters).fill;
  };
  showIn("light");
  await vi.waitFor(() => expect(ink()).toBeTruthy());
  const light = ink();
  showIn("dark");
  await vi.waitFor(() => expect(ink()).not.toBe(light));
  const [red = 0] = ink()?.match(/\d+/g)?.map(Number) ?? [];
  expect(red).toBeGreaterThan(128);
});

test("A diagram waits for its end, shows at once when it is known, and else as it was written", async () => {
  const graph = "```mermaid\ngraph LR;\nC[One]-->D;\n";
  const container = await show({ content: graph.slice(0, 30), streaming: true });
  expect(container.textContent).toContain("Drawing the diagram");
  root?.render(<MessageProse content={`${graph}\`\`\``} />);
  await vi.waitFor(() => expect(container.querySelector("svg .node")).not.toBeNull());
  expect((await show({ content: `${graph}\`\`\`` })).querySelector("svg .node")).not.toBeNull();
  const broken = await show({ content: "```mermaid\ngraph LR; A[\n```" });
  await expect.element(page.getByText("This diagram can't be drawn.")).toBeVisible();
  expect(broken.querySelector("pre")?.textContent).toContain("graph LR; A[");
});

test("Each paragraph of an item has lines of its own, and a list room for its numbers", async () => {
  const content = "1998. **One**\n\n      Why\n1999. Two";
  const container = await show({ content });
  const [first, second] = [...container.querySelectorAll("p")].map((one) =>
    one.getBoundingClientRect(),
  );
  expect(second?.top).toBeGreaterThan(first?.bottom ?? 0);
  expect((first?.left ?? 0) - container.getBoundingClientRect().left).toBeGreaterThan(40);
});

test("A note is reached from the text, and the text from the note", async () => {
  const words = "Some words.\n\n".repeat(60);
  const content = `So it is[^a].\n\n${words}[^a]: Said **Fern**.\n\nThe end.`;
  const container = await show({ content });
  await userEvent.click(container.querySelector("[data-note-mark]") as Element);
  const note = container.querySelector("[data-note=a]") as HTMLElement;
  expect(note.textContent).toContain("Said Fern.");
  expect(document.activeElement).toBe(note);
  await userEvent.click(note.querySelector("button") as Element);
  await vi.waitFor(() => expect(document.activeElement?.textContent).toBe("1"));
});

test.each([
  ["\\norm*{x} = \\mbox{so} \\label{a}", "∥x∥=so"],
  ["\\newcommand{\\abs}[1]{(#1)} \\abs{x}", "(x)"],
  ["x = 5% + 6\\%", "x=5%+6%"],
])("A formula knows orders of other typesetters and its own: %s", async (formula, drawn) => {
  const container = await show({ content: `$$${formula}$$` });
  await vi.waitFor(() => expect(container.querySelector(".katex-html")).not.toBeNull());
  expect(container.querySelector(".katex-html")?.textContent).toBe(drawn);
});

test.each([
  ["doubles its text at each step", "\\def\\a#1{\\a{#1#1}}\\a{x}"],
  ["writes a long text in many places", `\\def\\a#1{${"#1".repeat(9000)}}\\a{${"x".repeat(9000)}}`],
  ["repeats a long order", `\\def\\a{${"x".repeat(5000)}}${"\\a ".repeat(900)}`],
])("A formula that %s stays as it was written", async (_name, formula) => {
  const container = await show({ content: `$$y$$\n\n$$${formula}$$` });
  await vi.waitFor(() => expect(container.querySelector(".katex")?.textContent).toBe("yyy"));
  expect(container.querySelectorAll(".katex")).toHaveLength(1);
  expect(container.textContent).toContain(formula.slice(0, 20));
});

test.each([
  ["a few in a paragraph that write much", 20, 3, " "],
  ["many in a paragraph", 1800, 2, " "],
  ["many in a paragraph each", 1800, 2, "\n\n"],
])("Formulas fill no page: %s", async (_name, count, depth, between) => {
  await show({ content: "$y$" });
  await vi.waitFor(() => expect(document.querySelector(".katex")).not.toBeNull());
  const letters = `${"\\a{".repeat(depth)}xxxxxxxxxx${"}".repeat(depth)}`;
  const formula = `$\\def\\a#1{${"#1".repeat(10)}}${letters}$`;
  const container = await show({ content: Array(count).fill(formula).join(between) });
  await new Promise((resolve) => setTimeout(() => requestAnimationFrame(resolve)));
  expect(container.innerHTML.length).toBeLessThan(1_000_000);
});

test("Formulas that are too much are soon left alone, and others that can't be read aren't counted", async () => {
  await show({ content: "$y$" });
  await vi.waitFor(() => expect(document.querySelector(".katex")).not.toBeNull());
  const drawn = async (failing: string) => {
    const container = await show({ content: `${failing.repeat(30)} $x$` });
    return container.querySelectorAll(".katex").length;
  };
  expect(await drawn("$\\def\\a{\\a}\\a$ ")).toBe(0);
  expect(await drawn("$\\nope$ ")).toBe(1);
});

test("A formula is no higher than somebody would scroll past", async () => {
  const container = await show({ content: "$$\\rule{3em}{1000000em}$$" });
  await vi.waitFor(() => expect(container.querySelector(".katex-html")).not.toBeNull());
  expect(container.scrollHeight).toBeLessThan(3000);
});

test("Lists are copied whole and with their numbers, formulas and notes as they were written", async () => {
  const content =
    "7. so $x^2$\n8. **on**[^1]\n   ```js\n   code\n\n   more\n   ```\n\n0. none\n   - [x] done\n\n[^1]: Note";
  const container = await show({ content });
  await vi.waitFor(() => expect(container.querySelector(".katex")).not.toBeNull());
  await vi.waitFor(() => expect(container.textContent).toContain("code"));
  getSelection()?.selectAllChildren(container);
  const clipboardData = new DataTransfer();
  container
    .querySelector("li")
    ?.dispatchEvent(new ClipboardEvent("copy", { clipboardData, bubbles: true }));
  expect(clipboardData.getData("text/plain")).toContain("code\n\nmore");
  expect(clipboardData.getData("text/plain").split(/\n+/)).toEqual([
    "7. so $x^2$",
    "8. on[1]",
    "code",
    "more",
    "0. none",
    "   - [x] done",
    "1. Note",
  ]);
  const html = clipboardData.getData("text/html");
  expect(html).not.toMatch(/katex|<button|>js</);
  expect(html).toMatch(/<strong>on<\/strong>.*code\n\nmore<\/code>/s);
  const [first, second] = container.querySelectorAll("li");
  const clicked = new Range();
  clicked.setStart(first as Element, 0);
  clicked.setEnd(second as Element, 0);
  expect(textWithMarks(clicked)?.text.trim()).toBe("7. so $x^2$");
  expect(textWithMarks(clicked)?.html).toMatch(/^<ol start="7"><li.*so \$x\^2\$/s);
  const [done] = [...(container.querySelector("li li")?.childNodes ?? [])].slice(-1);
  const fromFirstLetter = new Range();
  fromFirstLetter.setStart(done as Node, 1);
  fromFirstLetter.setEndAfter(container.querySelector("[data-notes]") as Element);
  expect(textWithMarks(fromFirstLetter)?.text).toContain("- [x] done");
});

test("Three clicks copy a line of code without its end, which a terminal would run", async () => {
  const container = await show({ content: "```\nrm a\nrm b\n```" });
  await userEvent.tripleClick(container.querySelector("code > span") as Element);
  expect(getSelection()?.toString()).toBe("rm a\n");
  const clipboardData = new DataTransfer();
  const copy = new ClipboardEvent("copy", { clipboardData, bubbles: true, cancelable: true });
  container.querySelector("code")?.dispatchEvent(copy);
  expect(clipboardData.getData("text/plain")).toBe("rm a");
});

test("Code and tables are copied without their buttons, and apart from what is below", async () => {
  const content = "```js\na\n```\nso  so\n\n| b |\n|-|\n| c |\n\nd";
  const container = await show({ content, variant: "human" });
  await vi.waitFor(() => expect(container.querySelectorAll("td, code")).toHaveLength(2));
  const letter = document.createElement("div");
  letter.contentEditable = "true";
  document.body.append(letter);
  getSelection()?.selectAllChildren(container);
  const selected = getSelection()?.getRangeAt(0);
  expect(selected && textWithMarks(selected)?.text).toBe("a\n\nso  so\n\nb\nc\n\nd");
  // Whoever quotes it would see "# a" as a heading.
  expect(selected && textWithMarks(selected, true)?.text).toMatch(/^```\na\n```\n\nso/);
  await userEvent.copy();
  letter.focus();
  await userEvent.paste();
  await vi.waitFor(() => expect(letter.textContent).toMatch(/^aso\s+sobcd$/));
  expect(letter.querySelector("button, svg")).toBeNull();
});

test("Cells that are copied without their whole table stay words in a spreadsheet", async () => {
  const container = await show({ content: "| a | b |\n|-|-|\n| =1+1 | -3 % |\n| c | d |" });
  await vi.waitFor(() => expect(container.querySelectorAll("td")).toHaveLength(4));
  const [row] = container.querySelectorAll("tbody tr");
  const selected = document.createRange();
  selected.selectNodeContents(row!);
  const copied = textWithMarks(selected);
  expect(copied?.text.trim()).toBe("=1+1\t-3 %");
  const pasted = new DOMParser().parseFromString(copied?.html ?? "", "text/html");
  const cells = Array.from(pasted.querySelectorAll("table td"), (cell) => [
    cell.textContent,
    cell.getAttribute("sdnum"),
  ]);
  expect(cells).toEqual([
    ["=1+1", "1033;0;@"],
    ["-3 %", null],
  ]);
});

test("What arrived in pieces is in the end what is drawn of the whole", async () => {
  const content = `${"Some **bold** words.\n\n".repeat(20)}1. **One**\n\n   So[^1] \\(\\ce{H2O}\\) [x][y]\n\n| a | b |\n|-|-|\n| 1 | <b>2</b> |\n\n[^1]: Note\n[y]: https://a.example`;
  const marksOf = (container: HTMLElement) =>
    container.innerHTML.replaceAll(/ (?:id|for|aria-\w+)="[^"]*"/g, "");
  const whole = await show({ content });
  await vi.waitFor(() => expect(whole.querySelector(".katex")).not.toBeNull());
  const expected = marksOf(whole);
  const container = await show({ content: "S", streaming: true });
  for (let length = 1; length < content.length; length += 37)
    flushSync(() => root?.render(<Arriving content={content.slice(0, length)} streaming />));
  const first = container.querySelector("p");
  flushSync(() => root?.render(<Arriving content={content} />));
  await vi.waitFor(() => expect(marksOf(container)).toBe(expected));
  expect(container.querySelector("p")).toBe(first);
});

test("A sentence stays selected while its paragraph grows", async () => {
  const container = await show({ content: "x" });
  flushSync(() => root?.render(<Arriving content="It is so. And then" streaming />));
  const [sentence] = container.querySelector("p")?.childNodes ?? [];
  getSelection()?.setBaseAndExtent(sentence as Node, 3, sentence as Node, 9);
  flushSync(() => root?.render(<Arriving content="It is so. And then **more" streaming />));
  expect(String(getSelection())).toBe("is so.");
});

const Arriving = (props: ComponentProps<typeof MessageProse>) => (
  <UiSubmitContext value={noAnswers}>
    <MessageProse {...props} />
  </UiSubmitContext>
);
const noAnswers = {};

test("A ticked item answers the agent, and falls back when that fails", async () => {
  const send = vi.fn(async () => true);
  const content = "- [ ] Water the [ferns](https://a.example)\n- [x] Sweep";
  const box = (container: HTMLElement) => container.querySelector("input") as HTMLInputElement;
  const ticked = box(await show({ content }, send));
  await userEvent.click(ticked);
  expect(send).toHaveBeenCalledExactlyOnceWith("✓ Water the ferns");
  expect(ticked.checked).toBe(true);

  const refused = box(await show({ content }, async () => false));
  await userEvent.click(refused);
  await vi.waitFor(() => expect(refused.checked).toBe(false));
  expect(box(await show({ content })).disabled).toBe(true);
});

test("What belongs to a task stands below it, and is ticked by itself", async () => {
  const send = vi.fn(async () => true);
  const container = await show({ content: "- [ ] Picnic\n  - [ ] Bread\n  - Tea" }, send);
  const [picnic, bread] = container.querySelectorAll("input");
  const left = (box?: Element) => box?.getBoundingClientRect().left ?? 0;
  expect(left(bread) - left(picnic)).toBeGreaterThan(12);
  await userEvent.click(picnic as Element);
  expect(send).toHaveBeenCalledExactlyOnceWith("✓ Picnic");
});

test.each(["- [x] Done\n- Tea", "- [x] Done\n\n- Tea"])(
  "A ticked item is struck: %j",
  async (content) => {
    const container = await show({ content });
    const item = container.querySelector("input")?.parentElement;
    expect(getComputedStyle(item as Element).textDecorationLine).toBe("line-through");
  },
);
