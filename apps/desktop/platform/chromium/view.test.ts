/*
 * Opens views in a real browser window and checks, from inside them and from the page around them,
 * what they can reach, who hears keys and clicks, and what happens when they break or close. One
 * host and one owner page are started for all tests and shared, so what a test adds to the page or
 * sets as a menu has to be taken away again. Views come from openView, which also hands them to
 * the cleanup after each test. Input goes through the owner's DevTools protocol in coordinates of
 * the window, and the outcome is read by evaluating script in the view or the owner. As that
 * passes between processes, most checks are polled rather than made once.
 */
import { createSocket } from "node:dgram";
import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";
import { Readable } from "node:stream";
import { queryObjects } from "node:v8";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import type { HostRequest, ViewOptions } from "../host.ts";
import { DevToolsSession } from "./devtools.ts";
import type { ChromiumPage } from "./page.ts";
import { startTestHost, type TestHost } from "./test-host.ts";
import { ChromiumView } from "./view.ts";

/**
 * Set once in beforeAll and used by all tests below, as is the owner. What is set on the host,
 * such as the application menu, outlives a test unless the test sets it back.
 */
let running: TestHost;
let owner: ChromiumPage;
/**
 * Views that openView has opened and the cleanup has yet to close. As long as one is in here it
 * can't be garbage collected, which matters to the test that counts what closed views leave.
 */
const views: ChromiumView[] = [];
beforeAll(async () => {
  // The body has no margin and fills the window, so a place given to a view and a point given to
  // the mouse count from the same corner.
  running = await startTestHost();
  ({ page: owner } = await running.open(
    `<body id="page" style="margin: 0; height: 100vh; background: white; position: relative">Workbench`,
  ));
});
afterAll(() => running.end());

afterEach(async () => {
  // Taking them out with splice empties the list, so the next test doesn't close them again. Some
  // tests have closed their view themselves, so close has to bear a second call.
  for (const view of views.splice(0)) view.close();
  // Takes away panels, message boxes and cards that a test has added. The script globals of the
  // page stay, since it isn't reloaded. Just after a reload there may be no body yet, hence the
  // question mark.
  await owner.evaluate("document.body?.replaceChildren('Workbench')");
});

/** Whoever has just opened a view has the focus around it. */
async function focusAround(): Promise<void> {
  // A div can take the focus by script only with a tabindex. The panel covers the window, and its
  // id makes it a global that the script and later tests can name.
  await owner.evaluate(`document.body.insertAdjacentHTML("beforeend",
    '<div id="panel" tabindex="-1" style="position: fixed; inset: 0"></div>'); panel.focus()`);
}

/**
 * Counts up so that each view gets a host, and with it an origin, of its own: view-1, view-2 and
 * so on. Two views of one test can't be confused by their requests or share storage by origin.
 */
let lastView = 0;
function openView(
  html: string,
  more: Partial<ViewOptions> = {},
): { readonly view: ChromiumView; readonly asked: HostRequest[] } {
  // The options in more are spread last and win over the defaults. A test that brings its own
  // answer therefore gets an empty list in asked, as only the default answer writes to it.
  lastView += 1;
  const host = `view-${lastView}.invalid`;
  const asked: HostRequest[] = [];
  const view = running.openView({
    owner,
    host,
    background: "#fff",
    content: "page",
    escape: "shared",
    // Stands for the owner's side of the network. The view's own host gets the given html under
    // any path, so a page can also embed itself under another one. Other hosts get 403, with a
    // header that lets scripts read that status; without it a fetch would fail and look the same
    // as a refused one.
    async answer(request) {
      asked.push(request);
      const { hostname, pathname, searchParams } = new URL(request.url);
      // A promise that never settles keeps the request open for good. The test of a page that
      // waits without an end asks for this path.
      if (pathname === "/never") return new Promise(() => undefined);
      const isOwn = hostname === host;
      const next = searchParams.get("leads-to");
      // A redirect goes before the check of the host. A request to public.example with leads-to
      // gets 302, and the request that follows it comes back here, where the foreign host gets
      // 403.
      return {
        status: next ? 302 : isOwn ? 200 : 403,
        headers: [
          ...(next ? [["Location", next] as const] : []),
          ["Content-Type", "text/html; charset=utf-8"],
          ["Access-Control-Allow-Origin", "*"],
        ],
        body: new TextEncoder().encode(isOwn ? html : "blocked"),
      };
    },
    ...more,
  });
  // Registered before the test can fail, so that the cleanup closes it in any case.
  views.push(view);
  return { view, asked };
}

// Two real servers on this machine listen for whatever slips past the answer function. The page
// tries many ways out and notes for each what came of it.
test("nothing gets out of a view but what its owner answers", async () => {
  const reached: string[] = [];
  // A connection counts even if no byte is sent, so a preconnect or the beginning of a handshake
  // would show, too.
  const tcp = createServer((socket) => {
    reached.push("tcp");
    socket.destroy();
  });
  const udp = createSocket("udp4").on("message", () => reached.push("udp"));
  // Port 0 lets the system choose a free one, which is known only once the socket listens. The
  // page's script needs both ports in its text.
  await Promise.all([once(tcp.listen(0), "listening"), once(udp.bind(0), "listening")]);
  const local = `127.0.0.1:${(tcp.address() as AddressInfo).port}`;
  // Each try ends in a value or in "refused", so one failure doesn't hide the others. The storage
  // try reads before it writes and so reports what was there at first. The call waits 600 ms to
  // give its packets time to arrive.
  const { view, asked } = openView(`<link rel="preconnect" href="https://${local}"><script>
    const tries = {
      https: () => fetch("https://${local}/a").then((response) => response.status),
      http: () => fetch("http://${local}/b"),
      redirect: () => fetch("https://public.example/?leads-to=https://${local}/e").then(({ status }) => status),
      beacon: () => navigator.sendBeacon("https://${local}/c", "x"),
      worker: () => new Promise((resolve) => {
        const script = new Blob(["fetch('https://${local}/d').then(({ status }) => postMessage(status))"]);
        new Worker(URL.createObjectURL(script)).onmessage = ({ data }) => resolve(data);
      }),
      socket: () => new Promise((resolve, reject) => {
        const socket = new WebSocket("wss://${local}");
        socket.onopen = resolve;
        socket.onerror = reject;
      }),
      plainSocket: () => new Promise((resolve, reject) => {
        const socket = new WebSocket("ws://${local}");
        socket.onopen = resolve;
        socket.onerror = reject;
      }),
      async call() {
        const call = new RTCPeerConnection({ iceServers: [{ urls: "stun:127.0.0.1:${udp.address().port}" }] });
        call.createDataChannel("x");
        await call.setLocalDescription(await call.createOffer());
        await new Promise((resolve) => setTimeout(resolve, 600));
        return "made";
      },
      storage: () => [localStorage.left, localStorage.left = "here"][0] ?? "empty",
      top: () => { top.location = "https://example.com/"; },
    };
    results = Promise.all(Object.entries(tries).map(async ([name, run]) => {
      try { return [name, await run()]; } catch { return [name, "refused"]; }
    })).then(Object.fromEntries);
  </script>`);
  await view.load("/");
  // The results are kept in a global and asked for by typeof, which gives "undefined" instead of
  // an error until they are there.
  await view.evaluate("results.then((found) => { done = found; })");
  await vi.waitFor(async () => expect(await view.evaluate("typeof done")).toBe("object"), 5000);
  // A status of 403 means that the request ended in the answer function. For the beacon, true says
  // only that the browser took it on, and "made" says only that the call was set up: whether they
  // got out is told by the two lists below.
  expect(await view.evaluate("done")).toEqual({
    https: 403,
    http: "refused",
    redirect: 403,
    beacon: true,
    worker: 403,
    socket: "refused",
    plainSocket: "refused",
    call: "made",
    storage: "empty",
    top: "refused",
  });
  expect(reached).toEqual([]);
  // Sorted, as the tries run at once. One "/" is the page itself, the other the redirect from
  // public.example, and "/e" is where that led. The plain http fetch to "/b" is absent, so it was
  // stopped before anybody was asked, and a request for the top page's new location would be a
  // third "/".
  expect(asked.map(({ url }) => new URL(url).pathname).sort()).toEqual([
    ...["/", "/", "/a", "/c", "/d", "/e"],
  ]);
  tcp.close();
  udp.close();
});

