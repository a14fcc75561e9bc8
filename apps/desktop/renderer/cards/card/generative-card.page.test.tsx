/*
 * Draws generative cards in a real page and checks what a reader sees, hears and sends. Tests call
 * show, which mounts one card under the locale, core and submit providers, then work its controls
 * by role or label. A second show replaces the card with a fresh one, so what is still there
 * afterwards came from the kept choices. The draw function that show returns keeps the card
 * mounted and changes only the submit context, as when an answer or a tick arrives later. Since
 * rendering, sending and speaking finish later, most checks poll or wait.
 */
import type { ComponentProps } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../../design/styles.css";
import { parseUiSubmit } from "@orvane/protocol/cards/form-submission";
import { textOfCard } from "@orvane/protocol/cards/spec/contents";
import { CoreProvider } from "../../data/core-provider.tsx";
import { CoreDouble } from "../../dev/core-double.ts";
import { LocaleProvider } from "../../i18n/provider.tsx";
import { type UiSubmit, UiSubmitContext } from "../../prose/submit-context.ts";
import { GenerativeUiCard } from "./generative-card.tsx";
import { cardAsShown } from "./state-cache.ts";

/**
 * One core double serves all tests, and kept card choices outlive a mount too. A test that needs a
 * card without earlier choices therefore has to use an id whose kept values don't matter to it.
 */
const core = new CoreDouble({});
let root: Root | undefined;
afterEach(() => root?.unmount());

/**
 * Mounts the card in a container of its own. Without a submit argument the context has no send
 * function, which is how a reader who may not write is set up.
 */
function show(card: ComponentProps<typeof GenerativeUiCard>, submit: UiSubmit = {}, locale = "en") {
  const container = document.body.appendChild(document.createElement("div"));
  // The earlier card goes first, or queries by label would find two controls. Its React state goes
  // with it, which the tests on kept state and ticks rely on.
  root?.unmount();
  root = createRoot(container);
  // Rendering into the same root keeps the card's state, so a test can let an answer arrive in a
  // card that has already been changed.
  const draw = (next: UiSubmit) =>
    root?.render(
      <LocaleProvider locale={locale} onLocaleChange={() => undefined}>
        <CoreProvider transport={core.bridge}>
          <UiSubmitContext value={next}>
            <GenerativeUiCard {...card} />
          </UiSubmitContext>
        </CoreProvider>
      </LocaleProvider>,
    );
  draw(submit);
  return draw;
}

const button = (name: string) => page.getByRole("button", { name });

test("What a card works out anew is said once its reader pauses, and nothing else of it", async () => {
  // Reads the paragraphs of live regions that sit directly under the body, outside the card's
  // container.
  const said = () =>
    [...document.querySelectorAll("body > [aria-live] > p")].map(({ textContent }) => textContent);
  const children = [
    { type: "text", text: "Trees cost little." },
    { type: "number", bind: "trees", label: "Trees" },
    { type: "stat", label: "Price", value: "{{trees * 30}} €" },
    { type: "text", text: "That's a **wood**.", when: "trees > 9" },
  ];
  // This very object is needed again below: LiveCard files the shown state under the raw spec it
  // was given, so a copy with equal content would not lead to it.
  const spec = { state: { trees: 2 }, children };
  show({ spec });
  // The two fills follow each other within the pause of 500 ms, so the price for 1 tree, 30 €, is
  // not said. For 12 trees it is 12 * 30 = 360, and 12 > 9 brings in the last text. The first text
  // is the same as before and stays unsaid.
  await page.getByLabelText("Trees").fill("1");
  await page.getByLabelText("Trees").fill("12");
  await expect.poll(said).toEqual(["Price 360 €\nThat's a wood."]);
  expect(textOfCard(cardAsShown(spec))).toMatch(/^Price 360 €$/m);
});

