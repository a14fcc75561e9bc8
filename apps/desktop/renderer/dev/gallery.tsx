// Every control of the design system on one page, for tests in both themes.

import { Bell, Bold, Inbox, Italic, Plus, Settings, Trash2, Underline } from "lucide-react";
import { type ReactNode, useState } from "react";
import "../design/styles.css";
import { avatarColors, avatarShapes, roleColors } from "../data/avatar-image.ts";
import { AppLogo } from "../design/app-logo.tsx";
import { AgentAvatar, Avatar, EntityAvatar } from "../design/avatar/avatar.tsx";
import { Badge, type BadgeTone, RoleBadge } from "../design/badge.tsx";
import { type BannerTone, InlineBanner } from "../design/banner.tsx";
import { Button } from "../design/button.tsx";
import { Checkbox } from "../design/checkbox.tsx";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from "../design/dialog.tsx";
import { BodyTextarea, Input, Textarea } from "../design/input.tsx";
import { Kbd } from "../design/kbd.tsx";
import { ConversationKindBadge } from "../design/kind-badge.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  DropdownMenuTrigger,
} from "../design/menu.tsx";
import { SendFailedBadge, SendingSpinner } from "../design/message-status.tsx";
import { ModelBadge } from "../design/model-badge.tsx";
import { PillToggle } from "../design/pill-toggle.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "../design/popover.tsx";
import { SearchField } from "../design/search-field.tsx";
import { SegmentedControl } from "../design/segmented-control.tsx";
import { SelectField } from "../design/select.tsx";
import { Skeleton } from "../design/skeleton.tsx";
import { EmptyState } from "../design/states.tsx";
import { Switch, ToggleSwitch } from "../design/switch.tsx";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "../design/tabs.tsx";
import { type Theme, ThemeProvider } from "../design/theme.tsx";
import { Toaster, ToastProvider, useToast } from "../design/toast.tsx";
import { ToggleGroup, ToggleGroupItem } from "../design/toggle-group.tsx";
import { TooltipHint, TooltipProvider } from "../design/tooltip.tsx";
import { LocaleProvider } from "../i18n/provider.tsx";

/**
 * Frames one group of controls as a card under a heading. The title is a real h2, so a group can
 * be found by its heading as well as by what it holds. It keeps no state: whatever a group has to
 * remember lives in the component that draws it.
 */
function Section({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <section className="flex flex-col gap-3 rounded-xl border bg-card p-4">
      <h2 className="font-semibold text-muted-foreground text-xs">{title}</h2>
      {children}
    </section>
  );
}

/**
 * Sets controls side by side and wraps them when the column gets too narrow, so one control more
 * moves others to the next line instead of pushing them out of the card. Controls of unequal
 * height are centred on their line.
 */
function Row({ children }: { readonly children: ReactNode }) {
  return <div className="flex flex-wrap items-center gap-2.5">{children}</div>;
}

/**
 * Shows the variants first, then sizes and conditions. A button with only an icon has no text to
 * be named by, so it carries an aria-label; without that, neither a screen reader nor a query by
 * name could tell which button it is. The badge for a failed message comes twice: once with a
 * reason and a retry that does nothing, once small and with neither.
 */
function Buttons() {
  return (
    <Section title="Buttons">
      <Row>
        <Button>Create</Button>
        <Button variant="outline">Cancel</Button>
        <Button variant="secondary">Later</Button>
        <Button variant="ghost">Skip</Button>
        <Button variant="destructive">
          <Trash2 /> Delete
        </Button>
        <Button variant="brand">Upgrade</Button>
        <Button variant="link">Learn more</Button>
      </Row>
      <Row>
        <Button size="sm">Small</Button>
        <Button size="lg">Large</Button>
        <Button loading>Saving</Button>
        <Button disabled>Disabled</Button>
        <TooltipHint content="New" shortcut="Ctrl+N">
          <Button variant="outline" size="icon" aria-label="New">
            <Plus />
          </Button>
        </TooltipHint>
        <Button variant="ghost" size="icon-sm" aria-label="Settings">
          <Settings />
        </Button>
        <Kbd>Ctrl+K</Kbd>
        <Kbd>↵</Kbd>
        <SendingSpinner />
        <SendFailedBadge onRetry={() => undefined} errorMessage="The network is down" />
        <SendFailedBadge size="sm" />
      </Row>
    </Section>
  );
}

/**
 * The inputs, selects and text areas get at most a starting value from here. The two search fields
 * are given a value, so what they show is decided by this component: the first follows the state
 * below, the second is held at "pricing" and busy.
 */