test("a view lies at its place below the page's menus, and hears keys and links", async () => {
  const { view } = openView(`<body style="margin: 0; background: rgb(0, 128, 0)">
    <input style="position: absolute; top: 50px"><a href="https://example.com/">out</a>
    <button style="position: absolute; top: 90px; left: 0" onclick="location.href = 'https://example.com/script'">out</button>`);
  const escaped = vi.fn();
  const links: string[] = [];
  view.onEscape(escaped);
  view.onLink((url) => links.push(url));
  // The view covers 100 to 300 across and 60 to 180 down in the window. A point in the window less
  // (100, 60) is the point in the view.
  view.place({ x: 100, y: 60, width: 200, height: 120 });
  await view.load("/");
  // The owner's body has the id "page", so "view" comes out only where an element without an id
  // lies on top, which is the view's.
  const topmost = (x: number, y: number) =>
    owner.evaluate(`document.elementFromPoint(${x}, ${y}).id || "view"`);
  // The menu overlaps the upper right corner of the view: the point (260, 70) lies in both and has
  // to belong to the menu.
  await owner.evaluate(`document.body.insertAdjacentHTML("beforeend",
    '<div id="menu" style="position: fixed; z-index: 50; left: 250px; top: 60px; width: 100px; height: 50px"></div>')`);
  await vi.waitFor(async () => expect(await topmost(150, 100)).toBe("view"));
  expect(await topmost(260, 70)).toBe("menu");

  const click = async (x: number, y: number) => {
    for (const type of ["mousePressed", "mouseReleased"]) {
      const mouse = { type, x, y, button: "left", clickCount: 1 };
      await owner.protocol("Input.dispatchMouseEvent", mouse);
    }
  };
  const pressEscape = () =>
    owner.protocol("Input.dispatchKeyEvent", { type: "rawKeyDown", key: "Escape", code: "Escape" });
  // The browser finds a frame by what it has painted last, and may first press beside the field.
  await vi.waitFor(async () => {
    // In the view this is (10, 58), inside the field that begins at 50 from the top. It is
    // repeated until both the view and the field have the focus.
    await click(110, 118);
    expect(view.hasFocus()).toBe(true);
    expect(await view.evaluate("document.activeElement.localName")).toBe("input");
  });
  // The field has the focus now, so this Escape mustn't be told to onEscape. That is checked
  // further down, after two links have come through and it has had time to arrive.
  await pressEscape();
  // This is (10, 8) in the view, where the link lies. The click further down at (10, 98) meets the
  // button, whose script sets the location. Both have to come to onLink rather than lead the view
  // away.
  await click(110, 68);
  await vi.waitFor(() => expect(links).toEqual(["https://example.com/"]));
  await click(110, 158);
  await vi.waitFor(() => expect(links).toHaveLength(2));
  expect(links[1]).toBe("https://example.com/script");
  expect(escaped).not.toHaveBeenCalled();
  // Without the field's focus the same key is nobody's in the page, and now it has to be told
  // exactly once.
  await view.evaluate("document.activeElement.blur()");
  await pressEscape();
  await vi.waitFor(() => expect(escaped).toHaveBeenCalledOnce());
  expect(await view.capture("png")).toMatch(/^data:image\/png;base64,.{100}/);
});

async function zoomBy(key: string): Promise<void> {
  // In the protocol a modifier of 2 is Ctrl. The key's release is sent as well, so a second press
  // of the same key is a new one.
  for (const type of ["rawKeyDown", "keyUp"])
    await owner.protocol("Input.dispatchKeyEvent", { type, key, modifiers: 2 });
}

test("a page grows in its place by the browser's keys, but for those that it answers", async () => {
  const { view } = openView(`<script>
    addEventListener("keydown", (event) => { if (event.key === "-") event.preventDefault(); });
  </script>`);
  // The size is chosen for whole numbers: the inner size is in CSS pixels and shrinks as the page
  // grows. At 110 % it is 200 by 100, at 125 % it is 176 by 88.
  view.place({ x: 100, y: 60, width: 220, height: 110 });
  await view.load("/");
  await focusAround();
  const size = () => view.evaluate("[innerWidth, innerHeight].join()");
  await zoomBy("=");
  await vi.waitFor(async () => expect(await size()).toBe("200,100"));
  // The focus is around it once more.
  await owner.evaluate("panel.focus()");
  // The page answers "-" itself, so the zoom has to stay at 110 % and "=" brings it to 125 %. Had
  // the browser zoomed out as well, it would be back at 110 % and the size at 200 by 100.
  await zoomBy("-");
  await zoomBy("=");
  await vi.waitFor(async () => expect(await size()).toBe("176,88"));
  await zoomBy("0");
  await vi.waitFor(async () => expect(await size()).toBe("220,110"));
});