test("A form is answered once, and then shows what was sent", async () => {
  // Resolves to true, which tells the card that its answer went out.
  const send = vi.fn(async (_text: string) => true);
  const spec = {
    state: { guests: 2, room: "b" },
    children: [
      { type: "heading", text: "Offsite for {{guests}}" },
      { type: "number", bind: "guests", label: "Guests" },
      {
        type: "select",
        bind: "room",
        label: "Room",
        options: [{ label: "Blue", value: "b" }, "Attic"],
      },
      { type: "button", label: "Book {{guests}}", action: "send", include: ["guests", "room"] },
      { type: "button", label: "One more", action: "set", set: { guests: "guests + 1" } },
    ],
  };
  // Keeps draw, because the submission has to reach this same mounted card further down.
  const draw = show({ spec, id: "card-1" }, { send });
  await page.getByLabelText("Guests").fill("5");
  await page.getByLabelText("Room").selectOptions("Attic");
  await button("Book 5").click();
  // Labels and values are those at the time of the click: guests went from 2 to 5, so the button
  // reads "Book 5", and each included field is named by its label rather than by its bind.
  const text = "[ui-submit ref=card-1 rev=1] Book 5\nGuests: 5\nRoom: Attic";
  expect(send).toHaveBeenCalledExactlyOnceWith(text);
  // No submission has come back yet, so it is the successful send alone that keeps the button
  // disabled here.
  await expect.element(button("Book 5")).toBeDisabled();

  // Reading the sent text back gives the fields in the form in which the card gets them, and shows
  // that both directions agree.
  const submission = parseUiSubmit(text);
  if (!submission) throw new Error("The card's answer can't be read back");
  // The map is keyed by card id. With an entry for card-1 the card changes from its live form to
  // the folded one.
  draw({ send, submissions: new Map([["card-1", submission]]) });
  // The fold's title is the first heading filled with the submitted state, so it says 5 and not
  // the initial 2. The fields are not in the page until the fold is opened.
  await button("Offsite for 5 · Submitted").click();
  await expect.element(page.getByLabelText("Guests")).toHaveValue("5");
  await expect.element(page.getByLabelText("Guests")).toBeDisabled();
  await expect.element(button("One more")).toBeDisabled();
});

test("Of two answers that a form offers, one is given", async () => {
  // Holds the resolver of each send, so that the test decides when and how each one ends.
  const answers: ((isSent: boolean) => void)[] = [];
  const send = vi.fn(() => new Promise<boolean>((resolve) => answers.push(resolve)));
  const accept = { type: "button", label: "Accept", action: "send", include: ["note"] };
  const children = [accept, { ...accept, label: "Decline" }];
  show({ spec: { state: { note: "" }, children }, id: "card-2" }, { send });
  // The send stays pending after this click, and that alone has to disable the other answer.
  await button("Accept").click();
  await expect.element(button("Decline")).toBeDisabled();
  // A failed send gives both buttons back, so Decline can be pressed. After the second send
  // succeeds, Accept stays disabled although it wasn't the one that went through.
  answers[0]?.(false);
  await button("Decline").click();
  answers[1]?.(true);
  await expect.element(button("Accept")).toBeDisabled();
  expect(send).toHaveBeenCalledTimes(2);
});

// Each row has the locale, the typed text and the number it stands for, written with a point. The
// same point divides in English but groups in Spanish, where 1.234 is 1234. An empty last column
// means that the text is no number, and the template then fills in nothing.
test.each([
  ["en", "0.05", "0.05"],
  ["en", "-0.5", "-0.5"],
  ["en", "1,234.105", "1234.105"],
  ["es", "1.234,5", "1234.5"],
  ["es", "1.234", "1234"],
  ["pt", "0,05", "0.05"],
  ["ja", "１２．５", "12.5"],
  ["ja", "0x10", ""],
])("A number is what the person wrote: in %s, %s is %s", async (locale, typed, number) => {
  const children = [
    { type: "number", bind: "share", label: "Share" },
    { type: "text", text: "That is {{share}}." },
  ];
  show({ spec: { state: { share: 7 }, children } }, {}, locale);
  const field = page.getByLabelText("Share");
  // The field starts at 7, which would otherwise stay in front of what is typed.
  await field.fill("");
  // Typing key by key takes the field through unfinished texts such as "0,", which one fill would
  // skip.
  await userEvent.keyboard(typed);
  await expect.element(page.getByText(`That is ${number}.`)).toBeVisible();
  // While the field has focus, the text stays as typed, grouping signs and wide digits included.
  await expect.element(field).toHaveValue(typed);
  // Leaving the field rewrites it without grouping and with the decimal sign of the locale:
  // 1.234,5 becomes 1234,5 in Spanish.
  await userEvent.tab();
  await expect
    .element(field)
    .toHaveValue(["es", "pt"].includes(locale) ? number.replace(".", ",") : number);
});

