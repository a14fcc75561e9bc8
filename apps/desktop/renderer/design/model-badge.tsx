// Which house an AI model comes from, told by colour and a small sign.

import type { ComponentProps, ReactNode } from "react";
import claude from "simple-icons/icons/claude.svg?raw";
import deepseek from "simple-icons/icons/deepseek.svg?raw";
import gemini from "simple-icons/icons/googlegemini.svg?raw";
import minimax from "simple-icons/icons/minimax.svg?raw";
import moonshot from "simple-icons/icons/moonshotai.svg?raw";
import qwen from "simple-icons/icons/qwen.svg?raw";
import zai from "simple-icons/icons/zdotai.svg?raw";
import { mergeClassNames } from "./class-names.ts";
import { useTheme } from "./theme.tsx";
import { TooltipHint } from "./tooltip.tsx";

interface VendorLook {
  readonly label: string;
  /**
   * Each theme has its own pair, in the order background, glyph. ModelBadge indexes this object
   * with resolvedTheme, so the field names here have to stay the same as the theme names.
   */
  readonly light: readonly [background: string, glyph: string];
  readonly dark: readonly [background: string, glyph: string];
}

/**
 * The keys stay literal because of "as const", and Vendor is made from them, while "satisfies"
 * still checks every entry. A key added here needs one of the same name in marks, since ModelBadge
 * hands its vendor on to VendorLogo.
 */
const vendors = {
  claude: { label: "Claude", light: ["#FDF2EB", "#D97757"], dark: ["#2E1E16", "#EB9A7E"] },
  openai: { label: "GPT", light: ["#ECF8F5", "#10A37F"], dark: ["#122923", "#53C8AA"] },
  gemini: { label: "Gemini", light: ["#EDF3FF", "#3B78E7"], dark: ["#162138", "#7BA7FF"] },
  deepseek: { label: "DeepSeek", light: ["#EEF2FF", "#4D6BFE"], dark: ["#171E38", "#8298FF"] },
  qwen: { label: "Qwen", light: ["#F2EEFF", "#615CED"], dark: ["#221A3A", "#9995FA"] },
  local: { label: "Local CLI", light: ["#F3F3F3", "#171717"], dark: ["#262626", "#F0F0F0"] },
  generic: { label: "Model", light: ["#F3F3F3", "#696969"], dark: ["#262626", "#A1A1A1"] },
} as const satisfies Readonly<Record<string, VendorLook>>;

export type Vendor = keyof typeof vendors;

/** What runs on this computer comes first: "claude-code" is local, whoever made its model. */
const signs: readonly (readonly [RegExp, Vendor])[] = [
  [/claude-code|codex|local|cli/, "local"],
  [/claude|anthropic/, "claude"],
  [/gpt|openai|^o[134]/, "openai"],
  [/gemini|google/, "gemini"],
  [/deepseek/, "deepseek"],
  [/qwen|tongyi|alibaba/, "qwen"],
];

/**
 * Takes the first entry of signs that matches the lowercased id, so the order of that list
 * decides. "Claude-Code" becomes "claude-code" and stops at local, before claude is tried;
 * "o3-mini" reaches openai by the pattern that is tied to the start. An id that is null, undefined
 * or matched by nothing gives generic.
 */
export function vendorOfModel(id: string | null | undefined): Vendor {
  const name = id?.toLowerCase() ?? "";
  // The patterns are shared by all calls. None has the g flag, so test() keeps no position from
  // one call to the next.
  return signs.find(([sign]) => sign.test(name))?.[1] ?? "generic";
}

/** The house's own mark, in one colour. */
function brandMark(svg: string): ReactNode {
  // Only the first d attribute is kept, so a mark has to be drawn by a single path. The space
  // before d keeps the pattern from matching the end of another attribute, such as id="…". Fill
  // and stroke are set here because the svg around it is made for outlines: it fills nothing and
  // strokes everything.
  return <path d={/ d="([^"]+)"/.exec(svg)?.[1]} fill="currentColor" stroke="none" />;
}

/**
 * Holds more keys than vendors does: minimax, moonshot, zai, xai and inception can be drawn by
 * VendorLogo, but vendorOfModel never returns them. Shapes that set no fill or stroke of their own
 * take the outline style of the svg in VendorLogo. The elements are made once, when the module
 * loads, and shared.
 */