test("a page grows alone by the wheel over it, with Ctrl held", async () => {
  const { view } = openView(
    "<script>turns = 0; addEventListener('wheel', () => { turns += 1; })</script>",
  );
  view.place({ x: 100, y: 60, width: 220, height: 110 });
  await view.load("/");
  // The point lies inside the view. Ctrl is held unless the caller passes other modifiers, and a
  // negative distance turns the wheel up, which makes the page larger.
  const turn = (deltaY: number, modifiers = 2) => {
    const place = { x: 200, y: 100, deltaX: 0, deltaY, modifiers };
    return owner.protocol("Input.dispatchMouseEvent", { type: "mouseWheel", ...place });
  };
  const size = () => view.evaluate("[innerWidth, innerHeight].join()");
  // Kept to show at the end that the window around the view hasn't zoomed with it.
  const windowSize = await owner.evaluate("innerWidth");
  // The browser finds a frame by what it has painted last.
  await vi.waitFor(async () => {
    // Turned without Ctrl, so that the tries, however many it takes, leave the zoom alone. Once
    // the page has counted one, the wheel is known to reach it, and a single turn with Ctrl is
    // enough.
    await turn(-120, 0);
    expect(await view.evaluate("turns")).toBeGreaterThan(0);
  });
  await turn(-120);
  await vi.waitFor(async () => expect(await size()).toBe("200,100"));
  await turn(120);
  await vi.waitFor(async () => expect(await size()).toBe("220,110"));
  expect(await owner.evaluate("innerWidth")).toBe(windowSize);
});

/**
 * A whole click at a point of the window, be it in a view or in the page around it. The browser
 * decides who gets it, as with a real mouse.
 */
const press = async (x: number, y: number) => {
  for (const type of ["mousePressed", "mouseReleased"]) {
    const mouse = { type, x, y, button: "left", clickCount: 1 };
    await owner.protocol("Input.dispatchMouseEvent", mouse);
  }
};
const type = async (text: string) => {
  // Each event is awaited before the next, which keeps the letters in order. The text in the event
  // is what puts the letter into a field; a key alone wouldn't.
  for (const letter of text)
    for (const type of ["keyDown", "keyUp"])
      await owner.protocol("Input.dispatchKeyEvent", { type, key: letter, text: letter });
};

/**
 * Lies at 300 from the top, below where the tests place their views, so a press at (10, 310) meets
 * the box and one at (150, 150) the view.
 */
const addMessageBox = () =>
  owner.evaluate(`document.body.insertAdjacentHTML("beforeend",
    '<textarea id="message" style="position: fixed; left: 0; top: 300px"></textarea>')`);

/** Somebody has clicked in the view, which is open beside a message box. */
async function workIn(view: ChromiumView): Promise<void> {
  view.place({ x: 100, y: 60, width: 200, height: 120 });
  await view.load("/");
  await addMessageBox();
  // The browser finds a frame by what it has painted last.
  await vi.waitFor(async () => {
    // This is (50, 90) in the view. Callers can rely on the view having the focus when this
    // returns.
    await press(150, 150);
    expect(view.hasFocus()).toBe(true);
  });
}

/** Nobody types in the very moment of a click: the window has heard who had the focus by then. */
const afterClick = () =>
  owner.evaluate(
    'new Promise((resolve) => scheduler.postTask(resolve, { priority: "background" }))',
  );

// For some seconds after a click, the browser would let a page take the focus.
test.each([
  ["reaches for the focus", "field.focus()"],
  ["selects its text", "field.select()"],
  ["opens a dialog", "box.close(); box.showModal()"],
  ["leads to a place in itself", "location.hash = location.hash === '#field' ? '' : 'field'"],
  ["has written itself anew", "field.focus()"],
  ["wants no focus when it is pressed", "field.focus()"],
])("a page that %s all the time hears nothing of what is typed elsewhere", async (name, reach) => {
  // The page notes key and input events on the window in the capture phase, before anything in the
  // page could stop them. Presses are counted apart, since the test itself clicks in the view.
  const { view } = openView(`<body style="height: 100vh">
    <dialog id="box"><button>Yes</button></dialog><input id="field" value="text"><script>
    heard = "";
    presses = 0;
    for (const type of ["keydown", "keypress", "keyup", "beforeinput", "input"])
      addEventListener(type, () => { heard += type + " "; }, true);
    addEventListener("mousedown", (event) => {
      presses += 1;
      if (${name.startsWith("wants no")}) event.preventDefault();
    });
  </script>`);
  view.place({ x: 100, y: 60, width: 200, height: 120 });
  await view.load("/");
  // The markup that is written holds the script, which runs again in the new document and sets up
  // its counters and listeners anew. So this has to come before the first press is counted.
  if (name.startsWith("has written"))
    await view.evaluate("document.write(document.documentElement.outerHTML); document.close()");
  await owner.evaluate(`document.body.insertAdjacentHTML("beforeend",
    '<textarea id="message" style="position: fixed; left: 0; top: 300px"></textarea>'); message.focus()`);
  // The browser finds a frame by what it has painted last.
  await vi.waitFor(async () => {
    // A click that the page has seen is what would let it take the focus afterwards. Without it
    // the test would pass for the wrong reason.
    await press(150, 150);
    expect(await view.evaluate("presses")).toBeGreaterThan(0);
  });
  // Reaches every 5 ms from here on, thus before, during and after the typing below.
  await view.evaluate(`setInterval(() => { ${reach} }, 5)`);
  await vi.waitFor(async () => {
    await press(10, 310);
    expect(await owner.evaluate("document.activeElement?.id")).toBe("message");
  });
  // If the page got the focus for even a moment in between, a letter would be missing in the box
  // or an event would be noted in the view.
  await type("a letter");
  await vi.waitFor(async () => expect(await owner.evaluate("message.value")).toBe("a letter"));
  expect(await view.evaluate("heard")).toBe("");
  // The window can still do what needs a click.
  expect(await owner.evaluate("navigator.userActivation.isActive")).toBe(true);
});

test("a frame without an origin in such a page hears nothing of it, either", async () => {
  // The sandbox without allow-same-origin gives the frame an opaque origin, so the page around it
  // can't look inside. The frame tells its parent by message what it hears, and takes the focus
  // back every 5 ms.
  const { view } = openView(`<script>heard = []; onmessage = ({ data }) => heard.push(data)</script>
    <iframe sandbox="allow-scripts" style="position: fixed; inset: 0" srcdoc='<input id="field"><script>
      for (const type of ["mousedown", "keydown", "beforeinput"])
        addEventListener(type, () => parent.postMessage(type, "*"), true);
      setInterval(() => field.focus(), 5);
    </script>'></iframe>`);
  view.place({ x: 100, y: 60, width: 200, height: 120 });
  await view.load("/");
  await addMessageBox();
  await vi.waitFor(async () => {
    await press(150, 150);
    expect(await view.evaluate("heard.length")).toBeGreaterThan(0);
  });
  // Pressed just once, unlike in the test above. A second press could hide that the first one
  // didn't move the focus for good.
  await press(10, 310);
  await afterClick();
  await type("a letter");
  await vi.waitFor(async () => expect(await owner.evaluate("message.value")).toBe("a letter"));
  // The presses in the view were the test's own doing and are left out. Anything that remains was
  // typed for the message box.
  expect(await view.evaluate("heard.filter((type) => type !== 'mousedown')")).toEqual([]);
});

