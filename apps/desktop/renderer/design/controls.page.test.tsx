/*
 * Runs the controls in a real browser and looks at them as people and screen readers do: by role,
 * focus, computed style and place on the screen. show mounts a tree for a test and leaves its
 * removal to afterEach, so that trees don't pile up from test to test. Small components between
 * the tests hold the state that a controlled part needs, and expectations wait, since React draws
 * after show has returned.
 */
import axe from "axe-core";
import { type ReactNode, useState } from "react";
import { createRoot } from "react-dom/client";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { Gallery } from "../dev/gallery.tsx";
import { LocaleProvider } from "../i18n/provider.tsx";
import { AgentAvatar } from "./avatar/avatar.tsx";
import { Collapsible } from "./collapsible.tsx";
import { Dialog, DialogContent } from "./dialog.tsx";
import { focusWhatShows } from "./focus.ts";
import { Input } from "./input.tsx";
import { useListboxNavigation } from "./listbox.ts";
import { dispatchInertBackdropClick } from "./outside-click.ts";
import { SaidLine } from "./said-line.tsx";
import { SearchField } from "./search-field.tsx";
import { SegmentedControl } from "./segmented-control.tsx";
import { ThemeProvider, useTheme } from "./theme.tsx";
import { Toaster, ToastProvider, useToastContext } from "./toast.tsx";
import { ToggleGroup, ToggleGroupItem } from "./toggle-group.tsx";

const removals: (() => void)[] = [];
afterEach(() => {
  // splice(0) hands out the removals and empties the list at once, so none runs again after the
  // next test.
  for (const remove of removals.splice(0)) remove();
  document.documentElement.classList.remove("dark");
});

function show(content: ReactNode): void {
  const container = document.createElement("div");
  document.body.append(container);
  const root = createRoot(container);
  root.render(content);
  removals.push(() => {
    root.unmount();
    container.remove();
  });
}

test.each(["light", "dark"] as const)(
  "Every control is accessible in the %s theme",
  async (theme) => {
    show(<Gallery theme={theme} />);
    await expect.element(page.getByRole("main")).toBeVisible();
    // Runs the check again until it finds nothing, for up to 30 seconds, as a page that is still
    // loading or moving can fail at first. Comparing the summaries puts the reasons into the
    // failure message.
    await vi.waitFor(async () => {
      const { violations } = await axe.run("main");
      const found = violations.flatMap(({ nodes }) => nodes.map((node) => node.failureSummary));
      expect(found).toEqual([]);
    }, 30_000);
  },
);

/**
 * An hour of fading holds the closing dialog on the page for the whole test, so nothing hangs on
 * timing.
 */
function Fading() {
  const [open, setOpen] = useState(true);
  return (
    <LocaleProvider locale="en" onLocaleChange={() => undefined}>
      {/* What closes half-way through its opening takes only as long as it had come. */}
      <style>{`
        [data-slot=dialog-content] { transition-duration: 0s }
        [data-slot=dialog-content][data-closed] { transition-duration: 3600s }
      `}</style>
      <button type="button" onClick={() => setOpen(true)}>
        Again
      </button>
      <Dialog open={open} onOpenChange={setOpen}>
        <DialogContent>
          <input aria-label="Name" />
        </DialogContent>
      </Dialog>
    </LocaleProvider>
  );
}

test("A dialog that still fades away lets clicks through, and opens again as new", async () => {
  show(<Fading />);
  const name = page.getByRole("textbox", { name: "Name" });
  await name.fill("Fern");
  await expect.element(page.getByRole("dialog")).toHaveStyle({ opacity: "1" });
  await vi.waitFor(async () => {
    // It may not listen yet.
    await userEvent.keyboard("{Escape}");
    expect(document.querySelector("[data-closed]")).not.toBeNull();
  });
  // One point lies near the left edge, over the backdrop, the other in the middle, over the
  // dialog. No data-slot around what is hit there means that both let the pointer through.
  for (const point of [4, innerWidth / 2])
    expect(document.elementFromPoint(point, innerHeight / 2)?.closest("[data-slot]")).toBeNull();
  await page.getByRole("button", { name: "Again" }).click();
  // React sets no value on this field, so "Fern" would still stand in it had the old element been
  // kept.
  await expect.element(name).toHaveValue("");
});

