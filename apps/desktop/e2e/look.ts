// A walk through the running application. At every stop it takes a picture in both
// themes and at both sizes; whoever adds a screen adds its stop.

import { join } from "node:path";
import { Application } from "./application.ts";
import { startSignedIn } from "./sign-in.ts";

interface Size {
  readonly width: number;
  readonly height: number;
}
/**
 * The order counts: inLanguages takes its pictures at the first size and goes back to the second.
 */
const sizes: readonly [small: Size, large: Size] = [
  { width: 960, height: 640 },
  { width: 1320, height: 840 },
];

/**
 * walk handles the fields in a fixed order: it presses, asks, waits for the overlay, waits for the
 * text, and then calls the visitor.
 */
interface Stop {
  readonly name: string;
  /** What is pressed to get there, one after the other: by name, text or "[attribute]". */
  readonly press?: readonly string[];
  /** What is written in the conversation there. */
  readonly ask?: string;
  /** What it shows once it is there, as text. */
  readonly shows?: string;
  /** How long it takes to draw. */
  readonly readyMs?: number;
  /** It lies over the screen, and Escape closes it. */
  readonly overlay?: true;
}

interface Album {
  readonly folder: string;
  /** One picture of each stop in each of these, in place of those of themes and sizes. */
  readonly languages: readonly string[];
}

/** Its name is that of the face in it. */
const account = "[aria-haspopup=menu]:has([aria-label='Ada Moreno'])";

/** Those that are not taken by themselves. */
const settingsPages = [
  "My computer",
  "Local browsers",
  "Connectors",
  "Security",
  "About & Updates",
  "General",
  "Members & invites",
  "Space computers",
];

/**
 * The order is part of the walk, as each stop begins where the one before ended. "slides" presses
 * the file that "file" asked for, and "thread" first closes the preview that "model" left open. A
 * stop that is moved or taken out can leave later ones without what they press. Names of settings
 * pages become parts of file names: "About & Updates" gives "settings-about-updates".
 */
const stops: readonly Stop[] = [
  { name: "conversation", ask: "How did launch week go?", shows: "Sign-ups a day" },
  { name: "connect", ask: "Which tools do you have?", shows: "Connect tool server" },
  { name: "card", ask: "What if we changed the price?", shows: "Go with" },
  { name: "thread-info", press: ["Thread info"], overlay: true },
  { name: "file", ask: "Make slides for Monday's meeting", shows: "monday-meeting.pptx" },
  { name: "slides", press: ["[title='monday-meeting.pptx']"], readyMs: 2000 },
  { name: "brief", ask: "Put it on one page for the team", shows: "launch-brief.docx" },
  { name: "document", press: ["[title='launch-brief.docx']"], readyMs: 2000 },
  { name: "group", press: ["Launch week"] },
  { name: "model", press: ["Open 3D view"], readyMs: 4000 },
  { name: "thread", press: ["Close preview", "2 replies"] },
  {
    name: "sheet",
    press: ["Close", "Here you are", "[title='launch-week.xlsx']"],
    readyMs: 2000,
  },
  { name: "page", press: ["Done. It", "[title='launch-page.html']"] },
  { name: "new-menu", press: ["Close preview", "New"], overlay: true },
  { name: "palette", press: ["Command palette"], overlay: true },
  { name: "search", press: ["Command palette", "Search All Messages"], overlay: true },
  { name: "shortcuts", press: ["Command palette", "Keyboard Shortcuts"], overlay: true },
  { name: "create-agent", press: ["New", "New agent"], overlay: true },
  { name: "create-group", press: ["New", "New group chat"], overlay: true },
  { name: "activity", press: ["Display mode", "Activity"] },
  { name: "topics", press: ["Display mode", "Topics"] },
  { name: "account-menu", press: [account], overlay: true },
  { name: "settings", press: [account, "Account settings"], overlay: true },
  {
    name: "preferences",
    press: [account, "Account settings", "Preferences"],
    overlay: true,
  },
  ...settingsPages.map((page) => ({
    name: `settings-${page.toLowerCase().replace(/\W+/g, "-")}`,
    press: [account, "Account settings", page],
    overlay: true as const,
  })),
  { name: "members", press: ["Members"] },
  { name: "agent-profile", press: ["Finds the number"] },
  { name: "edit-profile", press: ["Edit profile"], overlay: true },
  { name: "member", press: ["(you)"] },
  { name: "invite", press: ["Invite"], overlay: true },
  { name: "marketplace", press: ["Explore agents"] },
];