function Fields() {
  // Starts empty, so the first search field is drawn without words until someone types, next to
  // the second, which is drawn with them.
  const [text, setText] = useState("");
  // The first select has an option with a description, one with an icon as well and one that can't
  // be chosen. The second has no options at all, which puts the empty list on the page too.
  return (
    <Section title="Fields">
      <div className="grid grid-cols-2 gap-2.5">
        <Input aria-label="Name" placeholder="Name the group" />
        <Input aria-label="Address" aria-invalid defaultValue="not an address" />
        <SearchField aria-label="Search" value={text} onValueChange={setText} shortcut="Ctrl+F" />
        <SearchField
          aria-label="Search here"
          surface="page"
          value="pricing"
          busy
          onValueChange={setText}
        />
        <SelectField
          aria-label="Model"
          defaultValue="fast"
          options={[
            { value: "fast", label: "Fast", description: "Short answers, at once" },
            { value: "deep", label: "Thorough", description: "Thinks first", icon: <Bell /> },
            { value: "off", label: "Not here yet", disabled: true },
          ]}
        />
        <SelectField aria-label="Nothing chosen" options={[]} size="sm" />
        <Textarea aria-label="Note" placeholder="A note" />
        <BodyTextarea aria-label="Question" placeholder="Ask anything" />
      </div>
    </Section>
  );
}

/**
 * Shows the controls that pick among values. Only the segmented ones are steered by state from
 * here. The toggle group, tabs, switches and checkboxes get at most a starting value, and a pill
 * gets a fixed selected flag or none.
 */
function Choices() {
  // One value for all three sizes: choosing Unread in one control sets "unread", and the other two
  // follow. The start has to be a value found in the segments below, or none of them would match
  // it at first.
  const [view, setView] = useState("all");
  // One plain segment, one with a count and one that can't be chosen. The three controls share
  // this list, so a difference between them comes from their size alone.
  const segments = [
    { value: "all", label: "All" },
    { value: "unread", label: "Unread", badge: 4 },
    { value: "off", label: "Archived", disabled: true },
  ];
  // The "as const" on sizes and tab variants keeps them literal types; otherwise they would widen
  // to string, which a prop with a fixed set of names refuses. The size also goes into the label,
  // from "Filter xs" to "Filter md", so that each of three otherwise equal controls has a name of
  // its own.
  return (
    <Section title="Choices">
      <Row>
        {(["xs", "sm", "md"] as const).map((size) => (
          <SegmentedControl
            key={size}
            aria-label={`Filter ${size}`}
            size={size}
            options={segments}
            value={view}
            onValueChange={setView}
          />
        ))}
      </Row>
      <Row>
        <PillToggle selected icon={<Inbox />}>
          Inbox
        </PillToggle>
        <PillToggle count={3}>Mentions</PillToggle>
        <PillToggle surface="default" size="md">
          Files
        </PillToggle>
        <ToggleGroup variant="outline" aria-label="Letters" defaultValue={["b"]}>
          <ToggleGroupItem value="b" aria-label="Bold">
            <Bold />
          </ToggleGroupItem>
          <ToggleGroupItem value="i" aria-label="Italic">
            <Italic />
          </ToggleGroupItem>
          <ToggleGroupItem value="u" aria-label="Underline">
            <Underline />
          </ToggleGroupItem>
        </ToggleGroup>
      </Row>
      <Row>
        <ToggleSwitch aria-label="Sounds" defaultChecked />
        <ToggleSwitch aria-label="Badges" />
        <ToggleSwitch aria-label="Previews" size="sm" defaultChecked />
        <ToggleSwitch aria-label="Locked" size="sm" disabled />
        <Switch aria-label="Stay signed in" defaultChecked />
        <Switch aria-label="Beta" size="sm" />
        <Checkbox aria-label="Orvane" defaultChecked />
        <Checkbox aria-label="Wren" />
        <Checkbox aria-label="Milo" aria-invalid />
        <Checkbox aria-label="Ada" defaultChecked disabled />
      </Row>
      <Row>
        {(["default", "line"] as const).map((variant) => (
          <Tabs key={variant} defaultValue="one">
            <TabsList variant={variant}>
              <TabsTrigger value="one">Overview</TabsTrigger>
              <TabsTrigger value="two">Activity</TabsTrigger>
            </TabsList>
            <TabsContent value="one">What it does</TabsContent>
            <TabsContent value="two">What it did</TabsContent>
          </Tabs>
        ))}
        <Tabs defaultValue="one" orientation="vertical">
          <TabsList variant="line">
            <TabsTrigger value="one">Overview</TabsTrigger>
            <TabsTrigger value="two">Activity</TabsTrigger>
          </TabsList>
          <TabsContent value="one">What it does</TabsContent>
        </Tabs>
      </Row>
    </Section>
  );
}