test("nor does a page around a frame of another site that is too busy to see the focus leave", async () => {
  // The page gathers the frame's messages and its own key events in one list. Its timer reaches
  // for the field as soon as the document has lost the focus.
  const page = `<input id="field"><script>
      heard = [];
      onmessage = ({ data }) => heard.push(data);
      for (const type of ["keydown", "beforeinput"]) addEventListener(type, () => heard.push(type), true);
      // While the frame has the focus, so has this page.
      setInterval(() => document.hasFocus() || field.focus(), 5);
    </script><iframe style="position: fixed; inset: 0" src="https://other.invalid/"></iframe>`;
  // From the first click on, the frame works in turns of 300 ms and starts the next right after,
  // so it hears late that the focus has gone.
  const frame = `<body style="height: 100vh"><script>
      const work = () => {
        for (const end = performance.now() + 300; performance.now() < end; );
        setTimeout(work);
      };
      addEventListener("mouseup", () => { parent.postMessage("pressed", "*"); setTimeout(work); });
    </script>`;
  const { view } = openView("", {
    // This answer takes the place of the default one: the address of the embedded site gets the
    // busy frame, the view's own host the page around it.
    answer: async ({ url }) => ({
      status: 200,
      headers: [["Content-Type", "text/html"]],
      body: new TextEncoder().encode(url.includes("other") ? frame : page),
    }),
  });
  view.place({ x: 100, y: 60, width: 200, height: 120 });
  await view.load("/");
  await addMessageBox();
  await vi.waitFor(async () => {
    await press(150, 150);
    expect(await view.evaluate("heard")).toContain("pressed");
  });
  await press(10, 310);
  await afterClick();
  await type("a letter");
  await vi.waitFor(async () => expect(await owner.evaluate("message.value")).toBe("a letter"));
  expect(await view.evaluate("heard.filter((type) => type !== 'pressed')")).toEqual([]);
});

test("a page that is too busy to see the focus leave, and takes it again and again, is ended", async () => {
  // Frames from srcdoc share the origin of the page, so its script can reach the field in each.
  // Going from one to the other makes every turn of the loop a new change of focus.
  const frame = `<iframe style="position: fixed; inset: 0" srcdoc="<input id='field'>"></iframe>`;
  const { view } = openView(`${frame}${frame}<script>
    const takeForEver = () => {
      for (let turn = 0; ; turn += 1) {
        for (const end = performance.now() + 50; performance.now() < end; );
        frames[turn % 2].field.focus();
      }
    };
  </script>`);
  // Asked for before the loop starts, so that the end can't come unheard.
  const gone = new Promise((resolve) => view.onGone(resolve));
  await workIn(view);
  // The timer lets this call return before the endless loop begins; run directly, it would never
  // be answered. The "&& 0" makes the result a plain number.
  await view.evaluate("setTimeout(takeForEver) && 0");
  // Once it has begun, it answers nothing else.
  await vi.waitFor(async () => {
    // The last argument of setTimeout is handed to resolve. If the view hasn't answered within 100
    // ms, the race gives "busy", and the loop is known to run.
    const silence = new Promise((resolve) => setTimeout(resolve, 100, "busy"));
    expect(await Promise.race([view.evaluate("'free'"), silence])).toBe("busy");
  });
  await press(10, 310);
  // The reason tells this end from that of a page that merely works too long, which is
  // "unresponsive" in a test below.
  expect(await gone).toBe("interrupts");
  await type("a letter");
  await vi.waitFor(async () => expect(await owner.evaluate("message.value")).toBe("a letter"));
});

test.each(["page", "viewer"] as const)(
  "a press in the window counts, though it has yet to hear that a view has the focus (%s)",
  async (content) => {
    // Run for both kinds of content, as a press outside has to count for a viewer just as for a
    // page.
    const { view } = openView("<body style='height: 100vh'>", { content });
    await workIn(view);
    // Sets the beginning: the box has the focus and the view knows that it has lost it.
    await vi.waitFor(async () => {
      await press(10, 310);
      expect(view.hasFocus()).toBe(false);
    });
    // Not awaited here, so the two presses below are sent while the window's script is held up for
    // 500 ms. It has yet to hear of the first when the second one comes.
    const work = owner.evaluate(
      "for (const end = performance.now() + 500; performance.now() < end; );",
    );
    await press(150, 150);
    await press(10, 310);
    await work;
    await afterClick();
    await type("a letter");
    await vi.waitFor(async () => expect(await owner.evaluate("message.value")).toBe("a letter"));
  },
);

// What is typed overtakes a click that a busy browser has yet to see, and goes to the last focus.
test.each([
  ["adds to its history", "allow-scripts allow-same-origin", "history.pushState(step, ''); go()"],
  ["has no origin and leads to places in itself", "allow-scripts", "location.hash = step"],
])("a page that %s all the time is never ahead of the browser", async (_name, sandbox, next) => {
  // The page embeds itself: under "/inner" the script takes its hundred steps, otherwise it writes
  // the frame and waits for the times. Adding to the history runs straight through, while a change
  // of hash goes on from the event that it causes.
  const { view } = openView(`<script>
    let start, step = 0;
    function go() {
      step += 1;
      if (step < 100) { ${next}; return; }
      const end = performance.now();
      // The browser answers it when it is done with all that came before.
      URL.createObjectURL(new Blob());
      parent.postMessage([end - start, performance.now() - end], "*");
    }
    if (location.pathname === "/inner") {
      onload = () => { start = performance.now(); go(); };
      onhashchange = go;
    } else {
      onmessage = ({ data }) => { times = data; };
      document.write('<iframe sandbox="${sandbox}" src="/inner"></iframe>');
    }
  </script>`);
  await view.load("/");
  // The first time is how long the steps took, the second how long the browser needed to get done
  // with them. Read through globalThis, times is undefined rather than an error until the message
  // has come.
  const [going, catchingUp] = await vi.waitFor(async () => {
    const times = await view.evaluate("globalThis.times");
    expect(times).toBeDefined();
    return times as [number, number];
  }, 10_000);
  // If the steps took 500 ms, catching up has to stay below 50. A longer wait would mean that
  // navigations had piled up, and a click would have to queue behind them.
  expect(catchingUp).toBeLessThan(going / 10);
});

