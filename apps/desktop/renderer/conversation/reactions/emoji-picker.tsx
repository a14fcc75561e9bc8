import {
  Car,
  Cat,
  Flag,
  Hash,
  Lightbulb,
  type LucideIcon,
  PartyPopper,
  Search,
  Smile,
  UserRound,
  Utensils,
} from "lucide-react";
import { useEffect, useMemo, useRef, useState } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { Input } from "../../design/input.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { onArrowKeys } from "./arrow-keys.ts";
import {
  EMOJI_CATEGORIES,
  type EmojiCategory,
  type EmojiCategoryId,
  type EmojiEntry,
  loadEmojiData,
  searchEmoji,
} from "./emoji-data.ts";

const icons: Readonly<Record<EmojiCategoryId, LucideIcon>> = {
  smileys: Smile,
  people: UserRound,
  animals: Cat,
  food: Utensils,
  travel: Car,
  activities: PartyPopper,
  objects: Lightbulb,
  symbols: Hash,
  flags: Flag,
};

const onGridKeys = onArrowKeys(10);

interface EmojiPickerProps {
  readonly value: string;
  readonly onPick: (emoji: string) => void;
  /** Typing searches at once. */
  readonly focusSearch?: boolean;
}

export function EmojiPicker({ value, onPick, focusSearch = false }: EmojiPickerProps) {
  const { t } = useI18n();
  const [categories, setCategories] = useState<readonly EmojiCategory[]>();
  const [query, setQuery] = useState("");
  const [active, setActive] = useState<EmojiCategoryId>("smileys");
  const grid = useRef<HTMLDivElement>(null);
  useEffect(() => {
    let mounted = true;
    loadEmojiData().then(
      (data) => mounted && setCategories(data),
      () => undefined,
    );
    return () => {
      mounted = false;
    };
  }, []);
  const searching = query.trim() !== "";
  const found = useMemo(
    () => (categories && searching ? searchEmoji(categories, query) : []),
    [categories, query, searching],
  );
  const sections = () => [
    ...(grid.current?.querySelectorAll<HTMLElement>("[data-category]") ?? []),
  ];
  const onScroll = () => {
    const top = (grid.current?.scrollTop ?? 0) + 8;
    const last = sections().findLast((section) => section.offsetTop <= top);
    setActive((last?.dataset.category as EmojiCategoryId | undefined) ?? "smileys");
  };
  const show = (id: EmojiCategoryId) => {
    const section = sections().find(({ dataset }) => dataset.category === id);
    if (section) grid.current?.scrollTo({ top: section.offsetTop });
    setActive(id);
  };
  const label = t("workspace.avatar_tab_emoji");
  return (
    <div className="flex flex-col gap-2">
      <div className="relative">
        <Search className="absolute top-2 left-2.5 size-4 text-muted-foreground" />
        <Input
          autoFocus={focusSearch}
          aria-label={t("workspace.emoji_search")}
          placeholder={t("workspace.emoji_search")}
          value={query}
          onChange={(event) => setQuery(event.target.value)}
          onKeyDown={(event) => {
            if (event.key !== "ArrowDown") return;
            event.preventDefault();
            grid.current?.querySelector("button")?.focus();
          }}
          className="h-8 pl-8"
        />
      </div>
      <div
        role="tablist"
        aria-label={label}
        className={mergeClassNames(
          "flex justify-between",
          searching && "pointer-events-none opacity-40",
        )}
      >
        {EMOJI_CATEGORIES.map((id) => {
          const Icon = icons[id];
          const name = t(`workspace.emoji_group_${id}`);
          const selected = !searching && id === active;
          return (
            <button
              key={id}
              type="button"
              role="tab"
              aria-selected={selected}
              aria-label={name}
              title={name}
              onClick={() => show(id)}
              className={mergeClassNames(
                "flex size-7 items-center justify-center rounded-md hover:bg-accent",
                selected ? "bg-accent text-foreground" : "text-muted-foreground",
              )}
            >
              <Icon className="size-4" />
            </button>
          );
        })}
      </div>
      {categories ? (
        <div
          ref={grid}
          role="radiogroup"
          aria-label={label}
          onScroll={searching ? undefined : onScroll}
          onKeyDown={onGridKeys}
          className="relative h-52 overflow-y-auto"
        >
          {searching ? (
            <EmojiGrid emojis={found} {...{ value, onPick }} />
          ) : (
            categories.map(({ id, emojis }) => (
              <section key={id} data-category={id}>
                <h4 className="sticky top-0 z-10 bg-popover py-1 text-muted-foreground text-xs">
                  {t(`workspace.emoji_group_${id}`)}
                </h4>
                <EmojiGrid {...{ emojis, value, onPick }} />
              </section>
            ))
          )}
          {searching && found.length === 0 && (
            <p className="py-16 text-center text-muted-foreground">{t("workspace.emoji_none")}</p>
          )}
        </div>
      ) : (
        <Skeleton className="h-52" />
      )}
    </div>
  );
}

function EmojiGrid({
  emojis,
  value,
  onPick,
}: EmojiPickerProps & { readonly emojis: readonly EmojiEntry[] }) {
  return (
    <div className="grid grid-cols-10 [content-visibility:auto]">
      {emojis.map(({ emoji }) => (
        // biome-ignore lint/a11y/useSemanticElements: a grid of buttons, one of which is chosen
        <button
          key={emoji}
          type="button"
          role="radio"
          aria-checked={emoji === value}
          onClick={() => onPick(emoji)}
          className="flex aspect-square items-center justify-center rounded-md text-lg hover:bg-accent aria-checked:bg-primary-soft"
        >
          {emoji}
        </button>
      ))}
    </div>
  );
}
