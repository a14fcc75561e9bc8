/*
 * Runs views that the shell lays over the page against a double of that shell, and checks when
 * they are opened, placed, kept, reused or closed. The double writes what it is told into
 * variables that the tests read, and stop plays the part of a shell that ends a view. An HTML page
 * is rendered before each test, so the counts that tests expect usually include one opening for
 * it. Views can outlive their components, so each test ends by stopping the slots seen so far;
 * otherwise a kept one could answer the next test.
 */
import "../../design/styles.css";
import type { ArtifactPlacement, ArtifactViewContent } from "@orvane/protocol/bridge";
import { createRoot } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { CoreProvider } from "../../data/core-provider.tsx";
import { toMediaUrl } from "../../data/media-url.ts";
import { WorkbenchStoreProvider } from "../../data/store/workbench-store.tsx";
import { CoreDouble } from "../../dev/core-double.ts";
import { FileChip } from "../files/file-chip.tsx";
import { DocumentPreview } from "./document-preview.tsx";
import { openAhead, prepareProcess, prepareViewer } from "./kept-views.ts";
import { NativeArtifactPreview } from "./native-view.tsx";

// A shell that keeps where the view is.
let place: ArtifactPlacement | null = null;
/**
 * Counts openings that bring a document, also when a slot opens again. Viewers that merely start
 * are not counted.
 */
let opened = 0;
const files: (string | undefined)[] = [];
const closed: string[] = [];
/** The slots of viewers that started in a calm moment, and have no document yet. */
const waiting = new Map<string, ArtifactViewContent["kind"]>();
const onStop = new Set<(slot: string) => void>();
/**
 * Tells all listeners, whichever slot they belong to; they have to compare the id themselves.
 */
const stop = (id: string) => onStop.forEach((tell) => void tell(id));
/**
 * The slot that a document was last opened in.
 */
let slot = "";
const slots = new Set<string>();
/**
 * One record for all renders, because a new record with the same words would open the view again.
 */
const content = { kind: "html", html: "<p>Hello</p>" } as const;

const container = document.createElement("div");
let root: ReturnType<typeof createRoot>;

beforeEach(() => {
  place = null;
  opened = 0;
  files.length = 0;
  closed.length = 0;
  waiting.clear();
  Object.assign(new CoreDouble({}).install().bridge.artifactView, {
    open: async (id: string, shows: ArtifactViewContent) => {
      slots.add(id);
      // An empty view, or an office viewer without an address, has only started. It goes into
      // waiting and leaves slot, files and opened as they were.
      if (shows.kind === "empty" || (shows.kind === "office" && !shows.mediaUrl)) {
        waiting.set(id, shows.kind);
        return;
      }
      // A waiting slot that gets a document stops waiting but keeps its id, which is how tests see
      // that it was reused.
      waiting.delete(id);
      files.push("mediaUrl" in shows ? shows.mediaUrl : undefined);
      slot = id;
      opened += 1;
    },
    place: (_id: string, next: ArtifactPlacement | null) => {
      place = next;
    },
    // Map.delete returns true for a slot that was waiting, so closed collects only the slots that
    // were not.
    close: (id: string) => waiting.delete(id) || closed.push(id),
    onStopped: (callback: (slot: string) => void) => {
      onStop.add(callback);
      return () => onStop.delete(callback);
    },
  });
  // The height of 200 is what isShown looks for.
  container.style.cssText = "display: flex; width: 300px; height: 200px";
  document.body.append(container);
  root = createRoot(container);
  root.render(<NativeArtifactPreview name="" content={content} />);
});

afterEach(() => {
  vi.useRealTimers();
  root.unmount();
  // Nothing is kept for the next test.
  slots.forEach(stop);
  for (const element of [...document.body.children]) element.remove();
});

/**
 * Passes at once if place still holds an earlier view, so tests that wait for another one set
 * place to null first.
 */
const isShown = () => vi.waitFor(() => expect(place).toMatchObject({ height: 200 }));
const isWithdrawn = () => vi.waitFor(() => expect(place).toBeNull());

test("A view follows its place, also out of sight and back", async () => {
  await isShown();
  container.style.cssText += "height: 120px; margin-left: 40px";
  await vi.waitFor(() => expect(place).toMatchObject({ x: 40, height: 120 }));
  root.render(<NativeArtifactPreview name="" content={content} hidden />);
  await isWithdrawn();
  root.render(<NativeArtifactPreview name="Plan" content={content} />);
  await vi.waitFor(() => expect(place).toMatchObject({ height: 120, name: "Plan" }));
  // Hiding, moving and renaming only change the place; the record stayed the same, so nothing was
  // opened again.
  expect(opened).toBe(1);
});

test("A view that was stopped runs again when asked to", async () => {
  await isShown();
  // A stop for a foreign slot must leave this view running.
  stop("another");
  stop(slot);
  await page.getByRole("button", { name: "Run again" }).click();
  await isShown();
  expect(opened).toBe(2);
});

/**
 * Puts another document in the view's place and waits until it is laid there. The key makes a new
 * component for each name, so the slot is looked up anew, and the record is new each time, so a
 * kept view has to be recognised by what it holds.
 */