test("Arrow keys change a number by its step, within its bounds", async () => {
  // The steps run 0.1, 0.2, 0.3, and the third key press meets the upper bound. In binary
  // fractions 0.1 + 0.2 is 0.30000000000000004, so the field has to show the rounded 0.3.
  const number = { type: "number", bind: "share", label: "Share", min: 0, max: 0.3, step: 0.1 };
  show({ spec: { state: { share: 0.1 }, children: [number] } });
  const field = page.getByLabelText("Share");
  await field.click();
  await userEvent.keyboard("{ArrowUp}{ArrowUp}{ArrowUp}");
  await expect.element(field).toHaveValue("0.3");
});

test("Arrow keys stay among the options of their choice", async () => {
  const choice = { type: "choice", bind: "size", options: ["S", "M", "L"] };
  // A second choice with the same options and nothing selected. Were its radio buttons in the same
  // group, the arrow key would move on into it.
  const other = { ...choice, bind: "other" };
  show({ spec: { state: { size: "S", other: null }, children: [choice, other] } });
  await page.getByText("L", { exact: true }).first().click();
  // From L, the last option, the arrow wraps round to S of the same choice.
  await userEvent.keyboard("{ArrowRight}");
  await expect.element(page.getByRole("radio", { name: "S" }).first()).toBeChecked();
  await expect.element(page.getByRole("radio", { name: "S" }).last()).not.toBeChecked();
});

test("The heading of numbers stands over them, though a cell is empty", async () => {
  // The second column has one number, one null and one row that ends too early, and it still has
  // to count as a column of numbers.
  const rows = [["Pens", 3], ["Ink", null], ["Paper"]];
  const table = { type: "table", columns: ["What", "How many"], rows };
  show({ spec: { children: [table] }, id: "card-3" });
  const sideOf = (name: string) =>
    getComputedStyle(page.getByRole("columnheader", { name }).element()).textAlign;
  // Polling waits for the table to be drawn, after which the other heading can be read at once.
  await expect.poll(() => sideOf("How many")).toBe("end");
  expect(sideOf("What")).toBe("start");
});

test("What is hidden and shown again leaves its neighbours as they are", async () => {
  const spec = {
    state: { open: false },
    children: [
      { type: "badge", text: "Secret", when: "open" },
      { type: "checklist", items: ["Pack"] },
      { type: "button", label: "Toggle", action: "set", set: { open: "!open" } },
    ],
  };
  show({ spec, id: "card-2" });
  await page.getByRole("checkbox", { name: "Pack" }).click();
  // The badge appears in front of the checklist and moves it along by one place. The tick has to
  // survive that.
  await button("Toggle").click();
  await expect.element(page.getByText("Secret")).toBeVisible();
  await expect.element(page.getByRole("checkbox", { name: "Pack" })).toBeChecked();

  // A new mount with the same id starts without React state, so the badge can only be visible
  // because the toggled value was kept.
  show({ spec, id: "card-2" });
  await expect.element(page.getByText("Secret")).toBeVisible();
});

test("Ticks are there again after a look elsewhere, unless the agent never heard of them", async () => {
  const lists = [
    { type: "checklist", items: ["Milk", "Salt"] },
    { type: "checklist", send: true, items: ["Passport", "Visa"] },
  ];
  const card = { spec: { children: lists }, id: "card-ticks" };
  // Fails for any text that names Visa, so one tick of the second list is accepted and the other
  // refused.
  const send = vi.fn(async (text: string) => !text.includes("Visa"));
  const box = (name: string) => page.getByRole("checkbox", { name });
  show(card, { send });
  for (const name of ["Milk", "Passport", "Visa"]) await box(name).click();
  // The refused tick is taken back, and waiting for that makes sure the send has ended before the
  // card is mounted again.
  await expect.element(box("Visa")).not.toBeChecked();
  show(card, { send });
  await expect.element(box("Milk")).toBeChecked();
  const ticked = ["Milk", "Salt", "Passport", "Visa"].map(
    (name) => (box(name).element() as HTMLInputElement).checked,
  );
  expect(ticked).toEqual([true, false, true, false]);
  // Only Passport and Visa were sent. Milk is in a list without send, and mounting the card again
  // sends nothing.
  expect(send).toHaveBeenCalledTimes(2);
  // What was said since, at another computer, counts more than what was ticked here before.
  const told = { card: "card-ticks", label: "Passport", isTicked: false, times: 2 };
  const draw = show(card, { send, ticks: [told] });
  await expect.element(box("Passport")).not.toBeChecked();
  await box("Passport").click();
  await expect.element(box("Passport")).toBeChecked();
  // The report says unticked as before; only its times went from 2 to 4. That is enough to
  // overrule the tick made in between.
  draw({ send, ticks: [{ ...told, isTicked: false, times: 4 }] });
  await expect.element(box("Passport")).not.toBeChecked();
});

