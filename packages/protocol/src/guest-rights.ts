// What the guests of our pages may do from their frames. Strangers wrote all of them: pages
// that agents made or members sent, PDFs, documents in viewers of ours, small pages in cards.
// Whoever makes such a frame, or answers for it, asks this table. What isn't in it is refused.

export type GuestKind = "page" | "pdf" | "viewer" | "card";

/** The frame does it by itself, or asks the shell, which looks at each case or asks the person. */
type Answer = "allowed" | "shell" | "person";

const rights = {
  /** Those of PDFs run in no sandbox, and could print and ask. Fields are filled in without them. */
  scripts: { page: "allowed", viewer: "allowed", card: "allowed" },
  /** The store is its own, and ends with it. */
  storage: { page: "allowed", viewer: "allowed" },
  /** Fields may be filled in. No policy of ours lets a form be sent. */
  forms: { page: "allowed", viewer: "allowed" },
  /** Anything from hosts other than its own. Those of this machine and its network stay closed. */
  requests: { page: "person" },
  /** Keys go where the person has clicked. Viewers ask for them, to have a password typed. */
  focus: { viewer: "shell" },
  /**
   * The person has just clicked, and the system's browser opens a web page. A script can lead any
   * click elsewhere, and put into the address what it knows.
   */
  links: { page: "person", pdf: "shell", viewer: "shell", card: "person" },
  /** The same, and the mail program opens. */
  letters: { pdf: "shell", card: "shell" },
  /** The PDF viewer has a button for it. */
  downloads: { pdf: "shell" },
  /** The browser's dialog for files would come up in our name. People may drop a file on a field. */
  files: {},
  /** A password for a site; the browser would ask in our name. */
  signIn: {},
  /** Alerts, questions, and printing by script. */
  dialogs: {},
  /** New windows, and other documents in the place of ours. */
  windows: {},
  /** Any program but the browser and the mail program. */
  programs: {},
} satisfies Readonly<Record<string, Partial<Record<GuestKind, Answer>>>>;

export type GuestDeed = keyof typeof rights;

export function mayGuest(kind: GuestKind, deed: GuestDeed): boolean {
  const answers: Partial<Record<GuestKind, Answer>> = rights[deed];
  return answers[kind] !== undefined;
}

export function asksPerson(kind: GuestKind, deed: GuestDeed): boolean {
  const answers: Partial<Record<GuestKind, Answer>> = rights[deed];
  return answers[kind] === "person";
}

const sandboxFlags: Partial<Record<GuestDeed, string>> = {
  scripts: "allow-scripts",
  storage: "allow-same-origin",
  forms: "allow-forms",
};

/** For the frame's element. The browser's viewer of PDFs runs in no sandbox. */
export function sandboxOf(kind: Exclude<GuestKind, "pdf">): string {
  return Object.entries(sandboxFlags)
    .filter(([deed]) => mayGuest(kind, deed as GuestDeed))
    .map(([, flag]) => flag)
    .join(" ");
}

/** Of all that the browser offers to pages, such as the camera or the whole screen. */
const allowedFeatures = new Set(["gamepad", "sync-xhr", "unload"]);

declare global {
  interface Document {
    readonly featurePolicy: { features(): readonly string[] };
  }
}

/**
 * For the frame's element, too. Some features are open to every frame that isn't told otherwise, such
 * as taking the focus from whoever is typing elsewhere.
 */
export function featurePolicy({ featurePolicy: browser }: Pick<Document, "featurePolicy">): string {
  const isAllowed = (name: string) => allowedFeatures.has(name) || name.startsWith("ch-");
  return browser
    .features()
    .map((name) => `${name} ${isAllowed(name) ? "*" : "'none'"}`)
    .join("; ");
}