/**
 * Gives the text of an expression that finds the element in the page. A name that starts with "["
 * is a selector. Any other is tried as the whole label, then as the end of a label after a comma,
 * then as the whole text, and last as a part of the text. So "New" finds the button of that name
 * before one that reads "New agent", and "(you)" can find a longer text.
 */
const control = (name: string) =>
  name.startsWith("[")
    ? `document.querySelector(${JSON.stringify(name)})`
    : `(() => {
  const all = [...document.querySelectorAll("button, a, [role^=menuitem], [role=dialog] [role=option]")];
  const name = ${JSON.stringify(name)};
  return all.find(({ ariaLabel }) => ariaLabel === name) ??
    all.find(({ ariaLabel }) => ariaLabel?.endsWith(", " + name)) ??
    all.find((element) => element.textContent.trim() === name) ??
    all.find((element) => element.textContent.includes(name));
})()`;

/**
 * Presses the middle of the element with mouse events, so the press lands on whatever lies on top
 * at that point. An element at x 100 that is 40 wide is pressed at 120.
 */
async function press(app: Application, name: string): Promise<void> {
  await app.until(control(name));
  // Looks the element up anew each time, since the page may have replaced it between two
  // measurements.
  const find = () =>
    app.evaluate<readonly [number, number]>(`(() => {
    const pressed = ${control(name)};
    pressed.scrollIntoView({ block: "center" });
    const { x, y, width, height } = pressed.getBoundingClientRect();
    return [x + width / 2, y + height / 2];
  })()`);
  // What lies beside it may still be opening or closing.
  let [x, y] = await find();
  // Two measurements, 100 ms apart, must agree before the press. The loop runs at least once and
  // has no limit of its own.
  for (let isStill = false; !isStill; ) {
    await rest(100);
    const next = await find();
    isStill = next[0] === x && next[1] === y;
    [x, y] = next;
  }
  const at = { x, y, button: "left", clickCount: 1 };
  await app.protocol("Input.dispatchMouseEvent", { type: "mousePressed", ...at });
  await app.protocol("Input.dispatchMouseEvent", { type: "mouseReleased", ...at });
}

/**
 * The key also serves as its code, which is right for Enter and Escape but not for letters, where
 * "a" has the code "KeyA". Without text, the event carries none.
 */
async function pressKey(app: Application, key: string, code: number, text?: string): Promise<void> {
  const event = { key, code: key, windowsVirtualKeyCode: code };
  await app.protocol("Input.dispatchKeyEvent", {
    type: "keyDown",
    ...event,
    ...(text && { text }),
  });
  await app.protocol("Input.dispatchKeyEvent", { type: "keyUp", ...event });
}

/**
 * The text goes to whatever has the focus, hence the focus before it. This returns once Enter is
 * sent; waiting for the answer is left to the caller.
 */
async function ask(app: Application, question: string): Promise<void> {
  const composer = "document.querySelector('textarea[data-composer]')";
  await app.until(composer);
  await app.evaluate(`${composer}.focus()`);
  await app.protocol("Input.insertText", { text: question });
  await pressKey(app, "Enter", 13, "\r");
}

/**
 * Ends in the dark theme. A later call begins with light again, so it doesn't depend on where the
 * last one stopped.
 */
async function inBothThemes(
  app: Application,
  picture: (theme: string) => Promise<void>,
): Promise<void> {
  for (const theme of ["light", "dark"]) {
    await app.evaluate(`window.orvane.command("settings.setAppearance", { theme: "${theme}" })`);
    // The class tells when the page has taken the theme: it must be there for dark and absent for
    // light.
    await app.until(`document.documentElement.classList.contains("dark") === ${theme === "dark"}`);
    await picture(theme);
  }
}

