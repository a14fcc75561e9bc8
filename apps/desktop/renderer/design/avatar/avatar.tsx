// Faces of people, agents, groups and workspaces. A picture that fails never
// leaves an empty box: the next best face takes its place.

import type { AvatarValue } from "@orvane/protocol/records/avatar";
import { Bot } from "lucide-react";
import { type ComponentProps, type CSSProperties, type SyntheticEvent, useState } from "react";
import {
  avatarImageSrc,
  builtinAvatarColor,
  generatedAvatar,
  imageAvatar,
  isBuiltinAvatar,
  nameHue,
} from "../../data/avatar-image.ts";
import { preloadImage, toFaceUrl } from "../../data/media-url.ts";
import { mergeClassNames } from "../class-names.ts";
import { EmojiFace } from "./emoji-face.tsx";
import { personInitial, placeInitial } from "./initials.ts";
import { ShapeGlyph } from "./shapes.tsx";

/**
 * Pixels for each named size. `box` is the side of the whole face; `radius` counts for square
 * faces alone, since round ones take 50%.
 */
const sizes = {
  xs: { box: 16, radius: 4, icon: 12, text: 9, emoji: 10, glyph: 10 },
  sm: { box: 32, radius: 8, icon: 16, text: 13, emoji: 18, glyph: 16 },
  md: { box: 40, radius: 10, icon: 20, text: 16, emoji: 22, glyph: 20 },
  lg: { box: 56, radius: 14, icon: 28, text: 24, emoji: 32, glyph: 28 },
  xl: { box: 80, radius: 20, icon: 40, text: 34, emoji: 46, glyph: 40 },
} as const;

type AvatarSize = keyof typeof sizes;
/**
 * Decides what is drawn without a usable picture, and also the outline: agents and persons are
 * round, the other two square.
 */
export type AvatarFallback = "initial" | "agent" | "person" | "room";

export interface AvatarProps {
  readonly name: string;
  readonly avatar?: AvatarValue | null | undefined;
  readonly size?: AvatarSize;
  readonly fallback?: AvatarFallback;
  readonly busy?: boolean;
  /** The avatar stands alone: nothing beside it says whose face it is. */
  readonly alone?: boolean;
  readonly className?: string;
}

/**
 * What `faceOf` settles on and `Avatar` draws. `ring` colours the line around a busy face; without
 * it the primary colour is taken.
 */
interface Face {
  readonly content: React.ReactNode;
  readonly round: boolean;
  readonly ring?: string | undefined;
  readonly background?: string | undefined;
  /** Built-in pictures have an outline of their own. */
  readonly unclipped?: boolean;
}

export function Avatar({
  name,
  avatar,
  size = "sm",
  fallback = "initial",
  busy = false,
  alone = false,
  className,
}: AvatarProps) {
  // Both states hold the value of a picture and not a mere flag, so another picture starts afresh
  // without anything having to reset them.
  const [failed, setFailed] = useState<string>();
  const [useRaw, setUseRaw] = useState<string>();
  const measure = sizes[size];
  const usable = avatar?.kind === "image" && avatar.value === failed ? null : avatar;
  // For a picture that isn't built in, the first failure switches to the plain `toFaceUrl`
  // address, if `avatarImageSrc` gave a different one. A failure after that, or the first when
  // both are equal, marks the value as failed: `usable` becomes null and `faceOf` goes on to the
  // fallback.
  const onError = (value: string) => {
    const hasOther = avatarImageSrc(usable) !== toFaceUrl(value);
    if (hasOther && useRaw !== value) setUseRaw(value);
    else setFailed(value);
  };
  const face = faceOf({ name, avatar: usable, size, fallback }, useRaw, onError);
  const radius = face.round ? "50%" : measure.radius;
  // Hidden from screen readers unless it stands alone and has a name. While busy, `className` goes
  // to the outer span instead, because the ring lies outside this box, which may clip its content.
  const box = (
    <span
      {...(alone && name.trim() ? { role: "img", "aria-label": name } : { "aria-hidden": true })}
      className={mergeClassNames(
        "relative inline-grid shrink-0 select-none place-items-center font-semibold",
        !face.unclipped && "overflow-hidden",
        !busy && className,
      )}
      style={{
        width: measure.box,
        height: measure.box,
        fontSize: measure.text,
        background: face.background,
        borderRadius: face.unclipped ? undefined : radius,
      }}
    >
      {face.content}
    </span>
  );
  if (!busy) return box;
  const phase = phaseOf(name);
  return (
    <span
      className={mergeClassNames("relative inline-grid shrink-0 place-items-center", className)}
    >
      <BusyRing
        shape={face.round ? "circle" : "square"}
        color={face.ring ?? "var(--color-primary)"}
        phase={phase}
      />
      <span style={swaying(face.unclipped ?? false, phase)}>{box}</span>
    </span>
  );
}