/**
 * Dialog, menu and popover get no open state from here, so a test has to press a trigger before it
 * can look at the content. Each trigger is handed its Button through render instead of holding it
 * as a child, which avoids a button nested in a button.
 */
function Floating() {
  // Gallery has to draw this inside ToastProvider: the toasts raised here reach the page through
  // the Toaster that stands under the same provider.
  const toast = useToast();
  return (
    <Section title="What floats">
      <Row>
        <Dialog>
          <DialogTrigger render={<Button variant="outline" />}>Dialog</DialogTrigger>
          <DialogContent>
            <DialogHeader>
              <DialogTitle>Delete this topic?</DialogTitle>
              <DialogDescription>Its messages go too. This can't be undone.</DialogDescription>
            </DialogHeader>
            <DialogFooter showCloseButton>
              <Button variant="destructive">Delete</Button>
            </DialogFooter>
          </DialogContent>
        </Dialog>
        <DropdownMenu>
          <DropdownMenuTrigger render={<Button variant="outline" />}>Menu</DropdownMenuTrigger>
          <DropdownMenuContent className="w-52">
            <DropdownMenuItem>
              <Plus /> New topic <DropdownMenuShortcut>Ctrl+N</DropdownMenuShortcut>
            </DropdownMenuItem>
            <DropdownMenuItem inset>Mute</DropdownMenuItem>
            <DropdownMenuItem disabled inset>
              Pin
            </DropdownMenuItem>
            <DropdownMenuSeparator />
            <DropdownMenuItem variant="destructive">
              <Trash2 /> Delete
            </DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
        <Popover>
          <PopoverTrigger render={<Button variant="outline" />}>Popover</PopoverTrigger>
          <PopoverContent>Six people read this.</PopoverContent>
        </Popover>
        <Button
          variant="outline"
          onClick={() => {
            // One press raises both toasts, so a single picture can hold the success and the error
            // together, the first with a title only and the second with a description too.
            toast.success("Link copied");
            toast.error("Not saved", { description: "The network is down. Try again later." });
          }}
        >
          Toasts
        </Button>
      </Row>
    </Section>
  );
}

/**
 * The type keeps unknown tones out but doesn't notice one left out: a tone added to BadgeTone
 * stays off the page until it is listed here as well. Each name is also the React key and the text
 * of its badge, so it may stand here only once.
 */
const badgeTones: readonly BadgeTone[] = [
  "neutral",
  "stamp",
  "primary",
  "brand",
  "success",
  "warning",
  "danger",
  "alert",
  "mention",
];
/**
 * Listed by hand like the badge tones, with the same duty to add a new one. The order here is the
 * order on the page, and each banner names its tone, as in "Your sign-in has ended (info)".
 */
const bannerTones: readonly BannerTone[] = [
  "neutral",
  "info",
  "warning",
  "alert",
  "danger",
  "success",
];
/**
 * Plain strings, so the compiler doesn't check them against known models. Each is the React key of
 * its badge and has to be unique here; the second claude-opus badge in Marks is written outside
 * the loop and so doesn't clash.
 */
const models = ["claude-opus", "gpt-5", "gemini-2.5", "deepseek-v3", "qwen-max", "codex", "other"];

/**
 * Loops over the three lists above, so a new tone or model shows up without a change here. The
 * role badge is drawn with and without a kind, the model badge with size and label and again with
 * neither, which brings their defaults onto the page. The handler for dismissing does nothing, so
 * this component keeps its banners in place.
 */
function Marks() {
  return (
    <Section title="Badges and banners">
      <Row>
        {badgeTones.map((tone) => (
          <Badge key={tone} tone={tone}>
            {tone}
          </Badge>
        ))}
        <RoleBadge kind="owner" />
        <RoleBadge />
        <ConversationKindBadge kind="local" />
        <ConversationKindBadge kind="group" visibility="public" />
      </Row>
      <Row>
        {models.map((model) => (
          <ModelBadge key={model} modelId={model} size="md" showLabel />
        ))}
        <ModelBadge modelId="claude-opus" />
      </Row>
      <div className="overflow-hidden rounded-lg border">
        {bannerTones.map((tone) => (
          <InlineBanner
            key={tone}
            tone={tone}
            compact
            actionLabel="Sign in"
            onDismiss={() => undefined}
          >
            Your sign-in has ended ({tone})
          </InlineBanner>
        ))}
      </div>
    </Section>
  );
}