test.each([
  ["Menu", "menu"],
  ["Popover", "dialog"],
  ["Model", "listbox"],
] as const)("A press in a native view over the page closes an open %s", async (name, role) => {
  show(<Gallery theme="light" />);
  const trigger =
    name === "Model" ? page.getByRole("combobox", { name }) : page.getByText(name, { exact: true });
  await trigger.click();
  await expect.element(page.getByRole(role)).toBeVisible();
  dispatchInertBackdropClick();
  await expect.element(page.getByRole(role)).not.toBeInTheDocument();
});

function Search({ told }: { readonly told: string[] }) {
  const [text, setText] = useState("");
  const change = (next: string) => {
    // The quotes keep an emptied text, "", apart from the word cleared in the same list.
    told.push(`"${next}"`);
    setText(next);
  };
  return (
    <SearchField
      value={text}
      onValueChange={change}
      shortcut="Ctrl+F"
      onClear={() => told.push("cleared")}
    />
  );
}

test("The clear button takes the place of the keys, and empties before it tells", async () => {
  const told: string[] = [];
  show(<Search told={told} />);
  await expect.element(page.getByText("Ctrl+F")).toBeVisible();
  await page.getByPlaceholder("Search...").fill("a");
  await expect.element(page.getByText("Ctrl+F")).not.toBeInTheDocument();
  await page.getByRole("button", { name: "Clear search" }).click();
  // One list for both callbacks proves their order, which two separate lists wouldn't show.
  expect(told).toEqual(['"a"', '""', "cleared"]);
  await expect.element(page.getByPlaceholder("Search...")).toHaveFocus();
});

test("A field that can only be read looks so", async () => {
  show([<Input key="open" aria-label="Open" />, <Input key="fixed" aria-label="Fixed" readOnly />]);
  const colorOf = (name: string) =>
    getComputedStyle(page.getByRole("textbox", { name }).element()).backgroundColor;
  await expect.element(page.getByRole("textbox", { name: "Fixed" })).toBeVisible();
  expect(colorOf("Fixed")).not.toBe(colorOf("Open"));
});

test("A segment that is chosen or disabled changes nothing", async () => {
  const onValueChange = vi.fn();
  const options = [
    { value: "all", label: "All", badge: 0 },
    { value: "unread", label: "Unread", badge: 2 },
    { value: "off", label: "Archived", disabled: true },
  ];
  show(<SegmentedControl options={options} value="all" onValueChange={onValueChange} />);
  await page.getByRole("tab", { name: "All" }).click();
  // Without force, the click would wait for the tab to become enabled and time out.
  await page.getByRole("tab", { name: "Archived" }).click({ force: true });
  expect(onValueChange).not.toHaveBeenCalled();
  await page.getByRole("tab", { name: "Unread" }).click();
  expect(onValueChange).toHaveBeenCalledExactlyOnceWith("unread");
  // A badge of 0 isn't shown: the text is "All" and not "All0".
  await expect.element(page.getByRole("tab", { name: "All" })).toHaveTextContent(/^All$/);
});

function Choices({ role }: { readonly role: "tablist" | "radiogroup" }) {
  const [value, setValue] = useState("month");
  // The disabled week stands between the others, so that an arrow has to step over it.
  const options = ["day", "week", "month"].map((each) => ({
    value: each,
    label: each,
    disabled: each === "week",
  }));
  return (
    <>
      <SegmentedControl {...{ role, options, value }} onValueChange={setValue} />
      <button type="button">after</button>
    </>
  );
}

test.each([
  ["tablist", "tab"],
  ["radiogroup", "radio"],
] as const)("Arrow keys choose in a %s, which is one stop for Tab", async (role, choice) => {
  show(<Choices role={role} />);
  const chosen = () =>
    document.querySelector("[aria-selected=true], [aria-checked=true]")?.textContent;
  await page.getByRole(choice, { name: "month" }).click();
  // From month, the last, right goes round to day; right again skips week and lands on month; Home
  // leads to day, and left from there round to month.
  for (const [key, expected] of [
    ["{ArrowRight}", "day"],
    ["{ArrowRight}", "month"],
    ["{Home}", "day"],
    ["{ArrowLeft}", "month"],
  ] as const) {
    await userEvent.keyboard(key);
    // Choice and focus must move together: a focus that went ahead alone would fail here.
    expect([chosen(), document.activeElement?.textContent]).toEqual([expected, expected]);
  }
  await userEvent.keyboard("{Tab}");
  await expect.element(page.getByRole("button", { name: "after" })).toHaveFocus();
});