/**
 * The delay is negative so that the movement starts at once, part of the way through: a phase of
 * 5300 begins 1300 ms into a round of 2000. Figures turn about a point a little above their lower
 * edge, boxes about the edge itself.
 */
function swaying(isFigure: boolean, phase: number): CSSProperties {
  return {
    display: "inline-grid",
    transformOrigin: isFigure ? "50% 83%" : "50% 100%",
    animation: "busy-face 2000ms ease-in-out infinite",
    animationDelay: `-${phase % 8000}ms`,
    ["--sway" as string]: isFigure ? "6deg" : "3deg",
  };
}

/** Different names move out of step, the same name always alike. */
function phaseOf(name: string): number {
  let phase = 0;
  // Order counts: "ab" gives 97 * 31 + 98 = 3105, "ba" gives 3135. The shift keeps the number from
  // going negative, which would put a second minus sign into the animation delays and make them
  // invalid.
  for (const character of name.trim())
    phase = (Math.imul(phase, 31) + (character.codePointAt(0) ?? 0)) >>> 0;
  return phase;
}

interface BusyRingProps {
  readonly shape: "circle" | "square";
  readonly color: string;
  readonly phase: number;
}

/** A line that runs around the picture. It turns by itself: the page has nothing to draw. */
function BusyRing({ shape, color, phase }: BusyRingProps) {
  // The two masks exclude each other, which leaves only the 2.5px of padding visible as the line.
  // The gradient behind is one and a half times as wide as the ring, more than the diagonal of a
  // square (1.41), so that no corner is bare while it turns.
  return (
    <span
      aria-hidden="true"
      className="pointer-events-none absolute -inset-[3px] overflow-hidden p-[2.5px] mask-exclude [mask-clip:border-box,content-box] [mask-image:linear-gradient(#000,#000),linear-gradient(#000,#000)]"
      style={{ borderRadius: shape === "circle" ? "50%" : "30%" }}
    >
      <span
        className="absolute -inset-1/4 animate-busy-ring"
        style={{
          backgroundImage: `conic-gradient(transparent 55%, ${color})`,
          animationDelay: `-${phase % 2600}ms`,
        }}
      />
    </span>
  );
}

const softPrimary = "var(--color-primary-soft)";

/**
 * The first face that fits wins: a picture, then an emoji or shape, then the fallback. `Avatar`
 * passes null for a failed picture, which is how that one gets to the fallback.
 */