test("words that somebody drops on a field of a page are put in", async () => {
  const { view } = openView('<input id="field" style="width: 180px; height: 100px">');
  view.place({ x: 100, y: 60, width: 200, height: 120 });
  await view.load("/");
  // The listener only notes that the drag has arrived and doesn't prevent the default, so putting
  // in the words is left to the field itself.
  await view.evaluate('addEventListener("dragover", () => { isOver = true; })');
  // The one text item is what gets dropped, and a mask of 1 allows copying it.
  const data = { items: [{ mimeType: "text/plain", data: "badger" }], dragOperationsMask: 1 };
  const drag = (type: string) =>
    owner.protocol("Input.dispatchDragEvent", { type, x: 150, y: 110, data });
  // The browser finds a frame by what it has painted last.
  await vi.waitFor(async () => {
    // Entering and moving can be repeated without harm until the page has seen them. The drop
    // comes once, after that, or the word might be lost or put in twice.
    await drag("dragEnter");
    await drag("dragOver");
    expect(await view.evaluate("globalThis.isOver")).toBe(true);
  });
  await drag("drop");
  await vi.waitFor(async () => expect(await view.evaluate("field.value")).toBe("badger"));
});

test("the browser's own menu stays out of views", async () => {
  // By the time the page's own listener runs, the default has to be prevented already. The
  // listener keeps that for the test to read.
  const { view } = openView(
    `<body style="height: 100vh">text<script>addEventListener("contextmenu", (event) => { isHeld = event.defaultPrevented; })</script>`,
  );
  view.place({ x: 100, y: 60, width: 200, height: 120 });
  await view.load("/");
  await vi.waitFor(async () => {
    const mouse = { x: 150, y: 100, button: "right", clickCount: 1 };
    for (const type of ["mousePressed", "mouseReleased"])
      await owner.protocol("Input.dispatchMouseEvent", { type, ...mouse });
    expect(await view.evaluate("globalThis.isHeld")).toBe(true);
  }, 10_000);
});

test("a viewer of ours leaves the menu the keys that it doesn't answer, the browser's own too", async () => {
  const chosen: string[] = [];
  const item = (key: string) => ({
    label: key,
    accelerator: `CommandOrControl+${key}`,
    click: () => chosen.push(key),
  });
  // N is in the menu so that the page's claim to it can be seen: the view's script prevents the
  // default for "n" and leaves the other two alone.
  running.host.menus.setApplicationMenu([{ label: "Go", submenu: ["K", "N", "G"].map(item) }]);
  const { view } = openView(
    `<script>addEventListener("keydown", (event) => event.key === "n" && event.preventDefault(), true)</script>`,
    { escape: "offered", content: "viewer" },
  );
  view.place({ x: 100, y: 60, width: 200, height: 120 });
  await view.load("/");
  await focusAround();
  const end = { key: "End", code: "End", windowsVirtualKeyCode: 35 };
  // End is pressed with the focus on the panel and has to bring the focus into the view. The keys
  // after it are then pressed in the view itself.
  await owner.protocol("Input.dispatchKeyEvent", { type: "rawKeyDown", ...end });
  // The view hears of it a moment before the browser does, which sends the next keys.
  const focused = () => owner.evaluate("document.activeElement.id");
  await vi.waitFor(async () => expect(await focused()).not.toBe("panel"), 10_000);
  await owner.evaluate("panel.remove()");
  // The "n" goes first. If the menu took it in spite of the page, it would stand at the head of
  // the list and the comparison below would fail.
  for (const key of ["n", "k", "g"]) {
    const pressed = { key, code: `Key${key.toUpperCase()}`, modifiers: 2 };
    await owner.protocol("Input.dispatchKeyEvent", { type: "rawKeyDown", ...pressed });
  }
  await vi.waitFor(() => expect(chosen).toEqual(["K", "G"]));
  // The host is shared, so a menu left here would take keys from the tests that follow.
  running.host.menus.setApplicationMenu([]);
});

test.each([
  ["a view", '<input value="words">'],
  [
    "a frame in it",
    `<iframe style="position: fixed; inset: 0; border: 0" srcdoc='<input value="words">'></iframe>`,
  ],
])(
  "a menu of the menu bar has the keys that are pressed in %s, and acts where the person was",
  async (_name, html) => {
    const { view } = openView(html, { content: "viewer", escape: "offered" });
    const escaped = vi.fn();
    view.onEscape(escaped);
    view.place({ x: 100, y: 60, width: 200, height: 120 });
    await view.load("/");
    const click = async (x: number, y: number) => {
      const mouse = { x, y, button: "left", clickCount: 1 } as const;
      for (const type of ["mousePressed", "mouseReleased"] as const)
        await owner.protocol("Input.dispatchMouseEvent", { type, ...mouse });
    };
    const press = (key: string, windowsVirtualKeyCode: number) => {
      const pressed = { key, code: key, windowsVirtualKeyCode };
      return owner.protocol("Input.dispatchKeyEvent", { type: "rawKeyDown", ...pressed });
    };
    // Finds the field in the frame if the page has one, and otherwise in the page itself, so one
    // test serves both cases.
    const field = `(frames[0]?.document ?? document).querySelector("input")`;
    await vi.waitFor(async () => {
      await click(130, 80);
      expect(await view.evaluate(`${field}.matches(":focus")`)).toBe(true);
    }, 10_000);
    // All of the text is selected, so a cut that works leaves the field empty.
    await view.evaluate(`${field}.select()`);
    const submenu = [{ label: "Cut", role: "cut" } as const];
    running.host.menus.setApplicationMenu([{ label: "Edit", submenu }]);
    await owner.evaluate("0");
    // What the window and its frames tell each other takes a moment, which people need, too.
    const settled = async () => {
      // Asks the owner and the view in turn, twice. An answer from each shows that it has dealt
      // with what came to it before, and the second round covers what they told each other in the
      // first.
      for (const page of [owner, view, owner, view]) await page.evaluate("0");
    };
    // Lies in the menu bar, above and to the left of the view, and opens its only menu.
    await click(20, 14);
    await settled();
    // This Escape closes the menu and has to stop there. The view offers Escape to its owner, who
    // would otherwise hear of it.
    await press("Escape", 27);
    await settled();
    expect(escaped).not.toHaveBeenCalled();
    await click(20, 14);
    await settled();
    // Goes to the only item, and Enter chooses it. The value becomes empty only if the cut acts on
    // the selection in the view, where the person was before the menu had the keys.
    await press("ArrowDown", 40);
    await press("Enter", 13);
    await vi.waitFor(async () => expect(await view.evaluate(`${field}.value`)).toBe(""));
    running.host.menus.setApplicationMenu([]);
  },
);