test("Toggles in a group have its size, share one line, and are entered at the pressed one", async () => {
  show(
    <ToggleGroup size="sm" variant="outline" defaultValue={["two"]}>
      <ToggleGroupItem value="one" size="lg">
        One
      </ToggleGroupItem>
      <ToggleGroupItem value="two">Two</ToggleGroupItem>
    </ToggleGroup>,
  );
  const second = page.getByRole("button", { name: "Two" });
  // 28 pixels is the height of sm: the lg on the first item gives way to the group. The second has
  // no left border, as the right border of the first serves both.
  await expect.element(second).toHaveStyle({ height: "28px", borderLeftWidth: "0px" });
  await expect.element(page.getByRole("button", { name: "One" })).toHaveStyle({ height: "28px" });
  await userEvent.keyboard("{Tab}");
  await expect.element(second).toHaveFocus();
});

/**
 * All five are pushed in one press, before React draws again, so each push has to build on the one
 * before and not on what is drawn.
 */
function Five() {
  const { pushToast } = useToastContext();
  return (
    <button
      type="button"
      onClick={() => [1, 2, 3, 4, 5].map((at) => pushToast({ title: `No ${at}` }))}
    >
      Push
    </button>
  );
}

test("Of five toasts the newest four stay, each for its time", async () => {
  // Only the timeouts stand still; frames, promises and the clock itself run on, so the page can
  // still draw.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  show(
    <ToastProvider>
      <Five />
      <Toaster />
    </ToastProvider>,
  );
  await page.getByRole("button", { name: "Push" }).click();
  await expect.element(page.getByText("No 5")).toBeVisible();
  expect(page.getByText(/^No \d/).elements()).toHaveLength(4);
  // No 1 has gone already, so the first of No 2 to No 5 is closed, and three remain.
  await page.getByRole("button", { name: "Close" }).first().click();
  expect(
    page
      .getByText(/^No \d/)
      .elements()
      .map(({ textContent }) => textContent),
  ).toEqual(["No 3", "No 4", "No 5"]);
  // Moves the stopped timeouts on by 3.5 seconds, within which No 5 must have had its time.
  vi.advanceTimersByTime(3500);
  await expect.element(page.getByText("No 5")).not.toBeInTheDocument();
});

function Choice() {
  const { resolvedTheme, setTheme } = useTheme();
  return (
    <button type="button" onClick={() => setTheme("light")}>
      {resolvedTheme}
    </button>
  );
}

test("A theme that its owner holds stays, and the page is left alone when asked", async () => {
  // The mock takes the wish and gives no new theme back, so the provider must go on showing dark.
  const onThemeChange = vi.fn();
  show(
    <ThemeProvider theme="dark" onThemeChange={onThemeChange} syncDocument={false}>
      <Choice />
    </ThemeProvider>,
  );
  await page.getByRole("button", { name: "dark" }).click();
  expect(onThemeChange).toHaveBeenCalledExactlyOnceWith("light");
  await expect.element(page.getByRole("button", { name: "dark" })).toBeVisible();
  expect(document.documentElement.classList.contains("dark")).toBe(false);
});

function Picker() {
  const [text, setText] = useState("");
  // Any text leaves one name, so an index kept from the longer list could point past its end.
  const names = text ? ["Wren"] : ["Orvane", "Milo", "Ines"];
  const { index, inputProps, listProps, itemProps, onKeyDown } = useListboxNavigation(
    names.length,
    text,
  );
  return (
    <>
      <input
        {...inputProps}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <div {...listProps}>
        {names.map((name, at) => (
          <div key={name} {...itemProps(at)}>
            {name}
          </div>
        ))}
      </div>
      <output>{names[index]}</output>
    </>
  );
}

test("Arrows go round the list, and a new list starts at its first item", async () => {
  show(<Picker />);
  await page.getByRole("combobox").click();
  // From Orvane at 0, up goes round to Ines at 2; two steps down pass 0 and stop at Milo, 1.
  // Typing x leaves only Wren, at 0.
  await userEvent.keyboard("{ArrowUp}");
  await expect.element(page.getByRole("status")).toHaveTextContent("Ines");
  await userEvent.keyboard("{ArrowDown}{ArrowDown}");
  await expect.element(page.getByRole("status")).toHaveTextContent("Milo");
  await userEvent.keyboard("x");
  await expect.element(page.getByRole("status")).toHaveTextContent("Wren");
});

function Fold() {
  const [open, setOpen] = useState(false);
  return (
    <>
      <button type="button" onClick={() => setOpen(!open)}>
        Fold
      </button>
      <Collapsible open={open} lazy>
        Inside
      </Collapsible>
    </>
  );
}