function faceOf(
  { name, avatar, size = "sm", fallback = "initial" }: AvatarProps,
  useRaw: string | undefined,
  onError: (value: string) => void,
): Face {
  const measure = sizes[size];
  const isBeing = fallback === "agent" || fallback === "person";
  if (avatar?.kind === "image") {
    const { value } = avatar;
    if (isBuiltinAvatar(value)) {
      return {
        round: true,
        unclipped: true,
        ring: builtinAvatarColor(value) ?? undefined,
        content: <Figure src={value} onError={() => onError(value)} />,
      };
    }
    const src = useRaw === value ? toFaceUrl(value) : (avatarImageSrc(avatar) ?? "");
    return {
      round: isBeing,
      content: (
        <img
          src={src}
          alt=""
          draggable={false}
          className="size-full object-cover"
          onLoad={keepWarm}
          onError={() => onError(value)}
        />
      ),
    };
  }
  if (avatar) {
    const background = avatar.color ?? "var(--color-muted)";
    // Keeps only the hue of the chosen colour and sets lightness and strength itself, so that a
    // very pale background still gets a visible ring.
    const ring = avatar.color ? `oklch(from ${avatar.color} 0.66 0.15 h)` : undefined;
    const content =
      avatar.kind === "emoji" ? (
        <EmojiFace emoji={avatar.value} size={measure.emoji} />
      ) : (
        <ShapeGlyph
          name={avatar.value}
          size={measure.glyph}
          color={readableTextColor(avatar.color)}
        />
      );
    return { round: isBeing, background, ring, content };
  }
  const trimmed = name.trim();
  if (fallback === "room") {
    // Lower case first, so that "Sales" and "sales" get the same colour.
    const hue = nameHue(trimmed.toLowerCase());
    return {
      round: false,
      background: `light-dark(oklch(0.92 0.07 ${hue}), oklch(0.33 0.065 ${hue}))`,
      ring: `oklch(0.62 0.14 ${hue})`,
      content: (
        <span style={{ color: `light-dark(oklch(0.43 0.14 ${hue}), oklch(0.84 0.1 ${hue}))` }}>
          #
        </span>
      ),
    };
  }
  // An agent with a blank name passes by here and gets the robot icon below.
  if (fallback === "agent" && trimmed) {
    return {
      round: true,
      unclipped: true,
      ring: generatedAvatar(trimmed).color,
      content: <GeneratedAvatarImage name={trimmed} />,
    };
  }
  const initial = fallback === "person" ? personInitial : placeInitial;
  const content = fallback === "agent" ? <Bot size={measure.icon} /> : initial(trimmed);
  return {
    round: isBeing,
    background: softPrimary,
    content: <span className="text-primary">{content}</span>,
  };
}

/**
 * `props` come last, so whatever a caller gives replaces the defaults.
 */
function Figure(props: ComponentProps<"img">) {
  return (
    <img
      alt=""
      width={128}
      height={128}
      draggable={false}
      className="size-full object-contain"
      onLoad={keepWarm}
      {...props}
    />
  );
}

/** The picture that a name always gets. */
function GeneratedAvatarImage({ name }: { readonly name: string }) {
  const { src, shapeId, colorId } = generatedAvatar(name);
  return <Figure src={src} data-orvane-avatar={`${shapeId}-${colorId}`} />;
}

function keepWarm(event: SyntheticEvent<HTMLImageElement>): void {
  preloadImage(event.currentTarget.currentSrc);
}

/**
 * Takes six hex digits after a "#"; null or a short form such as "#fff" gives the primary colour.
 * The weights add up to 1000, so brightness runs from 0 to 255: "#fdd03c" comes to about 204 and
 * gets dark text, "#3366cc" to about 98 and gets white.
 */
export function readableTextColor(color: string | null): string {
  const hex = /^#([\da-f]{6})$/i.exec(color ?? "")?.[1];
  if (!hex) return "var(--color-primary)";
  const [red = 0, green = 0, blue = 0] = [0, 2, 4].map((at) =>
    Number.parseInt(hex.slice(at, at + 2), 16),
  );
  return (299 * red + 587 * green + 114 * blue) / 1000 >= 150 ? "#1b1e2b" : "#ffffff";
}

const entityFallbacks = {
  person: "person",
  agent: "agent",
  workspace: "initial",
  group: "room",
} as const;

interface EntityAvatarProps extends Omit<AvatarProps, "size" | "fallback"> {
  readonly kind: keyof typeof entityFallbacks;
  /** One of the named sizes, or a number of pixels. */
  readonly size?: AvatarSize | number;
  readonly src?: string | null;
}

/**
 * A number only selects a named size and isn't kept to the pixel: 24 becomes "sm" and is drawn 32
 * wide, and all above 40 becomes "lg". A picture made from `src` goes before `avatar`.
 */
export function EntityAvatar({ kind, size = "sm", src, avatar, ...props }: EntityAvatarProps) {
  const named =
    typeof size === "number"
      ? size <= 20
        ? "xs"
        : size <= 32
          ? "sm"
          : size <= 40
            ? "md"
            : "lg"
      : size;
  const value = imageAvatar(src) ?? avatar;
  return <Avatar {...props} avatar={value} size={named} fallback={entityFallbacks[kind]} />;
}

export function AgentAvatar(props: Omit<AvatarProps, "fallback">) {
  return <Avatar {...props} fallback="agent" />;
}