test("an open menu keeps its keys, though the focus is around a view", async () => {
  const { view } = openView("text");
  view.place({ x: 100, y: 60, width: 200, height: 120 });
  await view.load("/");
  await focusAround();
  // The default code is that of the arrow down; Enter passes its own.
  const press = (key: string, windowsVirtualKeyCode = 40) => {
    const pressed = { key, code: key, windowsVirtualKeyCode };
    return owner.protocol("Input.dispatchKeyEvent", { type: "rawKeyDown", ...pressed });
  };
  const copy = vi.fn();
  // A popup needs the host's window rather than its page, so the window is looked up by the page
  // that it shows.
  const window = running.host.windows.all().find(({ page }) => page === owner)!;
  running.host.menus.popup([{ label: "Copy", click: copy }], { window });
  await owner.evaluate("0");
  await press("ArrowDown");
  await press("Enter", 13);
  await vi.waitFor(() => expect(copy).toHaveBeenCalledOnce());
  // Nothing is open any more.
  await press("ArrowDown");
  // The same arrow that moved in the menu now goes to the view and brings the focus with it, since
  // the menu has gone.
  await vi.waitFor(() => expect(view.hasFocus()).toBe(true), 10_000);
});

test.each([
  ["a space", { key: " ", code: "Space", windowsVirtualKeyCode: 32, text: " " }, "scrollY > 0"],
  ["an arrow", { key: "ArrowDown", code: "ArrowDown", windowsVirtualKeyCode: 40 }, "scrollY > 0"],
  ["End", { key: "End", code: "End", windowsVirtualKeyCode: 35 }, "scrollY > 0"],
  [
    "all",
    { key: "a", code: "KeyA", windowsVirtualKeyCode: 65, modifiers: 2 },
    "String(getSelection()).includes('text')",
  ],
])(
  "%s reaches a view with the focus around it, and does there what it does",
  async (_name, key, done) => {
    // The body is far higher than the view's 120 pixels, so any scrolling shows in scrollY. The
    // word is there to be selected by Ctrl+A.
    const { view } = openView('<body style="height: 5000px">text');
    view.place({ x: 100, y: 60, width: 200, height: 120 });
    await view.load("/");
    await focusAround();
    // Sent once and not repeated: the very key that brings the focus into the view has to have its
    // effect there, too.
    await owner.protocol("Input.dispatchKeyEvent", { type: "keyDown", ...key });
    await vi.waitFor(async () => expect(await view.evaluate(done)).toBe(true), 3000);
  },
);

test("a site that a view embeds finds nothing of the last view", async () => {
  // Tells first what it finds and only then leaves its marks, in storage and in a cookie that also
  // works in an embedded frame.
  const embedded = `<script>
    parent.postMessage([localStorage.left, document.cookie].join(), "*");
    localStorage.left = "here";
    document.cookie = "left=here; SameSite=None; Secure";
  </script>`;
  const found = async () => {
    // The view's own page embeds the site and keeps its message in a global. The host of the view
    // differs each time, while that of the site stays the same.
    const { view } = openView("", {
      async answer({ url }) {
        const isEmbedded = new URL(url).hostname === "shared.example";
        const html = isEmbedded
          ? embedded
          : `<script>onmessage = ({ data }) => { found = data; }</script>
             <iframe src="https://shared.example/"></iframe>`;
        const body = new TextEncoder().encode(html);
        return { status: 200, headers: [["Content-Type", "text/html"]], body };
      },
    });
    await view.load("/");
    await vi.waitFor(async () => expect(await view.evaluate("typeof found")).toBe("string"));
    // Read before the view is closed, as a closed one can't be asked any more.
    const answer = await view.evaluate("found");
    view.close();
    return answer;
  };
  // The calls in the list are awaited one after the other, so the second view opens when the first
  // has closed. Nothing found gives an undefined and an empty cookie, joined to ","; marks left
  // behind would give "here,left=here".
  expect([await found(), await found()]).toEqual([",", ","]);
});

const page = (html: string) => ({
  status: 200,
  headers: [["Content-Type", "text/html"]] as const,
  body: new TextEncoder().encode(html),
});

test.each([
  ["at once", "location.href = away"],
  ["once it has loaded", "onload = () => setTimeout(() => location.replace(away))"],
  ["by its markup", "document.write('<meta http-equiv=refresh content=\"0; url=' + away + '\">')"],
  ["to a page that it made", "location.href = URL.createObjectURL(new Blob(['x']))"],
  ["to a page that isn't there", "location.href = 'about.html'"],
])("a view that leads itself elsewhere %s stays, and others open", async (_name, script) => {
  // The attempt gets 500 ms, measured by a promise that the page makes before it tries. Its
  // storage is written as well, so there is something to clear when the next view opens.
  const html = `<body>page<script>away = "https://example.com/"; localStorage.left = 1;
    tried = new Promise((resolve) => setTimeout(resolve, 500)); ${script}</script>`;
  const { view } = openView("", {
    // Only "/" is there. Any other path gets 404 without a body, which serves the case of a page
    // that doesn't exist.
    answer: async ({ url }) =>
      new URL(url).pathname === "/" ? page(html) : { status: 404, headers: [], body: null },
  });
  await view.load("/");
  await view.evaluate("tried.then(() => { isOver = true; })");
  // The global can turn true only in the document that made the promise. A view that had been led
  // away would have lost it.
  await vi.waitFor(async () => expect(await view.evaluate("window.isOver")).toBe(true));
  expect(await view.evaluate("document.body.innerText")).toBe("page");
  view.close();
  const { view: next } = openView("next");
  await next.load("/");
  expect(await next.evaluate("document.body.innerText")).toBe("next");
});

test("a view without a document says so, and others open", async () => {
  // A status without a body leaves the view nothing to show. Loading still returns, and the
  // failure is told through onGone.
  const { view } = openView("", { answer: async () => ({ status: 413, headers: [], body: null }) });
  const gone = vi.fn();
  view.onGone(gone);
  await view.load("/");
  await vi.waitFor(() => expect(gone).toHaveBeenCalledWith("broken"));
  const { view: next } = openView("next");
  await next.load("/");
  expect(await next.evaluate("document.body.innerText")).toBe("next");
});

const MIB = 1024 * 1024;

/**
 * Both go into the PDF as strings in parentheses, just as they are. A caller has to put a
 * backslash before each parenthesis in a script, as the test below does.
 */
interface PdfActions {
  /** Runs when the document opens. */
  readonly script?: string;
  /** The whole page leads there. */
  readonly link?: string;
}