test("A region makes its content when it first opens, and keeps it", async () => {
  show(<Fold />);
  const fold = page.getByRole("button", { name: "Fold" });
  await expect.element(fold).toBeVisible();
  expect(page.getByText("Inside").elements()).toHaveLength(0);
  await fold.click();
  await expect.element(page.getByText("Inside")).toBeVisible();
  await fold.click();
  // The parent is the region itself: it must shrink to nothing while the text stays in the page.
  // This waits for the folding to run out.
  await vi.waitFor(() =>
    expect(page.getByText("Inside").element().parentElement?.offsetHeight).toBe(0),
  );
});

test("A picture that fails gives way to the name's own", async () => {
  // The test counts on this picture failing to load; Zivu must then lead to the figure fold in
  // orange. A change in how names choose figures shows up here.
  const avatar = { kind: "image", value: "/api/app/files/gone.png", color: null } as const;
  show(<AgentAvatar name="Zivu" avatar={avatar} />);
  await vi.waitFor(() =>
    expect(document.querySelector("[data-orvane-avatar=fold-orange]")).toBeTruthy(),
  );
});

test.each([
  [
    "An emoji has a coloured font, the machine's or the one brought along",
    "🚀",
    /^(Coloured|Brought) Emoji$/,
  ],
  ["Thai has a font on every machine", "ภาษาไทย", /^Brought Thai$/],
])("%s", async (_name, text, family) => {
  show(<span style={{ fontFamily: "var(--ui-font)" }}>{text}</span>);
  // Browsers fetch a font only when some text needs it, so a loaded face tells that the text
  // called for it. Family names can come back in quotes, hence the cleaning.
  await vi.waitFor(() => {
    const loaded = [...document.fonts].filter(({ status }) => status === "loaded");
    expect(loaded.map((face) => face.family.replaceAll('"', ""))).toContainEqual(
      expect.stringMatching(family),
    );
  }, 20_000);
});

function selectorsIn(rules: Iterable<CSSRule>): readonly string[] {
  return [...rules].flatMap((rule) => {
    if (rule instanceof CSSStyleRule) return [rule.selectorText];
    return rule instanceof CSSGroupingRule ? selectorsIn(rule.cssRules) : [];
  });
}

test("No change in a conversation has all of it styled anew", () => {
  // A field's placeholder has no class: where its look depends on what an element holds,
  // browsers go through everything in that element.
  const selectors = [...document.styleSheets].flatMap((sheet) => selectorsIn(sheet.cssRules));
  // Without this, a page whose styles never came would pass with nothing to look at.
  expect(selectors.length).toBeGreaterThan(500);
  // Matches a pseudo-element other than ::before and ::after that follows a :has(, even past its
  // closing parenthesis: a:has(::placeholder), and also a:has(b)::marker.
  expect(selectors.filter((selector) => /:has\(.*::(?!before|after)/.test(selector))).toEqual([]);
});

test("A line that is too long shows its beginning, also when it is read from the right", async () => {
  const long = "אחת שתיים שלוש ארבע חמש שש";
  show(
    <div style={{ width: 90 }}>
      <div className="truncate">{long}</div>
      <div className="truncate">One two three four five six</div>
      <SaidLine name="Ann:">{long}</SaidLine>
    </div>,
  );
  await vi.waitFor(() => expect(document.querySelectorAll(".truncate")).toHaveLength(4));
  // A range over the first three letters measures where they are drawn. The beginning shows if
  // that stretch lies inside the box, with one pixel of slack on the right.
  const seen = [...document.querySelectorAll(".truncate")].map((element) => {
    const range = new Range();
    range.setStart(element.firstChild as Text, 0);
    range.setEnd(element.firstChild as Text, 3);
    const [word, box] = [range, element].map((part) => part.getBoundingClientRect());
    return word && box && word.left >= box.left && word.right <= box.right + 1;
  });
  expect(seen).toEqual([true, true, true, true]);
});

test("What shows gets the focus before the list that led there", async () => {
  show(
    <main>
      <aside>
        <button type="button">Close</button>
      </aside>
      <button type="button">Message</button>
    </main>,
  );
  // The page has the keys, and nothing in it.
  await userEvent.click(document.body);
  // Close comes first in the page, so simply taking the first button found would fail here.
  focusWhatShows(Number.NEGATIVE_INFINITY);
  await expect.element(page.getByRole("button", { name: "Message" })).toHaveFocus();
});