const marks = {
  claude: brandMark(claude),
  deepseek: brandMark(deepseek),
  gemini: brandMark(gemini),
  minimax: brandMark(minimax),
  moonshot: brandMark(moonshot),
  qwen: brandMark(qwen),
  zai: brandMark(zai),
  xai: <path d="m4.500 3 15 18M19.500 3l-5 6M9.500 15l-5 6" />,
  inception: <path d="M12 3a9 9 0 1 0 9 9h-4.500A4.500 4.500 0 1 1 12 7.500Z" />,
  openai: (
    <>
      <path d="M12 3.2a4.2 4.2 0 0 1 4 2.6 4.2 4.2 0 0 1 3.6 6.2 4.2 4.2 0 0 1-3.6 6.2 4.2 4.2 0 0 1-8 0A4.2 4.2 0 0 1 4.4 12 4.2 4.2 0 0 1 8 5.800a4.2 4.2 0 0 1 4-2.600Z" />
      <path d="m12 9.2 2.4 1.400v2.800L12 14.800l-2.4-1.400v-2.800Z" />
    </>
  ),
  local: (
    <>
      <rect x="3" y="4" width="18" height="16" rx="3" />
      <path d="m7 9.5 3 2.5-3 2.500M12.5 15H17" />
    </>
  ),
  generic: (
    <>
      <circle cx="12" cy="12" r="8" />
      <circle cx="12" cy="12" r="3" fill="currentColor" stroke="none" />
    </>
  ),
} satisfies Readonly<Record<string, ReactNode>>;

export type VendorMark = keyof typeof marks;

interface VendorLogoProps extends ComponentProps<"svg"> {
  readonly vendor: VendorMark;
  readonly size?: number;
}

/**
 * The caller's props come after the defaults and win over them, aria-hidden and strokeWidth
 * included. The sign is hidden from screen readers by default, so whoever uses it has to give the
 * name in another way, as ModelBadge does.
 */
export function VendorLogo({ vendor, size = 14, ...props }: VendorLogoProps) {
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth="2"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      {...props}
    >
      {marks[vendor]}
    </svg>
  );
}

/**
 * The tile is sized by classes and the glyph by a number of pixels, so the two have to be changed
 * together. In xs, size-4 is 1rem, usually 16 px, around a glyph of 11.
 */
const sizes = {
  xs: { tile: "size-4 rounded", glyph: 11 },
  sm: { tile: "size-5 rounded-[5px]", glyph: 13 },
  md: { tile: "size-6 rounded-md", glyph: 15 },
} as const;

interface ModelBadgeProps extends ComponentProps<"span"> {
  readonly provider?: string | null;
  readonly modelId?: string | null;
  readonly vendor?: Vendor;
  readonly size?: keyof typeof sizes;
  readonly showLabel?: boolean;
  readonly label?: string;
}

/**
 * Without a vendor, the provider decides the look, and the model id does so only if the provider
 * is empty or missing. A provider that no sign matches gives the generic look, even if the model
 * id would have matched one.
 */
export function ModelBadge({
  provider,
  modelId,
  vendor = vendorOfModel(provider || modelId),
  size = "sm",
  showLabel = false,
  label,
  className,
  ...props
}: ModelBadgeProps) {
  const { resolvedTheme } = useTheme();
  const look = vendors[vendor];
  const [background, color] = look[resolvedTheme];
  const { tile, glyph } = sizes[size];
  // Empty strings are passed over like missing ones. With provider "anthropic" and no model id or
  // label, this is "Claude"; with a model id, the id itself is shown.
  const name = label || modelId || look.label;
  const sign = (
    <span
      className={mergeClassNames("inline-flex shrink-0 items-center justify-center", tile)}
      style={{ background, color }}
    >
      <VendorLogo vendor={vendor} size={glyph} />
    </span>
  );
  if (showLabel) {
    return (
      <span
        className={mergeClassNames("inline-flex min-w-0 items-center gap-1.5", className)}
        {...props}
      >
        {sign}
        <span className="truncate">{name}</span>
      </span>
    );
  }
  // Without visible text, the name goes into the tooltip and into aria-label, and the role makes
  // the span count as one picture with that name. In both forms className and the other props go
  // to the outer span, not to the coloured tile.
  return (
    <TooltipHint content={name}>
      <span
        role="img"
        aria-label={name}
        className={mergeClassNames("inline-flex", className)}
        {...props}
      >
        {sign}
      </span>
    </TooltipHint>
  );
}