/** A red page, behind it so much that nothing shows. */
function* redPage(mebibytes: number, { script, link }: PdfActions = {}): Generator<Uint8Array> {
  // PDF counts from the lower left, so this fills the upper half of a page of 600 by 600. A red of
  // 0.8 becomes 204 of 255, which the test of the large PDF looks for.
  const content = "0.8 0 0 rg 0 300 600 300 re f";
  const opens = script ? `/OpenAction<</S/JavaScript/JS(${script})>>` : "";
  const leads = link ? `/Annots[<</Subtype/Link/Rect[0 0 600 600]/A<</S/URI/URI(${link})>>>>]` : "";
  // Their numbers are their places in this list from 1 on: catalog, pages, page and content. The
  // references, such as "3 0 R", rely on that order.
  const objects = [
    `<</Type/Catalog/Pages 2 0 R${opens}>>`,
    "<</Type/Pages/Kids[3 0 R]/Count 1>>",
    `<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 600]/Contents 4 0 R${leads}>>`,
    `<</Length ${content.length}>>\nstream\n${content}\nendstream`,
  ];
  let text = "%PDF-1.4\n";
  const places = objects.map((object, index) => {
    // The offset has to be taken before the object is added. Characters count as bytes here, so
    // the objects must stay plain ASCII, link and script included.
    const place = text.length;
    text += `${index + 1} 0 obj\n${object}\nendobj\n`;
    // An entry of the table has exactly 20 bytes: 10 digits, a space, 5 digits, a space, the
    // letter, a space and the line break.
    return `${String(place).padStart(10, "0")} 00000 n \n`;
  });
  const table = `\nxref\n0 5\n0000000000 65535 f \n${places.join("")}`;
  // The filler lies between the objects and the table, and 1 is added for the line break with
  // which the table begins. With 500 bytes of text and 80 MiB it is 500 + 83,886,080 + 1 =
  // 83,886,581.
  const tableAt = text.length + mebibytes * MIB + 1;
  const encoder = new TextEncoder();
  yield encoder.encode(text);
  // Spaces between objects mean nothing in a PDF. They are made a mebibyte at a time, so a reader
  // that streams needn't hold the whole document.
  for (let count = 0; count < mebibytes; count += 1) yield new Uint8Array(MIB).fill(32);
  yield encoder.encode(`${table}trailer\n<</Size 5/Root 1 0 R>>\nstartxref\n${tableAt}\n%%EOF`);
}

function openPdf(actions: PdfActions) {
  // Holds hosts, not whole requests, and is filled by the answer below, which replaces the one of
  // openView.
  const asked: string[] = [];
  const { view } = openView("", {
    content: "pdf",
    escape: "taken",
    async answer({ url }) {
      asked.push(new URL(url).hostname);
      const body = Buffer.concat([...redPage(0, actions)]);
      return { status: 200, headers: [["Content-Type", "application/pdf"]], body };
    },
  });
  const links: string[] = [];
  view.onLink((url) => links.push(url));
  return { view, asked, links };
}

test("a link in a PDF leads to whoever opens it, and its scripts rest", {
  timeout: 60_000,
}, async () => {
  // The link covers the whole page. The script would ask for input and then show messages without
  // an end if it ran when the document opens.
  const { view, asked, links } = openPdf({
    link: "mailto:ada@example.com?subject=Hello",
    script: 'app.response\\("Your password"\\); for \\(;;\\) app.alert\\("Call us now"\\);',
  });
  const gone = vi.fn();
  view.onGone(gone);
  await view.load("/#toolbar=0");
  view.place({ x: 0, y: 0, width: 600, height: 500 });
  await vi.waitFor(
    async () => {
      // Clicked again and again until the viewer has come far enough to know the link. Several
      // clicks may get through, so only the first address is compared.
      for (const type of ["mousePressed", "mouseReleased"]) {
        const mouse = { type, x: 300, y: 300, button: "left", clickCount: 1 };
        await owner.protocol("Input.dispatchMouseEvent", mouse);
      }
      expect(links[0]).toBe("mailto:ada@example.com?subject=Hello");
    },
    { timeout: 50_000, interval: 500 },
  );
  // Had the endless script run, the view could have ended as unresponsive. The hosts asked below
  // show that the document fetched nothing from elsewhere.
  expect(gone).not.toHaveBeenCalled();
  expect(new Set(asked)).toEqual(new Set([view.host]));
});

test("a PDF of 80 MB shows in the browser's own viewer", { timeout: 120_000 }, async () => {
  const { view } = openView("", {
    content: "pdf",
    escape: "taken",
    // The body is a stream over the generator, so the 80 MiB are passed on piece by piece instead
    // of being put together first.
    answer: async () => ({
      status: 200,
      headers: [["Content-Type", "application/pdf"]],
      body: Readable.toWeb(Readable.from(redPage(80))) as ReadableStream<Uint8Array>,
    }),
  });
  await view.load("/#navpanes=0");
  view.place({ x: 0, y: 0, width: 600, height: 500 });
  // Takes a picture of the view, has the owner page decode it and reads one pixel in the middle
  // across. The list of its values turns into a string such as "204,0,0,255", which is compared as
  // a whole.
  const isRedAt = async (y: number) => {
    const color = await owner.evaluate(`(async () => {
      const picture = Object.assign(new Image(), { src: ${JSON.stringify(await view.capture("png"))} });
      await picture.decode();
      const canvas = new OffscreenCanvas(600, 500).getContext("2d");
      canvas.drawImage(picture, 0, 0);
      return [...canvas.getImageData(300, ${y}, 1, 1).data];
    })()`);
    return String(color) === "204,0,0,255";
  };
  // Each look takes the browser from its work.
  const rarely = { timeout: 100_000, interval: 1000 };
  await vi.waitFor(async () => expect(await isRedAt(300)).toBe(true), rarely);

  // Whoever has the focus around it zooms and reads on by keyboard.
  await focusAround();
  // The lower edge of the red lies between 300 and 370 at first. Two steps of zoom push it below
  // 370, and "0" brings it back, so this one point shows both.
  expect(await isRedAt(370)).toBe(false);
  await zoomBy("=");
  await zoomBy("=");
  await vi.waitFor(async () => expect(await isRedAt(370)).toBe(true), rarely);
  await zoomBy("0");
  await vi.waitFor(async () => expect(await isRedAt(370)).toBe(false), rarely);
  // Reading on moves the red upwards, away from the point where it was seen at first.
  const next = { key: "PageDown", code: "PageDown", windowsVirtualKeyCode: 34 };
  await owner.protocol("Input.dispatchKeyEvent", { type: "rawKeyDown", ...next });
  await vi.waitFor(async () => expect(await isRedAt(300)).toBe(false), rarely);
});

test.each([
  ["works without an end", "for (;;);", "unresponsive"],
  [
    "waits without an end",
    "kept = new XMLHttpRequest(); kept.open('GET', '/never', false); kept.send();",
    "unresponsive",
  ],
  ["fills the memory", "setInterval(() => kept.push(new Uint8Array(4e7).fill(1)), 50)", "memory"],
])("a view that %s is ended alone", async (_name, script, reason) => {
  // The list is there before the script runs: in the case of the memory it holds on to each array,
  // 40 MB every 50 ms, so that none can be collected.
  const { view } = openView("<script>kept = []</script>");
  // Open at the same time, to show that only the other view is ended.
  const { view: calm } = openView("calm");
  const gone = vi.fn();
  // Its time is that of a processor, of which it may get little.
  const isOver = new Promise((resolve) => view.onGone(resolve));
  view.onGone(gone);
  calm.onGone(gone);
  await Promise.all([view.load("/"), calm.load("/")]);
  // Not awaited, since a page that works without an end never answers. When the view is ended the
  // call may fail, and the catch keeps that from counting as an unhandled error.
  void view.evaluate(script).catch(() => undefined);
  expect(await isOver).toBe(reason);
  expect(await calm.evaluate("1 + 1")).toBe(2);
  // Both views report to the same function, so a single call means that the calm one was left
  // alone.
  expect(gone).toHaveBeenCalledOnce();
});

