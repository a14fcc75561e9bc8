/*
 * Loads the emoji once, turns them into sections and leaves drawing and key movement among them to
 * the grid. The query decides which sections there are: one per category while it is blank, a
 * single untitled one of results otherwise. The active tab is set from two sides, by a click on a
 * tab and by the grid reporting the section it has reached. In the other direction the picker
 * steers the grid through a handle, to focus its first emoji or to show a section.
 */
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
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { Input } from "../../design/input.tsx";
import { isComposingEvent } from "../../design/keys.ts";
import { ChoiceRow, choiceProps } from "../../design/segmented-control.tsx";
import { Skeleton } from "../../design/skeleton.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import {
  EMOJI_CATEGORIES,
  type EmojiCategory,
  type EmojiCategoryId,
  loadEmojiData,
  searchEmoji,
} from "./emoji-data.ts";
import { EmojiGrid, type EmojiGridHandle, type EmojiSection } from "./emoji-grid.tsx";

/**
 * Typed as a record over the category ids, so a category added there without an icon here fails to
 * compile.
 */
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
  const [active, setActive] = useState<string>("smileys");
  // Null while the skeleton or the text for no results stands in the grid's place, hence the
  // optional calls on it.
  const grid = useRef<EmojiGridHandle>(null);
  useEffect(() => {
    // The second handler takes a failed load: the categories stay undefined, which is also the
    // state before loading ends.
    loadEmojiData().then(setCategories, () => undefined);
  }, []);
  // A query of spaces alone counts as no search, so the categories stay and the tabs remain
  // usable.
  const isSearching = query.trim() !== "";
  // Memoised so that a change of the active tab, which happens during scrolling, neither searches
  // again nor hands the grid a new array.
  const sections = useMemo((): readonly EmojiSection[] => {
    if (!categories) return [];
    if (isSearching) return [{ id: "found", emojis: searchEmoji(categories, query) }];
    return categories.map(({ id, emojis }) => ({
      id,
      title: t(`workspace.emoji_group_${id}`),
      emojis,
    }));
  }, [categories, isSearching, query, t]);
  const onSearchKey = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and the arrows belong to it; without this,
    // confirming a word could pick an emoji.
    if (isComposingEvent(event.nativeEvent)) return;
    if (event.key === "ArrowDown") grid.current?.focusFirst();
    else if (event.key === "Enter" && isSearching) {
      // Undefined when nothing matches or the data hasn't loaded; Enter then picks nothing but is
      // still consumed below.
      const best = sections[0]?.emojis[0];
      if (best) onPick(best.emoji);
    } else return;
    // Reached for the handled keys alone. The others return earlier, so typing and moving the
    // caret keep working.
    event.preventDefault();
  };
  const show = (id: EmojiCategoryId) => {
    grid.current?.showSection(id);
    setActive(id);
  };
  const label = t("workspace.avatar_tab_emoji");
  return (
    <div className="flex min-h-0 flex-col gap-2">
      <div className="relative">
        <Search className="absolute top-2 left-2.5 size-4 text-muted-foreground" />
        <Input
          autoFocus={focusSearch}
          aria-label={t("workspace.emoji_search")}
          placeholder={t("workspace.emoji_search")}
          value={query}
          onChange={(event) => setQuery(event.target.value)}
          onKeyDown={onSearchKey}
          className="h-8 pl-8"
        />
      </div>
      <ChoiceRow
        role="tablist"
        aria-label={label}
        inert={isSearching}
        className={mergeClassNames("flex justify-between", isSearching && "opacity-40")}
      >
        {EMOJI_CATEGORIES.map((id) => {
          const Icon = icons[id];
          const name = t(`workspace.emoji_group_${id}`);
          // Results aren't tied to a category, so no tab is selected during a search; the active
          // one is remembered and selected again once the query is cleared.
          const selected = !isSearching && id === active;
          return (
            <button
              key={id}
              type="button"
              {...choiceProps("tablist", selected)}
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
      </ChoiceRow>
      {!categories ? (
        <Skeleton className="h-52" />
      ) : isSearching && sections[0]?.emojis.length === 0 ? (
        <p className="h-52 py-16 text-center text-muted-foreground">{t("workspace.emoji_none")}</p>
      ) : (
        <EmojiGrid
          handle={grid}
          {...{ label, sections, value, onPick }}
          {...(!isSearching && { onSection: setActive })}
        />
      )}
    </div>
  );
}