async function show(name: string, kind: "model3d" | "pdf" = "model3d"): Promise<void> {
  const labels = { lang: "en", loading: "", failed: "", resetView: "" };
  const document = { kind, labels, dark: false, mediaUrl: `/${name}` } as const;
  await isShown();
  place = null;
  root.render(<NativeArtifactPreview name="" key={name} content={document} />);
  await isShown();
}

test("A document that was closed comes back as it was, unless the shell stopped it", async () => {
  await show("a");
  const first = slot;
  await show("b");
  const second = slot;
  // The HTML page, a and b make three. Going back to a adds none, while b has to open again after
  // its stop and makes four.
  expect(opened).toBe(3);
  await show("a");
  expect(opened).toBe(3);
  stop(second);
  await show("b");
  expect(opened).toBe(4);
  await show("c");
  // With d on show, b and c are kept, and a has to go. The two closed slots are thus the HTML page
  // and a.
  await show("d");
  // The page that an agent made is never kept, and of documents the last two.
  expect(closed).toHaveLength(2);
  expect(closed).toContain(first);
});

test("The browser finds no words of a PDF that was closed", async () => {
  await show("a", "pdf");
  const first = slot;
  await show("b");
  expect(closed).toContain(first);
  await show("a", "pdf");
  // The page, the PDF, b and the PDF again: a PDF is closed as soon as it is left, so coming back
  // costs a new opening.
  expect(opened).toBe(4);
});

test("A document that was closed comes back in another theme with its reader's place", async () => {
  const labels = {};
  const letter = { kind: "office", format: "docx", labels, mediaUrl: "/letter" } as const;
  const open = async (dark: boolean) => {
    // Counted from the present value, since this test does not wait for the first page to open.
    const before = opened;
    root.render(<NativeArtifactPreview name="" content={{ ...letter, dark }} />);
    await vi.waitFor(() => expect(opened).toBe(before + 1));
    return slot;
  };
  root.render(null);
  const first = await open(false);
  // A component picks its slot once, when it mounts. Taking it away first makes the dark render
  // look for the kept view.
  root.render(null);
  await isWithdrawn();
  // The shell only changes the theme of a slot that shows the same.
  expect(await open(true)).toBe(first);
  expect(closed).not.toContain(first);
});

test("Of the documents that are opened ahead, the last waits for whoever opens it", async () => {
  await isShown();
  const labels = {};
  const sheet = { kind: "office", format: "xlsx", labels, dark: false, mediaUrl: "/a" } as const;
  const other = { ...sheet, mediaUrl: "/b" };
  const bridge = window.orvane!.artifactView;
  openAhead(bridge, sheet);
  // The double notes the slot before openAhead returns, so it can be read without waiting.
  const passed = slot;
  openAhead(bridge, other);
  // Only one document is held ahead: opening the second gives up the first, which nobody came for.
  expect(closed).toContain(passed);
  place = null;
  root.render(<NativeArtifactPreview name="" key="other" content={other} />);
  await isShown();
  // Nor does it open anew for somebody who points at its file.
  openAhead(bridge, other);
  // The page, the first sheet and the other one make three. Neither showing the other nor asking
  // for it ahead again adds to that.
  expect(opened).toBe(3);
});

test("A viewer that has started in a calm moment shows the document that is opened next", async () => {
  await isShown();
  const labels = {};
  const sheet = { kind: "office", format: "xlsx", labels, dark: false, mediaUrl: "/c" } as const;
  const bridge = window.orvane!.artifactView;
  // Only these timers are faked; promises and resize observers keep working.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  prepareViewer(bridge, sheet);
  prepareViewer(bridge, { ...sheet, mediaUrl: "/d" });
  vi.advanceTimersByTime(2000);
  const [first] = waiting.keys();
  // Two requests in a row start a single viewer.
  expect(waiting.size).toBe(1);
  // The waiting viewer was prepared for a spreadsheet and still takes a text document, so the
  // format does not tie it.
  openAhead(bridge, { ...sheet, format: "docx" });
  expect(slot).toBe(first);

  // Another one starts for whoever goes on to the next document.
  vi.advanceTimersByTime(2000);
  const [second] = waiting.keys();
  expect(waiting.size).toBe(1);
  prepareViewer(bridge, sheet);
  vi.advanceTimersByTime(2000);
  // While a viewer waits, a further request neither starts another nor replaces it.
  expect([...waiting.keys()]).toEqual([second]);
  vi.useRealTimers();
  place = null;
  root.render(<NativeArtifactPreview name="" key="d" content={{ ...sheet, mediaUrl: "/d" }} />);
  await isShown();
  // The page, the docx and "/d" are the three openings, the last of them in the second viewer. The
  // first keeps its document and is not closed.
  expect([slot, opened]).toEqual([second, 3]);
  expect(closed).not.toContain(first);
});