test("A number beyond its limits says so, and a slider without a step gives a plain one", async () => {
  const children = [
    { type: "number", bind: "seats", label: "Seats", min: 1, max: 12 },
    { type: "slider", bind: "litres", label: "Litres", min: 0, max: 10 },
    { type: "text", text: "{{litres}} litres" },
  ];
  show({ spec: { state: { seats: 2, litres: 0 }, children } });
  // 5000 is taken as typed and not cut to 12; the card shows the limits beside it instead.
  await page.getByLabelText("Seats").fill("5000");
  await expect.element(page.getByText("1 – 12")).toBeVisible();
  await page.getByLabelText("Seats").fill("12");
  await expect.element(page.getByText("1 – 12")).not.toBeInTheDocument();
  // The range is 10, so values are rounded to tenths: 4.3548 times 10 rounds to 44, which gives
  // 4.4.
  await page.getByLabelText("Litres").fill("4.3548235736");
  await expect.element(page.getByText("4.4 litres")).toBeVisible();
});

test("A button that can't send says why, and one whose sending failed can be pressed again", async () => {
  const spec = { children: [{ type: "button", label: "Go", action: "send" }] };
  // Without a send function in the context the button is disabled, and its title gives the reason.
  show({ spec });
  await expect.element(button("Go")).toBeDisabled();
  await expect
    .element(page.getByTitle("Only people who can write in this conversation can send from here."))
    .toBeVisible();
  const send = vi.fn(async () => false);
  show({ spec }, { send });
  await button("Go").click();
  // The second press counts only if the failed send has released the button again.
  await button("Go").click();
  expect(send).toHaveBeenCalledTimes(2);
});

test("A page of the agent is as high as it says, within bounds, and reaches nothing", async () => {
  // The page first tries to rename the document around it and shrinks its box to 150px only when
  // that throws. A frame 150 high therefore shows two things at once: the access was refused, and
  // the height was reported.
  const html = `<div id="box" style="height:300px"></div><script>
    try { parent.document.title = "taken"; } catch { box.style.height = "150px"; }
  </script>`;
  const spec = { children: [{ type: "html", html, title: "Plan" }] };
  // While the card is still streaming, a placeholder stands in for the frame.
  show({ spec, streaming: true });
  await expect.element(page.getByText("Building interactive content…")).toBeVisible();
  expect(document.querySelector("iframe[title=Plan]")).toBeNull();
  show({ spec });
  const height = () => document.querySelector<HTMLElement>("iframe[title=Plan]")?.offsetHeight;
  await vi.waitFor(() => expect(height()).toBe(150));
  // This message comes from the test's own window and not from the frame, so it must not change
  // the height. Messages are delivered later, hence the short wait before the check.
  window.postMessage({ orvaneUiHeight: 500 }, "*");
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(height()).toBe(150);
  expect(document.title).not.toBe("taken");
});

test("A chart draws its series, and a card of nothing says so", async () => {
  // A series without a kind is drawn as bars, so Cost gives two rectangles, one for each value,
  // and Trend gives a single curve.
  const series = [
    { name: "Cost", values: [1, 2] },
    { name: "Trend", kind: "line", values: [2, 1] },
  ];
  show({ spec: { children: [{ type: "chart", series, labels: ["Mon", "Tue"], title: "Week" }] } });
  await expect.element(page.getByText("Week")).toBeVisible();
  await vi.waitFor(() =>
    expect(document.querySelectorAll(".recharts-bar-rectangle")).toHaveLength(2),
  );
  expect(document.querySelectorAll(".recharts-line-curve")).toHaveLength(1);
  const count = (part: string) => document.querySelectorAll(`.recharts-${part}`).length;
  // Each horizontal grid line belongs to a labelled value of the axis, so both counts must agree.
  expect(count("cartesian-grid-horizontal line")).toBe(count("yAxis-tick-labels text"));
  show({ spec: { children: [] } });
  await expect
    .element(page.getByText("This interactive content could not be displayed."))
    .toBeVisible();
});

