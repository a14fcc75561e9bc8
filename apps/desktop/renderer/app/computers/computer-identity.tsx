// How a computer and its programs are told apart at a glance.

import type { ComputerRecord } from "@orvane/protocol/records/computers";
import { Apple, Grid2x2, Monitor } from "lucide-react";
import { avatarImageSrc, imageAvatar } from "../../data/avatar-image.ts";
import { normalizePlatform, platformLabel } from "../../data/computer-platform.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { type Vendor, VendorLogo, vendorOfModel } from "../../design/model-badge.tsx";
import { type TextFunction, useI18n } from "../../i18n/provider.tsx";

/** This machine among the computers of the workspace. */
export interface ThisComputerEntry {
  /**
   * Compared with the ids of the records to find this machine in the list.
   */
  readonly id: string;
  readonly label: string;
  /** Unlinks it through its own program; answers whether that went well. */
  readonly disconnect?: () => Promise<{ readonly ok: boolean }>;
}

/**
 * Uses || rather than ??, because an unset name may be an empty string and has to be skipped as
 * well. With name "" and hostname "studio" the answer is "studio"; with both empty it is the
 * fallback.
 */
export function computerDisplayName(
  { name, hostname }: Pick<ComputerRecord, "name" | "hostname">,
  fallback: string,
): string {
  return name || hostname || fallback;
}

/**
 * The chip names are translated here and passed on, so platformLabel needs no text function. When
 * it has no label to give, a text for an unknown system takes its place.
 */
export function computerSystem(t: TextFunction, computer: ComputerRecord): string {
  const processors = {
    appleSilicon: t("settings.computers.chip_apple_silicon"),
    intel: t("settings.computers.chip_intel"),
  };
  const { platform, arch, model } = computer;
  return platformLabel(platform, arch, processors, model) ?? t("settings.computers.unknown_system");
}

/**
 * The frame and the marks inside it grow together. Brand marks are drawn slightly larger than the
 * generic monitor.
 */
const sizes = {
  sm: { frame: "size-9 rounded-[9px]", brand: "size-4.5", generic: "size-4" },
  lg: { frame: "size-14 rounded-[14px]", brand: "size-6.5", generic: "size-6" },
} as const;

interface ComputerPlatformIconProps {
  /** The computer's own picture, as its record names it. */
  readonly url: string | null;
  readonly name: string;
  readonly platform: string;
  readonly size?: keyof typeof sizes;
}

/**
 * Fills the frame with the first thing that fits: the computer's own picture, a mark for mac or
 * windows, or a plain monitor for every other family.
 */
export function ComputerPlatformIcon({
  url,
  name,
  platform,
  size = "sm",
}: ComputerPlatformIconProps) {
  const { frame, brand, generic } = sizes[size];
  const family = normalizePlatform(platform);
  const mark = () => {
    // No usable picture gives a falsy value here, and the choice moves on to the platform.
    const face = avatarImageSrc(imageAvatar(url));
    if (face) return <img src={face} alt={name} className="size-full object-cover" />;
    if (family === "mac") return <Apple className={mergeClassNames(brand, "text-foreground")} />;
    if (family === "windows") return <Grid2x2 className={mergeClassNames(brand, "text-link")} />;
    return <Monitor className={generic} />;
  };
  return (
    <span
      className={mergeClassNames(
        "grid shrink-0 place-items-center overflow-hidden border bg-background text-muted-foreground",
        frame,
      )}
    >
      {mark()}
    </span>
  );
}

/**
 * Tried from top to bottom against the driver id in lower case, so the patterns have to be
 * lowercase too. They match anywhere in the id.
 */
const makers: readonly (readonly [RegExp, Vendor])[] = [
  [/claude/, "claude"],
  [/codex/, "openai"],
];

interface LocalAgentLogoProps {
  readonly driverId: string;
  readonly ready?: boolean;
  readonly className?: string;
}

export function LocalAgentLogo({ driverId, ready = true, className }: LocalAgentLogoProps) {
  const id = driverId.toLowerCase();
  // The id "Claude-Code" becomes "claude-code" and matches the first pattern. An id that fits no
  // pattern is left to vendorOfModel, and if that says "generic", the logo for local programs is
  // drawn.
  const known = makers.find(([sign]) => sign.test(id))?.[1] ?? vendorOfModel(id);
  return (
    <span
      className={mergeClassNames(
        "grid size-8 shrink-0 place-items-center rounded-lg border bg-background",
        !ready && "opacity-50 grayscale",
        className,
      )}
    >
      <VendorLogo vendor={known === "generic" ? "local" : known} size={18} />
    </span>
  );
}

/**
 * Pairs of classes, the frame of the badge first and its dot second. ComputerStateDot picks the
 * dot by index, so the order matters. "retired" is a look for the badge and not a group of
 * computers.
 */
const stateLooks = {
  online: ["border-success/25 bg-success-soft text-success", "bg-success"],
  connecting: ["border-warning/25 bg-warning-soft text-warning", "bg-warning"],
  retired: ["border-warning/25 bg-warning-soft text-warning", "bg-warning"],
  offline: ["text-muted-foreground", "bg-faint-foreground"],
} as const;

interface ComputerStateBadgeProps {
  readonly state: keyof typeof stateLooks;
  readonly label: string;
}

export function ComputerStateBadge({ state, label }: ComputerStateBadgeProps) {
  const [frame, dot] = stateLooks[state];
  return (
    <span
      className={mergeClassNames(
        "inline-flex h-5 shrink-0 items-center gap-1.5 whitespace-nowrap rounded-full border px-2 font-medium text-[0.6875rem]",
        frame,
      )}
    >
      <span className={mergeClassNames("size-1.5 rounded-full", dot)} /> {label}
    </span>
  );
}

export type ComputerGroup = "online" | "offline" | "connecting";

/**
 * Every state other than online and offline counts as connecting, so a state added to the record
 * later still lands in a section of the list and has a look.
 */
export function computerGroup({ state }: Pick<ComputerRecord, "state">): ComputerGroup {
  return state === "online" || state === "offline" ? state : "connecting";
}

export function ComputerStateDot({
  state,
  className,
}: {
  readonly state: ComputerGroup;
  readonly className?: string;
}) {
  return (
    <span className={mergeClassNames("size-2 rounded-full", stateLooks[state][1], className)} />
  );
}

/**
 * Returns a function instead of a name, because a hook can't be called inside a loop or a sort.
 * One call serves a whole list.
 */
export function useComputerName(): (computer: ComputerRecord) => string {
  const { t } = useI18n();
  return (computer) => computerDisplayName(computer, t("settings.computers.unnamed"));
}