/**
 * Colours and shapes are paired by position: colour 0 takes shape 0 and its plain file, colour 1
 * takes shape 1 with "-smile" in the file name, colour 2 a plain one again. So avatarShapes must
 * be at least as long as avatarColors, or a path would contain "undefined", and reordering either
 * list asks for files of other names.
 */
function Faces() {
  // A role's key in roleColors is also its file name, so a new role needs an svg of that name
  // under /avatars/roles. The agent with an empty name covers the case where there are no letters
  // to work with.
  return (
    <Section title="Faces">
      <Row>
        {avatarColors.map(({ id }, at) => (
          <Avatar
            key={id}
            name={id}
            size="md"
            fallback="agent"
            avatar={{
              kind: "image",
              value: `/avatars/orvane/${avatarShapes[at]}${at % 2 ? "-smile" : ""}-${id}.svg`,
              color: null,
            }}
          />
        ))}
        {Object.keys(roleColors).map((role) => (
          <EntityAvatar
            key={role}
            kind="agent"
            name={role}
            size="md"
            src={`/avatars/roles/${role}.svg`}
          />
        ))}
      </Row>
      <Row>
        <AppLogo />
        <AgentAvatar name="Zivu" size="lg" busy />
        <AgentAvatar name="" />
        <EntityAvatar kind="person" name="Ada Moreno" size="md" />
        <EntityAvatar kind="workspace" name="Orchard" size="md" />
        <EntityAvatar kind="group" name="Design" size="md" busy />
        <EntityAvatar kind="group" name="Launch" size="md" />
        {["circle", "star", "heart", "bolt", "leaf", "drop"].map((shape) => (
          <Avatar
            key={shape}
            name={shape}
            avatar={{ kind: "shape", value: shape, color: "#d9efd6" }}
          />
        ))}
        <Avatar name="Rocket" avatar={{ kind: "emoji", value: "🚀", color: "#d8e4f8" }} />
        {(["xs", "sm", "md", "lg"] as const).map((size) => (
          <AgentAvatar key={size} name="Orvane" size={size} />
        ))}
      </Row>
      <Row>
        <Skeleton className="size-10 rounded-full" />
        <Skeleton className="h-3 w-40" />
      </Row>
    </Section>
  );
}

/**
 * Only "failed" gets a retry. For it the condition yields the object with onRetry; for "empty" it
 * yields false, which spreads to nothing, so the prop is absent and not merely undefined. That
 * makes a difference where the compiler refuses an explicit undefined for an optional prop.
 */
function States() {
  // Six kinds in three columns fill two rows. As literal types they are checked against the kind
  // prop, which a list of plain strings wouldn't pass.
  const kinds = ["empty", "done", "no_results", "offline", "failed", "gone"] as const;
  return (
    <Section title="States">
      <div className="grid grid-cols-3">
        {kinds.map((kind) => (
          <EmptyState
            key={kind}
            kind={kind}
            compact
            {...(kind === "failed" && { onRetry: () => undefined })}
          />
        ))}
      </div>
    </Section>
  );
}

/**
 * The theme is all that a caller chooses, so both themes take two drawings. The locale is fixed to
 * English and a request to change it is ignored, which keeps the texts the same from run to run.
 * The providers go around both columns because controls deep inside them need toasts, tooltips and
 * texts.
 */
export function Gallery({ theme }: { readonly theme: Theme }) {
  // The columns are two separate stacks, not one grid of sections, so a section that grows moves
  // only those below it in its own column.
  return (
    <ThemeProvider theme={theme}>
      <LocaleProvider locale="en" onLocaleChange={() => undefined}>
        <ToastProvider>
          <TooltipProvider>
            <main className="grid grid-cols-2 items-start gap-4 bg-background p-4">
              <div className="flex flex-col gap-4">
                <Buttons />
                <Fields />
                <Choices />
                <Floating />
              </div>
              <div className="flex flex-col gap-4">
                <Marks />
                <Faces />
                <States />
              </div>
            </main>
            <Toaster />
          </TooltipProvider>
        </ToastProvider>
      </LocaleProvider>
    </ThemeProvider>
  );
}