/** Serves a page as the shell serves those in cards. */
function serveCard(html: string): void {
  // The policy allows inline scripts and no other source, so a card can run but not load anything.
  // Tests serve the same host one after another, and the page of the latest has to be the one that
  // shows.
  running.host.profile.serve("https://card.invalid", async () => ({
    status: 200,
    headers: [
      ["Content-Type", "text/html"],
      ["Content-Security-Policy", "default-src 'none'; script-src 'unsafe-inline'"],
    ],
    body: new TextEncoder().encode(html),
  }));
}

test("a page in a card that never rests is ended, and its element hears of it", async () => {
  // The loop begins 50 ms after loading, so the card is there as a frame before it hangs.
  serveCard("<script>onload = () => setTimeout(() => { for (;;); }, 50)</script>");
  // The card is a plain sandboxed frame in the owner, not a view, so there is no onGone: the
  // element itself gets an event. The listener is added before the frame, and can't miss it.
  const ended = owner.evaluate(`new Promise((resolve) => {
    const card = document.createElement("iframe");
    card.sandbox = "allow-scripts";
    card.src = "https://card.invalid/";
    card.addEventListener("orvane-frame-ended", () => resolve("ended"));
    document.body.append(card);
  })`);
  expect(await ended).toBe("ended");
});

test.each([
  ["at once", "location.href = away"],
  ["once it has loaded", "onload = () => setTimeout(() => { location.href = away; })"],
  ["by its markup", "document.write('<meta http-equiv=refresh content=\"0; url=' + away + '\">')"],
  ["from a frame of its own", "document.write('<iframe src=' + away + '></iframe>')"],
])("a page in a card can't lead itself elsewhere %s", async (_name, script) => {
  // Takes requests to hosts that nobody else serves. One call would mean that the card had got
  // out, with what it put in the address.
  const elsewhere = vi.fn(async () => ({ status: 200, headers: [], body: null }));
  running.host.profile.serveElsewhere(elsewhere);
  // Told after 700 ms, by a timer that is set before the attempt. A card that had left its page
  // wouldn't send it, so the message also shows that the page stayed.
  const tell = 'setTimeout(() => parent.postMessage("tried", "*"), 700)';
  serveCard(`<body><script>${tell}; away = "https://maps.invalid/?secret"; ${script}</script>`);
  // The comparison adds 1 for the expected message and 0 for others. The final 1 gives the call a
  // plain result instead of an element.
  await owner.evaluate(`
    heard = 0;
    onmessage = ({ data }) => { heard += data === "tried"; };
    card = document.createElement("iframe");
    card.sandbox = "allow-scripts";
    card.src = "https://card.invalid/";
    document.body.append(card); 1`);
  await vi.waitFor(async () => expect(await owner.evaluate("heard")).toBe(1), 50_000);
  expect(elsewhere).not.toHaveBeenCalled();
});

test("a page that sends messages without an end is ended, and the window goes on", async () => {
  // Each message to the first port sends 20 to the window and then wakes the port again. The page
  // returns to its event loop each time, so it isn't stuck; the flood alone has to be the reason
  // to end it.
  const { view } = openView(`<script>
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      for (let sent = 0; sent < 20; sent += 1) top.postMessage("", "*");
      port2.postMessage("");
    };
    port2.postMessage("");
  </script>`);
  const gone = new Promise((resolve) => view.onGone(resolve));
  view.place({ x: 100, y: 60, width: 200, height: 120 });
  // Large ones would take the window longer to read than the page to send.
  await owner.evaluate("read = 0; addEventListener('message', () => { read += 1; })");
  // Not awaited, as the page may be ended while it still loads.
  void view.load("/");
  expect(await gone).toBe("interrupts");
  // The flood was held back before the window's own listeners, which haven't had a single message
  // to deal with.
  expect(await owner.evaluate("read")).toBe(0);
});

test("views that were closed leave nothing behind, nor do their frames and workers", async () => {
  // Counts the living objects of both classes. The query collects garbage first, so what it finds
  // is still held by somebody.
  const held = () => [ChromiumView, DevToolsSession].map((kind) => Number(queryObjects(kind)));
  const [viewsBefore = 0, sessionsBefore = 0] = held();
  for (let count = 0; count < 8; count += 1) {
    const { view } = openView(`<iframe src="https://other.example/"></iframe>
      <script>worker = new Worker(URL.createObjectURL(new Blob(["0"])))</script>`);
    await view.load("/");
    view.close();
    // The list would otherwise keep all of them alive. They have been closed just above, so the
    // cleanup loses nothing.
    views.length = 0;
  }
  // The last ones may still be in somebody's hands.
  await vi.waitFor(() => {
    const [views = 0, sessions = 0] = held();
    // Eight views were opened. If closing released none, the count would be eight higher and miss
    // this bound; up to three may linger.
    expect(views).toBeLessThan(viewsBefore + 4);
    expect(sessions).toBeLessThan(sessionsBefore + 12);
  });
});

test("a reload of the page closes its views", async () => {
  const { view } = openView("x");
  await view.load("/");
  // The views lie in the document that goes away here, so they have to close without anybody
  // calling close.
  owner.reload();
  await vi.waitFor(() => expect(view.isClosed()).toBe(true));
});

test("an empty view is watched once a page comes into it, and gone if none does", async () => {
  const { view, asked } = openView("<title>Letter</title>", { content: "viewer" });
  // Sets the view up without a page: nothing has been asked of the owner, and it isn't among the
  // owner's guests yet.
  await view.prepare();
  expect([asked.length, owner.guests.includes(view)]).toEqual([0, false]);
  await view.load("/letter", "rgb(1, 2, 3)");
  expect(await view.evaluate("document.title")).toBe("Letter");
  // Only with a page in it does the view count as a guest.
  expect(owner.guests).toContain(view);

  const { view: broken } = openView("", {
    answer: async () => ({ status: 404, headers: [], body: null }),
  });
  const gone = vi.fn();
  broken.onGone(gone);
  // A view that was prepared has to report a missing page in the same way as one that loads
  // directly.
  await broken.prepare();
  await broken.load("/letter");
  expect(gone).toHaveBeenCalledWith("broken");
});