test("Where no document is, the process of a viewer waits for it", async () => {
  await isShown();
  const labels = {};
  const sheet = { kind: "office", format: "xlsx", labels, dark: false, mediaUrl: "/e" } as const;
  const bridge = window.orvane!.artifactView;
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  prepareViewer(bridge, sheet);
  vi.advanceTimersByTime(2000);
  expect([...waiting.values()]).toEqual(["office"]);
  // A viewer that nobody needs for so long leaves only that.
  vi.advanceTimersByTime(5 * 60_000);
  const [process] = waiting.keys();
  expect([...waiting.values()]).toEqual(["empty"]);
  prepareViewer(bridge, sheet);
  vi.advanceTimersByTime(2000);
  // The waiting process turned into the viewer under the same slot, so the map still has one entry
  // and no second process was started.
  expect([...waiting]).toEqual([[process, "office"]]);
  vi.advanceTimersByTime(5 * 60_000);
  const [second] = waiting.keys();
  expect([...waiting.values()]).toEqual(["empty"]);
  prepareProcess(bridge);
  vi.advanceTimersByTime(2000);
  // A process is already waiting, so asking for one changes nothing.
  expect([...waiting.keys()]).toEqual([second]);
  vi.useRealTimers();
  place = null;
  root.render(<NativeArtifactPreview name="" key="e" content={sheet} />);
  await isShown();
  // Even without a prepared viewer, the document goes into the waiting process instead of a new
  // slot.
  expect(slot).toBe(second);
});

test("A document that could not be read is read anew when it is opened again", async () => {
  const ask = vi.spyOn(window, "fetch").mockRejectedValue(new Error("offline"));
  const nothing = () => undefined;
  const exits = {
    onOpenDefaultApp: nothing,
    onSaveAs: nothing,
    onRetry: nothing,
    onEscape: nothing,
  };
  const file = { url: "/plan.xlsx", name: "plan.xlsx" };
  const show = (key: number) =>
    root.render(
      <CoreProvider transport={new CoreDouble({}).bridge}>
        <WorkbenchStoreProvider>
          <DocumentPreview key={key} kind="office" {...{ file, ...exits }} />
        </WorkbenchStoreProvider>
      </CoreProvider>,
    );
  // A button in the container is the sign that the preview gave up and offers its exits.
  const isRefused = () => vi.waitFor(() => expect(container.querySelector("button")).toBeTruthy());
  await isShown();
  show(1);
  await isRefused();
  // It is opened while its size is asked for.
  root.render(null);
  show(2);
  // The page is the first opening and the failed attempts are the second and third: a failed
  // document is not taken from the kept ones.
  await vi.waitFor(() => expect(opened).toBe(3));
  await isRefused();
  // Makes a new Response for each call, because a body can be read only once.
  ask.mockImplementation(async () => new Response("x"));
  show(3);
  await vi.waitFor(() => expect(opened).toBeGreaterThan(3));
  await isShown();
  ask.mockRestore();
});

test("Of three documents read in turn, none makes room for the next", async () => {
  for (const name of ["x", "y", "z"]) await show(name);
  // Forgets the HTML page, which was closed when x took its place.
  closed.length = 0;
  for (const name of ["x", "y", "z", "x"]) await show(name);
  // One page and three documents were opened in the first round. In the second, the two documents
  // not on show are both kept, so nothing opens or closes.
  expect([opened, closed]).toEqual([4, []]);
});

test("Who points at a file has it opened ahead, unless it is open or large", async () => {
  const ask = vi.spyOn(window, "fetch").mockImplementation(async () => new Response("x"));
  const nothing = () => undefined;
  const exits = {
    onOpenDefaultApp: nothing,
    onSaveAs: nothing,
    onRetry: nothing,
    onEscape: nothing,
  };
  // The chips get this address as it is and the open preview gets its media form, so both must be
  // recognised as the same file.
  const urlOf = (name: string) => `/api/app/files/7?name=${name}`;
  const chip = (name: string, sizeBytes: number) => (
    <FileChip name={name} url={urlOf(name)} sizeBytes={sizeBytes} onOpen={nothing} />
  );
  await isShown();
  place = null;
  root.render(
    <>
      <div style={{ position: "fixed", top: 300 }}>
        {chip("plan.xlsx", 9)}
        {chip("huge.xlsx", 2 ** 25)}
        {chip("next.xlsx", 9)}
      </div>
      <DocumentPreview
        kind="office"
        file={{ url: toMediaUrl(urlOf("plan.xlsx")), name: "plan.xlsx" }}
        {...exits}
      />
    </>,
  );
  await isShown();
  // Drops the opening of plan.xlsx itself, so that only what hovering causes is left.
  files.length = 0;
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  // The file that should open comes last. Had plan.xlsx or huge.xlsx (2 ** 25 bytes, 32 MiB) been
  // opened too, the list would hold more than one address.
  for (const name of ["plan.xlsx", "huge.xlsx", "next.xlsx"]) {
    await page.getByRole("button", { name }).hover();
    vi.advanceTimersByTime(150);
  }
  vi.useRealTimers();
  await vi.waitFor(() => expect(files).toEqual([toMediaUrl(urlOf("next.xlsx"))]));
  ask.mockRestore();
});