/** Waits until what moves has come to rest. */
const rest = (ms = 200) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * With a scale of 1, a page 960 wide gives a picture 960 pixels wide.
 */
const resize = (app: Application, size: Size) =>
  app.protocol("Emulation.setDeviceMetricsOverride", {
    ...size,
    deviceScaleFactor: 1,
    mobile: false,
  });

const showIn = async (app: Application, locale: string) => {
  await app.evaluate(`window.orvane.command("settings.setAppearance", { locale: "${locale}" })`);
  await app.until(`document.documentElement.lang === "${locale}"`);
};

/** What is pressed is found by its English name, so each stop ends in English. */
async function inLanguages(
  app: Application,
  { folder, languages }: Album,
  name: string,
): Promise<void> {
  await resize(app, sizes[0]);
  for (const locale of languages) {
    await showIn(app, locale);
    await rest();
    await app.screenshot(join(folder, `${name}-${locale}.png`));
  }
  await showIn(app, "en");
  // The next stop is then walked at the large size, as it is after pictures of both themes.
  await resize(app, sizes[1]);
}

/**
 * With languages, a stop gives one small picture for each. Without, it gives four: "card" becomes
 * card-light-960, card-light-1320, card-dark-960 and card-dark-1320.
 */
async function takePictures(
  app: Application,
  name: string,
  album: Album,
  readyMs?: number,
): Promise<void> {
  if (album.languages.length) {
    // Without readyMs this waits the 200 ms that rest has by default. The drawing time is waited
    // for once here, and each language then adds its own short rest.
    await rest(readyMs);
    return inLanguages(app, album, name);
  }
  const { folder } = album;
  await inBothThemes(app, async (theme) => {
    for (const size of sizes) {
      await resize(app, size);
      // A new size can make the page draw again, so the full time is waited for before each of the
      // four pictures: with 2000 ms, that is eight seconds for the stop.
      await rest(readyMs);
      await app.screenshot(join(folder, `${name}-${theme}-${size.width}.png`));
    }
  });
}

/** Goes from stop to stop, and calls at each. */
export async function walk(
  app: Application,
  visit: (stop: Pick<Stop, "name" | "readyMs">) => Promise<void>,
): Promise<void> {
  for (const stop of stops) {
    const { press: names = [], ask: question, shows, overlay } = stop;
    for (const each of names) await press(app, each);
    if (question) await ask(app, question);
    // A busy machine takes its time, and nothing else may be pressed before.
    if (overlay) await app.until("document.querySelector('[role=dialog], [role=menu]')");
    if (shows) await app.until(`document.body.textContent.includes(${JSON.stringify(shows)})`);
    // The visitor must leave the screen as it found it, since the next stop goes on from there.
    await visit(stop);
    if (overlay) {
      // One Escape has to close all that is open. The wait keeps a closing overlay from taking the
      // first press of the next stop.
      await pressKey(app, "Escape", 27);
      await app.until("!document.querySelector('[role=dialog], [role=menu]')");
    }
  }
}

/**
 * The sign-in screen needs an application of its own, as the walk starts signed in. Each is
 * discarded even when a picture fails.
 */
export async function look(folder: string, languages: readonly string[] = []): Promise<void> {
  const album = { folder, languages };
  const signedOut = Application.start();
  try {
    await signedOut.until("document.querySelector('button')");
    await takePictures(signedOut, "sign-in", album);
  } finally {
    await signedOut.discard();
  }
  const app = await startSignedIn();
  try {
    await walk(app, ({ name, readyMs }) => takePictures(app, name, album, readyMs));
    // The quick ask window is pictured in both themes only, at the size it has by itself.
    // Returning here still discards the application.
    if (languages.length) return;
    await app.evaluate('window.orvane.command("window.toggleQuickAsk", {})');
    await app.until("document.querySelector('textarea')", 1);
    await inBothThemes(app, async (theme) => {
      await rest();
      await app.screenshot(join(folder, `quick-ask-${theme}.png`), 1);
    });
  } finally {
    await app.discard();
  }
}