test("A line of a few years names each of them", async () => {
  // Five labels have to appear completely and in order, with none left out to save room.
  const labels = ["2022", "2023", "2024", "2025", "2026"];
  const series = [{ name: "Oaks", kind: "line", values: [1, 2, 3, 4, 5] }];
  show({ spec: { children: [{ type: "chart", kind: "line", series, labels }] } });
  const names = () =>
    [...document.querySelectorAll(".recharts-xAxis-tick-labels text")].map(
      ({ textContent }) => textContent,
    );
  await vi.waitFor(() => expect(names()).toEqual(labels));
});

test("A bar rounds as the text beside it does", async () => {
  // 23 of 40 is exactly 57.5 percent, but in floating point the product is 57.49999999999999,
  // which plain rounding takes down to 57. The label and the bar's own text both have to say 58%,
  // hence two elements.
  const text = "{{round(23 / 40 * 100)}}%";
  show({ spec: { children: [{ type: "progress", label: text, value: "23", max: 40 }] } });
  await expect.poll(() => page.getByText("58%").elements()).toHaveLength(2);
});

test("The values of a chart, which only screen readers read, take no room", async () => {
  // A table of 80 rows would be far higher than the window if it took up room, so the height of
  // the page shows whether it does.
  const values = Array.from({ length: 80 }, (_, index) => index);
  show({ spec: { children: [{ type: "chart", series: [{ name: "Cost", values }] }] } });
  await expect.element(page.getByRole("table")).toBeInTheDocument();
  const { scrollHeight } = document.documentElement;
  expect(scrollHeight).toBeLessThanOrEqual(innerHeight);
});

test("A word longer than the card goes on in the next line", async () => {
  // 330 letters without a place to break, put into many kinds of node, since each lays out its
  // text in its own way.
  const word = "unbreakable".repeat(30);
  const children = [
    { type: "heading", text: word },
    { type: "row", children: [{ type: "badge", text: word }] },
    { type: "choice", bind: "word", options: [word, "short"] },
    { type: "checklist", title: word, items: [word] },
    { type: "timeline", items: [{ title: word, detail: word }] },
    { type: "progress", value: "50", label: word },
    { type: "button", label: word, action: "send" },
  ];
  show({ spec: { state: { word }, children }, id: "card-9" });
  await expect.element(button(word)).toBeVisible();
  // A scroll width above the client width would mean that something sticks out sideways.
  const { scrollWidth, clientWidth } = document.documentElement;
  expect(scrollWidth).toBe(clientWidth);
});

test("What controls are called is read from where its language begins", async () => {
  // A right-to-left word in an English page. The exclamation mark has no direction of its own and
  // lands on the wrong side if the text around it runs left to right.
  const text = "שלום!";
  const options = [{ label: text, value: "a" }];
  const controls = [
    { type: "input", bind: "a", label: text },
    { type: "slider", bind: "b", label: text, min: 0, max: 9 },
    { type: "choice", bind: "c", options },
    { type: "toggle", bind: "d", label: text },
    { type: "checklist", items: [{ label: text }] },
    { type: "button", label: text, action: "set", set: { b: "1" } },
    { type: "badge", text },
  ];
  show({ spec: { state: { a: "", b: 1, c: "", d: true }, children: controls } });
  await vi.waitFor(() => expect(button(text).query()).not.toBeNull());
  // Walks the text nodes and asks for the direction of the element right around each, because that
  // is what places the mark.
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  const directions: string[] = [];
  while (walker.nextNode())
    if ((walker.currentNode as Text).data === text)
      directions.push(getComputedStyle(walker.currentNode.parentElement as Element).direction);
  // Comparing whole lists also checks the count: each of the controls must show the text exactly
  // once.
  expect(directions).toEqual(controls.map(() => "rtl"));
});
